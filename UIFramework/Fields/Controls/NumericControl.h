#pragma once

#include "UIFramework/Fields/Controls/TextControls.h"

// What may be typed into the entry of a number.
struct SNumberRules {
    enum class EKind { Nothing, Unsigned, Signed, Floating, Hexadecimal };

    EKind kind = EKind::Nothing; // until the type is known
    bool hasFormat = false; // which then goes before the type
    int digits = 0; // before the point; 0: any number
    int decimals = 0; // likewise
    double minimum = 0;
    double maximum = 0;

    // "EUInt8"; an unknown one changes nothing.
    void SetValueType(const QString& name);
    // "%8.3f", "%5d", "%4X"; an unknown one changes nothing.
    void SetEditFormat(const QString& format);
    // Whether it is a number within the limits, or more characters could still make it one.
    bool CanBecomeNumber(const QString& text) const;
};

// Refuses characters that no number of its type can hold. The validator checks the whole number at the end.
class CFdtNumericControl final : public CFdtTextControl {
public:
    explicit CFdtNumericControl(const SFieldContext& context);

private:
    void ReadValue(const IXMLDOMNodePtr& controlData) override;
    QString GetTextToSend() const override;

    SNumberRules m_rules;
};
