#pragma once

#include "UIFramework/Widgets/Notice.h"

#include <QWidget>

struct STravel {
    double minimum = -10;
    double maximum = 110;
    double value = 0;
    bool isSetpoint = false; // else a position

    friend bool operator==(const STravel&, const STravel&) = default;
};

// An upright bar with a scale. While entry is allowed, the user drags its value.
class CTravelBar : public QWidget {
public:
    using QWidget::QWidget;

    CNotice<double> onDrag { this }; // the value under the mouse, while it moves; the bar shows it already
    CNotice<double> onRelease { this };

    void Set(const STravel& travel);
    const STravel& Get() const { return m_travel; }
    void SetValue(double value);
    void AllowEntry(bool isAllowed);
    bool IsDragged() const { return m_isDragged; }

protected:
    void paintEvent(QPaintEvent* event) override;
    void mousePressEvent(QMouseEvent* event) override;
    void mouseMoveEvent(QMouseEvent* event) override;
    void mouseReleaseEvent(QMouseEvent* event) override;
    void hideEvent(QHideEvent*) override { m_isDragged = false; } // the release won't come here

private:
    double GetY(double value) const;
    double GetValueAt(double y) const;

    STravel m_travel;
    bool m_isEntryAllowed = false;
    bool m_isDragged = false;
};
