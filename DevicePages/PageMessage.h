#pragma once

#include "UIFramework/Control/Texts.h"

#include <QObject>
#include <QRect>
#include <QStringList>

#include <functional>

class CLabel;
class CSharedIcon;
class QScrollBar;
class QWidget;

// The line below the fields of a page that tells what has become of the user's last action.
class CPageMessage {
public:
    // Makes the page higher. In a small window it lies over the lowest fields that are in sight, so that nothing moves
    // under the user's mouse. The texts outlive it.
    CPageMessage(QWidget& page, const ITextResource& texts);
    // On a page without such a line: over what stands in this place, while there is something to tell.
    CPageMessage(QWidget& page, const ITextResource& texts, const QRect& place);

    std::function<void()> onShow; // also when it was cleared

    enum class EKind { Note, Success, Failure };
    // A caption in English, with "%1" and so on for the values.
    void Show(EKind kind, const QString& caption, const QStringList& values = {});
    void Clear() { Show(EKind::Note, {}); }
    void ApplyTexts(); // in the language of now

private:
    void Place() const;

    const ITextResource& m_texts;
    QWidget* const m_cover; // of the fields below it
    const QScrollBar* const m_scrolling; // null: it has a fixed place
    CSharedIcon* const m_sign;
    CLabel* const m_label;
    QString m_caption;
    QStringList m_values;
    QObject m_receiver; // ends first, and hears of no more scrolling then
};
