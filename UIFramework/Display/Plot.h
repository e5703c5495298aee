#pragma once

#include <QColor>
#include <QPointF>
#include <QString>
#include <QWidget>

#include <memory>
#include <optional>
#include <vector>

struct SPlotAxis {
    QString title;
    double minimum = 0;
    double span = 100;
    bool isShown = true;

    void Include(double value); // goes on until the next ten, when it must
};

struct SPlotLine {
    QColor colour;
    double width = 2;
    Qt::PenStyle style = Qt::SolidLine;
};

namespace PlotLines {
inline const SPlotLine Setpoint { QColor(0x1F, 0x29, 0x33), 1.5 };
inline const SPlotLine Position { QColor(0x1B, 0x5E, 0x9E), 2.5 };
inline const SPlotLine Result { QColor(0x9C, 0x45, 0x08), 2 };
inline const SPlotLine StepStart { QColor(0x52, 0x61, 0x6F), 1.5, Qt::DashLine };
inline const SPlotLine Third { QColor(0xD0, 0x7A, 0x00), 2 };
inline const SPlotLine Fourth { QColor(0x00, 0x80, 0x7A), 2 };
inline const SPlotLine Fifth { QColor(0x8B, 0x4A, 0x9E), 2, Qt::DashLine };
inline const SPlotLine Sixth { QColor(0x58, 0xA6, 0xDB), 2, Qt::DashLine };
inline const SPlotLine Seventh { QColor(0xA3, 0x3B, 0x2A), 2, Qt::DotLine };
inline const SPlotLine Eighth { QColor(0x7C, 0x8A, 0x97), 2, Qt::DotLine };
}

struct SPlotChannel {
    QString name; // by which files find it again
    QString title; // in the legend
    SPlotLine line;
    std::size_t axis = 0; // among the plot's vertical ones
    bool isShown = true; // also in the legend
    // In the order of drawing. One whose y is no number (NaN) is a gap: the points around it are not joined.
    std::vector<QPointF> points {};

    // Of the line at x; none before the first and behind the last point, and in a gap.
    std::optional<double> FindValue(double x) const;
};

struct SPlotNote {
    QPointF place; // in the units of the first vertical axis
    QString text;
};

// Curves over a common axis. The page changes the data and then asks for a repaint.
class CPlot : public QWidget {
public:
    explicit CPlot(QWidget* parent = nullptr);

    QString title;
    SPlotAxis horizontal;
    std::vector<SPlotAxis> vertical { SPlotAxis() }; // the first stands at the left, the others at the right
    std::vector<SPlotNote> notes;
    QString fileKind; // a plot opens no files of another kind
    bool hasFixedRanges = false; // that no file holds or changes

    // Stays where it is for the life of the plot.
    SPlotChannel& AddChannel(const QString& name, const SPlotLine& line, std::size_t axis = 0);
    SPlotChannel* FindChannel(const QString& name) const; // null: none
    const std::vector<std::unique_ptr<SPlotChannel>>& GetChannels() const { return m_channels; }
    // Takes away all points and notes.
    void ClearData();

    // The points, notes, titles and ranges. Loading fills the channels of the same names and empties the others; a file
    // that cannot be used changes nothing. Both answer false when they fail.
    bool Save(const QString& path) const;
    bool Load(const QString& path);
    QByteArray WriteFile() const; // what Save puts there

protected:
    void paintEvent(QPaintEvent* event) override;

private:
    std::vector<std::unique_ptr<SPlotChannel>> m_channels;
};
