/*
 * A list that reports its current row by number and takes the focus without choosing a line.
 */
#include "UIFramework/Widgets/ListBox.h"

#include "UIFramework/Widgets/Look.h"

CListBox::CListBox(QWidget* parent)
    : CField(parent)
{
    setFont(GetListFont());
    // The sheet would win over the font.
    setStyleSheet(QStringLiteral("QListView { font: 11px \"Liberation Mono\"; }"));
    connect(this, &QListWidget::currentRowChanged, this, [this](int row) {
        // The row is -1 when no line is current; onSelect never gets that.
        if (row >= 0)
            onSelect(row);
    });
    connect(this, &QListWidget::itemActivated, this, [this](QListWidgetItem* line) { onDoubleClick(row(line)); });
}

void CListBox::AddLine(const QString& text)
{
    addItem(text);
    scrollToBottom();
}

void CListBox::RemoveLines()
{
    // Keeps row changes caused by the clearing from being told.
    const QSignalBlocker blocker(this);
    clear();
}

void CListBox::focusInEvent(QFocusEvent* event)
{
    FocusWithoutSelecting(*this, [&] { CField::focusInEvent(event); });
}
