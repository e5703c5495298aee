#pragma once

#include "Platform/Text/Bstr.h"

#include <cstdint>
#include <span>

class CMethodVariableVM;
class IParameters;

// Replaces the references of a method's text by present values: "%{0}" is the first of the parameters, in the online
// store, and "%{name}" a local variable. What stands between "%" and "{" does not count. Throws
// invalid_message_exception for a value that does not exist.
_bstr_t ExpandMessage(const _bstr_t& message, const IParameters& parameters,
    std::span<const std::uint32_t> parameterIds, const CMethodVariableVM* localVariables);
