#include "Frame/Application/DeviceLife.h"

#include "DeviceModel/Methods/Operations.h"
#include "DeviceModel/Parameters/PrimitiveParameter.h"
#include "DeviceModel/UIDescription/UIService.h"
#include "Frame/Application/Story.h"
#include "Frame/HostedControl.h"
#include "Frame/HostedDtm.h"
#include "Frame/Positioner/SimulatedPositioner.h"
#include "Frame/SampleModel/SampleDtm.h"
#include "Platform/Xml/Dom.h"

#include <algorithm>

using namespace Sample;

namespace {

class CDeviceLife {
public:
    explicit CDeviceLife(const CStory& story)
        : m_story(story)
    {
        m_control->onUpdate = [this] { AnswerMethod(); };
    }
    ~CDeviceLife() { m_control->onUpdate = {}; }
    CDeviceLife(const CDeviceLife&) = delete;
    CDeviceLife& operator=(const CDeviceLife&) = delete;

    void Show()
    {
        m_story.Begin("The way to the device, with a dozen of its parameters and a simulated positioner");
        m_story.Tell("Create a DTM", m_dtm->Open(m_story.frame, Name));
        m_story.Tell("Open a user interface", IsAccepted([&](VARIANT_BOOL* answer) {
            return m_dtm->_RegisterActiveXControl(
                OnlineControl, u"UI", ComPtr<IUpdateUI>(m_control), VARIANT_TRUE, answer);
        }));
        m_story.Tell("Connect it with the bus", m_dtm->Connect(m_positioner.GetCommunication()));
        TellDevice("Read the dead band, once its block is found", m_dtm->RequestRead(DeadBand) && m_dtm->Finish());
        ShowDeadBand(OnlineStoreId);

        m_story.TellRefusal("Enter 20 for it", Edit(u"20").ToUtf8());
        m_story.Tell("Enter 2 for it", Edit(u"2").empty());
        TellDevice("Write it", m_dtm->RequestWrite(DeadBand) && m_dtm->Finish());

        TellDevice("Run the method that adjusts it", m_dtm->RequestMethod(AdjustDeadBand) && m_dtm->Finish());
        for (const std::string& line : m_dialog)
            m_story.Add(line);
        TellDevice("Read it again", m_dtm->RequestRead(DeadBand) && m_dtm->Finish());
        ShowDeadBand(OnlineStoreId);

        TellDevice("Ask for another write while the device is busy", WriteToBusyDevice());
        TellDevice("Read what the device has now", m_dtm->RequestRead(DeadBand) && m_dtm->Finish());
        ShowDeadBand(OnlineStoreId);

        TellDevice("Read the whole data set", m_dtm->RequestUpload(u"1") && m_dtm->Finish());
        const ComPtr<IStream> dataSet = m_dtm->Save();
        m_story.Tell("Save it", static_cast<bool>(dataSet));
        TellDevice("Disconnect", m_dtm->Disconnect());
        m_story.Tell("Close the user interface", IsAccepted([&](VARIANT_BOOL* answer) {
            return m_dtm->_UnregisterActiveXControl(u"UI", VARIANT_TRUE, answer);
        }));
        m_story.Tell("Close the DTM", m_dtm->Close());

        m_dtm = std::make_unique<CSampleDtm>();
        m_story.Tell("Create a DTM with the saved data set", m_dtm->Open(m_story.frame, Name, dataSet));
        ShowDeadBand(OfflineStoreId);
        m_story.Tell("Close it", m_dtm->Close());
    }

private:
    static constexpr const OLECHAR* Name = u"FV-102"; // in the project

    // What the device was asked for shows that the DTM did not just say so.
    void TellDevice(const std::string& step, bool isAccepted)
    {
        m_story.Tell(step, isAccepted);
        m_positioner.Run([&](CPositionerChannel& channel) {
            std::string requests;
            for (const std::string& request : std::exchange(channel.requests, {}))
                requests += (requests.empty() ? "" : ", ") + request;
            m_story.Add("on the bus: " + requests);
        });
    }
    void ShowDeadBand(std::uint32_t storeId) const
    {
        const CPrimitiveParameter& parameter
            = m_dtm->GetModel().GetParameters().GetVirtualMemory(storeId).GetPrimitiveParameter(DeadBand);
        m_story.Add("the dead band is " + parameter.GetDisplayValue().ToUtf8() + " " + parameter.GetUnit().ToUtf8());
    }
    // Answers why it is refused.
    _bstr_t Edit(const OLECHAR* value) const
    {
        return m_dtm->GetModel().GetUIService()->SetEngineeringValue(OnlineStoreId, DeadBand, value);
    }
    bool WriteToBusyDevice()
    {
        const auto setFault = [this](EBusFault fault) {
            m_positioner.Run([=](CPositionerChannel& channel) {
                channel.faultyRequest = "WriteRequest";
                channel.fault = fault;
            });
        };
        Edit(u"7");
        setFault(EBusFault::DeviceError);
        const bool isDone = m_dtm->RequestWrite(DeadBand) && m_dtm->Finish();
        setFault(EBusFault::None);
        return isDone;
    }
    // The user of the method.
    void AnswerMethod()
    {
        const std::string& update = m_control->updates.back();
        constexpr std::string_view MethodPage = "5000 ";
        if (!update.starts_with(MethodPage))
            return;
        const _bstr_t page = _bstr_t::FromUtf8(update.substr(MethodPage.size()));
        const IXMLDOMDocument2Ptr document = CreateDomDocument();
        document->loadXML(page);
        const bool isQuestion = static_cast<bool>(document->selectSingleNode(u"//Response/Value"));
        const _bstr_t value = isQuestion ? u"3" : u"";
        std::string text = document->selectSingleNode(u"//ControlData/@label")->nodeValue().ToText().ToUtf8();
        std::ranges::replace(text, '\n', ' ');
        m_dialog.push_back("the method: " + text);
        m_dialog.push_back("the user: " + (isQuestion ? value.ToUtf8() : "OK"));
        m_dtm->GetModel().GetOperations()->SetMethodResponse(AnswerPage(page, u"ok", value));
    }

    const CStory& m_story;
    const ComPtr<CHostedControl> m_control = MakeObject<CHostedControl>();
    std::vector<std::string> m_dialog; // of method and user
    CSimulatedPositioner m_positioner;
    std::unique_ptr<CSampleDtm> m_dtm = std::make_unique<CSampleDtm>();
};

}

void ShowDevice(const CStory& story) { CDeviceLife(story).Show(); }
