#pragma once

#include "Platform/Text/Bstr.h"

#include <optional>

class CDTMBase;

// What the data set keeps of a process channel, for each of its documents: the protocol's id, or the default key.
constexpr const OLECHAR* DefaultDocument = u"default";

// Nothing when it was never stored.
std::optional<_bstr_t> ReadChannelProperty(
    CDTMBase& dtm, const _bstr_t& channelId, const _bstr_t& document, const _bstr_t& name);
void WriteChannelProperty(
    CDTMBase& dtm, const _bstr_t& channelId, const _bstr_t& document, const _bstr_t& name, const _bstr_t& value);
