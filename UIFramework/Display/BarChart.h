#pragma once

#include <QString>
#include <QWidget>

#include <vector>

// Parts of a whole in percent, one bar for each. Their bands divide 0 to 100.
class CBarChart : public QWidget {
public:
    explicit CBarChart(QWidget* parent = nullptr, std::size_t count = 16);

    void SetBars(std::vector<double> values);
    const std::vector<double>& GetBars() const { return m_values; }
    void Reset() { SetBars(std::vector<double>(m_values.size())); }
    void SetTitles(const QString& horizontal, const QString& vertical);

protected:
    void paintEvent(QPaintEvent* event) override;

private:
    std::vector<double> m_values;
    QString m_horizontalTitle;
    QString m_verticalTitle;
};
