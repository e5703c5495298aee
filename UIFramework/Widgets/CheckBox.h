#pragma once

#include "UIFramework/Widgets/Field.h"

#include <QCheckBox>

class CCheckBox : public CField<QCheckBox> {
public:
    explicit CCheckBox(QWidget* parent = nullptr);

    CNotice<> onClick { this }; // by the user; setChecked is not told
};
