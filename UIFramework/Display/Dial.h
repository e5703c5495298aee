#pragma once

#include <QString>
#include <QWidget>

#include <array>
#include <optional>

struct SDial {
    double minimum = 0;
    double maximum = 10;
    // Between the five sections of the scale, of which the middle one is the normal one.
    std::array<double, 4> boundaries { 1, 2, 7, 8 };
    std::optional<double> value; // none: the sensor is not there
    QString valueText;
    QString unit;

    friend bool operator==(const SDial&, const SDial&) = default;
};

// A round scale with a pointer and its value as text.
class CDial : public QWidget {
public:
    using QWidget::QWidget;

    void Set(const SDial& dial);
    const SDial& Get() const { return m_dial; }

protected:
    void paintEvent(QPaintEvent* event) override;

private:
    // In degrees, against the clock from three o'clock.
    double GetAngle(double value) const;
    void PaintRing(QPainter& painter) const;
    void PaintMarks(QPainter& painter) const;
    void PaintPointer(QPainter& painter) const;

    SDial m_dial;
};
