/*
 * Holds a range with a value and shows them as a thermometer; a value of NaN leaves the column
 * out.
 */
#pragma once

#include <QWidget>

struct STemperature {
    double minimum = -20;
    double maximum = 80;
    double value = 0;

    friend bool operator==(const STemperature&, const STemperature&) = default;
};

class CThermometer : public QWidget {
public:
    using QWidget::QWidget;

    void Set(const STemperature& temperature);
    const STemperature& Get() const { return m_temperature; }

protected:
    void paintEvent(QPaintEvent* event) override;

private:
    STemperature m_temperature;
};
