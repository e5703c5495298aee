#include "DevicePages/ParameterFields.h"

#include "DTM/Foundation/AutoFlag.h"
#include "DevicePages/UIServices.h"
#include "UIFramework/Fields/Descriptors/TypedDescriptors.h"
#include "UIFramework/Widgets/ChoiceBox.h"
#include "UIFramework/Widgets/EntryBox.h"
#include "UIFramework/Widgets/Notice.h"
#include "UIFramework/Widgets/Tips.h"

#include <algorithm>
#include <limits>

namespace {

bool IsList(const SParameterField& row)
{
    return row.kind == SParameterField::Choice || row.kind == SParameterField::Position;
}

QString ReadValue(const SParameterField& row, const IParameterDescription& description)
{
    QString value = description.GetValue();
    // Devices fill texts up with blanks, which would leave no room to type.
    while (row.kind == SParameterField::Text && value.endsWith(u' '))
        value.chop(1);
    return value;
}

double ReadLimit(const QString& text, double unlimited)
{
    bool isNumber = false;
    const double limit = text.toDouble(&isNumber);
    return isNumber ? limit : unlimited;
}

}

CParameterFields::CParameterFields(const CPageFields& fields, const SParameterTable& table,
    IDirectParameterAccess& descriptions, std::int32_t dataSource, const ITextResource& texts)
    : m_fields(fields)
    , m_table(table)
    , m_descriptions(descriptions)
    , m_dataSource(dataSource)
    , m_texts(texts)
{
    m_rows.reserve(table.fields.size());
    for (const SParameterField& row : table.fields)
        m_rows.push_back({ .row = row, .minimum = row.minimum, .maximum = row.maximum });
    for (SField& field : m_rows)
        Connect(field);
}

void CParameterFields::Connect(SField& field)
{
    if (auto* entry = dynamic_cast<CEntryBox*>(m_fields.Find(field.row.field))) {
        entry->onChange = [this, &field] { OnEdit(field); };
        return;
    }
    auto& choice = m_fields.Get<CChoiceBox>(field.row.field);
    choice.onSelect = [this, &field] { OnSelect(field); };
    choice.onEdit = [this, &field] { OnEdit(field); };
}

CParameterFields::SField* CParameterFields::Find(std::uint32_t parameter)
{
    const auto found = std::ranges::find(m_rows, parameter, [](const SField& field) { return field.row.parameter; });
    return found != m_rows.end() ? &*found : nullptr;
}

const CParameterFields::SField* CParameterFields::FindUnit(const SField& number) const
{
    if (number.row.unitField == 0)
        return nullptr;
    const auto found
        = std::ranges::find(m_rows, number.row.unitField, [](const SField& field) { return field.row.field; });
    return found != m_rows.end() ? &*found : nullptr;
}

QString CParameterFields::GetUnitName(const SField& unit, const QString& value)
{
    bool isNumber = false;
    const std::size_t index = value.toUInt(&isNumber);
    return isNumber && index < unit.row.units.size() ? QString::fromUtf16(unit.row.units[index]) : QString();
}

QString CParameterFields::GetEntered(const SField& field) const
{
    if (const auto* entry = dynamic_cast<CEntryBox*>(m_fields.Find(field.row.field)))
        return entry->text();
    const auto& choice = m_fields.Get<CChoiceBox>(field.row.field);
    if (field.row.kind == SParameterField::Text)
        return choice.currentText();
    const int position = choice.GetSelected();
    if (position < 0)
        return {};
    if (field.row.kind == SParameterField::Position)
        return QString::number(position);
    return std::size_t(position) < field.values.size() ? QString::number(field.values[std::size_t(position)])
                                                       : QString();
}

void CParameterFields::Enter(SField& field, const QString& value)
{
    const CAutoFlag entering(m_isEntering);
    if (auto* entry = dynamic_cast<CEntryBox*>(m_fields.Find(field.row.field)))
        return entry->SetText(value);
    if (field.row.kind == SParameterField::Text)
        return m_fields.Get<CChoiceBox>(field.row.field).setEditText(value);
    bool isNumber = false;
    const std::uint32_t wanted = value.toUInt(&isNumber);
    if (!isNumber)
        return Select(field, -1);
    if (field.row.kind == SParameterField::Position)
        return Select(field, int(wanted));
    const auto found = std::ranges::find(field.values, wanted);
    Select(field, found != field.values.end() ? int(found - field.values.begin()) : -1);
}

void CParameterFields::Select(SField& field, int position)
{
    m_fields.Get<CChoiceBox>(field.row.field).Select(position);
    if (field.row.mirror != 0)
        m_fields.Get<CChoiceBox>(field.row.mirror).Select(position);
    field.chosen = GetEntered(field);
}

void CParameterFields::FillLists()
{
    for (SField& field : m_rows)
        FillList(field);
}

void CParameterFields::FillList(SField& field)
{
    QStringList items;
    const QString entered = GetEntered(field);
    if (field.row.makeItems != nullptr) {
        items = field.row.makeItems(m_texts);
    } else if (field.row.kind == SParameterField::Choice) {
        const auto* description = dynamic_cast<const CEnumParameterDescriptor*>(
            m_descriptions.GetParameter(m_dataSource, std::int32_t(field.row.parameter)));
        if (description == nullptr)
            return;
        field.values.clear();
        for (const CEnumChoice& choice : description->GetChoices()) {
            items.append(choice.caption);
            field.values.push_back(choice.tag);
        }
    } else {
        return;
    }
    m_fields.Get<CChoiceBox>(field.row.field).SetItems(items);
    if (field.row.mirror != 0)
        m_fields.Get<CChoiceBox>(field.row.mirror).SetItems(items);
    Enter(field, entered);
}

void CParameterFields::ReadLimits(SField& field, const IParameterDescription& description) const
{
    const auto* number = dynamic_cast<const CNumericParameterDescriptor*>(&description);
    if (number == nullptr || field.row.minimum != field.row.maximum)
        return;
    constexpr double Unlimited = std::numeric_limits<double>::max();
    field.minimum = ReadLimit(number->GetMin(), -Unlimited);
    field.maximum = ReadLimit(number->GetMax(), Unlimited);
}

void CParameterFields::Show(std::uint32_t parameter)
{
    SField* field = Find(parameter);
    const auto* description = m_descriptions.GetParameter(m_dataSource, std::int32_t(parameter));
    if (field == nullptr || description == nullptr)
        return;
    ReadLimits(*field, *description);
    const QString value = ReadValue(field->row, *description);
    if (field->refusal.isEmpty())
        Enter(*field, value);
    // A list without this value shows none, and that is then what is known.
    field->known = IsList(field->row) && field->refusal.isEmpty() ? GetEntered(*field) : value;
    field->isShown = true;
    field->unreadReason.clear();
    CheckAll();
}

void CParameterFields::ShowStandardValues()
{
    ForgetRefusals();
    for (SField& field : m_rows) {
        const QString standard = QString::fromLatin1(field.row.standard);
        if (IsList(field.row))
            Select(field, standard.toInt());
        else
            Enter(field, standard);
    }
    CheckAll();
}

void CParameterFields::Write(const std::function<QString(std::uint32_t parameter, const QString& value)>& write)
{
    for (const std::uint32_t parameter : m_table.writeOrder) {
        const SField& field = *Find(parameter);
        const QString value = GetEntered(field);
        if (!IsList(field.row) || !value.isEmpty())
            SetRefused(parameter, write(parameter, value));
    }
}

void CParameterFields::SetRefused(std::uint32_t parameter, const QString& reason)
{
    SField* field = Find(parameter);
    // What the data set holds anyway needs no mark.
    if (field == nullptr || GetEntered(*field) == field->known)
        return;
    field->refusal = reason;
    CheckAll();
}

void CParameterFields::ForgetRefusals()
{
    for (SField& field : m_rows)
        field.refusal.clear();
}

void CParameterFields::ShowAsUnknown(std::uint32_t parameter, const QString& reason)
{
    SField* field = Find(parameter);
    if (field == nullptr)
        return;
    field->unreadReason = reason;
    CheckAll();
}

void CParameterFields::Enable(bool isEnabled)
{
    for (const SField& field : m_rows)
        m_fields.Find(field.row.field)->setEnabled(isEnabled && !field.row.isFixed);
}

bool CParameterFields::Has(std::uint32_t parameter) const
{
    return std::ranges::any_of(m_rows, [&](const SField& field) { return field.row.parameter == parameter; });
}

bool CParameterFields::IsValid() const
{
    return std::ranges::all_of(
        m_rows, [](const SField& field) { return field.flaw.isEmpty() && field.pairFlaw.isEmpty(); });
}

bool CParameterFields::IsChanged() const
{
    return std::ranges::any_of(m_rows, [&](const SField& field) { return GetEntered(field) != field.known; });
}

void CParameterFields::OnEdit(SField& field)
{
    if (m_isEntering)
        return;
    field.refusal.clear();
    CheckAll();
    if (onChange)
        RunHandler(m_fields.Find(field.row.field), onChange);
}

void CParameterFields::OnSelect(SField& field)
{
    const QString before = field.chosen;
    Select(field, m_fields.Get<CChoiceBox>(field.row.field).GetSelected());
    ConvertNumbers(field, before);
    OnEdit(field);
    KeepNumbersInUnit(field);
}

void CParameterFields::ConvertNumbers(const SField& unit, const QString& before)
{
    const QString from = GetUnitName(unit, before);
    const QString to = GetUnitName(unit, unit.chosen);
    if (from.isEmpty() || to.isEmpty())
        return;
    for (SField& number : m_rows) {
        if (FindUnit(number) != &unit)
            continue;
        const auto& entry = m_fields.Get<CEntryBox>(number.row.field);
        bool isNumber = false;
        const double value = entry.text().toDouble(&isNumber);
        // What the user has typed is meant in the unit that is chosen next.
        if (isNumber && (!entry.isModified() || (number.row.isAlwaysConverted && number.flaw.isEmpty())))
            Enter(number, CY6FFUIServices::FormatNumber(CY6FFUIServices::ConvertUnitValue(from, to, value)));
    }
}

// What is right in the chosen unit is meant in it from now on.
void CParameterFields::KeepNumbersInUnit(const SField& unit)
{
    for (const SField& number : m_rows) {
        if (FindUnit(number) == &unit && number.flaw.isEmpty())
            m_fields.Get<CEntryBox>(number.row.field).setModified(false);
    }
}

void CParameterFields::CheckAll()
{
    for (SField& field : m_rows) {
        field.flaw = field.isShown && !field.row.isFixed ? Check(field) : QString();
        field.pairFlaw.clear();
    }
    for (const SParameterPair& pair : m_table.pairs) {
        SField& lower = *Find(pair.lower);
        SField& upper = *Find(pair.upper);
        if (!lower.isShown || !upper.isShown || !lower.flaw.isEmpty() || !upper.flaw.isEmpty())
            continue;
        const auto check = [&](CY6FFUIServices::ELimit limit) {
            return CY6FFUIServices::CheckLowerUpperPair(
                m_texts, GetEntered(lower), GetEntered(upper), limit, pair.allowsEqual);
        };
        lower.pairFlaw = check(CY6FFUIServices::ELimit::Lower);
        upper.pairFlaw = check(CY6FFUIServices::ELimit::Upper);
    }
    for (const SField& field : m_rows)
        ShowSign(field);
}

QString CParameterFields::Check(const SField& field) const
{
    const QString entered = GetEntered(field);
    if (field.row.check == SParameterField::Name)
        return CY6FFUIServices::CheckAlphaNumeric(m_texts, entered, 0, 16);
    if (field.row.check == SParameterField::None)
        return {};
    const SField* unit = FindUnit(field);
    const auto convert = [&](double limit) {
        return unit == nullptr ? limit
                               : CY6FFUIServices::ConvertUnitValue(
                                   QString::fromUtf16(field.row.limitUnit), GetUnitName(*unit, unit->chosen), limit);
    };
    return CY6FFUIServices::CheckRealRange(m_texts, entered, convert(field.minimum), convert(field.maximum));
}

QString CParameterFields::FindFlaw(const SField& field) const
{
    const SField* unit = FindUnit(field);
    for (const QString& flaw :
        { field.refusal, field.flaw, field.pairFlaw, unit != nullptr ? unit->refusal : QString() }) {
        if (!flaw.isEmpty())
            return flaw;
    }
    return {};
}

void CParameterFields::ShowSign(const SField& field) const
{
    CSharedIcon* sign = m_fields.FindStateIcon(field.row.field);
    const SField* unit = FindUnit(field);
    const QString& unreadReason
        = field.unreadReason.isEmpty() && unit != nullptr ? unit->unreadReason : field.unreadReason;
    if (sign == nullptr || (!field.isShown && unreadReason.isEmpty()))
        return;
    if (!unreadReason.isEmpty()) {
        sign->SetIcon(CSharedIcons::NotAvailable);
        return SetTip(*sign, unreadReason);
    }
    const QString flaw = FindFlaw(field);
    sign->SetIcon(!flaw.isEmpty()              ? CSharedIcons::Rejected
            : GetEntered(field) != field.known ? CSharedIcons::Changed
                                               : CSharedIcons::InStep);
    SetTip(*sign, flaw);
    if (auto* entry = dynamic_cast<CEntryBox*>(m_fields.Find(field.row.field)))
        entry->SetRejected(!flaw.isEmpty());
}
