#pragma once

#include "Platform/Com/ComPtr.h"
#include "Platform/Com/Unknown.h"

// What went wrong in the last failed call of a thread, in words.
struct Y6_EXPORT IErrorInfo : IUnknown {
    static constexpr GUID Iid = "1cf2b120-547d-101b-8e65-08002b2bd119"_guid;

    virtual HRESULT GetGUID(GUID* interfaceId) = 0;
    virtual HRESULT GetSource(BSTR* source) = 0;
    virtual HRESULT GetDescription(BSTR* description) = 0;

protected:
    ~IErrorInfo() = default;
};

struct Y6_EXPORT ICreateErrorInfo : IUnknown {
    static constexpr GUID Iid = "22f03340-547d-101b-8e65-08002b2bd119"_guid;

    virtual HRESULT SetGUID(REFIID interfaceId) = 0;
    virtual HRESULT SetSource(BSTR source) = 0;
    virtual HRESULT SetDescription(BSTR description) = 0;

protected:
    ~ICreateErrorInfo() = default;
};

Y6_EXPORT HRESULT CreateErrorInfo(ICreateErrorInfo** errorInfo);
// Each thread has one; null clears it.
Y6_EXPORT HRESULT SetErrorInfo(IErrorInfo* errorInfo);
// Hands the thread's error information over and clears it; S_FALSE when there is none.
Y6_EXPORT HRESULT GetErrorInfo(IErrorInfo** errorInfo);

// A failed component call, with the error information that it left, if any.
class Y6_EXPORT _com_error {
public:
    explicit _com_error(HRESULT result, ComPtr<IErrorInfo> errorInfo = {});

    HRESULT Error() const noexcept { return m_result; }
    // The system's message text for the result.
    _bstr_t ErrorMessage() const;
    _bstr_t Description() const;
    _bstr_t Source() const;

private:
    HRESULT m_result;
    ComPtr<IErrorInfo> m_errorInfo;
};

// Throws _com_error with the thread's error information when the result is a failure.
Y6_EXPORT void CheckResult(HRESULT result);
