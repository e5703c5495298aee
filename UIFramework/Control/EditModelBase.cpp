/*
 * Gives edit models their common ground: it keeps the controller and the DTM from Initialize,
 * turns field events into one SetValue call with tag and text, and passes requests for help,
 * printing and dialogs to the DTM. An input marked invalid answers false without reaching
 * SetValue. Once Stop has emptied m_dtm, these requests reach nobody.
 */
#include "UIFramework/Control/EditModelBase.h"

#include "Platform/Com/ComError.h"
#include "UIFramework/Widgets/Notice.h"

#include <QTimer>
#include <QWidget>

void CEditModelBase::Initialize(
    IUIController& controller, const ComPtr<IUnknown>& dtm, const _bstr_t& invokeId, const _bstr_t& progId)
{
    m_controller = &controller;
    m_dtm = dtm;
    m_invokeId = invokeId;
    m_progId = progId;
}

bool CEditModelBase::IsEditAllowed() const
{
    // The null test comes first, so that a model not yet initialised answers false.
    return m_controller != nullptr && m_controller->IsDataSetLocked() && !m_controller->IsObserver();
}

void CEditModelBase::ShowHelp(std::int32_t)
{
    // While no page is active the id is -1, which goes out as 4294967295.
    SetItem(u"ShowHelp", { std::uint32_t(GetController().GetActiveViewId()), VT_UI4 });
}

// The frame may want to print at once.
void CEditModelBase::RequestPrint(std::int32_t functionId) const
{
    QWidget* window = GetController().GetFrameWindow();
    // With the window as context, the call is dropped if the window is destroyed first.
    QTimer::singleShot(0, window, [this, window, functionId] {
        RunHandler(window, [this, functionId] { SetItem(u"PrintRequest", { functionId, VT_INT }); });
    });
}

void CEditModelBase::SetItem(const _bstr_t& name, const _variant_t& value) const
{
    VARIANT_BOOL unused = VARIANT_FALSE;
    if (m_dtm)
        CheckResult(m_dtm->SetItem(name.GetBSTR(), value, &unused));
}

void CEditModelBase::TellUser(const char* titleKey, const char* messageKey) const
{
    constexpr LONG Information = 1;
    if (const ComPtr<IUserInteraction> user = m_dtm)
        CheckResult(user->ShowMessage(Information, ToBstr(GetDTMText(QString::fromLatin1(titleKey))).GetBSTR(),
            ToBstr(GetDTMText(QString::fromLatin1(messageKey))).GetBSTR()));
}

bool CEditModelBase::AskUser(
    const char* titleKey, const char* messageKey, const QString& detail, bool isYesOtherwise) const
{
    constexpr LONG Question = 2;
    constexpr LONG YesNo = 4;
    // The same number as Yes, but this one is passed in as the suggestion, while Yes is compared
    // with the answer.
    constexpr LONG SuggestNo = 6;
    constexpr LONG Yes = 6;
    // Stays 0 when the DTM offers no dialog, which lets isYesOtherwise decide below.
    LONG answer = 0;
    const QString message = GetDTMText(QString::fromLatin1(messageKey)).replace(QStringLiteral("%1"), detail);
    if (const ComPtr<IUserInteraction> user = m_dtm)
        CheckResult(user->ShowDialog(Question, ToBstr(GetDTMText(QString::fromLatin1(titleKey))).GetBSTR(),
            ToBstr(message).GetBSTR(), YesNo, SuggestNo, &answer));
    return answer == Yes || (answer == 0 && isYesOtherwise);
}

// The fields of pages that the DTM describes

bool CEditModelBase::OnBitEnumSetEvent(CBitEnumSetEvent& event)
{
    // The bits travel as decimal text: bits 0 and 2 set give "5".
    return event.isValid && SetValue(event, event.source.tag, QString::number(event.value));
}

bool CEditModelBase::OnComboBoxSetEvent(CComboBoxSetEvent& event)
{
    // A placeholder means that nothing is chosen, so its tag must not be set as a value.
    return !event.choice.isPlaceholder && SetValue(event, event.source.tag, event.choice.tag);
}

bool CEditModelBase::OnOptionSetEvent(COptionSetEvent& event)
{
    return !event.choice.isPlaceholder && SetValue(event, event.source.tag, event.choice.tag);
}

bool CEditModelBase::OnTextDataSetEvent(CTextDataSetEvent& event)
{
    return event.isValid && SetValue(event, event.source.tag, event.text);
}

bool CEditModelBase::OnGenericSetEvent(CGenericSetEvent& event)
{
    return event.isValid && SetValue(event, event.source.tag, event.text);
}
