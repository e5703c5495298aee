#pragma once

#include "UIFramework/Widgets/DialogUnits.h"

#include <QSize>
#include <QString>

#include <vector>

enum class EFieldKind {
    Label,
    Group, // a framed card with a caption; stands behind the others
    Entry,
    Choice,
    Check,
    Option,
    Button,
    Progress,
    List,
    Spin, // a whole number with steps
    Icon, // one of the shared icons
    Lamp,
    Dial,
    Travel,
    Health,
    Value,
    Thermometer,
    Bars,
    Grid,
    Plot
};

struct SPageField {
    EFieldKind kind = EFieldKind::Label;
    int number = 0; // 0: nobody asks for it
    SDialogPlace place;
    QString caption; // in English; also the key of its translation
    QString tip; // the key of its text
    int icon = 0; // one of the shared icons, on a button or alone
    Qt::Alignment alignment = Qt::AlignLeft;
    QString look; // the "kind" of the look's sheet
    bool isReadOnly = false;
    bool isDigitsOnly = false;
    bool isUpperCase = false; // in every language, and what is typed
    bool isEditable = false; // a choice that can also be typed
    bool isDisabled = false;
    bool isHidden = false;
    bool isWrapped = false; // a text of several lines
    bool hasState = false; // a state icon at the left
    bool startsGroup = false; // the first of options that exclude each other
};

// What stands on a page, one line for each field:
//
//     page 447 109
//     group  -     6  48 440  60  "Actuator"
//     label  -    16  66  66   8  "Size:" soft
//     choice 467  88  64 104  13  state TT_ACOV_CMB_SIZE
//
// Kind, number, place in dialog units, caption in quotes, the key of the tip and marks, the last three as needed. The
// order is that of the Tab key. "icon:233" gives one of the shared icons. "#" begins a remark. In captions "\n" starts
// a new line.
struct SPageTable {
    QSize size; // in dialog units
    std::vector<SPageField> fields;
};

// The text of a table. It may come in pieces, so that two pages can share one of them.
struct SPageText {
    constexpr SPageText(const char* first, const char* second = "", const char* third = "")
        : pieces { first, second, third }
    {
    }

    const char* pieces[3];
};

// Throws std::invalid_argument with the line that it cannot read.
SPageTable ReadPageTable(const SPageText& text);
