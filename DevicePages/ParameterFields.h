#pragma once

#include "UIFramework/Control/FieldInterfaces.h"
#include "UIFramework/Fields/ParameterDescription.h"
#include "UIFramework/Pages/PageFields.h"

#include <cstdint>
#include <functional>
#include <optional>
#include <span>
#include <vector>

// How one field of a page shows a parameter:
//
//     { .field = 222, .parameter = 73, .kind = Number, .check = Range, .usedWhile = { 96, 1 } }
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
    SUse usedWhile {}; // else it is off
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

// One must stay below the other, while both are used.
struct SParameterPair {
    std::uint32_t lower = 0;
    std::uint32_t upper = 0;
    bool allowsEqual = false;
};

struct SParameterTable {
    std::span<const SParameterField> fields {}; // in the order in which they are read
    std::span<const std::uint32_t> writeOrder {}; // of the parameters; the others follow as they are read
    std::span<const SParameterPair> pairs {};
    std::span<const std::uint32_t> fixed {}; // that the user can only look at on this page, beside the fixed rows
    bool writesUsedAlone = false; // else also what the user has entered before its field went off
};

namespace UnitsByValue {

inline constexpr const char16_t* Length[] = { u"cm", u"mm", u"in" };
inline constexpr const char16_t* Area[] = { u"sq cm", u"sq in" };
inline constexpr const char16_t* Volume[] = { u"cu dm", u"cu ft" };
inline constexpr const char16_t* Pressure[] = { u"kpa", u"psi", u"bar" };

}

// The fields of a page that show parameters, and what the user has changed in them: that alone is written, and it stays
// until it was written or taken back, whatever is read meanwhile. Beside each field a sign tells whether it holds what
// the data set holds (empty), something else (a pencil) or something that cannot be taken; its tip tells why.
class CParameterFields {
public:
    // All of these outlive it.
    CParameterFields(const CPageFields& fields, const SParameterTable& table, IDirectParameterAccess& descriptions,
        std::int32_t dataSource, const ITextResource& texts);
    ~CParameterFields(); // others may have the fields of the page then
    CParameterFields(const CParameterFields&) = delete;
    CParameterFields& operator=(const CParameterFields&) = delete;

    std::function<void()> onChange; // by the user

    // Fills the lists and shows the captions of values, in the language of now.
    void FillLists();
    // Shows what the data set holds, but for what the user has changed.
    void Show(std::uint32_t parameter);
    void ShowAll();
    // What it shows is old.
    void ShowAsUnknown(std::uint32_t parameter, const QString& reason);
    // Forgets what the user has changed and what was refused, of one field or of all.
    void TakeBack(std::optional<int> field = {});
    // Both count as the user's change.
    void ShowStandardValues();
    void ShowStandardValue(int field, const QString& value); // where it depends on something else

    // Of a field without a parameter.
    void ShowValue(int field, const QString& value);
    QString GetValue(int field) const; // as it is written; empty: nothing is chosen
    bool IsChanged(int field) const;

    struct SOutcome {
        int accepted = 0;
        int refused = 0;
    };
    // What the user has changed in the fields of this button. The function answers why the value was refused, or
    // nothing.
    SOutcome Write(
        const std::function<QString(std::uint32_t parameter, const QString& value)>& write, int applyButton = 0);
    bool IsApplied(std::uint32_t parameter) const; // written, and not read again yet
    // Whether the data set holds what was written last. A late answer to an older question does not.
    bool IsConfirmed(std::uint32_t parameter) const;
    // False: it was not written from here, or the user has changed it again.
    bool SetRefused(std::uint32_t parameter, const QString& reason);
    bool IsRefused(std::uint32_t parameter) const;
    void SetFieldRefused(int field, const QString& reason); // what the page writes of it itself

    void Enable(bool isEnabled); // but for the fixed, the locked and the unused ones
    // What the user may not change for now, although others may be.
    void Lock(std::uint32_t parameter, bool isLocked);

    bool Has(std::uint32_t parameter) const;
    bool HasInputs(std::optional<int> applyButton = {}) const; // that the user can change
    QWidget* FindFirstInput() const; // null: none
    std::vector<std::uint32_t> GetParameters(std::optional<int> applyButton = {}) const; // in the order of reading
    bool IsValid(int applyButton = 0) const;
    bool IsChanged() const;
    EDataState GetState() const; // for the navigation tree

private:
    // A value and how it is shown, which may take fewer digits.
    struct SQuantity {
        QString text {};
        QString exact {};
        QString unit {}; // the value of its choice
    };
    struct SField {
        const SParameterField& row;
        QWidget* input = nullptr; // null: it only shows
        bool isFixed = false;
        bool isShown = false; // its value has come
        bool isApplied = false; // written, and not read again yet
        bool isLocked = false;
        SQuantity known {}; // what the data set holds
        SQuantity applied {}; // what it made of the written value, which may have more digits
        SQuantity shown {}; // by the program, in an entry
        SQuantity origin {}; // of a number, before the user chose another unit
        QString chosen {}; // of a choice, before the user changes it
        double minimum = 0;
        double maximum = 0;
        std::vector<std::uint32_t> values {}; // of the items of a choice
        QString flaw {};
        QString pairFlaw {};
        QString refusal {};
        QString unreadReason {}; // what it shows is old
    };

    SField* Find(std::uint32_t parameter); // the one that the user can change
    const SField* Find(std::uint32_t parameter) const;
    static bool Concerns(const SParameterField& row, std::uint32_t parameter);
    const SField* FindField(int number) const;
    static QString GetUnitName(const SField& unit, const QString& value);
    bool IsUsed(const SField& field) const;
    bool MustBeValid(const SField& field) const;
    bool IsChanged(const SField& field) const;

    QString GetEntered(const SField& field) const;
    QString GetValue(const SField& field) const;
    int FindPosition(const SField& field, const QString& value) const; // -1: not in its list
    void Enter(SField& field, const SQuantity& value);
    void Select(SField& field, int position);
    void FillList(SField& field);

    SQuantity ReadValue(const SParameterField& row, const IParameterDescription& description) const;
    double ReadUpperWord(const SParameterField& row) const;
    static void ReadLimits(SField& field, const IParameterDescription& description);
    void Take(SField& field, const SQuantity& value);
    void ShowText(const SField& field, const IParameterDescription& description) const;
    void SetShownText(const SField& field, const QString& text) const;

    void EnterStandard(SField& field, const QString& value);
    void KeepSeenUnit(SField& unit) const;
    QString WriteOne(const SField& field, const std::function<QString(std::uint32_t, const QString&)>& write) const;
    void SetRefused(SField& field, const QString& reason);

    void Connect(SField& field);
    void OnEdit(SField& field);
    void OnSelect(SField& field);
    static SQuantity Convert(const SQuantity& value, const QString& from, const QString& to);
    void FollowUnit(const SField& unit, const QString& before);
    void ConvertNumbers(const SField& unit, const QString& before);
    void KeepNumbersInUnit(const SField& unit);
    void CheckAll();
    void CheckPair(const SParameterPair& pair);
    QString Check(const SField& field) const;
    QString FindFlaw(const SField& field) const;
    void EnableOne(const SField& field) const;
    void ShowSign(const SField& field) const;

    const CPageFields& m_fields;
    const SParameterTable& m_table;
    IDirectParameterAccess& m_descriptions;
    const std::int32_t m_dataSource;
    const ITextResource& m_texts;
    std::vector<SField> m_rows; // as in the table
    bool m_isEnabled = false;
    bool m_isEntering = false; // what changes now is not the user's doing
};
