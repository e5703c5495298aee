#pragma once

#include <QWidget>

enum class ELamp { Off, On, Good, Busy, Warning, Alarm, Failed };

// A round lamp that also tells its state by a sign.
class CLamp : public QWidget {
public:
    using QWidget::QWidget;

    void SetState(ELamp state);
    ELamp GetState() const { return m_state; }

protected:
    void paintEvent(QPaintEvent* event) override;

private:
    ELamp m_state = ELamp::Off;
};
