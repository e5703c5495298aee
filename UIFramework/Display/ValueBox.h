#pragma once

#include "UIFramework/Widgets/EntryBox.h"

#include <limits>
#include <optional>

// A number with its unit. While entry is allowed, the user types another one over it and confirms it with Enter;
// leaving the field takes the typing back.
class CValueBox : public QWidget {
public:
    explicit CValueBox(QWidget* parent = nullptr);

    CNotice<double> onEnter { this }; // the box shows it already

    void SetValue(std::optional<double> value); // none: nothing is known
    std::optional<double> GetValue() const { return m_value; }
    void SetUnit(const QString& unit);
    void SetDecimals(int decimals);
    void SetFontSize(int pixels);
    // Of what the user may enter; the number it shows may lie outside.
    void SetRange(double minimum, double maximum);
    void AllowEntry(bool isAllowed);

protected:
    void paintEvent(QPaintEvent* event) override;
    void resizeEvent(QResizeEvent* event) override;
    void focusInEvent(QFocusEvent* event) override;

private:
    QString GetNumberText() const;
    void StartEntry();
    void EndEntry();
    void Confirm();

    CEntryBox m_entry; // seen while the user types
    std::optional<double> m_value;
    QString m_unit;
    int m_decimals = 1;
    int m_fontSize = 13;
    double m_minimum = -std::numeric_limits<double>::infinity();
    double m_maximum = std::numeric_limits<double>::infinity();
    bool m_isEntryAllowed = false;
};
