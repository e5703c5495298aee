#include "UIFramework/Fields/Controls/DataControlBase.h"

#include "DTM/Foundation/Failures/FailureFrames.h"
#include "DTM/Foundation/Text/Conversions.h"
#include "UIFramework/Display/SharedIcon.h"
#include "UIFramework/Fields/Validators.h"
#include "UIFramework/Pages/ApplicationViewBase.h"
#include "UIFramework/Widgets/Label.h"
#include "UIFramework/Widgets/Tips.h"

#include <QScopedValueRollback>

#include <algorithm>

namespace {

constexpr int IconSize = 16;
constexpr int Gap = 10;
constexpr int UnitWidth = 70;
constexpr int QuestionWidth = 400;

int GetStateIcon(EDataState state)
{
    switch (state) {
    case EDataState::Modified:
        return CSharedIcons::Changed;
    case EDataState::Refreshing:
        return CSharedIcons::Exchanging;
    case EDataState::NotAvailable:
        return CSharedIcons::NotAvailable;
    case EDataState::Error:
        return CSharedIcons::Rejected;
    case EDataState::Normal:
        break;
    }
    return CSharedIcons::InStep;
}

// Of the states that need no words of their own; 0: none.
std::uint32_t GetTextOf(EDataState state)
{
    return state == EDataState::Modified    ? 30
        : state == EDataState::Refreshing   ? 29
        : state == EDataState::NotAvailable ? 28
                                            : 0;
}

}

CDataControlBase::CDataControlBase(const SFieldContext& context)
    : CFdtControlBase(context)
    , m_label(new CLabel(&GetRoot(), CGlobalUtilities::GetNodeQString(context.description, u"./@label")))
    , m_icon(new CSharedIcon(&GetRoot()))
    , m_labelWidth(context.view.GetLabelWidth())
    , m_hasIconTips(CGlobalUtilities::GetNodeText(context.description, u"//ApplicationArea/@enableIconTooltip") == u"1")
{
    m_label->setProperty("kind", "soft");
    m_label->setWordWrap(true);
    const _bstr_t lines
        = CGlobalUtilities::GetNodeText(context.description, u"./OverwriteLabelLines/@labelLines", u"1");
    m_label->ensurePolished();
    m_labelHeight = std::clamp(CConversions::ToInt32(lines), 1, 100) * m_label->fontMetrics().lineSpacing();
}

void CDataControlBase::SetEntry(QWidget& entry, const QSize& size)
{
    m_entry = &entry;
    entry.resize(size);
    Arrange();
}

void CDataControlBase::SetColumn(QWidget& column)
{
    QSize size(0, 0);
    const auto rows = column.findChildren<QWidget*>(Qt::FindDirectChildrenOnly);
    for (QWidget* row : rows) {
        row->ensurePolished();
        row->setGeometry(0, size.height(), row->sizeHint().width(), RowHeight);
        size = { std::max(size.width(), row->width()), size.height() + RowHeight + 1 };
    }
    SetEntry(column, size);
}

void CDataControlBase::AddUnit()
{
    m_unit = new CLabel(&GetRoot());
    m_unit->setProperty("kind", "soft");
    Arrange();
}

void CDataControlBase::Arrange()
{
    const int needed = m_label->heightForWidth(m_labelWidth);
    // A whole question stands above its answer.
    const bool isQuestion = needed > 3 * m_label->fontMetrics().lineSpacing();
    const QSize label = isQuestion ? QSize(QuestionWidth, m_label->heightForWidth(QuestionWidth))
                                   : QSize(m_labelWidth, std::max({ needed, m_labelHeight, RowHeight }));
    m_label->setGeometry(QRect(QPoint(), label));

    // A single row lies in the middle of a label of several lines.
    const bool isRow = m_entry->height() <= RowHeight;
    const int top = isQuestion ? label.height() + Gap : isRow ? (label.height() - RowHeight) / 2 : 0;
    const int left = isQuestion ? 0 : m_labelWidth;
    m_icon->setGeometry(left, top + (RowHeight - IconSize) / 2, IconSize, IconSize);
    m_entry->move(left + IconSize + Gap, top);
    QRect place = m_label->geometry() | m_icon->geometry() | m_entry->geometry();
    if (m_unit != nullptr) {
        m_unit->setGeometry(m_entry->geometry().right() + 1 + Gap, top, UnitWidth, RowHeight);
        place |= m_unit->geometry();
    }
    GetRoot().resize(place.size());
}

void CDataControlBase::SetLabel(const QString& label)
{
    if (label == m_label->text())
        return;
    m_label->setText(label);
    Arrange();
}

void CDataControlBase::UpdateFromControlData(const IXMLDOMNodePtr& controlData)
{
    const QScopedValueRollback receiving(m_isReceiving, true);
    const auto equals = [&](const OLECHAR* attribute, const OLECHAR* value) {
        return CGlobalUtilities::GetNodeText(controlData, attribute) == value;
    };
    m_isAvailable = !equals(u"./@available", u"0");
    m_isRefreshing = equals(u"./@refreshing", u"1");
    m_isModified = equals(u"./@modified", u"1");
    m_semanticError = ReadText(controlData, u"./@semanticError");
    if (const auto label = ReadText(controlData, u"./@label"))
        SetLabel(*label);
    if (const auto tip = ReadText(controlData, u"./@tooltip"))
        SetTip(*m_label, *tip);
    if (const auto unit = ReadText(controlData, u"./@unit"); unit && m_unit != nullptr)
        m_unit->setText(*unit);
    ReadValue(controlData);
    ReadEnabled(controlData);
    ApplyEditability();
    ReadVisible(controlData);
    UpdateState();
}

CDataControlBase::SState CDataControlBase::FindState()
{
    const QString fault = FindFault();
    // What the user just typed wrong is said first, whatever is known of the value in the device.
    if (!fault.isEmpty() && IsTyped())
        return { EDataState::Error, fault };
    if (!m_isAvailable)
        return { EDataState::NotAvailable };
    if (m_isRefreshing && ShowsRefreshing())
        return { EDataState::Refreshing };
    if (!fault.isEmpty())
        return { EDataState::Error, fault };
    if (m_semanticError)
        return { EDataState::Error, *m_semanticError };
    return { m_isModified || IsChanged() ? EDataState::Modified : EDataState::Normal };
}

void CDataControlBase::UpdateState()
{
    auto [state, message] = FindState();
    const std::uint32_t text = GetTextOf(state);
    if (m_hasIconTips && text != 0)
        message = GetController().GetTextResource().GetTextById(text);
    m_icon->SetIcon(GetStateIcon(state));
    SetTip(*m_icon, message);
    ShowRejected(state == EDataState::Error);
    if (state == m_dataState)
        return;
    m_dataState = state;
    GetView().UpdateViewState();
}

SEventSource CDataControlBase::GetSource() const { return { GetView().GetViewId(), GetControlId(), GetTag() }; }

bool CDataControlBase::Fire(CUIEventBase& event)
{
    ForgetRefusal();
    // A value that was not taken may not look like one that was.
    if (!LogFailureOf(u"What the user entered could not be handled.", HERE, [&] { GetController().FireEvent(event); }))
        event.SetFailed(GetController().GetTextResource().GetTextById(UnknownErrorText));
    if (event.IsFailed())
        m_semanticError = event.GetErrorText();
    UpdateState();
    return !event.IsFailed();
}
