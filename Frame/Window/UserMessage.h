#pragma once

#include "Platform/Text/Bstr.h"

#include <QString>

class QWidget;

// A message or question of a DTM to its user.
class CUserMessage {
public:
    explicit CUserMessage(const _bstr_t& document);

    QString GetText() const { return m_text; }
    bool IsQuestion() const { return m_buttons != u"buttonsOk"; }
    // Shows it in a dialog and returns when the user has answered, with the document that tells the DTM how. Empty
    // when there is no answer, because the frame itself has ended the dialog.
    _bstr_t Show(QWidget* parent, const QString& sender) const;
    // That document, by the name of the button.
    static _bstr_t MakeAnswer(const _bstr_t& button);

private:
    QString m_title;
    QString m_text;
    _bstr_t m_type;
    _bstr_t m_buttons;
    _bstr_t m_default;
};
