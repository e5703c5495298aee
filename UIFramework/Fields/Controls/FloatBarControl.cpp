#include "UIFramework/Fields/Controls/FloatBarControl.h"

#include "DTM/Foundation/Failures/FailureFrames.h"
#include "DTM/Foundation/Text/Conversions.h"
#include "UIFramework/Widgets/Label.h"

#include <QProgressBar>

#include <algorithm>

namespace {

constexpr int TextHeight = 14;
constexpr int TextWidth = 70;

CLabel* AddText(QWidget& parent, const QRect& place, const char* look, Qt::Alignment alignment)
{
    auto* label = new CLabel(&parent);
    label->setProperty("kind", look);
    label->setAlignment(alignment | Qt::AlignVCenter);
    label->setGeometry(place);
    return label;
}

}

CFdtFloatBarControl::CFdtFloatBarControl(const SFieldContext& context)
    : CDataControlBase(context)
{
    const bool isHorizontal = ReadFlag(context.description, u"./@horizontalBar", true);
    auto* content = new QWidget(&GetRoot());
    m_bar = new QProgressBar(content);
    m_bar->setOrientation(isHorizontal ? Qt::Horizontal : Qt::Vertical);
    m_bar->setTextVisible(false);
    m_bar->setRange(0, 100);
    m_bar->setValue(0);
    // The limits stand below the ends of the bar, or beside them.
    const QSize bar = isHorizontal ? QSize(EntryWidth, RowHeight) : QSize(RowHeight, EntryWidth * 3 / 2);
    const QRect minimum = isHorizontal ? QRect(0, RowHeight + 1, TextWidth, TextHeight)
                                       : QRect(RowHeight + 5, bar.height() - TextHeight, TextWidth, TextHeight);
    const QRect maximum = isHorizontal ? QRect(EntryWidth - TextWidth, RowHeight + 1, TextWidth, TextHeight)
                                       : QRect(RowHeight + 5, 0, TextWidth, TextHeight);
    m_bar->resize(bar);
    m_minimum = AddText(*content, minimum, "soft", Qt::AlignLeft);
    m_maximum = AddText(*content, maximum, "soft", isHorizontal ? Qt::AlignRight : Qt::AlignLeft);
    m_value = AddText(*content, QRect(EntryWidth + 10, 0, TextWidth, RowHeight), "strong", Qt::AlignLeft);
    SetEntry(*content, QSize(EntryWidth + 10 + TextWidth, isHorizontal ? RowHeight + 1 + TextHeight : bar.height()));
}

void CFdtFloatBarControl::ReadValue(const IXMLDOMNodePtr& controlData)
{
    const QString unit = CGlobalUtilities::GetNodeQString(controlData, u"./@unit");
    const auto show = [&](const OLECHAR* attribute, CLabel& label) {
        const _bstr_t text = CGlobalUtilities::GetNodeText(controlData, attribute);
        label.setText(text.empty() || unit.isEmpty() ? ToQString(text) : ToQString(text) + u' ' + unit);
        return text;
    };
    // All of them, also when one is no number.
    const _bstr_t minimumText = show(u"./@min", *m_minimum);
    const _bstr_t maximumText = show(u"./@max", *m_maximum);
    const _bstr_t valueText = show(u"./@value", *m_value);
    m_position.reset();
    IgnoreFailureOf([&] {
        const double minimum = CConversions::ToDouble(minimumText);
        const double maximum = CConversions::ToDouble(maximumText);
        const double value = CConversions::ToDouble(valueText);
        m_position = maximum > minimum ? (value - minimum) / (maximum - minimum) : value == minimum ? 0 : -1;
    });
    m_bar->setValue(int(std::clamp(m_position.value_or(0), 0.0, 1.0) * 100));
}

QString CFdtFloatBarControl::FindFault()
{
    return m_position && *m_position >= 0 && *m_position <= 1
        ? QString()
        : GetController().GetTextResource().GetText(QStringLiteral("FdtFloatBarControl_Value_Out_Of_Range"));
}
