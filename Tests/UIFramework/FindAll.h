#pragma once

#include <QWidget>

#include <vector>

// The toolkit's own search takes all widgets for one that has no name in its tables.
template <class Widget> std::vector<Widget*> FindAll(const QWidget& parent)
{
    std::vector<Widget*> found;
    for (QWidget* child : parent.findChildren<QWidget*>()) {
        if (auto* widget = dynamic_cast<Widget*>(child))
            found.push_back(widget);
    }
    return found;
}
