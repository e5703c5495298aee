#pragma once

#include "UIFramework/Control/Texts.h"

#include <QStringList>

class CLabel;
class CSharedIcon;
class QWidget;

// The line below the fields of a page that tells what has become of the user's last action.
class CPageMessage {
public:
    // Makes the page higher. The texts outlive it.
    CPageMessage(QWidget& page, const ITextResource& texts);

    enum class EKind { Note, Success, Failure };
    // A caption in English, with "%1" and so on for the values.
    void Show(EKind kind, const QString& caption, const QStringList& values = {});
    void Clear() { Show(EKind::Note, {}); }
    void ApplyTexts(); // in the language of now

private:
    const ITextResource& m_texts;
    CSharedIcon* const m_sign;
    CLabel* const m_label;
    QString m_caption;
    QStringList m_values;
};
