/*
 * Draws the icons from a table of strokes, each with a pen, a brush and a path written as text.
 * Both ways in end in CSharedIcons::Paint: a QIcon gets there through CEngine, other code calls it
 * with its own painter. Paint scales the target to 16 units and passes the strokes of the wanted
 * number to PaintStroke, which lets ReadPath turn the text into a QPainterPath at each painting.
 * No picture is stored, so a new icon needs just a number in the enumeration and rows in the
 * table.
 */
#include "UIFramework/Display/SharedIcons.h"

#include "UIFramework/Widgets/Look.h"

#include <QIconEngine>
#include <QPainter>
#include <QPainterPath>

#include <algorithm>

namespace {

const QColor Orange(0xE0, 0x7A, 0x12);
const QColor Yellow(0xF2, 0xC4, 0x0F);

// One stroke of an icon. The path: M x y, L x y, C with three points, O with centre and radius, R with corner, size and
// radius of the corners. A letter stands in the middle.
struct SStroke {
    // One of the EIcon numbers. Several rows may share it and then make up one picture.
    int icon;
    // Null draws no outline. A pointer serves here because the address of a colour is a constant
    // expression even where the colour itself is not, and the table is constexpr.
    const QColor* pen;
    // Null leaves the shape unfilled. For a letter it has no effect.
    const QColor* brush;
    // Exactly one blank has to stand between words, since a second one would make an empty word
    // that is read as a number or an operation.
    const char* path;
    // In the icon's units, so it grows with the place that is painted.
    double width = 1.5;
};

using namespace Colours;

// Corner at 1 1, size 14 by 14, corners of radius 2.5: one unit stays free on each side.
constexpr char Tag[] = "R 1 1 14 14 2.5";
constexpr char Disc[] = "O 8 8 7";
constexpr char Cylinder[] = "M 3 4 C 3 1.8 13 1.8 13 4 C 13 6.2 3 6.2 3 4 L 3 12 C 3 14.2 13 14.2 13 12 L 13 4";
// The outline stops at 6 13.2 and at 11.2 6, which leaves the lower right corner free for the
// padlock.
constexpr char LockedCylinder[] = "M 1.8 3.4 C 1.8 1.2 11.2 1.2 11.2 3.4 C 11.2 5.6 1.8 5.6 1.8 3.4 L 1.8 11 C 1.8 "
                                  "12.4 4 13 6 13.2 M 11.2 3.4 L 11.2 6";
constexpr char Box[] = "R 3 2 10 12 1.5 M 6 5 L 10 5";
// Open at the lower right like the locked cylinder, here for the padlock or for the dot of
// ChangedInDevice.
constexpr char CutBox[] = "M 6.5 13.2 L 3.3 13.2 C 2.4 13.2 1.8 12.6 1.8 11.7 L 1.8 3.5 C 1.8 2.6 2.4 2 3.3 2 L 9.7 2 "
                          "C 10.6 2 11.2 2.6 11.2 3.5 L 11.2 6 M 4.8 5 L 8.2 5";
constexpr char Padlock[] = "R 8 9 7.5 6 0.8";
// Both ends lie at y = 9, the upper edge of Padlock, so the two have to be moved together.
constexpr char Shackle[] = "M 9.8 9 L 9.8 8 C 9.8 5.6 13.7 5.6 13.7 8 L 13.7 9";
constexpr char Speaker[] = "M 1.5 5.5 L 4 5.5 L 8 2.3 L 8 13.7 L 4 10.5 L 1.5 10.5 L 1.5 5.5";

// Painted in this order.
constexpr SStroke Strokes[] = {
    { CSharedIcons::Aborted, &Alarm, &Alarm, "O 2.2 8 1.6 O 13.8 8 1.6", 1 },
    { CSharedIcons::Aborted, &Alarm, nullptr, "M 6 6 L 10 10 M 10 6 L 6 10 M 3 8 L 4.6 8 M 11.4 8 L 13 8" },
    { CSharedIcons::Disconnected, &Soft, nullptr, "O 2.6 8 1.7 O 13.4 8 1.7" },
    { CSharedIcons::GoingOffline, &Accent, &Accent, "O 2.2 8 1.6 O 13.8 8 1.6", 1 },
    { CSharedIcons::GoingOffline, &Accent, nullptr, "M 9.4 4.8 L 6.2 8 L 9.4 11.2", 1.8 },
    { CSharedIcons::GoingOnline, &Accent, &Accent, "O 2.2 8 1.6 O 13.8 8 1.6", 1 },
    { CSharedIcons::GoingOnline, &Accent, nullptr, "M 6.6 4.8 L 9.8 8 L 6.6 11.2", 1.8 },
    { CSharedIcons::Connected, &Good, &Good, "O 2.2 8 1.6 O 13.8 8 1.6", 1 },
    { CSharedIcons::Connected, &Good, nullptr, "M 3 8 L 13 8", 1.8 },
    { CSharedIcons::DataSet, &Soft, nullptr, Cylinder },
    { CSharedIcons::DataSetLocked, &Soft, nullptr, LockedCylinder },
    { CSharedIcons::DataSetLocked, nullptr, &Ink, Padlock },
    { CSharedIcons::DataSetLocked, &Ink, nullptr, Shackle, 1.3 },
    { CSharedIcons::Device, &Soft, nullptr, Box },
    { CSharedIcons::DeviceLocked, &Soft, nullptr, CutBox },
    { CSharedIcons::DeviceLocked, nullptr, &Ink, Padlock },
    { CSharedIcons::DeviceLocked, &Ink, nullptr, Shackle, 1.3 },
    { CSharedIcons::Maintenance, nullptr, &Accent, Tag },
    { CSharedIcons::Maintenance, &Card, nullptr, "M" },
    { CSharedIcons::Failure, nullptr, &Alarm, Tag },
    { CSharedIcons::Failure, &Card, nullptr, "F" },
    { CSharedIcons::FunctionCheck, nullptr, &Orange, Tag },
    { CSharedIcons::FunctionCheck, &Ink, nullptr, "C" },
    { CSharedIcons::DirectMode, &Accent, nullptr, "M 1 8 L 6.5 8 M 4.2 5.4 L 6.8 8 L 4.2 10.6" },
    { CSharedIcons::DirectMode, &Soft, nullptr, "R 9.5 2.2 5 11.6 1.2" },
    { CSharedIcons::Exchanging, &Accent, nullptr, "M 4.8 13.5 L 4.8 2.5 M 2 5.3 L 4.8 2.5 L 7.6 5.3" },
    { CSharedIcons::Exchanging, &Accent, nullptr, "M 11.2 2.5 L 11.2 13.5 M 8.4 10.7 L 11.2 13.5 L 14 10.7" },
    { CSharedIcons::ShowTree, &Soft, nullptr, "R 1.5 2.5 13 11 1.2 M 6 2.5 L 6 13.5 M 9.2 5.8 L 11.4 8 L 9.2 10.2" },
    { CSharedIcons::HideTree, &Soft, nullptr, "R 1.5 2.5 13 11 1.2 M 6 2.5 L 6 13.5 M 11.4 5.8 L 9.2 8 L 11.4 10.2" },
    { CSharedIcons::NotAvailable, &Off, nullptr, "O 8 8 6.2 M 3.8 12.2 L 12.2 3.8" },
    { CSharedIcons::Rejected, nullptr, &Alarm, Disc },
    { CSharedIcons::Rejected, &Card, nullptr, "M 8 4.2 L 8 8.6 M 8 11.6 L 8 11.7", 2 },
    { CSharedIcons::Changed, &Accent, nullptr,
        "M 2.5 13.5 L 3.4 10.2 L 11.2 2.6 L 13.6 5 L 5.8 12.7 L 2.5 13.5 M 9.6 4.2 L 12 6.6" },
    { CSharedIcons::OutOfSpecification, nullptr, &Yellow, Tag },
    { CSharedIcons::OutOfSpecification, &Ink, nullptr, "S" },
    { CSharedIcons::Good, nullptr, &Good, Disc },
    { CSharedIcons::Good, &Card, nullptr, "M 4.6 8.2 L 7 10.6 L 11.4 5.6", 2 },
    { CSharedIcons::ChangedInDevice, &Soft, nullptr, CutBox },
    { CSharedIcons::ChangedInDevice, nullptr, &WarningText, "O 11.6 11.4 3.4" },
    { CSharedIcons::Help, &Soft, nullptr, "O 8 8 6.7" },
    { CSharedIcons::Help, &Soft, nullptr,
        "M 6 6.6 C 6 3.8 10.2 3.8 10.2 6.5 C 10.2 8 8.1 8 8.1 9.4 M 8.1 11.6 L 8.1 11.7" },
    { CSharedIcons::Print, &Soft, nullptr,
        "M 4.5 5.5 L 4.5 2 L 11.5 2 L 11.5 5.5 M 4.5 11.5 L 2 11.5 L 2 5.5 L 14 5.5 L 14 11.5 L 11.5 11.5 "
        "M 4.5 9 L 11.5 9 L 11.5 14 L 4.5 14 L 4.5 9" },
    { CSharedIcons::SoundOn, &Accent, &Accent, Speaker, 1 },
    { CSharedIcons::SoundOn, &Accent, nullptr,
        "M 10.4 5.6 C 11.8 7 11.8 9 10.4 10.4 M 12.4 3.6 C 15 6.2 15 9.8 12.4 12.4" },
    { CSharedIcons::SoundOff, &Soft, &Soft, Speaker, 1 },
    { CSharedIcons::SoundOff, &Soft, nullptr, "M 10.6 6 L 14.6 10 M 14.6 6 L 10.6 10" },
    { CSharedIcons::Back, &Ink, nullptr, "M 13.5 8 L 3 8 M 7 4 L 3 8 L 7 12", 1.8 },
    { CSharedIcons::Dashboard, &Soft, nullptr, "M 1.5 12 C 1.5 1.8 14.5 1.8 14.5 12 L 1.5 12" },
    { CSharedIcons::Dashboard, &Accent, nullptr, "M 8 11.4 L 10.6 6.4", 1.8 },
    { CSharedIcons::Current, &Accent, nullptr, "M 2.5 8.5 L 6.5 12.5 L 13.5 4", 2.6 },
};

// Walks through the words with one shared index, and each operation takes as many numbers as it
// needs: "O 8 8 7" reads the centre 8 8, then the radius 7. Paths have to be complete, because the
// numbers are fetched without a look at the end.
QPainterPath ReadPath(const char* text)
{
    QPainterPath path;
    const QList<QByteArray> words = QByteArray(text).split(' ');
    qsizetype next = 0;
    const auto number = [&] { return words[next++].toDouble(); };
    const auto point = [&] {
        // x is read in a statement of its own, because C++ does not fix the order in which the
        // arguments of a call are evaluated.
        const double x = number();
        return QPointF(x, number());
    };
    while (next < words.size()) {
        const char operation = words[next++][0];
        // Each operation begins with a point: a target, a control point, a centre or a corner.
        const QPointF first = point();
        if (operation == 'M') {
            path.moveTo(first);
        } else if (operation == 'L') {
            path.lineTo(first);
        } else if (operation == 'C') {
            // Read before the call for the same reason, so that just the last point is read among
            // the arguments.
            const QPointF second = point();
            path.cubicTo(first, second, point());
        } else if (operation == 'O') {
            const double radius = number();
            path.addEllipse(first, radius, radius);
        } else {
            // Whatever is not M, L, C or O is taken as R.
            const QPointF size = point();
            const double radius = number();
            path.addRoundedRect(QRectF(first, QSizeF(size.x(), size.y())), radius, radius);
        }
    }
    return path;
}

void PaintStroke(QPainter& painter, const SStroke& stroke, bool isOnDark)
{
    // On a dark ground every pen becomes Card while brushes keep their colours, so the filled Tag
    // and Disc look as before. A stroke without a pen stays without one.
    const QColor* colour = isOnDark && stroke.pen != nullptr ? &Card : stroke.pen;
    const QPen pen
        = colour != nullptr ? QPen(*colour, stroke.width, Qt::SolidLine, Qt::RoundCap, Qt::RoundJoin) : QPen(Qt::NoPen);
    painter.setPen(pen);
    painter.setBrush(stroke.brush != nullptr ? QBrush(*stroke.brush) : QBrush(Qt::NoBrush));
    // A path of one character, such as "F", ends at index 1 and is written as text; a longer one
    // is drawn. It must not be empty.
    if (stroke.path[1] != '\0')
        return painter.drawPath(ReadPath(stroke.path));
    // The letter's own height is centred, not that of its line.
    painter.setFont(GetLookFont(12, true));
    const QFontMetricsF metrics(painter.font());
    const QString letter = QString::fromLatin1(stroke.path);
    // The text is placed by its baseline, half the capital height below the middle: a letter 9
    // units high reaches from 3.5 to 12.5.
    painter.drawText(QPointF(8 - metrics.horizontalAdvance(letter) / 2, 8 + metrics.capHeight() / 2), letter);
}

// Lets a QIcon paint the picture afresh at the size it is asked for. The number is its whole
// state, so a clone needs nothing else.
class CEngine final : public QIconEngine {
public:
    explicit CEngine(int id)
        : m_id(id)
    {
    }

    void paint(QPainter* painter, const QRect& place, QIcon::Mode mode, QIcon::State state) override
    {
        // The opacity of the disabled look must not reach what the caller paints next.
        painter->save();
        if (mode == QIcon::Disabled)
            painter->setOpacity(0.4);
        CSharedIcons::Paint(*painter, place, m_id, mode == QIcon::Selected && state == QIcon::On);
        painter->restore();
    }
    QPixmap pixmap(const QSize& size, QIcon::Mode mode, QIcon::State state) override
    {
        QPixmap picture(size);
        // A new pixmap has undefined content, and the strokes do not cover all of it.
        picture.fill(Qt::transparent);
        QPainter painter(&picture);
        paint(&painter, QRect(QPoint(), size), mode, state);
        return picture;
    }
    QIconEngine* clone() const override { return new CEngine(m_id); }

private:
    int m_id;
};

}

QIcon CSharedIcons::GetIcon(int id)
{
    // InStep has no strokes and is still valid, so it is tested apart: it gives an icon that
    // paints nothing, not a null one.
    const bool exists = id == InStep || std::any_of(std::begin(Strokes), std::end(Strokes), [&](const SStroke& stroke) {
        return stroke.icon == id;
    });
    // The QIcon takes over the engine and deletes it.
    return exists ? QIcon(new CEngine(id)) : QIcon();
}

void CSharedIcons::Paint(QPainter& painter, const QRectF& place, int id, bool isOnDark)
{
    painter.save();
    painter.setRenderHint(QPainter::Antialiasing);
    painter.translate(place.topLeft());
    // A place of 24 by 24 gives the factor 1.5, and a pen of 2 becomes 3 wide. One that is not
    // square stretches the picture.
    painter.scale(place.width() / 16, place.height() / 16);
    // The order of the table decides what lies on top: for Failure, Tag comes before the "F",
    // which it would otherwise cover.
    for (const SStroke& stroke : Strokes) {
        if (stroke.icon == id)
            PaintStroke(painter, stroke, isOnDark);
    }
    painter.restore();
}
