#include "UIFramework/Fields/Controls/BitControls.h"

#include "DTM/Foundation/Failures/FailureFrames.h"
#include "DTM/Foundation/Text/Conversions.h"
#include "UIFramework/Display/Lamp.h"
#include "UIFramework/Fields/Validators.h"
#include "UIFramework/Pages/PageFields.h"
#include "UIFramework/Widgets/CheckBox.h"
#include "UIFramework/Widgets/Label.h"
#include "UIFramework/Widgets/Tips.h"

#include <QHBoxLayout>

#include <algorithm>

namespace {

std::vector<CBitEnumerator> ReadBits(const IXMLDOMNodePtr& node)
{
    std::vector<CBitEnumerator> bits;
    const auto elements = node->selectNodes(u".//BitEnumerator");
    while (const auto element = elements->nextNode())
        bits.push_back({ .label = CGlobalUtilities::GetNodeQString(element, u"./@label"),
            .tooltip = CGlobalUtilities::GetNodeQString(element, u"./@tooltip"),
            .mask = CGlobalUtilities::ToULong(CGlobalUtilities::GetNodeText(element, u"./@value")),
            .status = CGlobalUtilities::GetNodeQString(element, u"./@status") });
    return bits;
}

// None when there is no number.
std::optional<std::uint32_t> ReadBitValue(const IXMLDOMNodePtr& controlData)
{
    std::optional<std::uint32_t> value;
    IgnoreFailureOf([&] { value = CConversions::ToUInt(CGlobalUtilities::GetNodeText(controlData, u"./@value")); });
    return value;
}

// An entry without bits stands for none of them being set.
bool IsSet(const CBitEnumerator& bit, std::uint32_t value)
{
    return bit.mask != 0 ? (value & bit.mask) == bit.mask : value == 0;
}

// Without trouble a bit says that something is so, not that it is good.
ELamp GetLampOf(const QString& status)
{
    return status == u"error" ? ELamp::Alarm : status == u"warning" ? ELamp::Warning : ELamp::On;
}

}

CFdtBitEnumeratedControl::CFdtBitEnumeratedControl(const SFieldContext& context)
    : CDataControlBase(context)
    , m_bits(ReadBits(context.description))
    , m_validator(CreateValidator(context.description, GetController().GetTextResource()))
{
    auto* column = new QWidget(&GetRoot());
    for (std::size_t index = 0; index < m_bits.size(); ++index) {
        auto* box = new CCheckBox(column);
        SetCaption(*box, m_bits[index].label);
        SetTip(*box, m_bits[index].tooltip);
        box->onClick = [this, index] { OnClick(index); };
        m_boxes.push_back(box);
    }
    SetColumn(*column);
}

void CFdtBitEnumeratedControl::ShowValue()
{
    for (std::size_t index = 0; index < m_bits.size(); ++index)
        m_boxes[index]->setChecked(IsSet(m_bits[index], m_value));
}

void CFdtBitEnumeratedControl::OnClick(std::size_t index)
{
    const std::uint32_t mask = m_bits[index].mask;
    const std::uint32_t value = m_boxes[index]->isChecked() ? m_value | mask : m_value & ~mask;
    const bool isChanged = value != m_value;
    m_value = value;
    ShowValue(); // bits may overlap
    if (isChanged)
        Send<CBitEnumSetEvent>(m_value, FindFault().isEmpty());
}

void CFdtBitEnumeratedControl::ReadValue(const IXMLDOMNodePtr& controlData)
{
    m_validator = CreateValidator(controlData, GetController().GetTextResource());
    if (!IsAvailable())
        m_value = 0;
    else if (const auto value = ReadBitValue(controlData))
        m_value = *value;
    else
        SetAvailable(false); // the bits of before are not those of now
    m_received = m_value;
    ShowValue();
}

void CFdtBitEnumeratedControl::AllowEntry(bool isAllowed)
{
    // One bit cannot be set while the others are not known.
    for (CCheckBox* box : m_boxes)
        box->setEnabled(isAllowed && IsAvailable());
}

QString CFdtBitEnumeratedControl::FindFault()
{
    return m_validator == nullptr || m_validator->Validate(QString::number(m_value)) ? QString()
                                                                                     : m_validator->GetErrorText();
}

CFdtLEDControl::CFdtLEDControl(const SFieldContext& context)
    : CDataControlBase(context)
    , m_bits(ReadBits(context.description))
{
    auto* column = new QWidget(&GetRoot());
    for (const CBitEnumerator& bit : m_bits) {
        auto* row = new QWidget(column);
        auto* layout = new QHBoxLayout(row);
        layout->setContentsMargins(0, 0, 0, 0);
        layout->setSpacing(5);
        auto* lamp = new CLamp(row);
        lamp->setFixedSize(16, 16);
        layout->addWidget(lamp);
        layout->addWidget(new CLabel(row, bit.label));
        SetTip(*row, bit.tooltip);
        m_lamps.push_back(lamp);
    }
    SetColumn(*column);
}

void CFdtLEDControl::ReadValue(const IXMLDOMNodePtr& controlData)
{
    // The data knows better than the layout what a bit means.
    for (const CBitEnumerator& told : ReadBits(controlData)) {
        const auto known = std::ranges::find(m_bits, told.mask, &CBitEnumerator::mask);
        if (known != m_bits.end())
            known->status = told.status;
    }
    const auto value = IsAvailable() ? ReadBitValue(controlData) : std::nullopt;
    SetAvailable(value.has_value());
    for (std::size_t index = 0; index < m_bits.size(); ++index)
        m_lamps[index]->SetState(value && IsSet(m_bits[index], *value) ? GetLampOf(m_bits[index].status) : ELamp::Off);
}
