#pragma once

#include "UIFramework/Fields/ParameterDescription.h"
#include "UIFramework/Pages/PageFields.h"

#include <cstdint>
#include <functional>
#include <span>
#include <vector>

// How one field of a page shows a parameter.
struct SParameterField {
    enum EKind {
        Text, // also in an editable choice
        Number,
        Choice, // one of the values that the DTM describes
        Position // in a list of our own; counts from 0
    };
    enum ECheck { None, Name, Range }; // Name: 16 plain characters

    int field = 0;
    std::uint32_t parameter = 0;
    EKind kind = Text;
    const char* standard = ""; // the built-in value; of lists a position
    bool isFixed = false; // the user can only look
    ECheck check = None;

    // Of numbers.
    double minimum = 0; // both 0: as the DTM describes them
    double maximum = 0;
    int unitField = 0; // a choice of this table
    const char16_t* limitUnit = u""; // in which the limits are given
    bool isAlwaysConverted = false; // with its unit, also what the user has typed

    // Of lists.
    std::span<const char16_t* const> units {}; // by value, as CY6FFUIServices knows them
    int mirror = 0; // another choice that always shows the same
    QStringList (*makeItems)(const ITextResource& texts) = nullptr;
};

// One must stay below the other.
struct SParameterPair {
    std::uint32_t lower = 0;
    std::uint32_t upper = 0;
    bool allowsEqual = false;
};

struct SParameterTable {
    std::span<const SParameterField> fields {}; // in the order in which they are read
    std::span<const std::uint32_t> writeOrder {}; // of the parameters
    std::span<const SParameterPair> pairs {};
};

namespace UnitsByValue {

inline constexpr const char16_t* Length[] = { u"cm", u"mm", u"in" };
inline constexpr const char16_t* Area[] = { u"sq cm", u"sq in" };
inline constexpr const char16_t* Volume[] = { u"cu dm", u"cu ft" };
inline constexpr const char16_t* Pressure[] = { u"kpa", u"psi", u"bar" };

}

// The fields of a page that show parameters. Beside each a sign tells whether it holds what the data set holds (empty),
// something else (a pencil) or something that cannot be taken; the tip of the sign tells why.
class CParameterFields {
public:
    // All of these outlive it.
    CParameterFields(const CPageFields& fields, const SParameterTable& table, IDirectParameterAccess& descriptions,
        std::int32_t dataSource, const ITextResource& texts);

    std::function<void()> onChange; // by the user

    // Fills the lists, in the language of now.
    void FillLists();
    // Shows what the data set holds. What was refused stays as the user has entered it.
    void Show(std::uint32_t parameter);
    // None of them is written by this.
    void ShowStandardValues();
    // The function answers why the value was refused, or nothing. Lists without a chosen item are left out.
    void Write(const std::function<QString(std::uint32_t parameter, const QString& value)>& write);

    void SetRefused(std::uint32_t parameter, const QString& reason);
    void ForgetRefusals();
    void ShowAsUnknown(std::uint32_t parameter, const QString& reason);

    void Enable(bool isEnabled); // but for the fixed ones
    bool Has(std::uint32_t parameter) const;
    bool IsValid() const;
    bool IsChanged() const;

private:
    struct SField {
        const SParameterField& row;
        bool isShown = false; // its value has come
        QString known {}; // as the data set holds it
        QString chosen {}; // of a choice, before the user changes it
        double minimum = 0;
        double maximum = 0;
        std::vector<std::uint32_t> values {}; // of the items of a choice
        QString flaw {};
        QString pairFlaw {};
        QString refusal {};
        QString unreadReason {}; // what it shows is old
    };

    SField* Find(std::uint32_t parameter);
    const SField* FindUnit(const SField& number) const; // null: none
    static QString GetUnitName(const SField& unit, const QString& value);
    QString GetEntered(const SField& field) const;
    void Enter(SField& field, const QString& value);
    void Select(SField& field, int position);
    void FillList(SField& field);
    void ReadLimits(SField& field, const IParameterDescription& description) const;

    void Connect(SField& field);
    void OnEdit(SField& field);
    void OnSelect(SField& field);
    void ConvertNumbers(const SField& unit, const QString& before);
    void KeepNumbersInUnit(const SField& unit);
    void CheckAll();
    QString Check(const SField& field) const;
    QString FindFlaw(const SField& field) const;
    void ShowSign(const SField& field) const;

    const CPageFields& m_fields;
    const SParameterTable& m_table;
    IDirectParameterAccess& m_descriptions;
    const std::int32_t m_dataSource;
    const ITextResource& m_texts;
    std::vector<SField> m_rows; // as in the table
    bool m_isEntering = false; // what changes now is not the user's doing
};
