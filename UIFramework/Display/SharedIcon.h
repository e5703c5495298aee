#pragma once

#include "UIFramework/Display/SharedIcons.h"

#include <QWidget>

// A place for one of the shared icons; empty until one is set.
class CSharedIcon : public QWidget {
public:
    using QWidget::QWidget;

    void SetIcon(int id)
    {
        if (id == m_id)
            return;
        m_id = id;
        update();
    }
    int GetIcon() const { return m_id; }

protected:
    void paintEvent(QPaintEvent* event) override;

private:
    int m_id = CSharedIcons::InStep;
};
