#pragma once

#include <QString>
#include <QWidget>

#include <vector>

// Parts of a whole in percent, one bar for each, between the edges of their bands.
class CBarChart : public QWidget {
public:
    explicit CBarChart(QWidget* parent = nullptr, std::size_t count = 16);

    void SetBars(std::vector<double> values);
    const std::vector<double>& GetBars() const { return m_values; }
    void Reset() { SetBars(std::vector<double>(m_values.size())); }
    // The band of the first bar begins at the minimum, that of the last one ends at the maximum.
    void SetScale(double minimum, double maximum);
    void SetTitles(const QString& horizontal, const QString& vertical);

protected:
    void paintEvent(QPaintEvent* event) override;

private:
    std::vector<double> m_values;
    double m_minimum = 0;
    double m_maximum = 100;
    QString m_horizontalTitle;
    QString m_verticalTitle;
};
