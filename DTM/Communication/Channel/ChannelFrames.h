#pragma once

#include "DTM/Foundation/Failures/FailureFrames.h"
#include "DTM/Foundation/Text/Conversions.h"
#include "DTM/Framework/Object/DTMBase.h"

#include <optional>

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
