#include "OnlineParameterization/Pages/ParameterView.h"

#include "DTM/Foundation/TimeLimits.h"
#include "OnlineParameterization/ControlFace.h"
#include "UIFramework/Widgets/Button.h"
#include "UIFramework/Widgets/Focus.h"

#include <QLineEdit>

#include <algorithm>
#include <utility>

using namespace std::chrono_literals;

namespace {

constexpr auto FirstWait = 3s; // then what is missing is asked for again
constexpr auto LastWait = TimeLimit::Silence - FirstWait; // then the user hears that it has not come
// Between questions for what the device may never tell: each may take a telegram's time from the others.
constexpr auto Pause = 3 * TimeLimit::Telegram;

constexpr char NotTaken[] = "The device has not taken this value";
constexpr char NotConfirmed[] = "The device has not confirmed this value";

}

CParameterView::CParameterView(std::int32_t viewId, const SPageContext& context, const SParameterPage& page)
    : CDeviceView(viewId, context, page.table)
    , m_page(page)
    , m_message(GetPage(), GetTexts())
    , m_readDelay(*this)
    , m_silence(*this)
{
    UseTable(page.parameters);
    ConnectApplyButtons();
}

void CParameterView::UseTable(const SParameterTable& table)
{
    m_parameters.emplace(
        GetFields(), table, GetContext().device.GetDescriptions(), GetContext().device.GetDataSource(), GetTexts());
    m_parameters->FillLists();
    m_parameters->onChange = [this] {
        ForgetOutcome();
        UpdateEditability();
    };
}

void CParameterView::ShowTable(const SParameterTable& table)
{
    m_readDelay.Stop();
    m_silence.Stop();
    m_missing.clear();
    m_stage = EStage::Unread;
    ForgetOutcome();
    UseTable(table);
    UpdateEditability();
}

void CParameterView::ConnectApplyButtons()
{
    for (const SParameterField& field : m_page.parameters.fields) {
        if (field.applyButton != 0 && m_applyButtons.insert(field.applyButton).second)
            GetFields().Get<CButton>(field.applyButton).onClick = [this, button = field.applyButton] { Apply(button); };
    }
}

void CParameterView::Activate()
{
    m_lockedField.clear();
    CDeviceView::Activate();
    ForgetKnownOutcome();
    ReadAnew();
}

void CParameterView::OnUpdateUI(std::int32_t kind, const _bstr_t& text)
{
    CDeviceView::OnUpdateUI(kind, text);
    switch (kind) {
    case ControlUpdate::ParameterReceived:
        AskForMissing();
        break;
    case ControlUpdate::DownloadStarted:
    case ControlUpdate::UploadStarted:
    case ControlUpdate::DownloadEnded:
    case ControlUpdate::UploadEnded:
        ForgetKnownOutcome();
        ReadAnew();
        break;
    default:
        break;
    }
}

// Reading

// The device answers again, and may hold something else by now. If the page lacks a value, nothing but Read were left
// to the user, which takes his entries back.
void CParameterView::OnAgeChanged()
{
    CDeviceView::OnAgeChanged();
    if (IsActive() && !IsOld() && !IsReading())
        ReadAnew();
}

// During a transfer the page waits for its end, of which it hears.
void CParameterView::ReadAnew()
{
    if (GetContext().device.IsTransferring()) {
        m_readDelay.Stop();
        m_silence.Stop();
        m_missing.clear();
        m_message.Show(CPageMessage::EKind::Note, QStringLiteral("Wait until the transfer has ended"));
        return BeginReading();
    }
    if (!HasOutcome())
        m_message.Clear(); // it tells of the reading before
    ReadLater();
}

void CParameterView::BeginReading()
{
    QWidget* const focused = window()->focusWidget();
    if (m_stage == EStage::Loaded)
        m_lastField = GetPage().focusWidget();
    if (const auto* line = qobject_cast<QLineEdit*>(focused); line != nullptr && GetPage().isAncestorOf(line)) {
        const bool isAll = line->selectedText() == line->text(); // also of a longer value that comes
        m_lockedSelection = { line->hasSelectedText() ? line->selectionStart() : line->cursorPosition(),
            isAll ? line->maxLength() : line->selectionLength() };
    }
    m_stage = EStage::Reading;
    UpdateEditability();
    if (!GetPage().isAncestorOf(focused) || focused->isEnabled())
        return;
    m_lockedField = focused;
    setFocus(); // the next key would change something else
}

void CParameterView::ReadLater(std::optional<int> applyButton)
{
    // An answer that comes before that may be older than what was written.
    m_missing.clear();
    m_readGroup = applyButton;
    if (m_parameters->GetParameters(applyButton).empty())
        return UpdateEditability();
    BeginReading();
    m_silence.Stop();
    m_readDelay.CallOnce(m_page.readDelay, [this] { Read(); });
}

void CParameterView::OnRead()
{
    m_parameters->TakeBack();
    ForgetOutcome();
    m_readGroup.reset();
    m_isReadByUser = true;
    Read();
}

void CParameterView::Read()
{
    m_readDelay.Stop();
    BeginReading();
    const auto parameters = m_parameters->GetParameters(m_readGroup);
    m_missing = { parameters.begin(), parameters.end() };
    m_hasAskedAgain = m_hasHeard = false;
    WaitForAnswer(FirstWait);
    RequestReads(parameters);
}

void CParameterView::RequestReads(const std::vector<std::uint32_t>& parameters)
{
    for (const std::uint32_t parameter : parameters)
        GetContext().device.RequestRead(parameter);
}

void CParameterView::OnReadProgress()
{
    if (m_missing.empty() || !IsReading())
        return;
    m_hasAskedAgain = false;
    WaitForAnswer(FirstWait);
}

void CParameterView::WaitForAnswer(CClock::Duration time)
{
    m_silence.CallOnce(time, [this] { OnSilence(); });
}

// The bus has lost a value, the DTM had no place for the request, or the device holds another one than was written.
void CParameterView::OnSilence()
{
    // One lost telegram holds up those behind it: the device may have begun to answer only after the second question.
    const bool hasHeard = std::exchange(m_hasHeard, false);
    if (std::exchange(m_hasAskedAgain, true) && !hasHeard)
        return EndReading(false);
    WaitForAnswer(LastWait);
    RequestReads({ m_missing.begin(), m_missing.end() });
}

// The device has answered somebody: while it is silent, nothing more is asked.
void CParameterView::AskForMissing()
{
    const auto now = GetController().GetClock().GetElapsed();
    if (m_stage != EStage::Unread || m_missing.empty() || now < m_nextQuestion)
        return;
    m_nextQuestion = now + Pause;
    RequestReads({ m_missing.begin(), m_missing.end() });
}

void CParameterView::OnParameter(std::uint32_t parameter)
{
    const bool isWaiting = IsReading() && m_missing.empty();
    if (!m_parameters->Has(parameter) || isWaiting)
        return;
    if (!m_parameters->IsConfirmed(parameter)) {
        if (!m_hasAskedAgain && !m_failedWrites.contains(parameter))
            return; // older than what was written, perhaps
        Refuse(parameter, NotTaken);
    }
    const bool hasFailed = m_failedWrites.erase(parameter) != 0;
    const bool wasRefused = m_parameters->IsRefused(parameter);
    m_parameters->Show(parameter);
    if (wasRefused && !m_parameters->IsRefused(parameter))
        TakeBackRefusal();
    else if (hasFailed && wasRefused)
        Refuse(parameter, NotTaken); // known by now
    const bool isAwaited = m_missing.erase(parameter) != 0;
    m_hasHeard = m_hasHeard || isAwaited;
    if (isAwaited && m_missing.empty())
        EndReading(true);
    else if (!IsReading())
        UpdateEditability(); // others have asked for it
    else if (isAwaited)
        WaitForAnswer(FirstWait);
}

void CParameterView::EndReading(bool isComplete)
{
    m_silence.Stop();
    m_nextQuestion = {};
    const bool wasReading = IsReading();
    const bool hasWritten = HasOutcome();
    // After Apply the marks tell what became of the entries, unless the device has answered for some of the others.
    const bool isSilent = m_missing.size() == m_parameters->GetParameters(m_readGroup).size();
    m_stage = isComplete ? EStage::Loaded : EStage::Unread;
    if (!wasReading && !hasWritten)
        m_message.Clear(); // the rest has come after all
    for (const std::uint32_t parameter : m_missing) {
        if (!hasWritten || !isSilent || m_parameters->IsApplied(parameter))
            m_parameters->ShowAsUnknown(
                parameter, TranslateCaption(GetTexts(), QStringLiteral("This value could not be read")));
        if (m_failedWrites.contains(parameter))
            OnWriteFailed(parameter);
    }
    if (std::exchange(m_isReadByUser, false) && isComplete)
        m_message.Show(CPageMessage::EKind::Success, QStringLiteral("Read request is successful"));
    ShowOutcome(isComplete);
    UpdateEditability();
    if (isComplete)
        ReturnFocus();
}

bool CParameterView::IsLoaded() const
{
    const auto isLacking = [this](std::uint32_t parameter) { return !CanDoWithout(parameter); };
    const bool isUsable = !m_missing.empty() && std::ranges::none_of(m_missing, isLacking);
    return m_stage == EStage::Loaded || (m_stage == EStage::Unread && isUsable);
}

// Unless the user has moved it meanwhile, also while a dialog is open.
void CParameterView::ReturnFocus()
{
    const QWidget* focused = window()->focusWidget();
    QWidget* field = std::exchange(m_lockedField, {});
    if (focused != nullptr && (focused != this || field == nullptr))
        return;
    if (auto* line = qobject_cast<QLineEdit*>(field)) // he goes on typing where he was
        line->setSelection(std::min(m_lockedSelection.first, int(line->text().size())), m_lockedSelection.second);
    if (field == nullptr) { // the window's button has left it to nobody
        const bool hasField = m_lastField != nullptr && dynamic_cast<CButton*>(m_lastField.data()) == nullptr;
        field = hasField ? m_lastField.data() : m_parameters->FindFirstInput();
    }
    if (field == nullptr)
        return;
    const CProgramFocus scope(*field);
    field->setFocus();
}

// What the user does

void CParameterView::OnDefault()
{
    if (!IsEditable())
        return;
    m_parameters->ShowStandardValues();
    ForgetOutcome();
    UpdateEditability();
}

void CParameterView::Apply(int applyButton)
{
    if (!IsEditable() || !m_parameters->IsValid(applyButton))
        return;
    m_failedWrites.clear();
    // The device takes whole records: a value that is entered only after a request may miss it.
    std::vector<std::uint32_t> entered;
    m_written = m_parameters->Write(
        [&](std::uint32_t parameter, const QString& value) {
            QString refusal = Enter(parameter, value);
            if (refusal.isEmpty())
                entered.push_back(parameter);
            return refusal;
        },
        applyButton);
    const auto [accepted, refused] = EnterOwn(applyButton, entered);
    m_written.accepted += accepted;
    m_written.refused += refused;
    bool isRequested = false;
    LogFailureOf(u"The device could not be asked to take new values.", HERE, [&] {
        RequestWrites(entered);
        isRequested = true;
    });
    for (const std::uint32_t parameter : isRequested ? std::vector<std::uint32_t>() : entered)
        OnWriteFailed(parameter);
    if (m_written.accepted == 0 && m_written.refused > 0) {
        ShowOutcome(true);
        return UpdateEditability();
    }
    // Somebody else may have changed what the user takes for the value that he wants.
    m_message.Show(CPageMessage::EKind::Note,
        m_written.accepted > 0 ? QStringLiteral("Writing to the device") : QStringLiteral("Nothing was changed"));
    ReadLater(applyButton == 0 ? std::optional<int>() : applyButton);
}

void CParameterView::RequestWrites(const std::vector<std::uint32_t>& parameters)
{
    for (const std::uint32_t parameter : parameters)
        GetContext().device.RequestWrite(parameter);
}

QString CParameterView::Enter(std::uint32_t parameter, const QString& value) const
{
    QString refusal = TranslateCaption(GetTexts(), QStringLiteral("This value could not be written"));
    LogFailureOf(u"A value could not be given to the device.", HERE,
        [&] { refusal = GetContext().device.EnterForWrite(parameter, value); });
    return refusal;
}

void CParameterView::OnWriteFailed(std::uint32_t parameter)
{
    m_failedWrites.insert(parameter);
    if (!IsReading()) // else what the device holds tells more: only its answer may be lost
        Refuse(parameter, IsDoubtful() ? NotConfirmed : NotTaken);
}

// The device may have taken what it has not confirmed, and does not tell what it holds.
bool CParameterView::IsDoubtful() const
{
    return !m_missing.empty() && std::ranges::any_of(m_failedWrites, [this](std::uint32_t parameter) {
        return GetContext().device.IsWriteDoubtful(parameter);
    });
}

void CParameterView::Refuse(std::uint32_t parameter, const char* reason)
{
    const bool wasRefused = m_parameters->IsRefused(parameter);
    if (m_parameters->SetRefused(parameter, TranslateCaption(GetTexts(), QString::fromLatin1(reason))) && !wasRefused)
        CountRefusal();
}

void CParameterView::OnOwnWriteFailed(int field)
{
    const char* const reason = IsDoubtful() ? NotConfirmed : NotTaken;
    m_parameters->SetFieldRefused(field, TranslateCaption(GetTexts(), QString::fromLatin1(reason)));
    CountRefusal();
}

void CParameterView::ShowOwn(int field, const QString& value)
{
    const bool wasRefused = m_parameters->IsFieldRefused(field);
    m_parameters->ShowValue(field, value);
    if (wasRefused && !m_parameters->IsFieldRefused(field))
        TakeBackRefusal();
}

// The device has it after all: only its answer was lost.
void CParameterView::TakeBackRefusal()
{
    if (m_written.refused == 0)
        return;
    --m_written.refused;
    ++m_written.accepted;
}

void CParameterView::CountRefusal()
{
    m_written.accepted = std::max(m_written.accepted - 1, 0); // the user may have gone on before it was known
    ++m_written.refused;
    if (!IsReading())
        ShowOutcome(true);
    UpdateEditability();
}

void CParameterView::ForgetOutcome()
{
    m_message.Clear();
    m_written = {};
    m_failedWrites.clear();
}

void CParameterView::ForgetKnownOutcome()
{
    if (IsLoaded()) // else the user has not seen yet what became of his entries
        ForgetOutcome();
}

void CParameterView::ShowOutcome(bool isConfirmed)
{
    using enum CPageMessage::EKind;
    const int count = m_written.accepted + m_written.refused;
    if (m_written.refused > 0)
        m_message.Show(Failure,
            IsDoubtful() ? QStringLiteral("Not confirmed: %1 of %2 values. The marked fields tell why.")
                         : QStringLiteral("Not written: %1 of %2 values. The marked fields tell why."),
            { QString::number(m_written.refused), QString::number(count) });
    else if (!isConfirmed)
        m_message.Show(Failure,
            count > 0 ? QStringLiteral("Written, but not confirmed: the device does not answer")
                      : QStringLiteral("Not everything could be read: the device does not answer"));
    else if (count > 0)
        m_message.Show(Success, QStringLiteral("Written"));
}

void CParameterView::ApplyTexts()
{
    CDeviceView::ApplyTexts();
    m_parameters->FillLists();
    m_message.ApplyTexts();
}

void CParameterView::RefreshControls()
{
    CDeviceView::RefreshControls();
    if (IsActive())
        UpdateEditability();
}

bool CParameterView::CanRead() const
{
    const bool isReadByAll = m_page.canObserversRead || !m_parameters->HasInputs();
    const bool mayRead = isReadByAll || !GetController().IsObserver();
    return mayRead && !IsReading();
}

void CParameterView::UpdateEditability()
{
    m_parameters->Enable(IsEditable());
    for (const int button : m_applyButtons)
        GetFields().Get<CButton>(button).setEnabled(IsEditable() && m_parameters->IsValid(button));
    EnablePageButtons(GetController(), CanRead(), IsEditable() && m_parameters->HasInputs(),
        IsEditable() && m_parameters->HasInputs(0) && m_parameters->IsValid());
    SetState(m_parameters->GetState());
}
