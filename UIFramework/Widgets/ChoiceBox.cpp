/*
 * Tells the user's choices from the program's by m_known, the index last told or set: after
 * Select(2), picking item 2 again stays silent.
 */
#include "UIFramework/Widgets/ChoiceBox.h"

#include "UIFramework/Widgets/Look.h"

#include <QPainter>

CChoiceBox::CChoiceBox(QWidget* parent)
    : CField(parent)
{
    setInsertPolicy(NoInsert);
    setMaxVisibleItems(7);
    connect(this, &QComboBox::activated, this, [this](int index) {
        if (index == m_known)
            return;
        // Set before the notice, so that a handler's own Select or AllowSameChoice lasts.
        m_known = index;
        onSelect();
    });
    connect(this, &QComboBox::editTextChanged, this, [this] {
        if (isEditable() && hasFocus())
            onEdit();
    });
}

void CChoiceBox::SetItems(const QStringList& items)
{
    clear();
    QComboBox::addItems(items);
    // The toolkit makes the first item added to an empty list current; this takes that back.
    Select(-1);
}

void CChoiceBox::AddItem(const QString& text)
{
    const int selected = currentIndex();
    QComboBox::addItem(text);
    Select(selected);
}

void CChoiceBox::Select(int index)
{
    m_known = index >= 0 && index < count() ? index : -1;
    QComboBox::setCurrentIndex(m_known);
}

void CChoiceBox::paintEvent(QPaintEvent* event)
{
    QComboBox::paintEvent(event);
    QPainter painter(this);
    DrawChevron(painter, QRectF(width() - 17, (height() - 16) / 2.0, 16, 16), true, isEnabled());
}
