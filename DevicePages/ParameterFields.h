#pragma once

#include "DevicePages/ParameterField.h"
#include "UIFramework/Control/FieldInterfaces.h"

#include <cstdint>
#include <deque>
#include <functional>
#include <optional>
#include <span>
#include <vector>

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

// The fields of a page that show parameters, and what the user has changed in them: that alone is written, and it stays
// until it was written or taken back, whatever is read meanwhile. Beside each field a sign tells whether it holds what
// the data set holds (empty), something else (a pencil) or something that cannot be taken; its tip tells why.
class CParameterFields {
public:
    // All of these outlive it.
    CParameterFields(const CPageFields& fields, const SParameterTable& table, IDirectParameterAccess& descriptions,
        std::int32_t dataSource, const ITextResource& texts);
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
    bool IsFieldRefused(int field) const;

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
    // The one that the user can change.
    CParameterField* Find(std::uint32_t parameter);
    const CParameterField* Find(std::uint32_t parameter) const;
    const CParameterField* FindField(int number) const;
    const CParameterField* FindUnit(const CParameterField& number) const { return FindField(number.row.unitField); }
    bool IsUsed(const CParameterField& field) const;
    bool MustBeValid(const CParameterField& field) const;
    bool IsChanged(const CParameterField& field) const;
    QString FindFlaw(const CParameterField& field) const;

    void Take(CParameterField& field, const CParameterField::SQuantity& value);
    static void EnterStandard(CParameterField& field, const QString& value);
    void KeepSeenUnit(CParameterField& unit) const;
    void SetRefused(CParameterField& field, const QString& reason);

    void OnEdit(CParameterField& field);
    void OnSelect(CParameterField& field, const QString& before);
    void FollowUnit(const CParameterField& unit, const QString& before);
    void ConvertNumbers(const CParameterField& unit, const QString& before);
    void KeepNumbersInUnit(const CParameterField& unit);
    void CheckAll();
    void CheckPair(const SParameterPair& pair);
    void EnableOne(const CParameterField& field) const;
    void ShowSign(const CParameterField& field) const;

    const CParameterField::SSource m_source;
    const SParameterTable& m_table;
    std::deque<CParameterField> m_fields; // as in the table
    bool m_isEnabled = false;
};
