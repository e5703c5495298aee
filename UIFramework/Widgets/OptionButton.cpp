/*
 * Lets radio buttons exclude each other by parent and group number. A click, or an arrow key
 * through PickNeighbour, ends in nextCheckState, which sets the whole group before the toolkit
 * emits clicked and thus onClick.
 */
#include "UIFramework/Widgets/OptionButton.h"

#include <QKeyEvent>

COptionButton::COptionButton(QWidget* parent, int group)
    : CField(parent)
    , m_group(group)
{
    // The toolkit's own exclusion would join all groups under one parent and refuse to uncheck the
    // checked option.
    setAutoExclusive(false);
    connect(this, &QAbstractButton::clicked, this, [this] { onClick(); });
}

void COptionButton::nextCheckState()
{
    for (auto* option : FindGroup())
        option->setChecked(option == this);
}

void COptionButton::keyPressEvent(QKeyEvent* event)
{
    switch (event->key()) {
    case Qt::Key_Up:
    case Qt::Key_Left:
        return PickNeighbour(-1);
    case Qt::Key_Down:
    case Qt::Key_Right:
        return PickNeighbour(1);
    default:
        CField::keyPressEvent(event);
    }
}

QList<COptionButton*> COptionButton::FindGroup() const
{
    QList<COptionButton*> group;
    if (parentWidget() == nullptr)
        return { const_cast<COptionButton*>(this) };
    for (auto* child : parentWidget()->children()) {
        auto* option = dynamic_cast<COptionButton*>(child);
        if (option != nullptr && option->m_group == m_group)
            group.append(option);
    }
    return group;
}

void COptionButton::PickNeighbour(int step)
{
    const auto group = FindGroup();
    const auto count = group.size();
    const auto own = group.indexOf(this);
    for (qsizetype distance = 1; distance < count; ++distance) {
        // Adding count * distance keeps the sum from going negative: with three options, own 0,
        // step -1 and distance 1, (0 - 1 + 3) % 3 gives 2, the last one.
        auto* option = group[(own + step * distance + count * distance) % count];
        if (!option->isEnabled() || !option->isVisible())
            continue;
        option->setFocus(Qt::TabFocusReason);
        if (option->m_isPickedByArrows)
            option->click();
        return;
    }
}
