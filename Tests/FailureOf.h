#pragma once

#include "DTM/Foundation/Failures/BaseException.h"

#include <string>
#include <utility>

// Code and description.
using Failure = std::pair<int, std::string>;

// What the body throws; 0 and the empty text when it returns.
template <class Body> Failure FailureOf(const Body& body)
{
    try {
        body();
    } catch (const CBaseException& failure) {
        return { failure.GetErrorCode(), failure.GetDescription().ToUtf8() };
    }
    return {};
}

// The same as one text, such as "528 not ready"; empty when the body returns.
template <class Body> std::string FailureTextOf(const Body& body)
{
    const auto [code, description] = FailureOf(body);
    return code == 0 ? std::string() : std::to_string(code) + " " + description;
}
