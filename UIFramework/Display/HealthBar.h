#pragma once

#include <QWidget>

// How far something has gone towards one grade of trouble, in percent. The normal grade is pale.
class CHealthBar : public QWidget {
public:
    enum class EGrade { Normal, Warning, Alarm };

    explicit CHealthBar(QWidget* parent = nullptr, EGrade grade = EGrade::Normal);

    void SetGrade(EGrade grade);
    void SetPercent(double percent);
    double GetPercent() const { return m_percent; }

protected:
    void paintEvent(QPaintEvent* event) override;

private:
    EGrade m_grade;
    double m_percent = 0;
};
