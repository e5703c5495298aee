/*
 * Keeps the fields of a page in agreement with the data set, with the user's entries and with one
 * another. Values come in through Show and Take, which spare what the user has changed; entries go
 * out through Write and count as applied until they are read again. Nearly every change of state
 * ends in CheckAll, which works out the flaws, the signs and which widgets are enabled. A number
 * follows its choice of units: it is converted when the unit changes and checked in the chosen
 * one. Whether a field is used or changed is not stored for the others but asked anew from what
 * the widgets hold.
 */
#include "DevicePages/ParameterFields.h"

#include "DevicePages/UIServices.h"
#include "UIFramework/Widgets/Notice.h"

#include <algorithm>
#include <stdexcept>
#include <utility>

CParameterFields::CParameterFields(const CPageFields& fields, const SParameterTable& table,
    IDirectParameterAccess& descriptions, std::int32_t dataSource, const ITextResource& texts)
    : m_source { fields, descriptions, dataSource, texts }
    , m_table(table)
{
    for (const SParameterField& row : table.fields) {
        // A row for a field that the page lacks fails at once, when the page is made. 0 is
        // allowed, for rows without a widget.
        if (row.field != 0 && fields.Find(row.field) == nullptr)
            throw std::invalid_argument("The page has no field " + std::to_string(row.field));
        const bool isFixed = row.isFixed || std::ranges::find(table.fixed, row.parameter) != table.fixed.end();
        CParameterField& field = m_fields.emplace_back(row, isFixed, m_source);
        // The handlers and the fields hold references, to the field and to m_source, so the
        // elements of m_fields must stay where they are.
        field.onEdit = [this, &field] { OnEdit(field); };
        field.onSelect = [this, &field](const QString& before) { OnSelect(field, before); };
    }
}

// The first field that the user can change; those that only show the parameter are passed over. It
// also answers to the upper word of a number, and to 0 with null.
CParameterField* CParameterFields::Find(std::uint32_t parameter)
{
    const auto found = std::ranges::find_if(
        m_fields, [&](const CParameterField& field) { return field.Concerns(parameter) && field.input != nullptr; });
    return found != m_fields.end() ? &*found : nullptr;
}

const CParameterField* CParameterFields::Find(std::uint32_t parameter) const
{
    // The other Find changes nothing itself, so the cast only saves a second copy of the search.
    return const_cast<CParameterFields*>(this)->Find(parameter);
}

const CParameterField* CParameterFields::FindField(int number) const
{
    const auto found
        = std::ranges::find(m_fields, number, [](const CParameterField& field) { return field.row.field; });
    // 0 is shared by the rows without a widget and so names none of them. Unlike Find, this also
    // gives fields that only show.
    return found != m_fields.end() && number != 0 ? &*found : nullptr;
}

bool CParameterFields::IsUsed(const CParameterField& field) const
{
    const CParameterField* other = Find(field.row.usedWhile.parameter);
    // Compares with what is entered, not with what is known, so a field goes on or off as soon as
    // the user changes the other one. Where no such input exists, the field counts as used.
    return other == nullptr || other->GetEntered() == QString::number(field.row.usedWhile.value);
}

bool CParameterFields::IsChanged(const CParameterField& field) const
{
    // Where the table writes used fields alone, an entry in a field that is off does not count
    // until the field is on again.
    return field.HasEntry() && (IsUsed(field) || !m_table.writesUsedAlone);
}

// What is off and was never changed may hold anything, and so may a text that the user leaves as it is: a serial number
// like "12/345" must not keep him from changing the rest.
bool CParameterFields::MustBeValid(const CParameterField& field) const
{
    return IsChanged(field) || (IsUsed(field) && field.row.check != SParameterField::Name);
}

void CParameterFields::FillLists()
{
    for (CParameterField& field : m_fields)
        field.FillList();
    for (const CParameterField& field : m_fields) {
        // A field that could not be read keeps its dash; its old value must not come back with the
        // new language.
        const bool isCurrent = field.isShown && field.unreadReason.isEmpty();
        if (field.input != nullptr || field.row.field == 0 || field.row.parameter == 0 || !isCurrent)
            continue;
        if (const auto* description = field.GetDescription())
            field.ShowText(*description);
    }
    CheckAll();
}

// What comes from the data set

void CParameterFields::Show(std::uint32_t parameter)
{
    for (CParameterField& field : m_fields) {
        if (!field.Concerns(parameter))
            continue;
        // Whichever half of a number has come, this is the description of the lower one; ReadValue
        // adds the upper word itself.
        const auto* description = field.GetDescription();
        if (description == nullptr)
            continue;
        field.ReadLimits(*description);
        Take(field, field.ReadValue(*description));
        // After Take, because the text may be the one that Take has just made known.
        if (field.input == nullptr && field.row.field != 0)
            field.ShowText(*description);
    }
    CheckAll();
}

void CParameterFields::ShowAll()
{
    for (const std::uint32_t parameter : GetParameters())
        Show(parameter);
}

// Takes over a new value without losing an entry. What is changed or in use is judged by the state
// from before, so all these questions come before known, isApplied and isShown are set. A written
// value does not count as changed, which lets the value that is read back replace it.
void CParameterFields::Take(CParameterField& field, const CParameterField::SQuantity& value)
{
    const QString entered = field.GetEntered();
    const bool isSame = field.IsSameInDevice(entered, value.exact);
    // While the user wants another unit, he means its numbers in that.
    const CParameterField* unit = FindUnit(field);
    const bool isUnitChanged = unit != nullptr && IsChanged(*unit);
    const bool isChanged = IsChanged(field) || (field.isShown && isUnitChanged && !isSame);
    // A page may read while the user types, or looks into another window: his selection and his half of a number stay.
    const bool isInUse = field.isShown && !field.isApplied && isSame && field.input != nullptr
        && field.input->isAncestorOf(field.input->window()->focusWidget());
    field.known = value;
    field.isApplied = false;
    field.unreadReason.clear();
    if (!isChanged && field.input != nullptr && !isInUse) {
        // A converted number that was written goes back to where it came from.
        if (!isSame)
            field.origin = {};
        field.Enter(value);
        // Matters for a choice of units alone: for other fields no number answers to them, and
        // FollowUnit does nothing.
        if (field.GetEntered() != entered)
            FollowUnit(field, entered);
    }
    // A list without this value shows none, and that is then what is known.
    if (field.IsList() && field.input != nullptr && !field.HasPosition(value.exact))
        field.known = {};
    field.isShown = true;
    // The reason stays only while the refused entry still differs from the data set.
    if (!IsChanged(field))
        field.refusal.clear();
}

// The unit was changed elsewhere: what the user has entered stays as much as it was.
void CParameterFields::FollowUnit(const CParameterField& unit, const QString& before)
{
    for (CParameterField& number : m_fields) {
        if (FindUnit(number) != &unit)
            continue;
        // The start of an earlier conversion belongs to the unit that has just been replaced.
        number.origin = {};
        const QString entered = number.GetEntered();
        // An entry of 10 in "cm" becomes 100 when the unit turns to "mm". Unchanged numbers are
        // left to their own reading.
        if (IsChanged(number))
            number.EnterConverted({ entered, entered }, unit.GetUnitName(before), unit.GetChosenUnit());
    }
}

void CParameterFields::ShowValue(int number, const QString& value)
{
    for (CParameterField& field : m_fields) {
        if (field.row.field != number)
            continue;
        // Shown exactly as handed over: neither factor nor limits of a description apply.
        Take(field, { value, value });
        if (field.input == nullptr)
            field.ShowText(value);
    }
    CheckAll();
}

QString CParameterFields::GetValue(int number) const
{
    const CParameterField* field = FindField(number);
    return field != nullptr ? field->GetValue() : QString();
}

bool CParameterFields::IsChanged(int number) const
{
    const CParameterField* field = FindField(number);
    return field != nullptr && IsChanged(*field);
}

void CParameterFields::ShowAsUnknown(std::uint32_t parameter, const QString& reason)
{
    for (CParameterField& field : m_fields) {
        if (!field.Concerns(parameter))
            continue;
        // known and the entry stay, so nothing is lost when reading fails once; the next Take
        // clears the reason.
        field.unreadReason = reason;
        if (field.input == nullptr && field.row.field != 0)
            field.ShowText(QStringLiteral("–"));
    }
    CheckAll();
}

// What the user wants

void CParameterFields::TakeBack(std::optional<int> number)
{
    for (CParameterField& field : m_fields) {
        // Without a number each field is compared with itself, so all of them are taken back.
        if (field.row.field != number.value_or(field.row.field))
            continue;
        field.StartAnew();
        if (field.isShown && field.input != nullptr)
            field.Enter(field.known);
    }
    CheckAll();
}

void CParameterFields::ShowStandardValues()
{
    for (CParameterField& field : m_fields) {
        if (field.row.standard != nullptr)
            EnterStandard(field, QString::fromLatin1(field.row.standard));
    }
    CheckAll();
}

void CParameterFields::ShowStandardValue(int number, const QString& value)
{
    for (CParameterField& field : m_fields) {
        if (field.row.field == number)
            EnterStandard(field, value);
    }
    CheckAll();
}

// Leaves alone what the user could not change himself. A field without its first value is left out
// as well, since that value would replace the standard one.
void CParameterFields::EnterStandard(CParameterField& field, const QString& value)
{
    if (field.input == nullptr || !field.isShown || field.isFixed || field.isLocked)
        return;
    // An entry that still counted as applied would not be seen as a change, and the standard value
    // would not be written.
    field.StartAnew();
    if (field.IsList())
        field.Select(value.toInt());
    else
        field.Enter({ value, value });
}

// In the order of the table, the lower word before the upper, and each parameter once even when
// several fields show it. Without a button the fields of all groups count.
std::vector<std::uint32_t> CParameterFields::GetParameters(std::optional<int> applyButton) const
{
    std::vector<std::uint32_t> parameters;
    for (const CParameterField& field : m_fields) {
        if (field.row.applyButton != applyButton.value_or(field.row.applyButton))
            continue;
        for (const std::uint32_t parameter : { field.row.parameter, field.row.upperWord }) {
            if (parameter != 0 && std::ranges::find(parameters, parameter) == parameters.end())
                parameters.push_back(parameter);
        }
    }
    return parameters;
}

// Writes the changed entries of one group and counts how they fared. Flaws are not looked at here;
// IsValid answers for the same button whether there are any.
CParameterFields::SOutcome CParameterFields::Write(
    const std::function<QString(std::uint32_t parameter, const QString& value)>& write, int applyButton)
{
    // The order of the table comes first, and what it does not name follows in the order of the
    // fields. A parameter in it without an input is skipped below.
    std::vector<std::uint32_t> order(m_table.writeOrder.begin(), m_table.writeOrder.end());
    for (const std::uint32_t parameter : GetParameters()) {
        if (std::ranges::find(order, parameter) == order.end())
            order.push_back(parameter);
    }
    // For all fields before the first write, since it decides which units count as changed in the
    // loop.
    for (CParameterField& field : m_fields)
        KeepSeenUnit(field);
    SOutcome outcome;
    for (const std::uint32_t parameter : order) {
        CParameterField* field = Find(parameter);
        // The field writes both halves in one go. Without this test it could be written a second
        // time when the parameter of its upper word has its turn.
        const bool isMeant = field != nullptr && field->row.parameter == parameter; // not by its upper word
        if (!isMeant || field->row.applyButton != applyButton || !IsChanged(*field))
            continue;
        // Counts as refused without asking the device, so that the user sees why his entry is
        // still there.
        if (field->isLocked) {
            field->refusal = TranslateCaption(m_source.texts, QStringLiteral("This value cannot be changed now"));
            ++outcome.refused;
            continue;
        }
        // A list without a selection or an empty number has nothing to write and counts neither
        // way. An empty text is a value of its own.
        if (field->GetValue().isEmpty() && field->row.kind != SParameterField::Text)
            continue;
        field->refusal = field->Write(write);
        field->isApplied = field->refusal.isEmpty();
        // Read back at once, also after a refusal: the DTM may have made something else of the
        // value, and IsConfirmed compares with this later.
        if (const auto* description = field->GetDescription())
            field->applied = field->ReadValue(*description);
        ++(field->isApplied ? outcome.accepted : outcome.refused);
    }
    CheckAll();
    return outcome;
}

// A number goes with the unit that the user has seen beside it: that counts as changed when another page has just
// written another one.
void CParameterFields::KeepSeenUnit(CParameterField& unit) const
{
    const bool hasNumbers = std::ranges::any_of(
        m_fields, [&](const CParameterField& number) { return FindUnit(number) == &unit && IsChanged(number); });
    const auto* description = hasNumbers ? unit.GetDescription() : nullptr;
    // The selection is not touched. If the user sees "mm" while another page has written "cm",
    // known now differs from it, and "mm" is written along with his number.
    if (description != nullptr)
        unit.known = unit.ReadValue(*description);
}

bool CParameterFields::IsApplied(std::uint32_t parameter) const
{
    const CParameterField* field = Find(parameter);
    return field != nullptr && field->isApplied;
}

// Nothing is open for a parameter that was not applied, so that counts as confirmed. Otherwise
// what the data set gives now has to match what it gave right after writing; without a description
// it does not.
bool CParameterFields::IsConfirmed(std::uint32_t parameter) const
{
    if (!IsApplied(parameter))
        return true;
    const CParameterField* field = Find(parameter);
    const auto* description = field->GetDescription();
    return description != nullptr && field->IsSameInDevice(field->applied.exact, field->ReadValue(*description).exact);
}

// Answers whether the field was marked. One that was neither applied nor refused before is left
// alone.
bool CParameterFields::SetRefused(std::uint32_t parameter, const QString& reason)
{
    CParameterField* field = Find(parameter);
    // What the data set holds anyway needs no mark, and a number that takes two parameters only one.
    const bool isWritten = field != nullptr && (field->isApplied || !field->refusal.isEmpty());
    if (!isWritten || field->IsInStep())
        return false;
    SetRefused(*field, reason);
    return true;
}

bool CParameterFields::IsRefused(std::uint32_t parameter) const
{
    const CParameterField* field = Find(parameter);
    return field != nullptr && !field->refusal.isEmpty();
}

void CParameterFields::SetFieldRefused(int number, const QString& reason)
{
    const auto found
        = std::ranges::find(m_fields, number, [](const CParameterField& field) { return field.row.field; });
    if (found != m_fields.end())
        SetRefused(*found, reason);
}

bool CParameterFields::IsFieldRefused(int number) const
{
    const CParameterField* field = FindField(number);
    return field != nullptr && !field->refusal.isEmpty();
}

void CParameterFields::SetRefused(CParameterField& field, const QString& reason)
{
    // The entry counts as changed again, so the user can correct it or apply it once more.
    field.isApplied = false;
    field.refusal = reason;
    CheckAll();
}

void CParameterFields::Enable(bool isEnabled)
{
    // Remembered, because CheckAll sets the widgets anew after each change and must not turn them
    // on in a page that is off.
    m_isEnabled = isEnabled;
    for (const CParameterField& field : m_fields)
        EnableOne(field);
}

void CParameterFields::Lock(std::uint32_t parameter, bool isLocked)
{
    CParameterField* field = Find(parameter);
    if (field == nullptr)
        return;
    // Stays until it is lifted here; neither a new value nor an edit clears it.
    field->isLocked = isLocked;
    EnableOne(*field);
}

void CParameterFields::EnableOne(const CParameterField& field) const
{
    // What is entered before the first value has come would be lost to it.
    if (field.input != nullptr)
        field.input->setEnabled(m_isEnabled && field.isShown && !field.isFixed && !field.isLocked && IsUsed(field));
}

bool CParameterFields::Has(std::uint32_t parameter) const
{
    return std::ranges::any_of(m_fields, [&](const CParameterField& field) { return field.Concerns(parameter); });
}

bool CParameterFields::HasInputs(std::optional<int> applyButton) const
{
    return std::ranges::any_of(m_fields, [&](const CParameterField& field) {
        return field.input != nullptr && !field.isFixed
            && field.row.applyButton == applyButton.value_or(field.row.applyButton);
    });
}

QWidget* CParameterFields::FindFirstInput() const
{
    const auto found
        = std::ranges::find_if(m_fields, [](const CParameterField& field) { return field.input != nullptr; });
    return found != m_fields.end() ? found->input : nullptr;
}

// Refusals do not count, so that a refused entry can be applied again as it is.
bool CParameterFields::IsValid(int applyButton) const
{
    return std::ranges::all_of(m_fields, [&](const CParameterField& field) {
        return field.row.applyButton != applyButton || (field.flaw.isEmpty() && field.pairFlaw.isEmpty());
    });
}

bool CParameterFields::IsChanged() const
{
    return std::ranges::any_of(m_fields, [&](const CParameterField& field) { return IsChanged(field); });
}

EDataState CParameterFields::GetState() const
{
    // A refusal or a flaw makes an error only while something on the page is changed.
    if (!IsChanged())
        return EDataState::Normal;
    const bool isWrong = std::ranges::any_of(m_fields, [](const CParameterField& field) {
        return !field.flaw.isEmpty() || !field.pairFlaw.isEmpty() || !field.refusal.isEmpty();
    });
    return isWrong ? EDataState::Error : EDataState::Modified;
}

void CParameterFields::OnEdit(CParameterField& field)
{
    // Also drops the origin: a number that the user types is a new start for later conversions.
    field.StartAnew();
    // Before the handler, so that it finds flaws and state already worked out for the new entry.
    CheckAll();
    if (onChange)
        RunHandler(field.input, onChange);
}

// The order matters. ConvertNumbers still needs the flaws as they were found in the old unit,
// OnEdit then checks everything in the new one, and KeepNumbersInUnit goes by these new flaws.
void CParameterFields::OnSelect(CParameterField& field, const QString& before)
{
    ConvertNumbers(field, before);
    OnEdit(field);
    KeepNumbersInUnit(field);
}

// Units

void CParameterFields::ConvertNumbers(const CParameterField& unit, const QString& before)
{
    // A choice that is no unit ends here, and so does one where nothing was chosen before or is
    // now.
    if (unit.GetUnitName(before).isEmpty() || unit.GetChosenUnit().isEmpty())
        return;
    for (CParameterField& number : m_fields) {
        if (number.input == nullptr || FindUnit(number) != &unit)
            continue;
        // What the user has typed is meant in the unit that is chosen next.
        const CParameterField* partner = FindField(number.row.partner);
        // One number of a pair, typed and right in the old unit, is converted, since its partner
        // is converted too. If both were typed, or this one is wrong, the user is taken to mean
        // the new unit, and the digits stay.
        const bool isTypedAlone = partner != nullptr && !partner->IsTyped() && number.flaw.isEmpty();
        if (number.IsTyped() && !isTypedAlone)
            continue;
        // Always from where it started, so that a way there and back changes nothing.
        if (number.origin.unit.isEmpty())
            number.origin = number.GetQuantity(before);
        // After the change of unit the number has to count as an entry again, or it would not be
        // written with the unit.
        number.isApplied = false;
        number.EnterConverted(number.origin, unit.GetUnitName(number.origin.unit), unit.GetChosenUnit());
    }
}

// What is right in the chosen unit is meant in it from now on.
void CParameterFields::KeepNumbersInUnit(const CParameterField& unit)
{
    for (CParameterField& number : m_fields) {
        if (FindUnit(number) == &unit && number.flaw.isEmpty())
            number.ForgetTyping();
    }
}

// Checks

void CParameterFields::CheckAll()
{
    for (CParameterField& field : m_fields) {
        const bool isChecked = field.input != nullptr && field.isShown && !field.isFixed && MustBeValid(field);
        const CParameterField* unit = FindUnit(field);
        // Fields that need not be valid lose their old flaw here, so it cannot block the page.
        field.flaw = isChecked ? field.Check(unit != nullptr ? unit->GetChosenUnit() : QString()) : QString();
        field.pairFlaw.clear();
    }
    for (const SParameterPair& pair : m_table.pairs)
        CheckPair(pair);
    for (const CParameterField& field : m_fields) {
        EnableOne(field);
        ShowSign(field);
    }
    // Nobody could correct what is wrong in a field that has just gone off.
    for (CParameterField& field : m_fields) {
        // Stored before TakeBack, which calls CheckAll again: the inner run finds this field
        // already off and does not take it back a second time. At the first check wasUsed is
        // false, so nothing is taken back then.
        const bool wasUsed = std::exchange(field.isUsed, IsUsed(field));
        if (!wasUsed || field.isUsed || (field.flaw.isEmpty() && field.pairFlaw.isEmpty()))
            continue;
        if (const CParameterField* unit = FindUnit(field))
            TakeBack(unit->row.field); // in which the number from before is meant
        TakeBack(field.row.field);
    }
}

void CParameterFields::CheckPair(const SParameterPair& pair)
{
    CParameterField* lower = Find(pair.lower);
    CParameterField* upper = Find(pair.upper);
    const auto isReady = [&](const CParameterField* field) {
        return field != nullptr && field->isShown && field->flaw.isEmpty() && MustBeValid(*field);
    };
    // A pair is compared only when both numbers are right by themselves and have to be valid;
    // otherwise a wrong or unused one would put a mark on its partner.
    if (!isReady(lower) || !isReady(upper))
        return;
    const auto check = [&](CY6FFUIServices::ELimit limit) {
        return CY6FFUIServices::CheckLowerUpperPair(
            m_source.texts, lower->GetEntered(), upper->GetEntered(), limit, pair.allowsEqual);
    };
    // Both fields are judged, each from its own side, so that the user finds a sign wherever he
    // looks.
    lower->pairFlaw = check(CY6FFUIServices::ELimit::Lower);
    upper->pairFlaw = check(CY6FFUIServices::ELimit::Upper);
}

QString CParameterFields::FindFlaw(const CParameterField& field) const
{
    const CParameterField* unit = FindUnit(field);
    for (const QString& flaw :
        { field.refusal, field.flaw, field.pairFlaw, unit != nullptr ? unit->refusal : QString() }) {
        if (!flaw.isEmpty())
            return flaw;
    }
    return {};
}

void CParameterFields::ShowSign(const CParameterField& field) const
{
    const CParameterField* unit = FindUnit(field);
    const auto find = [&](const QString CParameterField::*reason) {
        // Its own reason first, else that of its unit: a number says little while its unit was
        // refused or could not be read.
        return (field.*reason).isEmpty() && unit != nullptr ? unit->*reason : field.*reason;
    };
    // First the user looks for why his entry was not taken.
    const QString unreadReason
        = find(&CParameterField::refusal).isEmpty() ? find(&CParameterField::unreadReason) : QString();
    // Before the first value the sign is left as it is, unless there is a reason why the value has
    // not come.
    if (field.input == nullptr || (!field.isShown && unreadReason.isEmpty()))
        return;
    if (!unreadReason.isEmpty())
        return field.ShowSign(CSharedIcons::NotAvailable, unreadReason);
    const QString flaw = FindFlaw(field);
    // Another unit changes what the number means, so the number is marked as well even if its own
    // digits are in step.
    const bool isChanged = IsChanged(field) || (unit != nullptr && IsChanged(*unit));
    field.ShowSign(!flaw.isEmpty() ? CSharedIcons::Rejected
            : isChanged            ? CSharedIcons::Changed
                                   : CSharedIcons::InStep,
        flaw);
}
