#pragma once

#include "UIFramework/Widgets/Field.h"

#include <QComboBox>
#include <QStringList>

// One of a list of texts. Nothing is chosen until the program or the user chooses.
class CChoiceBox : public CField<QComboBox> {
public:
    explicit CChoiceBox(QWidget* parent = nullptr);

    CNotice<> onSelect { this }; // the user chose another item
    CNotice<> onEdit { this }; // the user typed into an editable one

    void SetItems(const QStringList& items);
    void AddItem(const QString& text);
    // -1 or an index outside: none.
    void Select(int index);
    int GetSelected() const { return currentIndex(); }
    // When the user chooses the selected item once more, that is told too.
    void AllowSameChoice() { m_known = -1; }

    // These would choose an item by themselves or tell what the program did.
    void addItem(const QString&) = delete;
    void addItems(const QStringList&) = delete;
    void setCurrentIndex(int) = delete;
    void setCurrentText(const QString&) = delete;

protected:
    void paintEvent(QPaintEvent* event) override;

private:
    int m_known = -1; // what was chosen when it was last told or set
};
