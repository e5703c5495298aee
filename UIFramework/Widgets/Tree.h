#pragma once

#include "UIFramework/Widgets/Field.h"

#include <QTreeWidget>

// A tree of texts with an icon behind each.
class CTree : public CField<QTreeWidget> {
public:
    explicit CTree(QWidget* parent = nullptr);

    // Another item was selected, by the user or the program. Deleting items never tells, and leaves none selected when
    // the selected one went.
    CNotice<QTreeWidgetItem*> onSelect { this };

    void Select(QTreeWidgetItem* item) { setCurrentItem(item); }
    void DeleteItem(QTreeWidgetItem* item);
    void DeleteAllItems();

    void clear() = delete;

protected:
    void focusInEvent(QFocusEvent* event) override;
    void wheelEvent(QWheelEvent* event) override;
};
