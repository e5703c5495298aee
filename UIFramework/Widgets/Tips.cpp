/*
 * Breaks a tip into lines by their measured width, then escapes it if the toolkit would take it
 * for markup.
 */
#include "UIFramework/Widgets/Tips.h"

#include "UIFramework/Widgets/Look.h"

#include <QFontMetrics>
#include <QStringList>
#include <QTextDocument>
#include <QWidget>

namespace {

constexpr int MaximumWidth = 300;

QString Wrap(const QString& text)
{
    const QFontMetrics metrics(GetLookFont(11));
    QStringList lines;
    for (const QString& line : text.split(u'\n')) {
        QString current;
        for (const QString& word : line.split(u' ')) {
            const QString longer = current.isEmpty() ? word : current + u' ' + word;
            // An empty line takes its word whatever the width, so a word is never split.
            if (current.isEmpty() || metrics.horizontalAdvance(longer) <= MaximumWidth) {
                current = longer;
                continue;
            }
            lines.append(current);
            current = word;
        }
        lines.append(current);
    }
    return lines.join(u'\n');
}

}

QString FormatTip(const QString& text)
{
    const QString wrapped = Wrap(text);
    if (!Qt::mightBeRichText(wrapped))
        return wrapped;
    // The span makes the toolkit read this as rich text and so undo the escapes; without pre it
    // would fold line breaks and runs of spaces.
    return QStringLiteral("<span style='white-space:pre'>") + wrapped.toHtmlEscaped() + QStringLiteral("</span>");
}

void SetTip(QWidget& widget, const QString& text) { widget.setToolTip(FormatTip(text)); }
