/*
 * Takes a simulated positioner and its DTM step by step to the state that the user wants, and
 * answers what the DTM asks meanwhile. The setters only note a wish; Advance, called again and
 * again, compares it with what is reached and does one step at a time. Letting go takes two
 * phases: the DTM is asked to prepare, its notice arrives through OnCall and sets a flag, and a
 * later step completes the release. A DTM may call back while it is being called, so flags, ids
 * and list entries are put in place before a call and looked up again after it.
 */
#include "Frame/Window/ProjectDevice.h"

#include "DTM/Foundation/AutoFlag.h"
#include "Frame/CallWords.h"
#include "Frame/Window/Desk.h"
#include "Frame/Window/UserMessage.h"
#include "Platform/Com/ClassObjects.h"
#include "UIFramework/Control/Texts.h"
#include "UIFramework/Window/HostedWidget.h"

#include <algorithm>
#include <utility>

namespace {

constexpr std::chrono::milliseconds BusTime { 3 }; // of a telegram, about that of a quick bus
constexpr std::chrono::milliseconds BusWatchPace { 500 };

// The last argument of a call, which may hold any character, and the ones before it.
std::string GetDocument(const std::string& call) { return call.substr(call.find('|') + 1); }
// For "CloseActiveXControlRequest P1-3" this gives "P1-3". Without a '|' the argument reaches to
// the end of the call, because substr cuts an excessive length down.
std::string GetFirstArgument(const std::string& call)
{
    const std::size_t start = call.find(' ') + 1;
    return call.substr(start, call.find('|', start) - start);
}

}

CProjectDevice::CProjectDevice(IDesk& desk, const _bstr_t& systemTag, const _bstr_t& progId, ComPtr<IStream> dataSet)
    : m_desk(desk)
    , m_systemTag(systemTag)
    , m_progId(progId)
    , m_dataSet(std::move(dataSet))
{
    // The frame is counted by reference and may be held by others, so this handler, which captures
    // the object, must be taken out again in the destructor.
    m_frame->onCall = [this](const std::string& call) { OnCall(call); };
    m_positioner.Run([](CPositionerChannel& channel) { channel.busTime = BusTime; });
    m_busWatch.callOnTimeout([this] { FollowBus(); });
    m_busWatch.start(BusWatchPace);
}

// Members are destroyed after this body. A DTM that still calls the frame while it goes then no
// longer reaches an object that is half gone.
CProjectDevice::~CProjectDevice() { m_frame->onCall = {}; }

QString CProjectDevice::GetName() const { return ToQString(m_systemTag); }

QString CProjectDevice::GetStateText() const
{
    // The order matters: each test presumes that the ones before it did not apply. "On the bus"
    // means that the DTM has taken the communication but has not reported itself online through
    // OnOnlineStateChanged.
    if (m_dtm == nullptr)
        return QStringLiteral("closed");
    if (m_isDisconnecting)
        return QStringLiteral("disconnecting");
    if (!m_isConnected)
        return QStringLiteral("offline");
    return (m_isOnline ? QStringLiteral("connected") : QStringLiteral("on the bus"))
        + (m_isSilent ? QStringLiteral(",\ndoes not answer") : QString());
}

void CProjectDevice::FollowBus()
{
    if (!m_isConnected)
        return;
    bool isSilent = false;
    m_positioner.Run([&](const CPositionerChannel& channel) { isSilent = channel.lastFault != EBusFault::None; });
    // The new reading is stored and compared with the old one in one go, so the desk hears of a
    // change once and not at every tick of the timer.
    if (std::exchange(m_isSilent, isSilent) == isSilent)
        return;
    m_desk.Tell(*this,
        isSilent ? QStringLiteral("the device does not answer") : QStringLiteral("the device answers again"), isSilent);
}

// What the DTM says and asks for.
void CProjectDevice::OnCall(const std::string& call)
{
    m_frame->calls.clear(); // nobody looks them up here
    const std::string name = call.substr(0, call.find(' '));
    // The branches that return early leave this consent standing. A call that answers with a
    // document puts it into the frame's text.
    m_frame->answer = VARIANT_TRUE;
    if (name == "OnProgress")
        return OnProgress(call);
    // m_isClosingControl is set only while a user interface is asked to let go. Other questions
    // still go to the desk, even when leaving.
    if (name == "UserDialog" && m_isLeaving && m_isClosingControl) {
        // Whether to close a user interface all the same, for ever.
        m_frame->text = CUserMessage::MakeAnswer(u"buttonYes");
        return;
    }
    if (name == "UserDialog") {
        m_frame->text = m_desk.Ask(*this, _bstr_t::FromUtf8(GetDocument(call)));
        return;
    }
    if (name == "OnPrint") {
        const _bstr_t functionCall = _bstr_t::FromUtf8(GetDocument(call));
        m_desk.ShowProgress(*this, QStringLiteral("Reading the values for the printout"), 0);
        const _bstr_t printout = ReadText([&](BSTR* document) {
            return m_dtm->As<IDtmDocumentation>()->GetDocumentation(functionCall.GetBSTR(), document);
        });
        m_desk.ShowProgress(*this, {}, 0);
        m_desk.ShowPrintout(*this, printout);
        return;
    }
    // Looks at the bus at once instead of waiting for the next tick. If the device is silent,
    // FollowBus has told so already, and the messages that follow from it are dropped.
    if (name == "OnErrorMessage" && m_isConnected) {
        FollowBus();
        if (m_isSilent)
            return; // the DTM says so for everything that it wants to read
    }
    // VARIANT_TRUE is -1, so a call that ends in "|-1" reports the device online, and another
    // ending reports it offline.
    if (name == "OnOnlineStateChanged")
        m_isOnline = call.ends_with("|-1");
    const auto words = DescribeCall(call);
    if (words && name != "OnFunctionChanged") // the menu shows them
        m_desk.Tell(*this, QStringLiteral("DTM: ") + QString::fromStdString(*words),
            name == "OnErrorMessage" || words->ends_with("without success"));

    // For calls about a user interface or a transfer this is the invoke id. The end of a transfer
    // counts only when its id is that of the one begun here, so another one can't end it.
    const _bstr_t id = _bstr_t::FromUtf8(GetFirstArgument(call));
    bool answer = true;
    if (name == "SaveRequest")
        answer = !m_mayLoseChanges && m_desk.Store(*this); // whoever has given them up is told no more
    else if (name == "OpenActiveXControlRequest")
        answer = OpenRequested(_bstr_t::FromUtf8(GetDocument(call)));
    else if (name == "CloseActiveXControlRequest")
        answer = CloseControl(id);
    else if (name == "OnPreparedToReleaseCommunication")
        m_hasLetGo = true;
    else if (name == "OnPreparedToRelease")
        m_isReadyToGo = true;
    else if ((name == "OnUploadFinished" || name == "OnDownloadFinished") && id == m_transferId)
        m_transferId = {};
    // Set last, since storing, opening or closing may bring further calls of the DTM through this
    // method, and each of them overwrites the frame's answer.
    m_frame->answer = answer ? VARIANT_TRUE : VARIANT_FALSE;
}

void CProjectDevice::OnProgress(const std::string& call)
{
    // Tag, title, percent, and whether it is to be shown.
    const std::string text = GetDocument(call);
    // Taken apart from the end, because the title may hold a '|' itself. From "Loading|40|1" the
    // last bar at 10 and the one before it at 7 give the title "Loading", 40 percent and "shown".
    const std::size_t showStart = text.rfind('|');
    const std::size_t percentStart = text.rfind('|', showStart - 1);
    const bool isShown = text.substr(showStart + 1) != "0";
    m_desk.ShowProgress(*this, isShown ? QString::fromStdString(text.substr(0, percentStart)) : QString(),
        QString::fromStdString(text.substr(percentStart + 1, showStart - percentStart - 1)).toInt());
}

void CProjectDevice::SetUserLevel(const _bstr_t& userLevel)
{
    m_wantedUserLevel = userLevel;
    // The next steps of Advance close the DTM and open it again. Going back to the level in use
    // before that cancels the restart, and a closed DTM needs none, as Open takes the wanted
    // level.
    m_mustReopen = m_dtm != nullptr && m_userLevel != userLevel;
}

// Only sets the course; the caller must still call Advance until it returns false. From here on a
// running write no longer holds up the steps, and Release neither stores nor saves.
void CProjectDevice::Leave()
{
    if (m_isLeaving)
        return;
    m_isLeaving = true;
    m_mustReopen = false;
    m_aim = EAim::Closed;
    // Nothing waits for a device that does not answer.
    SetBehaviour(EBehaviour::Normal);
    m_positioner.Run([](CPositionerChannel& channel) {
        if (!channel.reference.empty())
            channel.AbortConnection();
    });
}

// True asks for another call, as a step was done or is being waited for. A closed device with the
// aim Connected takes three calls: the first opens the DTM, the second sets the language and
// connects, the third opens the waiting functions and returns false.
bool CProjectDevice::Advance()
{
    // Half a data set would stay in the device.
    if (IsWritingToDevice() && !m_isLeaving)
        return true;
    const bool mustClose = m_mustReopen || m_aim == EAim::Closed;
    // The user interfaces go before the connection, so that one which refuses leaves the
    // connection as it was. When leaving, the connection goes first and Release closes them.
    if (m_dtm != nullptr && mustClose && !m_isLeaving && !CloseControls()) {
        GiveUp();
        return false;
    }
    // A disconnection once begun is carried on, whatever the aim is by now. A DTM that refuses a
    // new language while connected is disconnected too; the steps after that set the language
    // offline and connect again.
    if (m_isConnected && (m_isDisconnecting || mustClose || m_aim == EAim::Offline || !ApplyLanguage())) {
        Disconnect();
        return true;
    }
    if (mustClose && m_dtm != nullptr) {
        Release();
        return true;
    }
    // Reached only with the DTM gone or with no need to close it. The restart is thus half done,
    // and the aim decides whether Open follows.
    m_mustReopen = false;
    if (m_aim == EAim::Closed)
        return false;
    if (m_dtm == nullptr)
        return Open();
    // A language refused even offline is given up. Otherwise the test above would disconnect the
    // device after each connection, without end.
    if (!ApplyLanguage())
        m_wantedLanguage = m_language;
    if (m_aim == EAim::Connected && !m_isConnected) {
        Connect();
        return true;
    }
    OpenWaitingFunctions();
    return false;
}

bool CProjectDevice::Open()
{
    m_isReleasing = false;
    // Fixed before the start, as SetUserLevel compares later wishes with the level that this DTM
    // was opened with.
    m_userLevel = m_wantedUserLevel;
    const bool isNew = !m_dataSet;
    // The stream may have been read or written before, and its position stays where that ended.
    // The DTM has to load from the beginning.
    if (!isNew)
        m_dataSet->Seek(0, EStreamSeek::Set, nullptr);
    m_dtm = std::make_unique<CHostedDtm>(m_frame, m_systemTag);
    if (!m_dtm->Open(m_progId, m_dataSet, m_userLevel)) {
        // It may not know the frame yet, and then can't tell it when it is ready to go.
        if (*m_dtm)
            IsAccepted([&](VARIANT_BOOL* answer) { return (*m_dtm)->PrepareToRelease(answer); });
        m_dtm.reset();
        // Without this the next step would try to open again and fail again. The true below brings
        // one more call, which finds the device closed as wanted and ends.
        m_aim = EAim::Closed;
        m_desk.ShowNotice(*this,
            isNew ? QStringLiteral("The DTM of this device can't be started.")
                  : QStringLiteral("The DTM can't be started with the data set of this device."));
        return true;
    }
    // Zero differs from the wanted language, so the next ApplyLanguage is sure to call
    // SetLanguage.
    m_language = 0; // a new DTM speaks as the others do, and must be told all the same
    IsAccepted([&](VARIANT_BOOL* answer) { return (*m_dtm)->PrivateDialogEnabled(VARIANT_TRUE, answer); });
    // A new device has no data set yet, so the desk is asked to store one straight away. Opening
    // counts as done even if that fails.
    if (isNew)
        m_desk.Store(*this);
    return true;
}

// Tells whether the DTM speaks the wanted language, and asks it only when the two differ. After a
// refusal m_language keeps the old value, so the next call asks again.
bool CProjectDevice::ApplyLanguage()
{
    if (m_language != m_wantedLanguage
        && IsAccepted([&](VARIANT_BOOL* answer) { return (*m_dtm)->SetLanguage(m_wantedLanguage, answer); }))
        m_language = m_wantedLanguage;
    return m_language == m_wantedLanguage;
}

void CProjectDevice::Connect()
{
    // A fault left from an earlier connection would make FollowBus report the device as silent at
    // once.
    m_positioner.Run([](CPositionerChannel& channel) { channel.lastFault = EBusFault::None; });
    m_isConnected = m_dtm->SetCommunication(m_positioner.GetCommunication());
    if (m_isConnected)
        return;
    // Lowering the aim keeps Advance from trying the same connection at each step.
    m_aim = EAim::Offline;
    m_desk.ShowNotice(*this, QStringLiteral("The DTM does not take the connection with the bus."));
}

void CProjectDevice::Disconnect()
{
    // The first call asks the DTM to prepare, later ones wait until OnCall has set m_hasLetGo. If
    // ReleaseCommunication is refused then, the next step tries it again.
    if (!m_isDisconnecting) {
        // Cleared before the request, because the DTM may give its notice from within that call.
        // Clearing it afterwards would lose the notice and the device would wait for ever.
        m_hasLetGo = false;
        m_isDisconnecting
            = IsAccepted([&](VARIANT_BOOL* answer) { return (*m_dtm)->PrepareToReleaseCommunication(answer); });
        if (!m_isDisconnecting && !m_isLeaving)
            GiveUp();
    } else if (m_hasLetGo && IsAccepted([&](VARIANT_BOOL* answer) { return (*m_dtm)->ReleaseCommunication(answer); })) {
        m_isConnected = m_isDisconnecting = m_isOnline = m_isSilent = false;
    }
}

// Works in two phases like Disconnect: store, save and ask first, then destroy the DTM once
// OnPreparedToRelease has come. A store or save that fails gives up the closing and keeps the DTM
// open.
void CProjectDevice::Release()
{
    // A user interface whose method was ended with the connection may need a moment.
    if (!CloseControls())
        return;
    if (!m_isReleasing) {
        // Whoever leaves has decided about them.
        if (HasChanges() && !m_isLeaving && !m_mayLoseChanges && !m_desk.Store(*this))
            return GiveUp();
        if (!m_isLeaving) { // it may come back
            const ComPtr<IStream> dataSet = m_dtm->Save();
            if (!dataSet)
                return GiveUp();
            m_dataSet = dataSet;
            // The next DTM loads these changes as its starting point and reports itself unchanged.
            // The flag remembers that the project does not hold them yet, until Store succeeds.
            m_hasLatentChanges = HasChanges();
        }
        // As with m_hasLetGo, the notice may come during the request, so the flag is cleared
        // before it.
        m_isReadyToGo = false;
        m_isReleasing = IsAccepted([&](VARIANT_BOOL* answer) { return (*m_dtm)->PrepareToRelease(answer); });
    } else if (m_isReadyToGo) {
        m_dtm.reset();
        m_desk.ShowProgress(*this, {}, 0); // it may have told no end
    }
}

// Makes the present state the wanted one: aim, user level and language go back to what the DTM
// has, and waiting functions are dropped. Advance then finds nothing left to do. The DTM must
// still be open, as the aim becomes Offline at least.
void CProjectDevice::GiveUp()
{
    m_aim = m_isConnected ? EAim::Connected : EAim::Offline;
    m_mustReopen = false;
    m_wantedUserLevel = m_userLevel;
    m_wantedLanguage = m_language;
    m_functionsToOpen.clear();
    m_desk.Tell(*this, QStringLiteral("the DTM can't let go now"), true);
}

bool CProjectDevice::HasChanges() const
{
    // IsDirty answers S_FALSE for an unchanged object, which is a success code as well. Only the
    // comparison with S_OK tells the two apart.
    return m_dtm != nullptr && (m_hasLatentChanges || m_dtm->As<IPersistStreamInit>()->IsDirty() == S_OK);
}

std::vector<SDtmFunction> CProjectDevice::GetFunctions() const
{
    if (m_dtm == nullptr)
        return {};
    const _bstr_t phase = u"<FDT xmlns='x-schema:FDTOperationPhaseSchema.xml'><Phase operationPhase='runtime'/></FDT>";
    return ReadFunctions(ReadText([&](BSTR* functions) { return (*m_dtm)->GetFunctions(phase.GetBSTR(), functions); }));
}

// For the tag "P1" the ids are "P1-1", "P1-2" and so on. User interfaces, functions and transfers
// share the counter, so a late notice for one can't be taken for another.
_bstr_t CProjectDevice::MakeInvokeId()
{
    return m_systemTag + u"-" + _bstr_t::FromUtf8(std::to_string(++m_invokeCount));
}

void CProjectDevice::Run(const SDtmFunction& function)
{
    const _bstr_t call = MakeFunctionCall(function.id);
    if (function.hasWindow) {
        // The result isn't needed here, as OpenControl tells the user itself what went wrong.
        OpenControl(call, function.id, function.label);
        return;
    }
    const _bstr_t invokeId = MakeInvokeId();
    const bool isAccepted = IsAccepted([&](VARIANT_BOOL* answer) {
        return (*m_dtm)->InvokeFunctionRequest(invokeId.GetBSTR(), call.GetBSTR(), answer);
    });
    m_desk.Tell(*this, function.label + (isAccepted ? QString() : QStringLiteral(": refused")), !isAccepted);
}

bool CProjectDevice::OpenRequested(const _bstr_t& functionCall)
{
    for (const SDtmFunction& function : GetFunctions()) {
        // The quotes belong to the search: without the closing one, the id 1 would also be found
        // in functionId='12'.
        if (functionCall.View().find(u"functionId='" + function.id + u"'") != functionCall.View().npos)
            return OpenControl(functionCall, function.id, function.label);
    }
    return false;
}

// The class id is of use only when this returns true.
bool CProjectDevice::FindControl(const _bstr_t& functionCall, CLSID& classId) const
{
    const _bstr_t progId = ReadText([&](BSTR* name) {
        return m_dtm->As<IDtmActiveXInformation>()->GetActiveXProgId(functionCall.GetBSTR(), name);
    });
    return SUCCEEDED(CLSIDFromProgID(progId.c_str(), &classId));
}

bool CProjectDevice::OpenControl(const _bstr_t& functionCall, const _bstr_t& functionId, const QString& label)
{
    CLSID classId;
    ComPtr<IDtmActiveXControl> control;
    if (!FindControl(functionCall, classId) || FAILED(CreateComponent(classId, control))) {
        m_desk.ShowNotice(*this, label + QStringLiteral(": this user interface isn't installed."));
        return false;
    }
    QWidget* page = nullptr;
    // The control is asked for a second interface, which gives access to its widget. Null means
    // that it does not offer one.
    const ComPtr<IHostedWidget> host = control;
    if (!host || FAILED(host->GetWidget(&page)) || page == nullptr) {
        m_desk.ShowNotice(*this, label + QStringLiteral(": this user interface has no window."));
        return false;
    }

    const _bstr_t invokeId = MakeInvokeId();
    // Entered before Init, because the control or the DTM may call back during it, and a request
    // to close this id must find the entry. The page is then with the desk already, so a refusal
    // has to go through CloseControl.
    m_controls.push_back({ invokeId, functionId, control, page });
    m_desk.AddPage(*this, *page, label);
    if (IsAccepted([&](VARIANT_BOOL* answer) {
            return control->Init(invokeId.GetBSTR(), m_dtm->As<IDispatch>().Get(), functionCall.GetBSTR(), answer);
        }))
        return true;
    m_desk.ShowNotice(*this, label + QStringLiteral(": this user interface can't be opened."));
    CloseControl(invokeId);
    return false;
}

// True means that no user interface with this id is open any more, so an unknown id counts as
// closed. False means that the control refused and stays.
bool CProjectDevice::CloseControl(const _bstr_t& invokeId)
{
    // Searched anew each time: the list may change while the control is asked, and an iterator
    // from before would no longer be valid.
    const auto find = [&] {
        return std::ranges::find(m_controls, invokeId, [](const SOpenControl& each) { return each.invokeId; });
    };
    if (find() == m_controls.end())
        return true;
    // A reference of its own keeps the control alive if its entry is removed during the call.
    const ComPtr<IDtmActiveXControl> control = find()->control;
    const bool isReleased = [&] {
        // The lambda limits the flag to this one request, so that OnCall answers by itself only
        // the questions asked within it.
        const CAutoFlag closing(m_isClosingControl);
        return IsAccepted([&](VARIANT_BOOL* answer) { return control->PrepareToRelease(answer); });
    }();
    if (!isReleased)
        return false;
    // It may have shown something, and been closed in another way meanwhile.
    const auto place = find();
    if (place == m_controls.end())
        return true;
    // The page belongs to the control, so the desk lets go of it while the control is still held.
    m_desk.RemovePage(*place->page);
    m_controls.erase(place);
    return true;
}

bool CProjectDevice::CloseControls()
{
    std::vector<_bstr_t> functions;
    while (!m_controls.empty()) {
        functions.push_back(m_controls.back().functionId);
        // The id is copied, since CloseControl takes it by reference and erases the entry that
        // holds the original.
        if (!CloseControl(_bstr_t(m_controls.back().invokeId)))
            return false;
    }
    // For when the device comes back, or stays because another one has to.
    m_functionsToOpen.insert(m_functionsToOpen.end(), functions.rbegin(), functions.rend());
    return true;
}

void CProjectDevice::OpenWaitingFunctions()
{
    // Emptied before anything opens, so each wish is tried once and what is noted meanwhile is
    // kept for the next time.
    const std::vector<_bstr_t> ids = std::exchange(m_functionsToOpen, {});
    if (ids.empty())
        return;
    for (const SDtmFunction& function : GetFunctions()) {
        // A function is wanted by its own id, or by an empty id if it is one for a connected
        // device. Functions that are disabled or whose user interface isn't installed are passed
        // over without a notice.
        const bool isWanted = std::ranges::count(ids, function.id) > 0
            || (function.isForConnectedDevice && std::ranges::count(ids, _bstr_t()) > 0);
        CLSID unused;
        if (isWanted && function.isEnabled && FindControl(MakeFunctionCall(function.id), unused))
            Run(function);
    }
}

bool CProjectDevice::OwnsPage(const QWidget& page) const
{
    return std::ranges::any_of(m_controls, [&](const SOpenControl& each) { return each.page == &page; });
}

void CProjectDevice::ClosePage(const QWidget& page)
{
    // A page that isn't in the list is ignored.
    const auto place = std::ranges::find(m_controls, &page, [](const SOpenControl& each) { return each.page; });
    if (place != m_controls.end() && !CloseControl(_bstr_t(place->invokeId)))
        m_desk.Tell(*this, QStringLiteral("the user interface can't be closed now"), true);
}

// Needs an open DTM. The id marks the transfer as running until OnCall hears its end, a
// cancellation succeeds or the request is refused.
void CProjectDevice::Transfer(TransferRequest request)
{
    const ComPtr<IDtmOnlineParameter> transfers = m_dtm->As<IDtmOnlineParameter>();
    const _bstr_t invokeId = MakeInvokeId();
    m_transferId = invokeId; // it may end before the call does
    // Kept for IsWritingToDevice, by which Advance holds back all steps during a download to the
    // device. An upload does not hold them back.
    m_isTransferToDevice = request == &IDtmOnlineParameter::DownloadRequest;
    if (IsAccepted(
            [&](VARIANT_BOOL* answer) { return (transfers.Get()->*request)(invokeId.GetBSTR(), nullptr, answer); }))
        return;
    m_transferId = {};
    m_desk.Tell(*this, QStringLiteral("the DTM can't begin a transfer now"), true);
}

void CProjectDevice::CancelTransfer()
{
    // A copy, because the DTM may report the end during the call, which empties m_transferId. The
    // comparison below then leaves a transfer alone that has begun since.
    const _bstr_t invokeId = m_transferId;
    const bool isCancelled = IsAccepted([&](VARIANT_BOOL* answer) {
        return m_dtm->As<IDtmOnlineParameter>()->CancelAction(invokeId.GetBSTR(), answer);
    });
    m_desk.Tell(*this,
        isCancelled ? QStringLiteral("the transfer is cancelled")
                    : QStringLiteral("the transfer can't be cancelled now"),
        !isCancelled);
    if (isCancelled && m_transferId == invokeId)
        m_transferId = {}; // a DTM need not tell its end
}

void CProjectDevice::SetBehaviour(EBehaviour behaviour)
{
    // True only when OtherDevice is entered or left: from Normal to OtherDevice, for example, but
    // not from Silent to Busy.
    const bool isExchanged = (m_behaviour == EBehaviour::OtherDevice) != (behaviour == EBehaviour::OtherDevice);
    m_behaviour = behaviour;
    m_positioner.Run([&](CPositionerChannel& channel) {
        channel.faultyRequest.clear(); // all of them
        channel.fault = behaviour == EBehaviour::Silent ? EBusFault::Silent
            : behaviour == EBehaviour::Busy             ? EBusFault::DeviceError
                                                        : EBusFault::None;
        if (channel.fault == EBusFault::None)
            channel.lastFault = EBusFault::None; // nobody may ask the device for a long time
        if (!isExchanged)
            return;
        // m_otherPositioner holds whichever device is not on the bus, so a second exchange brings
        // the first one back with its values. A connection that exists was made with the device
        // now removed and is broken off.
        std::swap(channel.device, m_otherPositioner);
        if (!channel.reference.empty())
            channel.AbortConnection();
    });
}
