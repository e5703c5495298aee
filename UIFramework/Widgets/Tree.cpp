/*
 * Sets up a tree of one column whose delegate draws each icon to the right and shows a cut text as
 * its tip. A new current item reaches the owner through onSelect, while both ways of deleting
 * block the signals first.
 */
#include "UIFramework/Widgets/Tree.h"

#include "UIFramework/Widgets/Tips.h"

#include <QHeaderView>
#include <QHelpEvent>
#include <QSignalBlocker>
#include <QStyledItemDelegate>
#include <QToolTip>

#include <memory>

namespace {

// The icon stands at the right edge, so that the texts never jump. A text that is cut has itself as tip.
class IconBehindText final : public QStyledItemDelegate {
public:
    using QStyledItemDelegate::QStyledItemDelegate;

protected:
    void initStyleOption(QStyleOptionViewItem* option, const QModelIndex& index) const override
    {
        QStyledItemDelegate::initStyleOption(option, index);
        option->decorationPosition = QStyleOptionViewItem::Right;
        option->decorationAlignment = Qt::AlignRight | Qt::AlignVCenter;
        // Tells the icon that the row is dark.
        const QStyle::State dark = QStyle::State_Selected | QStyle::State_HasFocus;
        // The style draws an icon's On picture for State_Open. The flag is also cleared here,
        // since the view sets it for expanded branches.
        option->state.setFlag(QStyle::State_Open, (option->state & dark) == dark);
    }
    bool helpEvent(QHelpEvent* event, QAbstractItemView* view, const QStyleOptionViewItem& option,
        const QModelIndex& index) override
    {
        // The hint is the width that the whole item needs: 180 in a cell of 150 is cut.
        const bool isCut = sizeHint(option, index).width() > option.rect.width();
        if (event->type() != QEvent::ToolTip || !isCut || index.data(Qt::ToolTipRole).isValid())
            return QStyledItemDelegate::helpEvent(event, view, option, index);
        QToolTip::showText(event->globalPos(), FormatTip(index.data().toString()), view);
        return true;
    }
};

}

CTree::CTree(QWidget* parent)
    : CField(parent)
{
    setHeaderHidden(true);
    setColumnCount(1);
    setIndentation(11);
    setIconSize(QSize(16, 16));
    setItemDelegate(new IconBehindText(this));
    header()->setStretchLastSection(true);
    connect(this, &QTreeWidget::currentItemChanged, this, [this](QTreeWidgetItem* item) {
        if (item != nullptr)
            onSelect(item);
    });
}

void CTree::DeleteItem(QTreeWidgetItem* item)
{
    const QSignalBlocker blocker(this);
    auto* selected = currentItem();
    // The selection is also lost when an ancestor goes: with B below A selected, deleting A
    // selects nothing.
    for (auto* ancestor = selected; ancestor != nullptr; ancestor = ancestor->parent()) {
        if (ancestor == item)
            selected = nullptr;
    }
    // Must come before the deletion, or the view would choose a neighbour of the removed item by
    // itself.
    setCurrentItem(selected);
    // Declared after the blocker and so destroyed before it: the item and its children go while
    // the signals are still blocked.
    const std::unique_ptr<QTreeWidgetItem> owned(item);
}

void CTree::DeleteAllItems()
{
    const QSignalBlocker blocker(this);
    QTreeWidget::clear();
}

// Unlike that of a field, its wheel changes nothing.
void CTree::wheelEvent(QWheelEvent* event) { QTreeWidget::wheelEvent(event); }

void CTree::focusInEvent(QFocusEvent* event)
{
    FocusWithoutSelecting(*this, [&] { CField::focusInEvent(event); });
}
