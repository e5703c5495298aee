/*
 * Holds the fields of a page by id in a scroll area, hands them data by tag and reports the state
 * of the page to the controller. Data enters through UpdateControlData, which gives each field its
 * element and then lets the page arrange itself. It does not call UpdateViewState; that takes a
 * call of its own, which passes the highest state of the fields to SetState, and from there only
 * changes reach the controller.
 */
#include "UIFramework/Pages/ApplicationViewBase.h"

#include "DTM/Foundation/Failures/FailureFrames.h"
#include "DTM/Foundation/Text/Conversions.h"
#include "DTM/Foundation/Xml/XMLUtilities.h"
#include "UIFramework/Control/GlobalUtilities.h"
#include "UIFramework/Widgets/Focus.h"
#include "UIFramework/Widgets/Look.h"

#include <QKeyEvent>

#include <algorithm>
#include <utility>

namespace {

// In the tree a changed value weighs more than one that is not available.
std::int32_t ToShownState(EDataState state)
{
    return state == EDataState::Modified ? 3 : state == EDataState::NotAvailable ? 1 : std::int32_t(state);
}

}

CApplicationViewBase::CApplicationViewBase(std::int32_t viewId, IUIController& controller)
    : QScrollArea(controller.GetFrameWindow())
    , m_viewId(viewId)
    , m_controller(controller)
{
    auto* page = new QWidget;
    page->setProperty("kind", "page");
    page->setAttribute(Qt::WA_StyledBackground);
    setWidget(page);
    // The page fills a larger window but does not shrink below its minimum size; from there on the
    // area scrolls.
    setWidgetResizable(true);
    setFocusPolicy(Qt::NoFocus);
}

void CApplicationViewBase::OnUpdateUI(std::int32_t, const _bstr_t&) { }

void CApplicationViewBase::SetOld(bool isOld)
{
    // The flag changes before the call, so an override of OnAgeChanged already sees the new age
    // through IsOld.
    if (std::exchange(m_isOld, isOld) != isOld)
        OnAgeChanged();
}

bool CApplicationViewBase::AddControl(std::unique_ptr<IFdtControl>&& control)
{
    // try_emplace leaves the pointer untouched when the id is taken, so the caller still owns the
    // field; emplace might have consumed it.
    return m_controls.try_emplace(control->GetControlId(), std::move(control)).second;
}

void CApplicationViewBase::UpdateControlData(const _bstr_t& text)
{
    const IXMLDOMDocument2Ptr document = CGlobalUtilities::CreateDocumentFromText(text);
    if (!document)
        return;
    for (const auto& [id, control] : m_controls) {
        LogFailureOf(u"A field could not take its data.", HERE, [&] {
            // The quotes around the tag come from QuoteForQuery; the expression below adds none.
            const _bstr_t tag = Platform::QuoteForQuery(ToBstr(control->GetTag()));
            if (const auto element = document->selectSingleNode(u"//ControlData[@tag=" + tag + u"]"))
                control->UpdateFromControlData(element);
        });
    }
    ArrangeControls();
}

void CApplicationViewBase::RefreshControls()
{
    for (const auto& [id, control] : m_controls)
        control->ApplyEditability();
}

_bstr_t CApplicationViewBase::GetListOfControls() const
{
    CXMLDocumentBuilder builder;
    builder.AddElement(u"ListOfControls");
    builder.SetAttribute(u"id", CConversions::ToString(std::uint32_t(m_viewId)));
    for (const auto& [id, control] : m_controls) {
        builder.AddElement(u"Control");
        builder.SetAttribute(u"tag", ToBstr(control->GetTag()));
        builder.MoveToParent();
    }
    return builder.GetXML();
}

void CApplicationViewBase::UpdateViewState()
{
    auto highest = EDataState::Normal;
    for (const auto& [id, control] : m_controls)
        highest = std::max(highest, control->GetDataState());
    SetState(highest);
}

void CApplicationViewBase::SetState(EDataState state)
{
    // m_state keeps the number for the tree, not the EDataState, so comparisons have to go through
    // ToShownState, as in HasEntries.
    const std::int32_t shown = ToShownState(state);
    if (shown == m_state)
        return;
    m_state = shown;
    m_controller.OnViewStateChanged(m_viewId);
}

bool CApplicationViewBase::HasEntries() const
{
    return m_state == ToShownState(EDataState::Modified) || m_state == ToShownState(EDataState::Error);
}

bool CApplicationViewBase::focusNextPrevChild(bool next)
{
    // Qt also calls this when the focused widget is disabled or hidden, to find a successor. That
    // is no step of the user, so the last branch goes past QScrollArea, which would scroll the new
    // widget into view.
    const QWidget* from = window()->focusWidget();
    const bool isMovedByUser = from == nullptr || (from->isEnabled() && from->isVisible());
    if (isEnabled() && isVisible() && isMovedByUser)
        return QScrollArea::focusNextPrevChild(next);
    const CProgramFocus scope(*this);
    return QWidget::focusNextPrevChild(next); // without scrolling the page away from under the mouse
}

void CApplicationViewBase::keyPressEvent(QKeyEvent* event)
{
    if (event->key() == Qt::Key_F1)
        m_controller.ShowHelp(m_viewId);
    else
        QScrollArea::keyPressEvent(event);
}
