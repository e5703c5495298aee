#pragma once

#include "UIFramework/Widgets/Field.h"

#include <QDoubleSpinBox>

// A number to type, with up to two decimals, or to step through. Its limits are those of the toolkit: setRange.
class CSpinBox : public CField<QDoubleSpinBox> {
public:
    explicit CSpinBox(QWidget* parent = nullptr);

    CNotice<> onChange { this }; // by the user

    void SetValue(double value);

    void setValue(double) = delete; // tells what the program did

    QString textFromValue(double value) const override;
    QValidator::State validate(QString& text, int& cursor) const override;

protected:
    void paintEvent(QPaintEvent* event) override;
};
