/*
 * Carries the details of a failed component call from the place of failure to the exception that
 * reports it. The failing side fills an object made by CreateErrorInfo and leaves it in a slot of
 * its thread with SetErrorInfo. CheckResult then takes it out of that slot and throws it along
 * with the result code. From the exception, the message comes from a table by code, while
 * description and source are asked of the error object.
 */
#include "Platform/Com/ComError.h"

#include "Platform/Com/ComObject.h"
#include "Platform/Text/Format.h"

#include <utility>

namespace {

// One object has a writing and a reading interface. It is filled through ICreateErrorInfo and then
// asked for IErrorInfo, which is what the thread's slot holds.
class ErrorInfo final : public ComObject<ICreateErrorInfo, IErrorInfo> {
public:
    HRESULT SetGUID(REFIID interfaceId) override
    {
        m_interfaceId = interfaceId;
        return S_OK;
    }
    HRESULT SetSource(BSTR source) override
    {
        m_source = _bstr_t::FromBstr(source);
        return S_OK;
    }
    HRESULT SetDescription(BSTR description) override
    {
        m_description = _bstr_t::FromBstr(description);
        return S_OK;
    }

    HRESULT GetGUID(GUID* interfaceId) override { return Answer(interfaceId, m_interfaceId); }
    // The null test comes before Copy, because the argument is evaluated before Answer can test
    // the target, and a copy made for a null target would have no owner.
    HRESULT GetSource(BSTR* source) override { return source != nullptr ? Answer(source, m_source.Copy()) : E_POINTER; }
    HRESULT GetDescription(BSTR* description) override
    {
        return description != nullptr ? Answer(description, m_description.Copy()) : E_POINTER;
    }

private:
    template <class Value> static HRESULT Answer(Value* target, Value value)
    {
        if (target == nullptr)
            return E_POINTER;
        *target = value;
        return S_OK;
    }

    GUID m_interfaceId;
    _bstr_t m_source;
    _bstr_t m_description;
};

// Holds one reference for each thread, so an error left on one thread is not seen by CheckResult
// on another.
thread_local ComPtr<IErrorInfo> ThreadErrorInfo;

struct MessageRow {
    HRESULT result;
    const OLECHAR* message;
};

constexpr MessageRow Messages[] = {
    { S_OK, u"The operation completed successfully." },
    { S_FALSE, u"Incorrect function." },
    { E_NOTIMPL, u"Not implemented" },
    { E_NOINTERFACE, u"No such interface supported" },
    { E_POINTER, u"Invalid pointer" },
    { E_FAIL, u"Unspecified error" },
    { E_UNEXPECTED, u"Catastrophic failure" },
    { E_OUTOFMEMORY, u"Not enough memory is available." },
    { E_INVALIDARG, u"The parameter is incorrect." },
    { DISP_E_TYPEMISMATCH, u"Type mismatch." },
    { DISP_E_BADVARTYPE, u"Bad variable type." },
    { DISP_E_OVERFLOW, u"Out of present range." },
    { CLASS_E_NOAGGREGATION, u"Class does not support aggregation" },
    { CLASS_E_CLASSNOTAVAILABLE, u"The library cannot supply the requested class" },
    { REGDB_E_CLASSNOTREG, u"Class not registered" },
    { CO_E_CLASSSTRING, u"Invalid class string" },
    { CO_E_DLLNOTFOUND, u"The library for the class could not be loaded" },
    { CO_E_ERRORINDLL, u"Error in the library" },
    { RPC_E_SERVER_DIED, u"The thread that owns the called object has ended." },
    { RPC_E_DISCONNECTED, u"The object invoked has disconnected from its clients." },
};

}

// The new object starts with a count of zero. The temporary pointers raise and lower it, and
// Detach leaves the caller with exactly one reference, which the caller must release.
HRESULT CreateErrorInfo(ICreateErrorInfo** errorInfo)
{
    if (errorInfo == nullptr)
        return E_POINTER;
    *errorInfo = ComPtr<ICreateErrorInfo>(MakeObject<ErrorInfo>()).Detach();
    return S_OK;
}

HRESULT SetErrorInfo(IErrorInfo* errorInfo)
{
    // The new reference is taken before the old one is dropped, so setting the object that is
    // already there does not destroy it.
    ThreadErrorInfo = ComPtr<IErrorInfo>(errorInfo);
    return S_OK;
}

HRESULT GetErrorInfo(IErrorInfo** errorInfo)
{
    if (errorInfo == nullptr)
        return E_POINTER;
    *errorInfo = ThreadErrorInfo.Detach();
    // S_FALSE is a success code too, so a caller must compare with S_OK or test the pointer to
    // learn whether there was any information.
    return *errorInfo != nullptr ? S_OK : S_FALSE;
}

_com_error::_com_error(HRESULT result, ComPtr<IErrorInfo> errorInfo)
    : m_result(result)
    , m_errorInfo(std::move(errorInfo))
{
}

_bstr_t _com_error::ErrorMessage() const
{
    for (const MessageRow& row : Messages) {
        if (row.result == m_result)
            return row.message;
    }
    // Codes that the table lacks still give a usable text: 0x80001234 becomes "Unknown error
    // 0x80001234".
    return FormatText(u"Unknown error 0x%08X", m_result);
}

_bstr_t _com_error::Description() const
{
    _bstr_t description;
    if (m_errorInfo)
        m_errorInfo->GetDescription(description.GetAddress());
    return description;
}

_bstr_t _com_error::Source() const
{
    _bstr_t source;
    // Without an error object the text stays as it was constructed; ErrorMessage still has words
    // then, as it needs only the result.
    if (m_errorInfo)
        m_errorInfo->GetSource(source.GetAddress());
    return source;
}

void ThrowComError(HRESULT result) { throw _com_error(result); }

void CheckResult(HRESULT result)
{
    if (SUCCEEDED(result))
        return;
    // Taking the information out empties the thread's slot, so a later failure that leaves none is
    // not reported with these words. A success returns above and leaves the slot as it is.
    ComPtr<IErrorInfo> errorInfo;
    GetErrorInfo(errorInfo.GetAddress());
    throw _com_error(result, std::move(errorInfo));
}
