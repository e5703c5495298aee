#pragma once

#include "UIFramework/Fields/ParameterDescription.h"
#include "UIFramework/Pages/PageFields.h"

#include <cstdint>
#include <functional>
#include <span>
#include <vector>

// How one field of a page shows a parameter:
//
//     { .field = 222, .parameter = Trans1SetpCutoffDec, .kind = Number, .usedWhile = { TravelControlLow, 1 } }
//
// A label, an entry marked "readonly" and the cell of a grid only show it, whatever its kind: the value, or the caption
// of an enumeration's or a position's. Several fields may show the same parameter; the user can change one of them.
struct SParameterField {
    enum EKind {
        Text, // also in an editable choice
        Number,
        Choice, // one of the values that the DTM describes
        Position, // in a list of our own; counts from 0
        Check // a check box: 1 or 0
    };
    enum ECheck {
        None,
        Name, // plain characters
        Range, // a number between the limits
        Whole // the same, without a fraction
    };
    struct SCell {
        int row = -1;
        int column = -1;
    };
    struct SUse {
        std::uint32_t parameter = 0; // of another field of the table; 0: always
        std::uint32_t value = 0;
    };

    int field = 0; // 0: only read with the others; the page looks at it itself
    std::uint32_t parameter = 0; // 0: the page hands the value over (ShowValue) and writes it itself (GetValue)
    EKind kind = Text;
    const char* standard = ""; // what Default shows; of lists a position. Null: Default leaves it alone
    bool isFixed = false; // the user can only look; Default leaves it alone, too
    ECheck check = None;
    SUse usedWhile {}; // else it is off; a unit of its own with it
    int applyButton = 0; // a button of the page that writes it with its group; 0: the Apply of the window
    SCell cell {}; // of a grid
    int length = 16; // the most characters of a name

    // Of numbers.
    double minimum = 0; // as shown; both 0: as the DTM describes them
    double maximum = 0;
    double factor = 1; // shown is the stored number times this
    int decimals = -1; // that are shown; -1: as many as the DTM or the number has
    bool isWhole = false; // the device keeps no fraction: the nearest whole number is written
    std::uint32_t upperWord = 0; // the parameter with the upper half of a number that needs two
    int unitField = 0; // a choice of this table
    const char16_t* limitUnit = u""; // in which the limits are given
    int partner = 0; // another number: typed alone, without that one, it is converted as well

    // Of lists.
    std::span<const char16_t* const> units {}; // by value, as CY6FFUIServices knows them
    int mirror = 0; // another choice that always shows the same
    const char* items = ""; // of a position: captions in English, "Off|On"
    QStringList (*makeItems)(const ITextResource& texts) = nullptr; // where they are too many for that
};

namespace UnitsByValue {

inline constexpr const char16_t* Length[] = { u"cm", u"mm", u"in" };
inline constexpr const char16_t* Area[] = { u"sq cm", u"sq in" };
inline constexpr const char16_t* Volume[] = { u"cu dm", u"cu ft" };
inline constexpr const char16_t* Pressure[] = { u"kpa", u"psi", u"bar" };

}

// One field of a page with its widget: reads its parameter, shows it and tells what the user has made of it. It knows
// no other field; what one means for another is the matter of CParameterFields.
class CParameterField {
public:
    // What all fields of a page are made with. All of these outlive them.
    struct SSource {
        const CPageFields& fields;
        IDirectParameterAccess& descriptions;
        std::int32_t dataSource;
        const ITextResource& texts;
    };
    // A value and how it is shown, which may take fewer digits.
    struct SQuantity {
        QString text {};
        QString exact {};
        QString unit {}; // the value of its choice
    };

    CParameterField(const SParameterField& itsRow, bool isAlwaysFixed, const SSource& source);
    ~CParameterField(); // others may have the widget then
    CParameterField(const CParameterField&) = delete;
    CParameterField& operator=(const CParameterField&) = delete;

    const SParameterField& row;
    QWidget* const input; // null: it only shows
    const bool isFixed;

    // By the user.
    std::function<void()> onEdit;
    std::function<void(const QString& before)> onSelect; // in place of the other: another item of its list

    // Its state, by the rules of the page.
    bool isShown = false; // its value has come
    bool isApplied = false; // written, and not read again yet
    bool isLocked = false;
    bool isUsed = false; // at the last check
    SQuantity known {}; // what the data set holds
    SQuantity applied {}; // what it made of the written value, which may have more digits
    SQuantity origin {}; // of a number, before the user chose another unit
    QString flaw {};
    QString pairFlaw {};
    QString refusal {};
    QString unreadReason {}; // what it shows is old
    // What was written or refused before counts no longer.
    void StartAnew();

    bool IsList() const { return row.kind == SParameterField::Choice || row.kind == SParameterField::Position; }
    bool Concerns(std::uint32_t parameter) const
    {
        return parameter != 0 && (row.parameter == parameter || row.upperWord == parameter);
    }

    // The data set's side. Read anew each time; null when the DTM does not describe it.
    const IParameterDescription* GetDescription() const;
    SQuantity ReadValue(const IParameterDescription& description) const;
    void ReadLimits(const IParameterDescription& description);
    // Answers why it was refused, or nothing.
    QString Write(const std::function<QString(std::uint32_t parameter, const QString& value)>& write) const;

    // The widget's side.
    void FillList();
    void Enter(const SQuantity& value);
    void EnterConverted(const SQuantity& value, const QString& fromUnit, const QString& toUnit); // empty: as it is
    void Select(int position);
    void ShowText(const IParameterDescription& description) const; // where it only shows
    void ShowText(const QString& text) const;
    void ShowSign(CSharedIcons::EIcon icon, const QString& reason) const;

    QString GetEntered() const; // exactly, where it shows fewer digits
    SQuantity GetQuantity(const QString& unit) const; // the same with what it shows
    bool IsTyped() const; // into its entry, since the program has shown something there
    void ForgetTyping();
    QString GetValue() const; // as it is written; empty: nothing is chosen
    bool IsInStep() const; // with what the data set holds
    bool HasEntry() const; // that the user can apply
    // The device keeps fewer digits than a converted number has.
    bool IsSameInDevice(const QString& left, const QString& right) const;
    bool HasPosition(const QString& value) const { return FindPosition(value) >= 0; } // in its list
    // Of a choice of units; empty for what is none.
    QString GetUnitName(const QString& value) const;
    QString GetChosenUnit() const { return GetUnitName(m_chosen); }
    // What is wrong with an entry that is meant in this unit; empty: nothing.
    QString Check(const QString& unitName) const;

private:
    int FindPosition(const QString& value) const; // -1: not in its list
    double ReadUpperWord() const;

    const SSource& m_source;
    SQuantity m_shown; // by the program, in an entry
    QString m_chosen; // of a choice, before the user changes it
    double m_minimum;
    double m_maximum;
    std::vector<std::uint32_t> m_values; // of the items of a choice
    bool m_isEntering = false; // what changes now is not the user's doing
};
