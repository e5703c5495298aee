/*
 * Shows the pages as a tree and keeps three things in step: the selected entry, the active page
 * and the state icons. Selecting an entry activates its page through the controller. States come
 * either from documents, by ReadViewStates, or from the pages themselves, by ShowPageState, and
 * the mode decides which of the two has an effect. Both end in ShowState, which picks the icon.
 */
#include "UIFramework/Areas/NavigationArea.h"

#include "DTM/Foundation/Text/Conversions.h"
#include "UIFramework/Control/GlobalUtilities.h"
#include "UIFramework/Display/SharedIcons.h"
#include "UIFramework/Pages/ApplicationViewBase.h"

#include <QContextMenuEvent>
#include <QMenu>
#include <QTreeWidgetItemIterator>

#include <algorithm>

namespace {

constexpr std::uint32_t CollapseText = 31;
constexpr std::uint32_t ExpandText = 32;

// As pages tell their states: a changed value weighs more than one that is not available.
constexpr int StateIcons[] = { CSharedIcons::InStep, CSharedIcons::NotAvailable, CSharedIcons::Exchanging,
    CSharedIcons::Changed, CSharedIcons::Rejected };

}

CNavigationArea::CNavigationArea(QWidget* parent, IUIController& controller)
    : CTree(parent)
    , m_controller(controller)
{
    onSelect = [this](QTreeWidgetItem* item) { m_controller.ActivateView(GetItemData(item)->viewId); };
    // A click on the entry that is already current changes no selection, so it needs this second
    // way to its page.
    connect(this, &QTreeWidget::itemClicked, this,
        [this](const QTreeWidgetItem* item) { RunHandler(this, [&] { ReturnTo(item); }); });
}

SNavigationEntry& CNavigationArea::AddEntry(std::int32_t viewId, const QString& label, QTreeWidgetItem* parent)
{
    // The entry lives inside the tree item, so the returned reference is good only until the item
    // is deleted. The casts to SItem elsewhere rely on items being made here.
    auto* item = new SItem;
    item->entry = { viewId, item, 0, {} };
    item->setText(0, label);
    ShowState(*item, 0);
    if (parent != nullptr)
        parent->addChild(item);
    else
        addTopLevelItem(item);
    return item->entry;
}

void CNavigationArea::DeleteChildItems(QTreeWidgetItem* item)
{
    // Takes the first child each time, because the indexes of the others move down as it goes.
    while (item->childCount() > 0)
        CTree::DeleteItem(item->child(0));
}

bool CNavigationArea::DeleteItem(QTreeWidgetItem* item)
{
    // An item with children is refused; DeleteChildItems has to empty it first.
    if (item->childCount() > 0)
        return false;
    CTree::DeleteItem(item);
    return true;
}

std::vector<CNavigationArea::SItem*> CNavigationArea::GetItems() const
{
    std::vector<SItem*> items;
    // The iterator takes a non-const tree, hence the cast; nothing is changed here.
    for (QTreeWidgetItemIterator item(const_cast<CNavigationArea*>(this)); *item != nullptr; ++item)
        items.push_back(static_cast<SItem*>(*item));
    return items;
}

SNavigationEntry* CNavigationArea::FindEntryByTag(const QString& tag)
{
    const auto items = GetItems();
    const auto found = std::ranges::find(items, tag, [](const SItem* item) { return item->entry.tag; });
    return found != items.end() ? &(*found)->entry : nullptr;
}

CNavigationArea::SItem* CNavigationArea::Find(std::int32_t viewId) const
{
    const auto items = GetItems();
    // With several entries for one view, the first in tree order wins.
    const auto found = std::ranges::find(items, viewId, [](const SItem* item) { return item->entry.viewId; });
    return found != items.end() ? *found : nullptr;
}

QTreeWidgetItem* CNavigationArea::FindItemByViewId(std::int32_t viewId) const { return Find(viewId); }

SNavigationEntry* CNavigationArea::GetItemData(QTreeWidgetItem* item)
{
    return item != nullptr ? &static_cast<SItem*>(item)->entry : nullptr;
}

bool CNavigationArea::SelectView(std::int32_t viewId)
{
    QTreeWidgetItem* item = Find(viewId);
    if (item == nullptr)
        return false;
    Select(item);
    // Its page may have had the tree built anew.
    if (const auto* selected = Find(viewId))
        ReturnTo(selected);
    // True means that the entry was there at the start, even if its page has since removed it.
    return true;
}

void CNavigationArea::ReturnTo(const QTreeWidgetItem* item)
{
    const std::int32_t viewId = static_cast<const SItem*>(item)->entry.viewId;
    // If selecting has already activated the page, the ids are equal and it is not activated
    // twice. With entry 5 current and page 9 active, a click on entry 5 activates page 5.
    if (item == currentItem() && m_controller.GetActiveViewId() != viewId)
        m_controller.ActivateView(viewId);
}

void CNavigationArea::ExpandAll()
{
    expandAll();
    if (currentItem() != nullptr)
        scrollToItem(currentItem());
}

void CNavigationArea::SetMode(EMode mode)
{
    if (mode == m_mode)
        return;
    // Set before any icon is drawn, since ShowState reads it.
    m_mode = mode;
    if (mode == EMode::OfPages)
        return ShowPageStates();
    // None takes the icons away; FromDocuments shows state 0 until a document brings others.
    for (SItem* item : GetItems())
        ShowState(*item, 0);
}

void CNavigationArea::OnViewStateChanged(std::int32_t viewId)
{
    if (m_mode != EMode::OfPages)
        return;
    QTreeWidgetItem* top = Find(viewId);
    if (top == nullptr)
        return ShowPageStates();
    // Every ancestor shows the highest state below it, so a change deep down can raise or lower
    // icons up to the top. The whole branch is worked out again.
    while (top->parent() != nullptr)
        top = top->parent();
    ShowPageState(static_cast<SItem&>(*top));
}

void CNavigationArea::ReadViewStates(const _bstr_t& text)
{
    const IXMLDOMDocument2Ptr document
        = m_mode == EMode::FromDocuments ? CGlobalUtilities::CreateDocumentFromText(text) : nullptr;
    if (!document)
        return;
    const IXMLDOMNodeListPtr views = document->selectNodes(u"//ApplicationView");
    while (const IXMLDOMNodePtr view = views->nextNode()) {
        // One without numbers tells nothing.
        IgnoreFailureOf([&] {
            // Both numbers are read before either is used. A failure skips this view alone,
            // because the guard sits inside the loop.
            const auto viewId = CConversions::ToUInt32(CGlobalUtilities::GetNodeText(view, u"./@viewID"), 10);
            const auto state = CConversions::ToUInt32(CGlobalUtilities::GetNodeText(view, u"./@state"), 10);
            SetViewState(std::int32_t(viewId), std::int32_t(state));
        });
    }
}

void CNavigationArea::SetViewState(std::int32_t viewId, std::int32_t state)
{
    // Goes on after a match, so that all entries of the same view get the state. Parents are not
    // raised here.
    for (SItem* item : GetItems()) {
        if (item->entry.viewId != viewId)
            continue;
        item->entry.state = state;
        ShowState(*item, state);
    }
}

std::uint32_t CNavigationArea::GetMaxState() const
{
    std::int32_t highest = 0;
    // Looking at the top level is enough with OfPages, where ShowPageState has already carried the
    // highest state up. Starting from 0 keeps a negative state out of the unsigned result.
    for (int index = 0; index < topLevelItemCount(); ++index)
        highest = std::max(highest, static_cast<SItem*>(topLevelItem(index))->entry.state);
    return std::uint32_t(highest);
}

std::int32_t CNavigationArea::ShowPageState(SItem& item)
{
    const auto* page = m_controller.GetView(item.entry.viewId);
    // An entry without a page counts as 0. If its own page has 1 and its children come to 3 and 0,
    // the entry shows, stores and returns 3.
    std::int32_t highest = page != nullptr ? page->GetState() : 0;
    for (int index = 0; index < item.childCount(); ++index)
        highest = std::max(highest, ShowPageState(static_cast<SItem&>(*item.child(index))));
    ShowState(item, highest);
    return item.entry.state = highest;
}

void CNavigationArea::ShowPageStates()
{
    for (int index = 0; index < topLevelItemCount(); ++index)
        ShowPageState(static_cast<SItem&>(*topLevelItem(index)));
}

void CNavigationArea::ShowState(SItem& item, std::int32_t state) const
{
    // The table has icons for 0 to 4; any other state, such as 7, gets the icon of 0.
    const bool isKnown = state >= 0 && std::size_t(state) < std::size(StateIcons);
    item.setIcon(0, m_mode == EMode::None ? QIcon() : CSharedIcons::GetIcon(StateIcons[isKnown ? state : 0]));
}

void CNavigationArea::contextMenuEvent(QContextMenuEvent* event)
{
    // A menu asked for by the keyboard leaves the selection alone; the mouse first selects the
    // entry under it.
    if (auto* item = event->reason() == QContextMenuEvent::Mouse ? itemAt(event->pos()) : nullptr)
        Select(item);
    auto* menu = new QMenu(this);
    // popup returns at once, so the menu must outlive this call and deletes itself when closed.
    menu->setAttribute(Qt::WA_DeleteOnClose);
    const ITextResource& texts = m_controller.GetTextResource();
    menu->addAction(texts.GetTextById(CollapseText), this, [this] { CollapseAll(); });
    menu->addAction(texts.GetTextById(ExpandText), this, [this] { ExpandAll(); });
    menu->popup(event->globalPos());
}
