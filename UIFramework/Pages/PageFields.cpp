/*
 * Turns the rows of a page table into widgets and keeps them findable by number. The constructor
 * makes, places and marks each widget and then sets the captions; m_fields holds them in the order
 * of the table, and m_byNumber leads from a number to the index there. SetSource later ties a
 * field to a parameter of the device, by which ShowAges decides what turns pale. ApplyTexts can
 * run again for another language because the stored rows keep the untranslated captions.
 */
#include "UIFramework/Pages/PageFields.h"

#include "UIFramework/Display/BarChart.h"
#include "UIFramework/Display/Dial.h"
#include "UIFramework/Display/Grid.h"
#include "UIFramework/Display/HealthBar.h"
#include "UIFramework/Display/Lamp.h"
#include "UIFramework/Display/Plot.h"
#include "UIFramework/Display/Thermometer.h"
#include "UIFramework/Display/TravelBar.h"
#include "UIFramework/Display/ValueBox.h"
#include "UIFramework/Widgets/Button.h"
#include "UIFramework/Widgets/CheckBox.h"
#include "UIFramework/Widgets/ChoiceBox.h"
#include "UIFramework/Widgets/EntryBox.h"
#include "UIFramework/Widgets/Label.h"
#include "UIFramework/Widgets/ListBox.h"
#include "UIFramework/Widgets/Look.h"
#include "UIFramework/Widgets/OptionButton.h"
#include "UIFramework/Widgets/SpinBox.h"
#include "UIFramework/Widgets/Tips.h"

#include <QGraphicsOpacityEffect>
#include <QGroupBox>
#include <QPainter>
#include <QProgressBar>

#include <algorithm>
#include <stdexcept>
#include <string>

namespace {

QWidget* MakeEntry(QWidget& page, const SPageField& field)
{
    auto* entry = new CEntryBox(&page);
    entry->setAlignment(field.alignment);
    entry->setReadOnly(field.isReadOnly);
    // Tab passes over it, but a click still lets the user select and copy the text.
    if (field.isReadOnly)
        entry->setFocusPolicy(Qt::ClickFocus);
    if (field.isDigitsOnly)
        entry->AcceptDigitsOnly();
    if (field.isUpperCase)
        entry->TurnIntoUpperCase();
    return entry;
}

QWidget* MakeLabel(QWidget& page, const SPageField& field)
{
    auto* label = new CLabel(&page);
    label->setWordWrap(field.isWrapped);
    label->setAlignment(field.alignment | (field.isWrapped ? Qt::AlignTop : Qt::AlignVCenter));
    return label;
}

QWidget* MakeProgress(QWidget& page)
{
    auto* progress = new QProgressBar(&page);
    progress->setTextVisible(false);
    progress->setRange(0, 100);
    progress->setValue(0);
    return progress;
}

// Decides which fields can age without a source of their own. A label counts only when it has a
// number to address it by and no caption in the table, as its text then comes at run time. Inputs,
// bars, grids and plots fall under the default.
bool ShowsLiveValue(const SPageField& field)
{
    switch (field.kind) {
    case EFieldKind::Label:
        return field.number != 0 && field.caption.isEmpty() && !field.isWrapped;
    case EFieldKind::Lamp:
    case EFieldKind::Dial:
    case EFieldKind::Travel:
    case EFieldKind::Health:
    case EFieldKind::Value:
    case EFieldKind::Thermometer:
        return true;
    default:
        return false;
    }
}

QWidget* MakeWidget(QWidget& page, const SPageField& field, int optionGroup)
{
    switch (field.kind) {
    case EFieldKind::Label:
        return MakeLabel(page, field);
    case EFieldKind::Group:
        return new QGroupBox(&page);
    case EFieldKind::Entry:
        return MakeEntry(page, field);
    case EFieldKind::Choice: {
        auto* choice = new CChoiceBox(&page);
        choice->setEditable(field.isEditable);
        if (field.isEditable)
            choice->setCompleter(nullptr); // a name that begins another one may be meant as it is
        return choice;
    }
    case EFieldKind::Check:
        return new CCheckBox(&page);
    case EFieldKind::Option:
        return new COptionButton(&page, optionGroup);
    case EFieldKind::Button: {
        auto* button = new CButton(&page);
        button->setIcon(CSharedIcons::GetIcon(field.icon));
        return button;
    }
    case EFieldKind::Progress:
        return MakeProgress(page);
    case EFieldKind::List:
        return new CListBox(&page);
    case EFieldKind::Spin:
        return new CSpinBox(&page);
    case EFieldKind::Icon: {
        auto* icon = new CSharedIcon(&page);
        icon->SetIcon(field.icon);
        return icon;
    }
    case EFieldKind::Lamp:
        return new CLamp(&page);
    case EFieldKind::Dial:
        return new CDial(&page);
    case EFieldKind::Travel:
        return new CTravelBar(&page);
    case EFieldKind::Health:
        return new CHealthBar(&page);
    case EFieldKind::Value:
        return new CValueBox(&page);
    case EFieldKind::Thermometer:
        return new CThermometer(&page);
    case EFieldKind::Bars:
        return new CBarChart(&page);
    case EFieldKind::Grid:
        return new CGrid(&page);
    case EFieldKind::Plot:
        return new CPlot(&page);
    }
    // The switch has no default, so that compilers can warn of a kind without a case; this catches
    // a value that matches none.
    throw std::invalid_argument("unknown kind of field");
}

QRect GetPlace(const SPageField& field)
{
    SDialogPlace place = field.place;
    // A choice given as 60 high becomes 13 high. This comes before ToPixels, as both numbers are
    // dialog units.
    if (field.kind == EFieldKind::Choice)
        place.height = 13; // templates give the height with the open list
    return ToPixels(place);
}

class COldValue final : public QGraphicsOpacityEffect {
public:
    explicit COldValue(QWidget* widget)
        : QGraphicsOpacityEffect(widget)
    {
        setOpacity(0.45);
    }

protected:
    void draw(QPainter* painter) override
    {
        QGraphicsOpacityEffect::draw(painter);
        painter->setPen(QPen(Colours::Edge, 1, Qt::DashLine));
        painter->setBrush(Qt::NoBrush);
        // Moved in by half the pen's width, so that the line stays within the widget: at a width
        // of 100 it runs from 0.5 to 99.5 and covers 0 to 100.
        painter->drawRect(sourceBoundingRect().adjusted(0.5, 0.5, -0.5, -0.5));
    }
};

CSharedIcon* MakeStateIcon(QWidget& page, const QRect& field)
{
    auto* icon = new CSharedIcon(&page);
    // A field at x 140 and y 100 that is 21 high gets its icon at x 122 and y 103, with 2 pixels
    // between them. The table must leave 18 pixels free at the left of such a field.
    icon->setGeometry(field.left() - 18, field.center().y() - 7, 16, 16);
    return icon;
}

}

CPageFields::CPageFields(QWidget& page, const SPageTable& table, const ITextResource& texts)
{
    page.setMinimumSize(ToPixelsX(table.size.width()), ToPixelsY(table.size.height()));
    int optionGroup = 0;
    for (const SPageField& field : table.fields) {
        // Raised before the widget is made, so the marked option already belongs to the new group:
        // options marked first, none, first, none get 1, 1, 2, 2.
        optionGroup += field.startsGroup ? 1 : 0;
        SBuilt built { field, MakeWidget(page, field, optionGroup) };
        const QRect place = GetPlace(field);
        built.widget->setGeometry(place);
        built.widget->setEnabled(!field.isDisabled);
        built.widget->setVisible(!field.isHidden);
        if (!field.look.isEmpty())
            SetLookProperty(*built.widget, "kind", field.look);
        if (field.hasState)
            built.stateIcon = MakeStateIcon(page, place);
        // The size before push_back is the index that this field gets. An index stays right while
        // the vector grows; a pointer would not. Number 0 is not entered, so such fields cannot be
        // found.
        if (field.number != 0)
            m_byNumber[field.number] = m_fields.size();
        m_fields.push_back(built);
    }
    // Groups stand beside their fields, not around them: in front they would take the clicks. Of two that overlap, the
    // later one stays in front.
    for (auto built = m_fields.rbegin(); built != m_fields.rend(); ++built) {
        // lower() sends a widget beneath all its siblings, so the group handled last ends at the
        // very bottom: with A before B in the table, B goes down first and then A below it.
        if (built->field.kind == EFieldKind::Group)
            built->widget->lower();
    }
    ApplyTexts(texts);
}

void CPageFields::ApplyTexts(const ITextResource& texts)
{
    for (const SBuilt& built : m_fields) {
        // Fields without a caption are left alone, so values written into them at run time survive
        // a change of language.
        if (!built.field.caption.isEmpty()) {
            // Translated before it is put in upper case, since the caption as it stands in the
            // table is the key.
            const QString caption = TranslateCaption(texts, built.field.caption);
            SetCaption(*built.widget, built.field.isUpperCase ? caption.toUpper() : caption);
        }
        if (!built.field.tip.isEmpty())
            SetTip(*built.widget, texts.GetText(built.field.tip));
    }
}

void CPageFields::SetSource(std::initializer_list<int> numbers, std::uint32_t parameter)
{
    for (const int number : numbers) {
        const auto found = m_byNumber.find(number);
        if (found == m_byNumber.end())
            ThrowMissing(number);
        m_fields[found->second].source = parameter;
    }
}

void CPageFields::ShowAges(const std::function<bool(std::uint32_t)>& isOld) const
{
    for (const SBuilt& built : m_fields) {
        // Source 0 reaches isOld only for live values and stands there for the device as a whole.
        // Now does not reach it, so such a field is shown as fresh. An entry with source 0 is not
        // touched.
        if (built.source != 0 || ShowsLiveValue(built.field))
            SetPale(*built.widget, built.source != Now && isOld(built.source));
    }
}

bool CPageFields::HasSource(const std::function<bool(std::uint32_t)>& condition) const
{
    // isHidden tells whether the widget itself was hidden; isVisible would also be false for every
    // field while the page is not on screen.
    return std::ranges::any_of(m_fields,
        [&](const SBuilt& built) { return built.source != 0 && !built.widget->isHidden() && condition(built.source); });
}

const CPageFields::SBuilt* CPageFields::FindBuilt(int number) const
{
    // The pointer stays valid, as m_fields no longer grows after the constructor.
    const auto found = m_byNumber.find(number);
    return found != m_byNumber.end() ? &m_fields[found->second] : nullptr;
}

QWidget* CPageFields::Find(int number) const
{
    const SBuilt* built = FindBuilt(number);
    return built != nullptr ? built->widget : nullptr;
}

CSharedIcon& CPageFields::GetStateIcon(int number) const
{
    CSharedIcon* icon = FindStateIcon(number);
    if (icon == nullptr)
        ThrowMissing(number);
    return *icon;
}

CSharedIcon* CPageFields::FindStateIcon(int number) const
{
    const SBuilt* built = FindBuilt(number);
    return built != nullptr ? built->stateIcon : nullptr;
}

void CPageFields::ThrowMissing(int number)
{
    throw std::invalid_argument("The page has no such field: " + std::to_string(number));
}

void SetPale(QWidget& widget, bool isPale)
{
    // Any graphics effect counts as pale, so these widgets must not carry another one. A call that
    // changes nothing returns here and builds no new effect.
    if ((widget.graphicsEffect() != nullptr) == isPale)
        return;
    widget.setGraphicsEffect(isPale ? new COldValue(&widget) : nullptr); // ends the one before
}

void SetCaption(QWidget& widget, const QString& caption)
{
    if (auto* label = dynamic_cast<QLabel*>(&widget))
        return label->setText(caption);
    if (auto* entry = dynamic_cast<CEntryBox*>(&widget))
        return entry->SetText(caption);
    // In these "&" would mark a key.
    QString text = caption;
    text.replace(u'&', QStringLiteral("&&"));
    if (auto* button = dynamic_cast<QAbstractButton*>(&widget))
        button->setText(text);
    else if (auto* group = dynamic_cast<QGroupBox*>(&widget))
        group->setTitle(text);
}

QString TranslateCaption(const ITextResource& texts, const QString& caption)
{
    const QString text = texts.GetText(QStringLiteral("CAPTION_") + caption);
    // A text that starts with "##" counts as missing, so no real translation may begin that way.
    return text.startsWith(QStringLiteral("##")) ? caption : text;
}
