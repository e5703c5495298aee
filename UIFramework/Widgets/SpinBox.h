#pragma once

#include "UIFramework/Widgets/Field.h"

#include <QSpinBox>

// A whole number to type or to step through. Its limits are those of the toolkit: setRange.
class CSpinBox : public CField<QSpinBox> {
public:
    explicit CSpinBox(QWidget* parent = nullptr);

    CNotice<> onChange { this }; // by the user

    void SetValue(int value);

    void setValue(int) = delete; // tells what the program did

protected:
    void paintEvent(QPaintEvent* event) override;
};
