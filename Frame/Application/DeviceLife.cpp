/*
 * Plays a user who works with the DTM through a hosted control, and tells each step to the story.
 * Three functions at the end each run one scene on a CDeviceLife of their own: planning in the
 * data set, commissioning a device, or working with a connected one. A typical step sends a
 * request, waits in Hears for the matching call to the frame or update of the control, and then
 * lists what reached the simulated positioner. A refused step throws in CStory::Tell, so later
 * steps can build on the earlier ones.
 */
#include "Frame/Application/DeviceLife.h"

#include "DTMSpecific/Controls.h"
#include "DTMSpecific/Parameters/ParameterIds.h"
#include "Frame/Application/Story.h"
#include "Frame/HostedControl.h"
#include "Frame/HostedDtm.h"
#include "Frame/Positioner/SimulatedPositioner.h"
#include "Platform/Fdt/Controls.h"
#include "Platform/Xml/Dom.h"

#include <algorithm>

namespace {

using namespace DataSource;
using enum EEditRequest;

class CDeviceLife {
public:
    // Story, DTM and positioner are kept by reference and must outlive this object. The online
    // control is the default; ShowPlanning replaces it before it opens anything.
    CDeviceLife(const CStory& story, const CHostedDtm& dtm, CSimulatedPositioner& positioner)
        : m_story(story)
        , m_dtm(dtm)
        , m_positioner(positioner)
    {
        m_control->progId = OnlineControl;
        m_control->onUpdate = [this] { AnswerMethod(); };
    }
    // The callback holds this object's address, while the control is counted by references and may
    // live longer, for example when a refused step has skipped Close.
    ~CDeviceLife() { m_control->onUpdate = {}; }
    CDeviceLife(const CDeviceLife&) = delete;
    CDeviceLife& operator=(const CDeviceLife&) = delete;

    void Show()
    {
        Open("Open a user interface");
        TellDevice("Identify the device", RunFunction(u"12") && Hears("OnInvokedFunctionFinished"));

        TellDevice("Read the dead band; that begins with all that is shown of the device", Exchange(Read));
        ShowValue(Online);
        // Enter returns the reason for a refusal, so this expected one becomes a line of the story
        // and does not throw. An empty reason, as tested for the value 2, means accepted.
        m_story.TellRefusal("Enter 200 for it", Enter(Online, u"200").ToUtf8());
        m_story.Tell("Enter 2 for it", Enter(Online, u"2").empty());
        TellDevice("Write it", Exchange(Write));
        TellDevice("Read it again", Exchange(Read));
        ShowValue(Online);
        TellDevice("Ask for another write while the device is busy", WriteToBusyDevice());

        TellDevice("Run the method that changes its mode", RunMethod(u"mode_method"));
        // AnswerMethod has collected these lines while RunMethod was waiting. Told now, they stand
        // below the step they belong to.
        for (const std::string& line : m_dialog)
            m_story.Add(line);

        TellDevice("Read the whole data set from the device", Transfer(&IDtmOnlineParameter::UploadRequest));
        TellDevice("Write it back to the device", Transfer(&IDtmOnlineParameter::DownloadRequest));
        ShowDocumentation();
        Close();
    }

    void ShowPlanning()
    {
        // Parameter and control are changed before Open, so that the whole scene works with the
        // cut-off in the data set.
        m_parameter = CutOff;
        m_control->progId = OfflineControl;
        Open("Open the user interface of the data set");
        ShowValue(Offline);
        m_story.Tell("Enter 3 for the cut-off", Enter(Offline, u"3").empty());
        m_story.Tell("Store it with the project", Manage(AcceptEdits, {}, Offline) && Hears("SaveRequest"));
        Close();
    }

    void ShowCommissioning()
    {
        m_parameter = CutOff;
        Open("Open a user interface");
        // The value in the data set is told before the transfer and the value in the device after
        // it, so that a reader can compare the two.
        ShowValue(Offline);
        TellDevice("Write the whole data set to the device", Transfer(&IDtmOnlineParameter::DownloadRequest));
        TellDevice("Read the cut-off from the device", Exchange(Read));
        ShowValue(Online);
        Close();
    }

private:
    // What the user changes.
    struct SParameter {
        std::uint32_t id;
        const char* name;
    };
    static constexpr SParameter DeadBand { ParameterId::Trans1Deadband, "the dead band" };
    static constexpr SParameter CutOff { ParameterId::Trans1SetpCutoffDec, "the cut-off" };

    void Open(const std::string& step) const
    {
        const _bstr_t id = u"UI";
        m_story.Tell(step, IsAccepted([&](VARIANT_BOOL* answer) {
            return m_control->Init(id.GetBSTR(), m_dtm.As<IDispatch>().Get(), nullptr, answer);
        }));
    }
    void Close() const
    {
        m_story.Tell("Close the user interface",
            IsAccepted([&](VARIANT_BOOL* answer) { return m_control->PrepareToRelease(answer); }));
    }
    // What the device was asked for shows that the DTM did not just say so.
    void TellDevice(const std::string& step, bool isAccepted)
    {
        // Tell comes first because it throws on a refusal; the bus line then follows accepted
        // steps only.
        m_story.Tell(step, isAccepted);
        m_positioner.Run([&](CPositionerChannel& channel) {
            constexpr std::size_t LongestList = 8;
            // Taking the list away leaves an empty one, so the next step shows its own requests
            // and not these again.
            const std::vector<std::string> requests = std::exchange(channel.requests, {});
            std::string list;
            for (const std::string& request : requests)
                list += (list.empty() ? "" : ", ") + request;
            // Eight requests are still listed by name, nine become "9 telegrams".
            if (requests.size() > LongestList)
                list = std::to_string(requests.size()) + " telegrams";
            m_story.Add("on the bus: " + list);
        });
    }
    // One of these.
    bool Hears(const std::string& call, const std::string& orCall = {}) const
    {
        constexpr std::uint32_t LongWait = 60000;
        const auto isHeard = [&](const std::string& text) {
            // Texts are compared by their beginning, as arguments may follow the name. An empty
            // orCall has to be left out, because every text starts with an empty one and the wait
            // would end at the first call.
            return text.starts_with(call) || (!orCall.empty() && text.starts_with(orCall));
        };
        // The lists are searched from their start, so an answer that came before the wait began
        // counts too. Tell empties the frame's calls after each step, which keeps an old answer
        // from ending a new wait.
        return ServeUntil(
            [&] {
                return std::ranges::any_of(m_story.frame->calls, isHeard)
                    || std::ranges::any_of(m_control->updates, isHeard);
            },
            LongWait);
    }
    bool Manage(EEditRequest request, const std::string& data, LONG dataSource = Online) const
    {
        const _bstr_t text = _bstr_t::FromUtf8(data);
        return IsAccepted([&](VARIANT_BOOL* answer) {
            return m_dtm.As<IParameterAccess>()->ManageEditSession(dataSource, LONG(request), text.GetBSTR(), answer);
        });
    }
    // Returns when the parameter has gone over the bus, or could not.
    bool Exchange(EEditRequest request)
    {
        // The parameter's number travels as text. The chain stops at the first refusal, so nothing
        // waits for the end of a transaction that was not accepted.
        return Manage(request, std::to_string(m_parameter.id)) && Manage(LogEvent, "The user has gone on")
            && Hears("OnEndTransaction");
    }
    // Answers why it is refused.
    _bstr_t Enter(LONG dataSource, const _bstr_t& value) const
    {
        _variant_t reason;
        m_dtm.As<IParameterAccess>()->SetEngineeringValue(dataSource, m_parameter.id, value.GetBSTR(), &reason);
        return reason.ToText();
    }
    void ShowValue(LONG dataSource) const
    {
        LONG type = 0;
        const IXMLDOMDocument2Ptr data = CreateDomDocument();
        data->loadXML(ReadText([&](BSTR* text) {
            return m_dtm.As<IParameterAccess>()->GetControlData(dataSource, m_parameter.id, &type, text);
        }));
        // Takes the first value attribute anywhere in the document. Without one the story says
        // "unknown" and goes on.
        const IXMLDOMNodePtr value = data->selectSingleNode(u"//@value");
        m_story.Add(std::string(dataSource == Online ? "in the device" : "in the data set") + ", " + m_parameter.name
            + " is " + (value ? value->nodeValue().ToText().ToUtf8() : "unknown"));
    }
    bool WriteToBusyDevice()
    {
        const auto setFault = [this](EBusFault fault) {
            m_positioner.Run([=](CPositionerChannel& channel) {
                channel.faultyRequest = "WriteRequest";
                channel.fault = fault;
            });
        };
        // The fault stays set in the channel until it is taken back, so it is removed before
        // returning whatever the result; the download later in Show writes to the same positioner.
        // True means here that the transaction has ended, not that the device has taken the 7.
        setFault(EBusFault::DeviceError);
        const bool isDone = Enter(Online, u"7").empty() && Exchange(Write);
        setFault(EBusFault::None);
        return isDone;
    }
    bool RunFunction(const _bstr_t& functionId) const
    {
        const _bstr_t id = u"1";
        const _bstr_t call = MakeFunctionCall(functionId);
        return IsAccepted(
            [&](VARIANT_BOOL* answer) { return m_dtm->InvokeFunctionRequest(id.GetBSTR(), call.GetBSTR(), answer); });
    }
    bool RunMethod(const _bstr_t& name) const
    {
        // An update left from before could start with the same number and end the wait at once.
        m_control->updates.clear();
        return IsAccepted([&](VARIANT_BOOL* answer) {
            return m_dtm.As<IMethodInteraction>()->StartMethod(m_control->progId.GetBSTR(), name.GetBSTR(), answer);
        }) && Hears("5001");
    }
    // The user of the method.
    void AnswerMethod()
    {
        // Runs from the control's onUpdate and looks at the newest entry, so the update must be in
        // the list before the callback is made.
        const std::string& update = m_control->updates.back();
        constexpr std::string_view MethodPage = "5000 ";
        if (!update.starts_with(MethodPage))
            return;
        const _bstr_t page = _bstr_t::FromUtf8(update.substr(MethodPage.size()));
        const IXMLDOMDocument2Ptr document = CreateDomDocument();
        document->loadXML(page);
        if (document->selectSingleNode(u"//@clicked")->text() == u"cancel")
            return; // a text that goes on its own
        // The label of a combo box goes before the page's first ControlData label. Line breaks
        // become spaces below, to keep the text on one line of the story.
        const IXMLDOMNodePtr label = document->selectSingleNode(u"//FdtComboBoxControl/@label");
        std::string text = (label ? label : document->selectSingleNode(u"//ControlData/@label"))->text().ToUtf8();
        std::ranges::replace(text, '\n', ' ');
        // Both lines are noted before the answer goes out, so the dialog keeps its order even if
        // the next page arrives during that call.
        m_dialog.push_back("the method: " + text);
        m_dialog.push_back("the user: OK");
        const _bstr_t answer = AnswerPage(page, u"ok");
        IsAccepted([&](VARIANT_BOOL* isDone) {
            return m_dtm.As<IMethodInteraction>()->SetMethodResponse(answer.GetBSTR(), isDone);
        });
    }
    // Upload and download have the same signature, so the caller passes the method itself.
    bool Transfer(HRESULT (IDtmOnlineParameter::*request)(BSTR, BSTR, VARIANT_BOOL*)) const
    {
        const _bstr_t id = u"1";
        const ComPtr<IDtmOnlineParameter> transfers = m_dtm.As<IDtmOnlineParameter>();
        const auto hasSucceeded = [&](const std::string& call) {
            // The 1 is the id passed below and -1 is VARIANT_TRUE. A call that ends in "1|0" also
            // ends the wait, but the step then counts as refused.
            return call == "OnUploadFinished 1|-1" || call == "OnDownloadFinished 1|-1";
        };
        return IsAccepted([&](VARIANT_BOOL* answer) {
            return (transfers.Get()->*request)(id.GetBSTR(), nullptr, answer);
        }) && Hears("OnUploadFinished", "OnDownloadFinished")
            && std::ranges::any_of(m_story.frame->calls, hasSucceeded);
    }
    void ShowDocumentation() const
    {
        const _bstr_t call = MakeFunctionCall(u"2");
        const IXMLDOMDocument2Ptr document = CreateDomDocument();
        document->loadXML(ReadText(
            [&](BSTR* text) { return m_dtm.As<IDtmDocumentation>()->GetDocumentation(call.GetBSTR(), text); }));
        // Text that could not be loaded leaves a document without a root element, which makes this
        // step a refusal.
        m_story.Tell("Print the data set", static_cast<bool>(document->documentElement()));
        m_story.Add(
            "a document with " + std::to_string(document->selectNodes(u"//DocumentVariable")->length()) + " values");
    }

    const CStory& m_story;
    const CHostedDtm& m_dtm;
    CSimulatedPositioner& m_positioner;
    const ComPtr<CHostedControl> m_control = MakeObject<CHostedControl>();
    SParameter m_parameter = DeadBand;
    std::vector<std::string> m_dialog; // of method and user
};

}

void ShowPlanning(const CStory& story, const CHostedDtm& dtm)
{
    // Planning needs no device; this one just fills the constructor's reference and lives until
    // the scene is over.
    CSimulatedPositioner unused;
    CDeviceLife(story, dtm, unused).ShowPlanning();
}

void ShowCommissioning(const CStory& story, const CHostedDtm& dtm, CSimulatedPositioner& positioner)
{
    CDeviceLife(story, dtm, positioner).ShowCommissioning();
}

void ShowDevice(const CStory& story, const CHostedDtm& dtm, CSimulatedPositioner& positioner)
{
    CDeviceLife(story, dtm, positioner).Show();
}
