#pragma once

#include "UIFramework/Widgets/Field.h"

#include <QListWidget>

// Lines of text, of which the user can choose one.
class CListBox : public CField<QListWidget> {
public:
    explicit CListBox(QWidget* parent = nullptr);

    CNotice<int> onSelect { this }; // the line that the user went to
    CNotice<int> onDoubleClick { this }; // or Enter

    void AddLine(const QString& text); // at the end, and brings it into view
    void RemoveLines();
    int GetSelected() const { return currentRow(); } // -1: none

protected:
    void focusInEvent(QFocusEvent* event) override;
};
