/*
 * Turns the pages' wishes to read, write and take back into requests to the DTM, and refuses edits
 * while they are not allowed. A write has two steps: the value is entered into the data set, then
 * its write is requested, and a refusal in the first step prevents the second. Reads are also
 * noted in m_answers, which judges from that how old a value is. How a write ended is asked by
 * parameter, through GetWriteEnd.
 */
#include "OnlineParameterization/DeviceAccess.h"

#include "DTM/Foundation/Text/Conversions.h"
#include "Platform/Com/ComError.h"
#include "Platform/Text/Format.h"

bool CDeviceAccess::RequestRead(std::uint32_t parameterId) const
{
    // Noted even while the device is not ready, so that a value nobody can fetch still becomes
    // overdue. An urgent read is not noted in that case.
    m_answers.OnQuestion(parameterId);
    return m_isReady && Manage(EEditRequest::Read, CConversions::ToString(parameterId));
}

void CDeviceAccess::RequestWrites(const std::vector<std::uint32_t>& parameterIds) const
{
    _bstr_t list;
    // The DTM gets one text with spaces between the numbers: 12 and 15 become "12 15". An empty
    // list requests nothing.
    for (const std::uint32_t parameterId : parameterIds)
        list += (list.empty() ? u"" : u" ") + CConversions::ToString(parameterId);
    if (!list.empty())
        Manage(EEditRequest::Write, list);
}

_bstr_t CDeviceAccess::GetOwn(const _bstr_t& context) const
{
    // The address of this object makes the context its own: "Page" becomes something like "Page
    // 1f40". Requesting and cancelling must both go through here, or the contexts would not match.
    return context + FormatText(u" %llx", std::uint64_t(reinterpret_cast<std::uintptr_t>(this)));
}

void CDeviceAccess::RequestWrite(std::uint32_t parameterId, const _bstr_t& context, bool isUrgent) const
{
    VARIANT_BOOL unused = VARIANT_FALSE;
    CheckResult(GetInterface()->RequestParameterWrite(GetDataSource(), GetOwn(context).GetBSTR(), LONG(parameterId),
        isUrgent ? VARIANT_TRUE : VARIANT_FALSE, &unused));
}

void CDeviceAccess::CancelWrites(const _bstr_t& context) const
{
    VARIANT_BOOL unused = VARIANT_FALSE;
    CheckResult(GetInterface()->CancelParameterWrites(GetOwn(context).GetBSTR(), VARIANT_FALSE, &unused));
}

bool CDeviceAccess::Withdraw(std::uint32_t parameterId, const _bstr_t& context) const
{
    // Tests whether there is an end at all, not whether it was a success: a failed write gives an
    // optional that holds false, and that counts as true here.
    if (IsWritten(parameterId))
        return false; // it may be the end of another user interface's newer write
    CancelWrites(context);
    // Asks again after cancelling, since a write that is already on its way does not end as
    // withdrawn.
    return GetWriteEnd(parameterId) == QStringLiteral("-");
}

QString CDeviceAccess::GetWriteEnd(std::uint32_t parameterId) const
{
    return GetItem(u"IsWritten " + CConversions::ToString(parameterId));
}

bool CDeviceAccess::IsWriteDoubtful(std::uint32_t parameterId) const
{
    return GetWriteEnd(parameterId) == QStringLiteral("?");
}

std::optional<bool> CDeviceAccess::IsWritten(std::uint32_t parameterId) const
{
    const QString answer = GetWriteEnd(parameterId);
    // Failed, doubtful and withdrawn writes all give false. IsWriteDoubtful tells the doubtful
    // ones apart.
    return answer.isEmpty() ? std::nullopt : std::optional(answer == QStringLiteral("1"));
}

void CDeviceAccess::RequestUrgentRead(std::uint32_t parameterId) const
{
    if (!m_isReady)
        return;
    m_answers.OnQuestion(parameterId);
    VARIANT_BOOL unused = VARIANT_FALSE;
    const _bstr_t context = u"DeviceAccess"; // not that of a page, which takes its reads back
    CheckResult(GetInterface()->RequestParameterRead(
        GetDataSource(), context.GetBSTR(), LONG(parameterId), VARIANT_TRUE, &unused));
}

void CDeviceAccess::CancelReads() const { Manage(EEditRequest::CancelReads, {}); }

QString CDeviceAccess::EnterForWrite(std::uint32_t parameterId, const QString& value) const
{
    if (!IsEditAllowed())
        return GetController().GetTextResource().GetText(QStringLiteral("ONLINE_EDIT_NOT_ALLOWED"));
    return Enter(parameterId, value);
}

QString CDeviceAccess::Write(std::uint32_t parameterId, const QString& value) const
{
    // What is shown may have fewer digits than the device: only another value may replace it.
    const bool isSame = IsEditAllowed() && value == GetValue(parameterId);
    // An unchanged value is not entered again, but its write is still requested below. When
    // editing is not allowed, isSame is false, so that EnterForWrite gives the reason.
    QString refusal = isSame ? QString() : EnterForWrite(parameterId, value);
    if (refusal.isEmpty())
        RequestWrite(parameterId);
    return refusal;
}

QString CDeviceAccess::EnterRecord(const std::vector<SEntry>& entries) const
{
    if (!IsEditAllowed())
        return GetController().GetTextResource().GetText(QStringLiteral("ONLINE_EDIT_NOT_ALLOWED"));
    for (const SEntry& entry : entries) {
        // Stops at the first refusal and leaves the entries after it alone. No write is requested
        // here: that is up to the caller, once all are entered.
        if (QString refusal = Enter(entry.parameterId, entry.value); !refusal.isEmpty())
            return refusal;
    }
    return {};
}
