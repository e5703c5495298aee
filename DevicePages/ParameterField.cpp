/*
 * Joins one parameter of a device to one widget: it turns what the data set holds into text for
 * the widget, and what the user has entered back into the text that is written. A value travels as
 * a pair, the shown text and the exact one, so that rounding on the screen is not written back
 * while the user leaves the text alone. Reading goes through ReadValue and Enter, writing through
 * GetEntered, GetValue and Write. A Choice finds its value by the tags that FillList has stored,
 * so its list has to be filled first.
 */
#include "DevicePages/ParameterField.h"

#include "DTM/Foundation/AutoFlag.h"
#include "DevicePages/UIServices.h"
#include "UIFramework/Display/Grid.h"
#include "UIFramework/Fields/Descriptors/TypedDescriptors.h"
#include "UIFramework/Widgets/CheckBox.h"
#include "UIFramework/Widgets/ChoiceBox.h"
#include "UIFramework/Widgets/EntryBox.h"
#include "UIFramework/Widgets/Tips.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <optional>

namespace {

// Text that is no number, an empty one too, gives nothing instead of 0, so that callers can tell
// it from a real zero. The decimal sign is a point whatever the language of the system.
std::optional<double> ReadNumber(const QString& text)
{
    bool isNumber = false;
    const double number = text.toDouble(&isNumber);
    return isNumber ? std::optional(number) : std::nullopt;
}

// What one step in the upper half of a number is worth: 2 there and 10 in the lower half make
// 131082.
constexpr std::int64_t WordSize = 65536;

// The shortest text that reads back as the same double, so nothing is lost between showing,
// comparing and writing.
QString FormatExactly(double number) { return QString::number(number, 'g', QLocale::FloatingPointShortest); }

// "0.00" would hide a small number.
QString FormatReadNumber(const QString& text, double exact)
{
    // With "0.00" for 0.004 the number is formatted anew. A text that is no number stays as it is,
    // because an empty optional does not equal 0.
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

CParameterField::CParameterField(const SParameterField& itsRow, bool isAlwaysFixed, const SSource& source)
    : row(itsRow)
    , input(FindInput(source.fields, itsRow.field))
    , isFixed(isAlwaysFixed)
    , m_source(source)
    , m_minimum(itsRow.minimum)
    , m_maximum(itsRow.maximum)
{
    // Enter sets the flag while it fills the widget. Without this test a value from the data set
    // would count as the user's entry.
    const auto tellEdit = [this] {
        if (!m_isEntering)
            onEdit();
    };
    if (auto* entry = dynamic_cast<CEntryBox*>(input)) {
        entry->onChange = tellEdit;
    } else if (auto* check = dynamic_cast<CCheckBox*>(input)) {
        check->onClick = tellEdit;
    } else if (auto* choice = dynamic_cast<CChoiceBox*>(input)) {
        choice->onSelect = [this, choice] {
            // m_chosen still holds the item from before. Select overwrites it, so it is copied
            // first; the conversion of numbers needs it to know the old unit.
            const QString before = m_chosen;
            Select(choice->GetSelected());
            onSelect(before);
        };
        choice->onEdit = tellEdit;
    }
}

// The handlers hold a pointer to this object, so none of them may stay in a widget that lives
// longer.
CParameterField::~CParameterField()
{
    if (auto* entry = dynamic_cast<CEntryBox*>(input)) {
        entry->onChange = nullptr;
    } else if (auto* check = dynamic_cast<CCheckBox*>(input)) {
        check->onClick = nullptr;
    } else if (auto* choice = dynamic_cast<CChoiceBox*>(input)) {
        choice->onSelect = nullptr;
        choice->onEdit = nullptr;
    }
}

void CParameterField::StartAnew()
{
    refusal.clear();
    isApplied = false;
    origin = {};
}

// The data set's side

const IParameterDescription* CParameterField::GetDescription() const
{
    return m_source.descriptions.GetParameter(m_source.dataSource, std::int32_t(row.parameter));
}

CParameterField::SQuantity CParameterField::ReadValue(const IParameterDescription& description) const
{
    QString value = description.GetValue();
    // Devices fill texts up with blanks, which would leave no room to type.
    while (row.kind == SParameterField::Text && value.endsWith(u' '))
        value.chop(1);
    const auto* number = dynamic_cast<const CNumericParameterDescriptor*>(&description);
    const auto exact = number != nullptr ? ReadNumber(number->GetExactValue()) : std::nullopt;
    if (row.kind != SParameterField::Number || !exact)
        return { value, value };
    // A number that is neither scaled nor split keeps the digits of the DTM; row.decimals has no
    // effect on it.
    if (row.factor == 1 && row.upperWord == 0)
        return { FormatReadNumber(value, *exact), number->GetExactValue() };
    // The factor applies to the whole number: 10 with an upper word of 2 and a factor of 0.1 is
    // shown as 13108.2.
    const double shown = (*exact + ReadUpperWord()) * row.factor;
    const QString text
        = row.decimals < 0 ? CY6FFUIServices::FormatNumber(shown) : QString::number(shown, 'f', row.decimals);
    // With one decimal, 2.54 is shown as "2.5", while "2.54" is kept for comparing and writing.
    return { text, FormatExactly(shown) };
}

// 0 when the row has no upper word or the DTM does not describe it; the lower word then stands
// alone.
double CParameterField::ReadUpperWord() const
{
    const auto* upper = row.upperWord != 0
        ? m_source.descriptions.GetParameter(m_source.dataSource, std::int32_t(row.upperWord))
        : nullptr;
    return upper != nullptr ? WordSize * upper->GetValue().toDouble() : 0;
}

// Limits in the row win. Equal ones, such as the two zeros by default, let the DTM decide; its
// limits are stored numbers, so the factor turns them into shown ones.
void CParameterField::ReadLimits(const IParameterDescription& description)
{
    const auto* number = dynamic_cast<const CNumericParameterDescriptor*>(&description);
    if (number == nullptr || row.minimum != row.maximum)
        return;
    constexpr double Unlimited = std::numeric_limits<double>::max();
    const auto read = [&](const QString& limit, double unlimited) {
        const auto value = ReadNumber(limit);
        // A limit that cannot be read leaves its side open. It is not multiplied, since a factor
        // above 1 would make the largest double infinite.
        return value ? *value * row.factor : unlimited;
    };
    m_minimum = read(number->GetMin(), -Unlimited);
    m_maximum = read(number->GetMax(), Unlimited);
}

QString CParameterField::Write(const std::function<QString(std::uint32_t, const QString&)>& write) const
{
    const QString value = GetValue();
    if (row.upperWord == 0)
        return write(row.parameter, value);
    // 131082 is written as 2 and then 10. When the upper half is refused, the lower one is not
    // written, and the caller gets the reason.
    const std::int64_t number = value.toLongLong();
    const QString reason = write(row.upperWord, QString::number(number / WordSize));
    return reason.isEmpty() ? write(row.parameter, QString::number(number % WordSize)) : reason;
}

// The widget's side

void CParameterField::FillList()
{
    auto* choice = dynamic_cast<CChoiceBox*>(input);
    if (choice == nullptr)
        return;
    QStringList items;
    // Read before the items change, because it depends on the old selection and the old m_values.
    // For a list it is the value and not the caption, so it finds its item again in another
    // language.
    const QString entered = GetEntered();
    if (row.makeItems != nullptr) {
        items = row.makeItems(m_source.texts);
    } else if (row.kind == SParameterField::Choice) {
        const auto* description = dynamic_cast<const CEnumParameterDescriptor*>(GetDescription());
        if (description == nullptr)
            return;
        // Runs parallel to the items: the tag at index 2 belongs to the third caption. Both have
        // to be filled in the same loop.
        m_values.clear();
        for (const CEnumChoice& item : description->GetChoices()) {
            items.append(item.caption);
            m_values.push_back(item.tag);
        }
    } else {
        // Splitting an empty text would otherwise give one empty item.
        for (const QString& caption : QString::fromUtf8(row.items).split(u'|', Qt::SkipEmptyParts))
            items.append(TranslateCaption(m_source.texts, caption));
    }
    choice->SetItems(items);
    if (row.mirror != 0)
        m_source.fields.Get<CChoiceBox>(row.mirror).SetItems(items);
    Enter({ entered, entered });
}

// Needs an input: a row that only shows would fall through to the calls for a choice box. The
// callers test for that first.
void CParameterField::Enter(const SQuantity& value)
{
    const CAutoFlag entering(m_isEntering);
    if (auto* check = dynamic_cast<CCheckBox*>(input))
        return check->setChecked(value.exact == QStringLiteral("1"));
    if (auto* entry = dynamic_cast<CEntryBox*>(input)) {
        // While the entry still shows this text, GetEntered answers with the exact value, so that
        // "2.5" for 2.54 does not look like a change.
        m_shown = value;
        return entry->SetText(value.text);
    }
    if (row.kind != SParameterField::Text)
        return Select(FindPosition(value.exact));
    auto& choice = m_source.fields.Get<CChoiceBox>(row.field);
    // This search ignores case: with "PUMP" in the list, "Pump" adds no second item. The search
    // below then finds nothing, and the text stands there without a selection.
    if (!value.text.isEmpty() && choice.findText(value.text, Qt::MatchFixedString) < 0)
        choice.AddItem(value.text);
    // Else the box selects it by itself when the user leaves it, which would count as his change.
    choice.Select(choice.findText(value.text, Qt::MatchExactly | Qt::MatchCaseSensitive));
    // Comes after Select, so that the text stands as given whatever the selection has put there.
    choice.setEditText(value.text);
}

void CParameterField::EnterConverted(const SQuantity& value, const QString& from, const QString& to)
{
    const auto number = ReadNumber(value.exact);
    // Without a number or without two different units there is nothing to convert, and the value
    // is entered unchanged.
    if (!number || from.isEmpty() || to.isEmpty() || from == to)
        return Enter(value);
    const double converted = CY6FFUIServices::ConvertUnitValue(from, to, *number);
    Enter({ CY6FFUIServices::FormatNumber(converted), FormatExactly(converted) });
}

void CParameterField::Select(int position)
{
    m_source.fields.Get<CChoiceBox>(row.field).Select(position);
    if (row.mirror != 0)
        m_source.fields.Get<CChoiceBox>(row.mirror).Select(position);
    // Kept as a value, not as a position: the next choice of the user hands it on as the one from
    // before.
    m_chosen = GetEntered();
}

// An empty, negative or unreadable value has no position. A Position has to lie below the number
// of items, while a Choice is looked up among the tags.
int CParameterField::FindPosition(const QString& value) const
{
    bool isNumber = false;
    const std::uint32_t wanted = value.toUInt(&isNumber);
    if (!isNumber)
        return -1;
    if (row.kind == SParameterField::Position)
        return wanted < std::uint32_t(m_source.fields.Get<CChoiceBox>(row.field).count()) ? int(wanted) : -1;
    const auto found = std::ranges::find(m_values, wanted);
    return found != m_values.end() ? int(found - m_values.begin()) : -1;
}

void CParameterField::ShowText(const IParameterDescription& description) const
{
    if (row.kind == SParameterField::Position) {
        const QStringList items = QString::fromUtf8(row.items).split(u'|');
        // A position outside the list, a negative one too, shows as "NA".
        const QString item = items.value(description.GetValue().toInt(), QStringLiteral("NA"));
        return ShowText(TranslateCaption(m_source.texts, item));
    }
    const auto* enumeration = dynamic_cast<const CEnumParameterDescriptor*>(&description);
    // known.text has to be up to date here, so the value is taken over before this is called.
    ShowText(enumeration != nullptr ? enumeration->GetCaption(description.GetValue().toUInt()) : known.text);
}

void CParameterField::ShowText(const QString& text) const
{
    QWidget* widget = m_source.fields.Find(row.field);
    if (auto* grid = dynamic_cast<CGrid*>(widget))
        grid->SetText(row.cell.row, row.cell.column, text);
    else if (widget != nullptr)
        SetCaption(*widget, text);
}

void CParameterField::ShowSign(CSharedIcons::EIcon icon, const QString& reason) const
{
    if (auto* entry = dynamic_cast<CEntryBox*>(input))
        entry->SetRejected(icon == CSharedIcons::Rejected, reason);
    if (CSharedIcon* sign = m_source.fields.FindStateIcon(row.field)) {
        sign->SetIcon(icon);
        SetTip(*sign, reason);
    }
}

// What it holds

QString CParameterField::GetEntered() const
{
    if (const auto* check = dynamic_cast<CCheckBox*>(input))
        return check->isChecked() ? QStringLiteral("1") : QStringLiteral("0");
    // Typing exactly what was shown before also gives the exact value back.
    if (const auto* entry = dynamic_cast<CEntryBox*>(input))
        return entry->text() == m_shown.text ? m_shown.exact : entry->text();
    const auto* choice = dynamic_cast<CChoiceBox*>(input);
    // A field without an input answers with what is known, which keeps it in step by itself.
    if (choice == nullptr)
        return known.exact;
    if (row.kind == SParameterField::Text)
        return choice->currentText();
    const int position = choice->GetSelected();
    if (position < 0)
        return {};
    if (row.kind == SParameterField::Position)
        return QString::number(position);
    return std::size_t(position) < m_values.size() ? QString::number(m_values[std::size_t(position)]) : QString();
}

CParameterField::SQuantity CParameterField::GetQuantity(const QString& unit) const
{
    const auto* entry = dynamic_cast<const CEntryBox*>(input);
    const QString entered = GetEntered();
    return { entry != nullptr ? entry->text() : entered, entered, unit };
}

bool CParameterField::IsTyped() const
{
    const auto* entry = dynamic_cast<const CEntryBox*>(input);
    return entry != nullptr && entry->isModified();
}

void CParameterField::ForgetTyping()
{
    if (auto* entry = dynamic_cast<CEntryBox*>(input))
        entry->setModified(false);
}

// Undoes the factor of ReadValue: 12.34 shown with a factor of 0.1 is 123.4 stored, and "123" when
// only whole numbers are kept. A text that is no number is passed on, in a Number without the
// blanks around it.
QString CParameterField::GetValue() const
{
    const QString entered = GetEntered();
    const auto value = ReadNumber(entered);
    if (row.isWhole && value)
        return QString::number(std::llround(*value / row.factor));
    if (row.factor != 1 && value)
        return FormatExactly(*value / row.factor);
    return row.kind == SParameterField::Number ? entered.trimmed() : entered;
}

bool CParameterField::IsInStep() const
{
    const QString entered = GetEntered();
    if (entered == known.exact || row.kind != SParameterField::Number)
        return entered == known.exact;
    // "5.0" and "5" are the same number. An entry that cannot be read is never in step unless its
    // text equals the known one.
    const auto number = ReadNumber(entered);
    return number && number == ReadNumber(known.exact);
}

bool CParameterField::HasEntry() const { return input != nullptr && isShown && !isFixed && !isApplied && !IsInStep(); }

bool CParameterField::IsSameInDevice(const QString& left, const QString& right) const
{
    const auto number = ReadNumber(left);
    const auto other = ReadNumber(right);
    if (row.kind != SParameterField::Number || !number || !other)
        return left == right;
    // The tolerance is relative to the left number: 100 and 100.00005 are the same, 100 and
    // 100.001 are not. Beside a left 0 only 0 counts as the same.
    return std::abs(*number - *other) <= 1e-6 * std::abs(*number);
}

// With the units of Length, "1" gives "mm". An index past the end gives nothing, and so does a
// field without units, which is how others tell that it is no choice of units.
QString CParameterField::GetUnitName(const QString& value) const
{
    bool isNumber = false;
    const std::size_t index = value.toUInt(&isNumber);
    return isNumber && index < row.units.size() ? QString::fromUtf16(row.units[index]) : QString();
}

QString CParameterField::Check(const QString& unitName) const
{
    // The text as the user sees it is checked, not the exact value behind it.
    const QString entered = GetQuantity({}).text;
    if (row.check == SParameterField::Name)
        return CY6FFUIServices::CheckAlphaNumeric(m_source.texts, entered, 0, row.length);
    if (row.check == SParameterField::None)
        return {};
    // The limits move into the unit of the entry, not the other way round: 10 in "cm" is checked
    // as 100 in "mm".
    const auto convert = [&](double limit) {
        return CY6FFUIServices::ConvertUnitValue(QString::fromUtf16(row.limitUnit), unitName, limit);
    };
    const double minimum = convert(m_minimum);
    const double maximum = convert(m_maximum);
    if (row.check == SParameterField::Range)
        return CY6FFUIServices::CheckRealRange(m_source.texts, entered, minimum, maximum);
    constexpr double Lowest = std::numeric_limits<std::int32_t>::min();
    constexpr double Highest = std::numeric_limits<std::int32_t>::max();
    // Rounded inwards, so that 0.4 to 10.6 allows 1 to 10 and nothing outside the real limits. The
    // clamp comes before the cast, because a double beyond 32 bits, such as an open limit, has no
    // defined result there.
    return CY6FFUIServices::CheckRange(m_source.texts, entered,
        std::int32_t(std::clamp(std::ceil(minimum), Lowest, Highest)),
        std::int32_t(std::clamp(std::floor(maximum), Lowest, Highest)));
}
