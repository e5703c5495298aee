/*
 * Measures the direct children of a page and returns a line of text for each flaw in their layout.
 * A single pass compares a field with the page's rectangle, then its text with its own room, then
 * its place with the fields accepted before it, so that an overlapping pair is reported once.
 * Group boxes are skipped entirely, neither measured nor remembered.
 */
#include "Tests/UIFramework/PageFlaws.h"

#include <QAbstractButton>
#include <QGroupBox>
#include <QLabel>
#include <QPushButton>

namespace {

QString Describe(const QWidget& field)
{
    const QRect place = field.geometry();
    QString text;
    if (const auto* label = dynamic_cast<const QLabel*>(&field))
        text = label->text();
    else if (const auto* button = dynamic_cast<const QAbstractButton*>(&field))
        text = button->text();
    return QStringLiteral("%1 \"%2\" at %3, %4")
        .arg(field.metaObject()->className(), text)
        .arg(place.x())
        .arg(place.y());
}

bool IsTextCut(const QWidget& field)
{
    const QFontMetrics metrics = field.fontMetrics();
    if (const auto* label = dynamic_cast<const QLabel*>(&field)) {
        if (!label->wordWrap())
            return metrics.horizontalAdvance(label->text()) > label->contentsRect().width();
        const QRect needed = metrics.boundingRect(label->contentsRect(), Qt::TextWordWrap, label->text());
        return needed.height() > label->contentsRect().height();
    }
    const auto* button = dynamic_cast<const QAbstractButton*>(&field);
    if (button == nullptr || button->text().isEmpty())
        return false;
    const bool isPush = dynamic_cast<const QPushButton*>(button) != nullptr;
    // A push button 75 pixels wide without an icon thus has 71 pixels left for its text.
    const int beside = isPush ? (button->icon().isNull() ? 4 : 24) : 18; // the frame and the icon, or the mark
    // A doubled ampersand is drawn as one, so it is measured as one.
    return metrics.horizontalAdvance(QString(button->text()).replace(QStringLiteral("&&"), QStringLiteral("&")))
        + beside
        > button->width();
}

}

QStringList FindPageFlaws(const QWidget& page)
{
    QStringList flaws;
    QList<const QWidget*> fields;
    for (const QObject* child : page.children()) {
        const auto* field = dynamic_cast<const QWidget*>(child);
        // isHidden() tells of the field itself and not of its parents, so a page that was never
        // shown can be measured too.
        if (field == nullptr || field->isHidden() || dynamic_cast<const QGroupBox*>(field) != nullptr)
            continue;
        if (!page.rect().contains(field->geometry()))
            flaws.append(Describe(*field) + QStringLiteral(" stands outside"));
        if (IsTextCut(*field))
            flaws.append(Describe(*field) + QStringLiteral(" cuts its text"));
        for (const QWidget* other : fields) {
            // Neighbours that merely touch do not count: a field at 0 that is 10 wide ends at
            // pixel 9, and the next may start at 10.
            if (field->geometry().intersects(other->geometry()))
                flaws.append(Describe(*field) + QStringLiteral(" lies over ") + Describe(*other));
        }
        fields.append(field);
    }
    return flaws;
}
