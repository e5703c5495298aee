#pragma once

#include "UIFramework/Control/AreaInterfaces.h"
#include "UIFramework/Control/UserInterface.h"
#include "UIFramework/Widgets/Tree.h"

#include <vector>

// Selecting an entry shows its page. Each entry can bear the sign of the highest state among its page and those below.
class CNavigationArea final : public CTree, public INavigationArea {
public:
    CNavigationArea(QWidget* parent, IUIController& controller);

    SNavigationEntry& AddEntry(std::int32_t viewId, const QString& label, QTreeWidgetItem* parent) override;
    void DeleteAllItems() override { CTree::DeleteAllItems(); }
    void DeleteChildItems(QTreeWidgetItem* item) override;
    bool DeleteItem(QTreeWidgetItem* item) override;
    SNavigationEntry* FindEntryByTag(const QString& tag) override;
    QTreeWidgetItem* FindItemByViewId(std::int32_t viewId) const override;
    SNavigationEntry* GetItemData(QTreeWidgetItem* item) override;
    QTreeWidgetItem* GetRootItem() const override { return topLevelItem(0); }
    QTreeWidgetItem* GetSelectedItem() const override { return currentItem(); }
    void SelectItem(QTreeWidgetItem* item) override { Select(item); }
    bool SelectView(std::int32_t viewId) override;
    void FocusTree() override { setFocus(); }
    void ExpandAll() override;
    void CollapseAll() override { collapseAll(); }

    void SetMode(EMode mode) override;
    void OnViewStateChanged(std::int32_t viewId) override;
    void ReadViewStates(const _bstr_t& document) override;
    std::uint32_t GetMaxState() const override;

protected:
    void contextMenuEvent(QContextMenuEvent* event) override;

private:
    struct SItem : QTreeWidgetItem {
        SNavigationEntry entry;
    };

    std::vector<SItem*> GetItems() const; // each before those below it
    SItem* Find(std::int32_t viewId) const;
    // The highest state among the page of the item and those below, which all show theirs.
    std::int32_t ShowPageState(SItem& item);
    void ShowPageStates();
    void SetViewState(std::int32_t viewId, std::int32_t state);
    void ShowState(SItem& item, std::int32_t state) const;
    // A page outside of the tree may be shown while the item is still the selected one.
    void ReturnTo(const QTreeWidgetItem* item);

    IUIController& m_controller;
    EMode m_mode = EMode::None;
};
