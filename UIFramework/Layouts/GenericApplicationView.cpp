/*
 * Shows the fields of a page on a card, with a divider if wanted. The constructor makes both
 * without showing them, Add collects the fields, and ArrangeControls passes them to the layout
 * manager and fits card, page and divider to its answer. It has to run after the last Add.
 */
#include "UIFramework/Layouts/GenericApplicationView.h"

#include <QGroupBox>

namespace {

// The fields stand on a white card.
constexpr int CardMargin = 9;
constexpr int CardPadding = 12;

}

CGenericApplicationView::CGenericApplicationView(
    std::int32_t viewId, IUIController& controller, LayoutManager manager, bool hasDivider)
    : CApplicationViewBase(viewId, controller)
    , m_manager(manager)
    , m_card(new QGroupBox(&GetPage()))
{
    m_card->hide();
    if (!hasDivider)
        return;
    m_divider = new QWidget(&GetPage());
    m_divider->setProperty("kind", "lines");
    m_divider->setAttribute(Qt::WA_StyledBackground);
    m_divider->resize(0, 0);
}

void CGenericApplicationView::Add(std::unique_ptr<IFdtControl> control)
{
    // Taken before the move empties the pointer, and kept only if AddControl accepts the control;
    // m_items does not own it.
    ILayoutItem* item = control.get();
    if (AddControl(std::move(control)))
        m_items.push_back(item);
}

void CGenericApplicationView::ArrangeControls()
{
    if (m_manager == nullptr)
        return;
    const SArrangement arrangement = m_manager(m_items);
    const QPoint corner(CardMargin, CardMargin);
    // The card starts at 9 and ends 12 beyond the extent: 300 by 200 gives a card of 303 by 203
    // and a page of at least 321 by 221, with 9 left on every side.
    const QSize card = arrangement.extent + QSize(CardPadding - CardMargin, CardPadding - CardMargin);
    m_card->setGeometry(QRect(corner, card));
    m_card->setVisible(!m_items.empty());
    GetPage().setMinimumSize(card + QSize(2 * CardMargin, 2 * CardMargin));
    if (m_divider != nullptr)
        m_divider->setGeometry(arrangement.divider);
}
