/*
 * Feeds the fields of the shown page with data from the DTM and has their parameters read from the
 * device. RefreshView fetches all data, marks it as old, hands it to the view, requests each
 * parameter and starts a timer for those that change on their own. Answers come back through
 * OnParameterChanged, which updates a single parameter. The interval is read once, in the
 * constructor.
 */
#include "OnlineParameterization/ViewDataRefresh.h"

#include "DTM/Foundation/Failures/FailureFrames.h"
#include "DTM/Foundation/Text/Conversions.h"
#include "Platform/Com/ComError.h"
#include "Platform/Text/Variant.h"
#include "UIFramework/Control/GlobalUtilities.h"
#include "UIFramework/Pages/ApplicationViewBase.h"

namespace {

std::vector<LONG> GetNumbers(const IXMLDOMNodePtr& document, const _bstr_t& query)
{
    std::vector<LONG> numbers;
    const IXMLDOMNodeListPtr nodes = document->selectNodes(query);
    while (const IXMLDOMNodePtr node = nodes->nextNode())
        numbers.push_back(LONG(CConversions::ToUInt(node->text(), 10)));
    return numbers;
}

// What the device still has to tell is shown, but not yet as its value of now.
void MarkAsOld(const IXMLDOMNodePtr& viewData)
{
    const IXMLDOMNodeListPtr nodes = viewData->selectNodes(u"//ControlData");
    while (const ComPtr<IXMLDOMElement> element = nodes->nextNode()) {
        const _bstr_t handling = CGlobalUtilities::GetNodeText(element, u"./@handling");
        // These two kinds are enabled but marked as not available. Of the others, only elements
        // that already have an enabled attribute are changed, to 0.
        if (handling == u"ParameterHandlingWrite" || handling == u"ParameterHandlingNone") {
            element->setAttribute(u"enabled", u"1");
            element->setAttribute(u"available", u"0");
        } else if (element->selectSingleNode(u"./@enabled")) {
            element->setAttribute(u"enabled", u"0");
        }
    }
}

}

CViewDataRefresh::CViewDataRefresh(IUIController& controller, const CDeviceAccess& device, CMethodProxy& methods)
    : m_controller(controller)
    , m_device(device)
    , m_methods(methods)
{
    ReadCyclicTimeInterval();
}

void CViewDataRefresh::ReadCyclicTimeInterval()
{
    // When the DTM does not supply the item, the interval keeps its default of 5000 ms; a 0 is
    // passed over as well.
    IgnoreFailureOf([&] {
        const _bstr_t name = u"CyclicTimeInterval";
        const ComPtr<IDTMBaseServices> dtm = m_device.GetInterface();
        _variant_t interval;
        CheckResult(dtm->GetItem(name.GetBSTR(), &interval));
        if (const auto milliseconds = CConversions::ToUInt(interval.ToText(), 10); milliseconds != 0)
            m_interval = std::chrono::milliseconds(milliseconds);
    });
}

CApplicationViewBase* CViewDataRefresh::GetShownView() const
{
    auto* view = m_controller.GetView(m_controller.GetActiveViewId());
    return view != nullptr && view->HasControls() ? view : nullptr;
}

void CViewDataRefresh::OnParameterChanged(const _bstr_t& parameterId)
{
    auto* view = GetShownView();
    if (view == nullptr)
        return;
    LONG unused = 0;
    _bstr_t data;
    CheckResult(m_device.GetInterface()->GetControlData(
        DataSource::Online, LONG(CConversions::ToUInt(parameterId, 10)), &unused, data.GetAddress()));
    view->UpdateControlData(data);
}

void CViewDataRefresh::RefreshView()
{
    // The old timer belongs to the list of the page shown before, so it ends even when the new
    // page has no fields.
    StopTimer();
    auto* view = GetShownView();
    if (view == nullptr) {
        // Forgets the page, so that opening it again counts as a new start of editing.
        m_editedView = -1;
        return;
    }
    const _bstr_t controls = view->GetListOfControls();
    _bstr_t text;
    CheckResult(m_device.GetInterface()->GetViewData(DataSource::Online, controls.GetBSTR(), text.GetAddress()));
    const IXMLDOMDocument2Ptr data = CGlobalUtilities::CreateDocumentFromText(text);
    if (!data)
        return;
    // What is marked as refreshing is in both lists: it is requested now with all others and again
    // in each cycle.
    m_refreshList = GetNumbers(data, u"//*[@refreshing='1']/@parameterID");
    const std::vector<LONG> all = GetNumbers(data, u"//@parameterID");
    MarkAsOld(data);
    // Handed over before the reads are requested, so that this older data cannot cover a newer
    // answer.
    view->UpdateControlData(data->xml());
    BeginEdit(*view);
    for (const LONG parameterId : all)
        RequestRead(parameterId);
    if (!m_refreshList.empty())
        m_timer = m_controller.GetClock().Start(m_interval, [this] { CyclicRefresh(); });
}

// For whoever may edit, and once for each time that the page is opened: it is shown again after the action.
void CViewDataRefresh::BeginEdit(const CApplicationViewBase& view)
{
    // The page is noted only if editing is allowed. A first refresh finds another number in
    // m_editedView and goes on; a second finds the page's own and returns, even if the DTM had
    // refused the first request.
    if (!m_controller.IsEditAllowed() || std::exchange(m_editedView, view.GetViewId()) == view.GetViewId())
        return;
    if (m_device.Manage(EEditRequest::BeginEdit, view.GetListOfControls()))
        m_methods.BeginMethod(CMethodProxy::EKind::EditAction);
}

// The timer's function holds this object's address, so the destructor has to stop it too.
void CViewDataRefresh::StopTimer() { m_controller.GetClock().Stop(std::exchange(m_timer, 0)); }

void CViewDataRefresh::CyclicRefresh()
{
    const auto* view = GetShownView();
    // The timer runs on, so the cycles take effect again once the page is visible.
    if (view == nullptr || !view->isVisible())
        return; // the frame shows something else
    for (const LONG parameterId : m_refreshList) {
        OnParameterChanged(CConversions::ToString(parameterId)); // which has grown old if the device did not tell it
        RequestRead(parameterId);
    }
}

void CViewDataRefresh::RequestRead(LONG parameterId) const
{
    VARIANT_BOOL unused = VARIANT_FALSE;
    const _bstr_t context = ToBstr(m_controller.GetProgId());
    CheckResult(m_device.GetInterface()->RequestParameterRead(
        DataSource::Online, context.GetBSTR(), parameterId, VARIANT_FALSE, &unused));
}
