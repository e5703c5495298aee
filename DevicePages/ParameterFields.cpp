#include "DevicePages/ParameterFields.h"

#include "DTM/Foundation/AutoFlag.h"
#include "DevicePages/UIServices.h"
#include "UIFramework/Display/Grid.h"
#include "UIFramework/Fields/Descriptors/TypedDescriptors.h"
#include "UIFramework/Widgets/CheckBox.h"
#include "UIFramework/Widgets/ChoiceBox.h"
#include "UIFramework/Widgets/EntryBox.h"
#include "UIFramework/Widgets/Label.h"
#include "UIFramework/Widgets/Notice.h"
#include "UIFramework/Widgets/Tips.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <optional>
#include <stdexcept>

namespace {

bool IsList(const SParameterField& row)
{
    return row.kind == SParameterField::Choice || row.kind == SParameterField::Position;
}

std::optional<double> ReadNumber(const QString& text)
{
    bool isNumber = false;
    const double number = text.toDouble(&isNumber);
    return isNumber ? std::optional(number) : std::nullopt;
}

constexpr std::int64_t WordSize = 65536;

QString FormatExactly(double number) { return QString::number(number, 'g', QLocale::FloatingPointShortest); }

bool IsSame(const SParameterField& row, const QString& left, const QString& right)
{
    if (left == right || row.kind != SParameterField::Number)
        return left == right;
    const auto number = ReadNumber(left);
    return number && number == ReadNumber(right);
}

// The device keeps fewer digits than a converted number has.
bool IsSameInDevice(const SParameterField& row, const QString& left, const QString& right)
{
    const auto number = ReadNumber(left);
    const auto other = ReadNumber(right);
    if (row.kind != SParameterField::Number || !number || !other)
        return left == right;
    return std::abs(*number - *other) <= 1e-6 * std::abs(*number);
}

// "0.00" would hide a small number.
QString FormatReadNumber(const QString& text, double exact)
{
    return exact != 0 && ReadNumber(text) == 0 ? CY6FFUIServices::FormatNumber(exact) : text;
}

// Null: it only shows what it is given.
QWidget* FindInput(const CPageFields& fields, int number)
{
    QWidget* widget = fields.Find(number);
    if (const auto* entry = dynamic_cast<CEntryBox*>(widget))
        return entry->isReadOnly() ? nullptr : widget;
    const bool isInput = dynamic_cast<CChoiceBox*>(widget) != nullptr || dynamic_cast<CCheckBox*>(widget) != nullptr;
    return isInput ? widget : nullptr;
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
    for (const SParameterField& row : table.fields) {
        if (row.field != 0 && fields.Find(row.field) == nullptr)
            throw std::invalid_argument("The page has no field " + std::to_string(row.field));
        const bool isFixed = row.isFixed || std::ranges::find(table.fixed, row.parameter) != table.fixed.end();
        m_rows.push_back({ .row = row,
            .input = FindInput(fields, row.field),
            .isFixed = isFixed,
            .minimum = row.minimum,
            .maximum = row.maximum });
    }
    for (SField& field : m_rows)
        Connect(field);
}

CParameterFields::~CParameterFields()
{
    for (const SField& field : m_rows) {
        if (auto* entry = dynamic_cast<CEntryBox*>(field.input)) {
            entry->onChange = nullptr;
        } else if (auto* check = dynamic_cast<CCheckBox*>(field.input)) {
            check->onClick = nullptr;
        } else if (auto* choice = dynamic_cast<CChoiceBox*>(field.input)) {
            choice->onSelect = nullptr;
            choice->onEdit = nullptr;
        }
    }
}

void CParameterFields::Connect(SField& field)
{
    if (auto* entry = dynamic_cast<CEntryBox*>(field.input)) {
        entry->onChange = [this, &field] { OnEdit(field); };
    } else if (auto* check = dynamic_cast<CCheckBox*>(field.input)) {
        check->onClick = [this, &field] { OnEdit(field); };
    } else if (auto* choice = dynamic_cast<CChoiceBox*>(field.input)) {
        choice->onSelect = [this, &field] { OnSelect(field); };
        choice->onEdit = [this, &field] { OnEdit(field); };
    }
}

CParameterFields::SField* CParameterFields::Find(std::uint32_t parameter)
{
    const auto found = std::ranges::find_if(
        m_rows, [&](const SField& field) { return Concerns(field.row, parameter) && field.input != nullptr; });
    return found != m_rows.end() ? &*found : nullptr;
}

bool CParameterFields::Concerns(const SParameterField& row, std::uint32_t parameter)
{
    return parameter != 0 && (row.parameter == parameter || row.upperWord == parameter);
}

const CParameterFields::SField* CParameterFields::Find(std::uint32_t parameter) const
{
    return const_cast<CParameterFields*>(this)->Find(parameter);
}

const CParameterFields::SField* CParameterFields::FindField(int number) const
{
    const auto found = std::ranges::find(m_rows, number, [](const SField& field) { return field.row.field; });
    return found != m_rows.end() && number != 0 ? &*found : nullptr;
}

QString CParameterFields::GetUnitName(const SField& unit, const QString& value)
{
    bool isNumber = false;
    const std::size_t index = value.toUInt(&isNumber);
    return isNumber && index < unit.row.units.size() ? QString::fromUtf16(unit.row.units[index]) : QString();
}

bool CParameterFields::IsUsed(const SField& field) const
{
    const SField* other = Find(field.row.usedWhile.parameter);
    return other == nullptr || GetEntered(*other) == QString::number(field.row.usedWhile.value);
}

bool CParameterFields::IsChanged(const SField& field) const
{
    return field.input != nullptr && field.isShown && !field.isFixed && !field.isApplied
        && !IsSame(field.row, GetEntered(field), field.known.exact) && (IsUsed(field) || !m_table.writesUsedAlone);
}

// What is off and was never changed may hold anything.
bool CParameterFields::MustBeValid(const SField& field) const { return IsUsed(field) || IsChanged(field); }

// What the fields hold

QString CParameterFields::GetEntered(const SField& field) const
{
    if (const auto* check = dynamic_cast<CCheckBox*>(field.input))
        return check->isChecked() ? QStringLiteral("1") : QStringLiteral("0");
    if (const auto* entry = dynamic_cast<CEntryBox*>(field.input))
        return entry->text() == field.shown.text ? field.shown.exact : entry->text();
    const auto* choice = dynamic_cast<CChoiceBox*>(field.input);
    if (choice == nullptr)
        return field.known.exact;
    if (field.row.kind == SParameterField::Text)
        return choice->currentText();
    const int position = choice->GetSelected();
    if (position < 0)
        return {};
    if (field.row.kind == SParameterField::Position)
        return QString::number(position);
    return std::size_t(position) < field.values.size() ? QString::number(field.values[std::size_t(position)])
                                                       : QString();
}

int CParameterFields::FindPosition(const SField& field, const QString& value) const
{
    bool isNumber = false;
    const std::uint32_t wanted = value.toUInt(&isNumber);
    if (!isNumber)
        return -1;
    if (field.row.kind == SParameterField::Position)
        return wanted < std::uint32_t(m_fields.Get<CChoiceBox>(field.row.field).count()) ? int(wanted) : -1;
    const auto found = std::ranges::find(field.values, wanted);
    return found != field.values.end() ? int(found - field.values.begin()) : -1;
}

void CParameterFields::Enter(SField& field, const SQuantity& value)
{
    const CAutoFlag entering(m_isEntering);
    if (auto* check = dynamic_cast<CCheckBox*>(field.input))
        return check->setChecked(value.exact == QStringLiteral("1"));
    if (auto* entry = dynamic_cast<CEntryBox*>(field.input)) {
        field.shown = value;
        return entry->SetText(value.text);
    }
    if (field.row.kind != SParameterField::Text)
        return Select(field, FindPosition(field, value.exact));
    auto& choice = m_fields.Get<CChoiceBox>(field.row.field);
    if (!value.text.isEmpty() && choice.findText(value.text, Qt::MatchFixedString) < 0)
        choice.AddItem(value.text);
    // Else the box selects it by itself when the user leaves it, which would count as his change.
    choice.Select(choice.findText(value.text, Qt::MatchExactly | Qt::MatchCaseSensitive));
    choice.setEditText(value.text);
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
    for (const SField& field : m_rows) {
        const bool isCurrent = field.isShown && field.unreadReason.isEmpty();
        if (field.input != nullptr || field.row.field == 0 || field.row.parameter == 0 || !isCurrent)
            continue;
        if (const auto* description = m_descriptions.GetParameter(m_dataSource, std::int32_t(field.row.parameter)))
            ShowText(field, *description);
    }
    CheckAll();
}

void CParameterFields::FillList(SField& field)
{
    auto* choice = dynamic_cast<CChoiceBox*>(field.input);
    if (choice == nullptr)
        return;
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
        for (const CEnumChoice& item : description->GetChoices()) {
            items.append(item.caption);
            field.values.push_back(item.tag);
        }
    } else {
        for (const QString& caption : QString::fromUtf8(field.row.items).split(u'|', Qt::SkipEmptyParts))
            items.append(TranslateCaption(m_texts, caption));
    }
    choice->SetItems(items);
    if (field.row.mirror != 0)
        m_fields.Get<CChoiceBox>(field.row.mirror).SetItems(items);
    Enter(field, { entered, entered });
}

// What comes from the data set

void CParameterFields::Show(std::uint32_t parameter)
{
    for (SField& field : m_rows) {
        if (!Concerns(field.row, parameter))
            continue;
        const auto* description = m_descriptions.GetParameter(m_dataSource, std::int32_t(field.row.parameter));
        if (description == nullptr)
            continue;
        ReadLimits(field, *description);
        Take(field, ReadValue(field.row, *description));
        if (field.input == nullptr && field.row.field != 0)
            ShowText(field, *description);
    }
    CheckAll();
}

void CParameterFields::ShowAll()
{
    for (const std::uint32_t parameter : GetParameters())
        Show(parameter);
}

void CParameterFields::ShowText(const SField& field, const IParameterDescription& description) const
{
    if (field.row.kind == SParameterField::Position) {
        const QStringList items = QString::fromUtf8(field.row.items).split(u'|');
        const QString item = items.value(description.GetValue().toInt(), QStringLiteral("NA"));
        return SetShownText(field, TranslateCaption(m_texts, item));
    }
    const auto* enumeration = dynamic_cast<const CEnumParameterDescriptor*>(&description);
    SetShownText(
        field, enumeration != nullptr ? enumeration->GetCaption(description.GetValue().toUInt()) : field.known.text);
}

void CParameterFields::SetShownText(const SField& field, const QString& text) const
{
    QWidget* widget = m_fields.Find(field.row.field);
    if (auto* grid = dynamic_cast<CGrid*>(widget))
        grid->SetText(field.row.cell.row, field.row.cell.column, text);
    else if (widget != nullptr)
        SetCaption(*widget, text);
}

CParameterFields::SQuantity CParameterFields::ReadValue(
    const SParameterField& row, const IParameterDescription& description) const
{
    QString value = description.GetValue();
    // Devices fill texts up with blanks, which would leave no room to type.
    while (row.kind == SParameterField::Text && value.endsWith(u' '))
        value.chop(1);
    const auto* number = dynamic_cast<const CNumericParameterDescriptor*>(&description);
    const auto exact = number != nullptr ? ReadNumber(number->GetExactValue()) : std::nullopt;
    if (row.kind != SParameterField::Number || !exact)
        return { value, value };
    if (row.factor == 1 && row.upperWord == 0)
        return { FormatReadNumber(value, *exact), number->GetExactValue() };
    const double shown = (*exact + ReadUpperWord(row)) * row.factor;
    const QString text
        = row.decimals < 0 ? CY6FFUIServices::FormatNumber(shown) : QString::number(shown, 'f', row.decimals);
    return { text, FormatExactly(shown) };
}

double CParameterFields::ReadUpperWord(const SParameterField& row) const
{
    const auto* upper
        = row.upperWord != 0 ? m_descriptions.GetParameter(m_dataSource, std::int32_t(row.upperWord)) : nullptr;
    return upper != nullptr ? WordSize * upper->GetValue().toDouble() : 0;
}

void CParameterFields::ReadLimits(SField& field, const IParameterDescription& description)
{
    const auto* number = dynamic_cast<const CNumericParameterDescriptor*>(&description);
    if (number == nullptr || field.row.minimum != field.row.maximum)
        return;
    constexpr double Unlimited = std::numeric_limits<double>::max();
    const auto read = [&](const QString& limit, double unlimited) {
        const auto value = ReadNumber(limit);
        return value ? *value * field.row.factor : unlimited;
    };
    field.minimum = read(number->GetMin(), -Unlimited);
    field.maximum = read(number->GetMax(), Unlimited);
}

void CParameterFields::Take(SField& field, const SQuantity& value)
{
    const QString entered = GetEntered(field);
    const bool isSame = IsSameInDevice(field.row, entered, value.exact);
    // While the user wants another unit, he means its numbers in that.
    const SField* unit = FindField(field.row.unitField);
    const bool isUnitChanged = unit != nullptr && IsChanged(*unit);
    const bool isChanged = IsChanged(field) || (field.isShown && isUnitChanged && !isSame);
    field.known = value;
    field.isApplied = false;
    field.unreadReason.clear();
    if (!isChanged && field.input != nullptr) {
        // A converted number that was written goes back to where it came from.
        if (!isSame)
            field.origin = {};
        Enter(field, value);
        if (GetEntered(field) != entered)
            FollowUnit(field, entered);
    }
    // A list without this value shows none, and that is then what is known.
    if (IsList(field.row) && field.input != nullptr && FindPosition(field, value.exact) < 0)
        field.known = {};
    field.isShown = true;
    if (!IsChanged(field))
        field.refusal.clear();
}

// The unit was changed elsewhere: what the user has entered stays as much as it was.
void CParameterFields::FollowUnit(const SField& unit, const QString& before)
{
    for (SField& number : m_rows) {
        if (FindField(number.row.unitField) != &unit)
            continue;
        number.origin = {};
        const QString entered = GetEntered(number);
        if (IsChanged(number))
            Enter(number, Convert({ entered, entered }, GetUnitName(unit, before), GetUnitName(unit, unit.chosen)));
    }
}

void CParameterFields::ShowValue(int number, const QString& value)
{
    for (SField& field : m_rows) {
        if (field.row.field != number)
            continue;
        Take(field, { value, value });
        if (field.input == nullptr)
            SetShownText(field, value);
    }
    CheckAll();
}

QString CParameterFields::GetValue(int number) const
{
    const SField* field = FindField(number);
    return field != nullptr ? GetValue(*field) : QString();
}

bool CParameterFields::IsChanged(int number) const
{
    const SField* field = FindField(number);
    return field != nullptr && IsChanged(*field);
}

QString CParameterFields::GetValue(const SField& field) const
{
    const QString entered = GetEntered(field);
    const auto value = ReadNumber(entered);
    if (field.row.isWhole && value)
        return QString::number(std::llround(*value / field.row.factor));
    if (field.row.factor != 1 && value)
        return FormatExactly(*value / field.row.factor);
    return field.row.kind == SParameterField::Number ? entered.trimmed() : entered;
}

void CParameterFields::ShowAsUnknown(std::uint32_t parameter, const QString& reason)
{
    for (SField& field : m_rows) {
        if (!Concerns(field.row, parameter))
            continue;
        field.unreadReason = reason;
        if (field.input == nullptr && field.row.field != 0)
            SetShownText(field, QStringLiteral("–"));
    }
    CheckAll();
}

// What the user wants

void CParameterFields::TakeBack(std::optional<int> number)
{
    for (SField& field : m_rows) {
        if (field.row.field != number.value_or(field.row.field))
            continue;
        field.refusal.clear();
        field.isApplied = false;
        field.origin = {};
        if (field.isShown && field.input != nullptr)
            Enter(field, field.known);
    }
    CheckAll();
}

void CParameterFields::ShowStandardValues()
{
    for (SField& field : m_rows) {
        if (field.row.standard != nullptr)
            EnterStandard(field, QString::fromLatin1(field.row.standard));
    }
    CheckAll();
}

void CParameterFields::ShowStandardValue(int number, const QString& value)
{
    for (SField& field : m_rows) {
        if (field.row.field == number)
            EnterStandard(field, value);
    }
    CheckAll();
}

void CParameterFields::EnterStandard(SField& field, const QString& value)
{
    if (field.input == nullptr || field.isFixed || field.isLocked)
        return;
    field.refusal.clear();
    field.isApplied = false;
    field.origin = {};
    if (IsList(field.row))
        Select(field, value.toInt());
    else
        Enter(field, { value, value });
}

std::vector<std::uint32_t> CParameterFields::GetParameters(std::optional<int> applyButton) const
{
    std::vector<std::uint32_t> parameters;
    for (const SField& field : m_rows) {
        if (field.row.applyButton != applyButton.value_or(field.row.applyButton))
            continue;
        for (const std::uint32_t parameter : { field.row.parameter, field.row.upperWord }) {
            if (parameter != 0 && std::ranges::find(parameters, parameter) == parameters.end())
                parameters.push_back(parameter);
        }
    }
    return parameters;
}

CParameterFields::SOutcome CParameterFields::Write(
    const std::function<QString(std::uint32_t parameter, const QString& value)>& write, int applyButton)
{
    std::vector<std::uint32_t> order(m_table.writeOrder.begin(), m_table.writeOrder.end());
    for (const std::uint32_t parameter : GetParameters()) {
        if (std::ranges::find(order, parameter) == order.end())
            order.push_back(parameter);
    }
    for (SField& field : m_rows)
        KeepSeenUnit(field);
    SOutcome outcome;
    for (const std::uint32_t parameter : order) {
        SField* field = Find(parameter);
        const bool isMeant = field != nullptr && field->row.parameter == parameter; // not by its upper word
        if (!isMeant || field->row.applyButton != applyButton || !IsChanged(*field))
            continue;
        if (field->isLocked) {
            field->refusal = TranslateCaption(m_texts, QStringLiteral("This value cannot be changed now"));
            ++outcome.refused;
            continue;
        }
        if (GetValue(*field).isEmpty() && field->row.kind != SParameterField::Text)
            continue;
        field->refusal = WriteOne(*field, write);
        field->isApplied = field->refusal.isEmpty();
        if (const auto* description = m_descriptions.GetParameter(m_dataSource, std::int32_t(field->row.parameter)))
            field->applied = ReadValue(field->row, *description);
        ++(field->isApplied ? outcome.accepted : outcome.refused);
    }
    CheckAll();
    return outcome;
}

// A number goes with the unit that the user has seen beside it: that counts as changed when another page has just
// written another one.
void CParameterFields::KeepSeenUnit(SField& unit) const
{
    const bool hasNumbers = std::ranges::any_of(
        m_rows, [&](const SField& number) { return FindField(number.row.unitField) == &unit && IsChanged(number); });
    const auto* description
        = hasNumbers ? m_descriptions.GetParameter(m_dataSource, std::int32_t(unit.row.parameter)) : nullptr;
    if (description != nullptr)
        unit.known = ReadValue(unit.row, *description);
}

QString CParameterFields::WriteOne(
    const SField& field, const std::function<QString(std::uint32_t, const QString&)>& write) const
{
    const QString value = GetValue(field);
    if (field.row.upperWord == 0)
        return write(field.row.parameter, value);
    const std::int64_t number = value.toLongLong();
    const QString refusal = write(field.row.upperWord, QString::number(number / WordSize));
    return refusal.isEmpty() ? write(field.row.parameter, QString::number(number % WordSize)) : refusal;
}

bool CParameterFields::IsApplied(std::uint32_t parameter) const
{
    const SField* field = Find(parameter);
    return field != nullptr && field->isApplied;
}

bool CParameterFields::IsConfirmed(std::uint32_t parameter) const
{
    if (!IsApplied(parameter))
        return true;
    const SField* field = Find(parameter);
    const auto* description = m_descriptions.GetParameter(m_dataSource, std::int32_t(field->row.parameter));
    return description != nullptr
        && IsSameInDevice(field->row, field->applied.exact, ReadValue(field->row, *description).exact);
}

bool CParameterFields::SetRefused(std::uint32_t parameter, const QString& reason)
{
    SField* field = Find(parameter);
    // What the data set holds anyway needs no mark, and a number that takes two parameters only one.
    if (field == nullptr || !field->isApplied || IsSame(field->row, GetEntered(*field), field->known.exact))
        return false;
    SetRefused(*field, reason);
    return true;
}

bool CParameterFields::IsRefused(std::uint32_t parameter) const
{
    const SField* field = Find(parameter);
    return field != nullptr && !field->refusal.isEmpty();
}

void CParameterFields::SetFieldRefused(int number, const QString& reason)
{
    const auto found = std::ranges::find(m_rows, number, [](const SField& field) { return field.row.field; });
    if (found != m_rows.end())
        SetRefused(*found, reason);
}

void CParameterFields::SetRefused(SField& field, const QString& reason)
{
    field.isApplied = false;
    field.refusal = reason;
    CheckAll();
}

void CParameterFields::Enable(bool isEnabled)
{
    m_isEnabled = isEnabled;
    for (const SField& field : m_rows)
        EnableOne(field);
}

void CParameterFields::Lock(std::uint32_t parameter, bool isLocked)
{
    SField* field = Find(parameter);
    if (field == nullptr)
        return;
    field->isLocked = isLocked;
    EnableOne(*field);
}

void CParameterFields::EnableOne(const SField& field) const
{
    if (field.input != nullptr)
        field.input->setEnabled(m_isEnabled && !field.isFixed && !field.isLocked && IsUsed(field));
}

bool CParameterFields::Has(std::uint32_t parameter) const
{
    return std::ranges::any_of(m_rows, [&](const SField& field) { return Concerns(field.row, parameter); });
}

bool CParameterFields::HasInputs(std::optional<int> applyButton) const
{
    return std::ranges::any_of(m_rows, [&](const SField& field) {
        return field.input != nullptr && !field.isFixed
            && field.row.applyButton == applyButton.value_or(field.row.applyButton);
    });
}

QWidget* CParameterFields::FindFirstInput() const
{
    const auto found = std::ranges::find_if(m_rows, [](const SField& field) { return field.input != nullptr; });
    return found != m_rows.end() ? found->input : nullptr;
}

bool CParameterFields::IsValid(int applyButton) const
{
    return std::ranges::all_of(m_rows, [&](const SField& field) {
        return field.row.applyButton != applyButton || (field.flaw.isEmpty() && field.pairFlaw.isEmpty());
    });
}

bool CParameterFields::IsChanged() const
{
    return std::ranges::any_of(m_rows, [&](const SField& field) { return IsChanged(field); });
}

EDataState CParameterFields::GetState() const
{
    if (!IsChanged())
        return EDataState::Normal;
    const bool isWrong = std::ranges::any_of(m_rows, [](const SField& field) {
        return !field.flaw.isEmpty() || !field.pairFlaw.isEmpty() || !field.refusal.isEmpty();
    });
    return isWrong ? EDataState::Error : EDataState::Modified;
}

void CParameterFields::OnEdit(SField& field)
{
    if (m_isEntering)
        return;
    field.refusal.clear();
    field.isApplied = false;
    field.origin = {};
    CheckAll();
    if (onChange)
        RunHandler(field.input, onChange);
}

void CParameterFields::OnSelect(SField& field)
{
    const QString before = field.chosen;
    Select(field, m_fields.Get<CChoiceBox>(field.row.field).GetSelected());
    ConvertNumbers(field, before);
    OnEdit(field);
    KeepNumbersInUnit(field);
}

// Units

CParameterFields::SQuantity CParameterFields::Convert(const SQuantity& value, const QString& from, const QString& to)
{
    const auto number = ReadNumber(value.exact);
    if (!number || from.isEmpty() || to.isEmpty() || from == to)
        return value;
    const double converted = CY6FFUIServices::ConvertUnitValue(from, to, *number);
    return { CY6FFUIServices::FormatNumber(converted), FormatExactly(converted) };
}

void CParameterFields::ConvertNumbers(const SField& unit, const QString& before)
{
    if (GetUnitName(unit, before).isEmpty() || GetUnitName(unit, unit.chosen).isEmpty())
        return;
    for (SField& number : m_rows) {
        auto* entry = dynamic_cast<CEntryBox*>(number.input);
        if (entry == nullptr || FindField(number.row.unitField) != &unit)
            continue;
        // What the user has typed is meant in the unit that is chosen next.
        const auto* partner = dynamic_cast<CEntryBox*>(m_fields.Find(number.row.partner));
        const bool isTypedAlone = partner != nullptr && !partner->isModified() && number.flaw.isEmpty();
        if (entry->isModified() && !isTypedAlone)
            continue;
        // Always from where it started, so that a way there and back changes nothing.
        if (number.origin.unit.isEmpty())
            number.origin = { entry->text(), GetEntered(number), before };
        const SQuantity origin = number.origin;
        number.isApplied = false;
        Enter(number, Convert(origin, GetUnitName(unit, origin.unit), GetUnitName(unit, unit.chosen)));
    }
}

// What is right in the chosen unit is meant in it from now on.
void CParameterFields::KeepNumbersInUnit(const SField& unit)
{
    for (const SField& number : m_rows) {
        auto* entry = dynamic_cast<CEntryBox*>(number.input);
        if (entry != nullptr && FindField(number.row.unitField) == &unit && number.flaw.isEmpty())
            entry->setModified(false);
    }
}

// Checks

void CParameterFields::CheckAll()
{
    for (SField& field : m_rows) {
        const bool isChecked = field.input != nullptr && field.isShown && !field.isFixed && MustBeValid(field);
        field.flaw = isChecked ? Check(field) : QString();
        field.pairFlaw.clear();
    }
    for (const SParameterPair& pair : m_table.pairs)
        CheckPair(pair);
    for (const SField& field : m_rows) {
        EnableOne(field);
        ShowSign(field);
    }
}

void CParameterFields::CheckPair(const SParameterPair& pair)
{
    SField* lower = Find(pair.lower);
    SField* upper = Find(pair.upper);
    const auto isReady = [&](const SField* field) {
        return field != nullptr && field->isShown && field->flaw.isEmpty() && MustBeValid(*field);
    };
    if (!isReady(lower) || !isReady(upper))
        return;
    const auto check = [&](CY6FFUIServices::ELimit limit) {
        return CY6FFUIServices::CheckLowerUpperPair(
            m_texts, GetEntered(*lower), GetEntered(*upper), limit, pair.allowsEqual);
    };
    lower->pairFlaw = check(CY6FFUIServices::ELimit::Lower);
    upper->pairFlaw = check(CY6FFUIServices::ELimit::Upper);
}

QString CParameterFields::Check(const SField& field) const
{
    const auto* entry = dynamic_cast<CEntryBox*>(field.input);
    const QString entered = entry != nullptr ? entry->text() : GetEntered(field);
    if (field.row.check == SParameterField::Name)
        return CY6FFUIServices::CheckAlphaNumeric(m_texts, entered, 0, field.row.length);
    if (field.row.check == SParameterField::None)
        return {};
    const SField* unit = FindField(field.row.unitField);
    const auto convert = [&](double limit) {
        return unit == nullptr ? limit
                               : CY6FFUIServices::ConvertUnitValue(
                                   QString::fromUtf16(field.row.limitUnit), GetUnitName(*unit, unit->chosen), limit);
    };
    const double minimum = convert(field.minimum);
    const double maximum = convert(field.maximum);
    if (field.row.check == SParameterField::Range)
        return CY6FFUIServices::CheckRealRange(m_texts, entered, minimum, maximum);
    constexpr double Lowest = std::numeric_limits<std::int32_t>::min();
    constexpr double Highest = std::numeric_limits<std::int32_t>::max();
    return CY6FFUIServices::CheckRange(m_texts, entered, std::int32_t(std::clamp(std::ceil(minimum), Lowest, Highest)),
        std::int32_t(std::clamp(std::floor(maximum), Lowest, Highest)));
}

QString CParameterFields::FindFlaw(const SField& field) const
{
    const SField* unit = FindField(field.row.unitField);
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
    const SField* unit = FindField(field.row.unitField);
    const auto find = [&](const QString SField::*reason) {
        return (field.*reason).isEmpty() && unit != nullptr ? unit->*reason : field.*reason;
    };
    // First the user looks for why his entry was not taken.
    const QString unreadReason = find(&SField::refusal).isEmpty() ? find(&SField::unreadReason) : QString();
    if (field.input == nullptr || (!field.isShown && unreadReason.isEmpty()))
        return;
    const QString flaw = unreadReason.isEmpty() ? FindFlaw(field) : QString();
    const QString reason = unreadReason.isEmpty() ? flaw : unreadReason;
    if (auto* entry = dynamic_cast<CEntryBox*>(field.input))
        entry->SetRejected(!flaw.isEmpty(), reason);
    if (sign == nullptr)
        return;
    const bool isUnitChanged = unit != nullptr && IsChanged(*unit);
    sign->SetIcon(!unreadReason.isEmpty()       ? CSharedIcons::NotAvailable
            : !flaw.isEmpty()                   ? CSharedIcons::Rejected
            : IsChanged(field) || isUnitChanged ? CSharedIcons::Changed
                                                : CSharedIcons::InStep);
    SetTip(*sign, reason);
}
