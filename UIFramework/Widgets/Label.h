#pragma once

#include "UIFramework/Widgets/Notice.h"

#include <QLabel>

// A line of text as it stands, never taken for markup. What does not fit ends in "…", with the whole text as tip.
class CLabel : public QLabel {
public:
    explicit CLabel(QWidget* parent = nullptr, const QString& text = {});

    CNotice<> onClick { this };

protected:
    void paintEvent(QPaintEvent* event) override;
    bool event(QEvent* event) override;
    void mouseReleaseEvent(QMouseEvent* event) override;

private:
    bool IsCut() const;
};
