#pragma once

#include "UIFramework/Widgets/Field.h"

#include <QRadioButton>

// One of several options that exclude each other: those of the same parent and group, when the user picks one. What the
// program sets changes nothing else, so that a group may stand without any.
class COptionButton : public CField<QRadioButton> {
public:
    explicit COptionButton(QWidget* parent = nullptr, int group = 0);

    CNotice<> onClick { this }; // by the user; setChecked is not told

    // For one that acts at once: the arrow keys then only go past it, and the space bar picks it.
    void PickBySpaceOnly() { m_isPickedByArrows = false; }

protected:
    void nextCheckState() override;
    void keyPressEvent(QKeyEvent* event) override;

private:
    QList<COptionButton*> FindGroup() const;
    void PickNeighbour(int step);

    int m_group;
    bool m_isPickedByArrows = true;
};
