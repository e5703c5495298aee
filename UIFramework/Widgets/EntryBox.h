#pragma once

#include "UIFramework/Widgets/Field.h"

#include <QLineEdit>

// One line of text to enter. While the user is elsewhere, what does not fit ends in "…", with the whole text as tip.
class CEntryBox : public CField<QLineEdit> {
public:
    explicit CEntryBox(QWidget* parent = nullptr);

    CNotice<> onChange {
        this
    }; // typed, or set by the program: then once for each time, also when the text is the same
    CNotice<> onReturn { this };

    // Also forgets that the user changed it.
    void SetText(const QString& text);
    // For the user's typing alone.
    void AcceptDigitsOnly();
    void TurnIntoUpperCase();
    // Marks the entry as refused. The reason then stands in place of the field's tip.
    void SetRejected(bool isRejected, const QString& reason = {});
    bool IsRejected() const;

    void setText(const QString&) = delete; // says nothing when the text is the same
    void clear() = delete;

protected:
    void paintEvent(QPaintEvent* event) override;
    bool event(QEvent* event) override;

private:
    QRect GetTextPlace() const;
    bool IsCut() const;

    QString m_reason;
};
