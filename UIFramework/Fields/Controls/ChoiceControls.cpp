#include "UIFramework/Fields/Controls/ChoiceControls.h"

#include "UIFramework/Pages/PageFields.h"
#include "UIFramework/Widgets/ChoiceBox.h"
#include "UIFramework/Widgets/OptionButton.h"

namespace {

CChoiceCollection ReadChoices(const IXMLDOMNodePtr& node)
{
    CChoiceCollection choices;
    const auto elements = node->selectNodes(u".//Choice");
    while (const auto element = elements->nextNode())
        choices.Append({ .caption = CGlobalUtilities::GetNodeQString(element, u"./@caption"),
            .tag = CGlobalUtilities::GetNodeQString(element, u"./@tag") });
    return choices;
}

}

CFdtComboBoxControl::CFdtComboBoxControl(const SFieldContext& context)
    : CDataControlBase(context)
    , m_box(new CChoiceBox(&GetRoot()))
{
    SetEntry(*m_box, QSize(ReadSize(context.description, QSize(EntryWidth, RowHeight)).width(), RowHeight));
    AddUnit();
    SetChoices(ReadChoices(context.description));
    m_box->onSelect = [this] {
        if (!Send<CComboBoxSetEvent>(m_choices.GetItem(m_box->GetSelected())))
            m_box->AllowSameChoice();
    };
}

void CFdtComboBoxControl::SetChoices(CChoiceCollection choices)
{
    m_choices = std::move(choices);
    QStringList captions;
    for (const CChoice& choice : m_choices.GetEntries())
        captions.append(choice.caption);
    m_box->SetItems(captions);
}

void CFdtComboBoxControl::ReadValue(const IXMLDOMNodePtr& controlData)
{
    if (controlData->selectSingleNode(u".//ChoiceCollection")) {
        CChoiceCollection choices = ReadChoices(controlData);
        if (!choices.Equals(m_choices))
            SetChoices(std::move(choices));
    }
    const auto value = ReadText(controlData, u"./@value");
    m_box->Select(value ? m_choices.SelectByTag(*value) : -1);
}

void CFdtComboBoxControl::AllowEntry(bool isAllowed) { m_box->setEnabled(isAllowed); }

bool CFdtComboBoxControl::IsChanged() const
{
    return m_box->GetSelected() >= 0 && m_choices.GetItem(m_box->GetSelected()).tag != m_choices.GetSelected().tag;
}

CFdtOptionControl::CFdtOptionControl(const SFieldContext& context)
    : CDataControlBase(context)
    , m_choices(ReadChoices(context.description))
{
    auto* column = new QWidget(&GetRoot());
    for (const CChoice& choice : m_choices.GetEntries()) {
        auto* button = new COptionButton(column);
        SetCaption(*button, choice.caption);
        button->onClick = [this, tag = choice.tag] { OnClick(tag); };
        m_buttons.push_back(button);
    }
    SetColumn(*column);
    Select(m_choices.GetItem(0).tag);
}

void CFdtOptionControl::Select(const QString& tag)
{
    const std::int32_t selected = m_choices.SelectByTag(tag);
    for (std::size_t index = 0; index < m_buttons.size(); ++index)
        m_buttons[index]->setChecked(std::int32_t(index) == selected);
}

void CFdtOptionControl::OnClick(const QString& tag)
{
    if (!m_choices.GetSelected().isPlaceholder && tag == m_choices.GetSelected().tag)
        return;
    m_choices.SelectByTag(tag);
    Send<COptionSetEvent>(m_choices.GetSelected());
}

void CFdtOptionControl::ReadValue(const IXMLDOMNodePtr& controlData)
{
    Select(ReadText(controlData, u"./@value").value_or(m_choices.GetItem(0).tag));
}

void CFdtOptionControl::AllowEntry(bool isAllowed)
{
    for (COptionButton* button : m_buttons)
        button->setEnabled(isAllowed);
}
