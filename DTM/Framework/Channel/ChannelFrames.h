#pragma once

#include "DTM/Foundation/Failures/ErrorTexts.h"
#include "DTM/Foundation/Failures/FailureFrames.h"
#include "DTM/Foundation/Text/Conversions.h"
#include "DTM/Framework/Object/DTMBase.h"

#include <optional>

// The failures that callers of a channel are told of, as results.
constexpr HRESULT ToChannelResult(std::uint16_t errorCode) { return static_cast<HRESULT>(0x80040000 | errorCode); }

// Locks the DTM's data set to the end of the scope; throws when the frame refuses.
class CChannelDataSetLock {
public:
    CChannelDataSetLock(CDTMBase& dtm, const SourceLocation& here)
        : m_dtm(dtm)
    {
        VARIANT_BOOL isLocked = VARIANT_FALSE;
        m_dtm._LockDataSet(&isLocked);
        if (!FromVariantBool(isLocked))
            throw CBaseException(here, ErrorCode::DataSetNotLocked, {});
    }
    // By way of the DTM, whose data set may be gone before the unlocking: the frame can end the DTM while it saves.
    ~CChannelDataSetLock()
    {
        VARIANT_BOOL isUnlocked = VARIANT_FALSE;
        m_dtm._UnlockDataSet(&isUnlocked);
    }
    CChannelDataSetLock(const CChannelDataSetLock&) = delete;
    CChannelDataSetLock& operator=(const CChannelDataSetLock&) = delete;

private:
    CDTMBase& m_dtm;
};

// The frames around the methods of a DTM's channel objects. They refuse a null out pointer with E_POINTER, check the
// DTM's state if a condition is given, log any failure with the DTM's tag and answer S_OK all the same.

template <class Body>
HRESULT RunChannelCall(
    const CDTMBase& dtm, const SourceLocation& here, std::optional<ECondition> condition, const Body& body)
{
    LogFailureOf(dtm.GetTag(), here.NamedInLog(), [&] {
        if (condition)
            dtm.VerifyCondition(*condition);
        body();
    });
    return S_OK;
}

// The body returns the answer; FALSE after a failure.
template <class Body>
HRESULT AnswerChannelCall(const CDTMBase& dtm, const SourceLocation& here, std::optional<ECondition> condition,
    VARIANT_BOOL* result, const Body& body)
{
    if (result == nullptr)
        return E_POINTER;
    *result = VARIANT_FALSE;
    return RunChannelCall(dtm, here, condition, [&] { *result = ToVariantBool(body()); });
}

// The same for a text; empty after a failure.
template <class Body>
HRESULT AnswerChannelCall(const CDTMBase& dtm, const SourceLocation& here, std::optional<ECondition> condition,
    BSTR* result, const Body& body)
{
    if (result == nullptr)
        return E_POINTER;
    *result = nullptr;
    _bstr_t answer;
    RunChannelCall(dtm, here, condition, [&] { answer = body(); });
    return ReturnText(answer, result);
}
