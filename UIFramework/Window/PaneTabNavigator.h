#pragma once

#include <vector>

class QWidget;

// Where the Tab key leads in a user interface: through the fields of its panes, from pane to pane and round. Hidden
// panes and disabled fields are passed over.
class CPaneTabNavigator {
public:
    void SetPanes(std::vector<QWidget*> panes) { m_panes = std::move(panes); }

    // False when there is nowhere to go.
    bool MoveFocus(const QWidget* from, bool forward) const;

private:
    std::vector<QWidget*> m_panes;
};
