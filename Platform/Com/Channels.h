#pragma once

#include "Platform/Com/Unknown.h"

// The dictionary in which a DTM keeps its channels, by their identifiers and in the order of adding. An outside
// satellite server supplied it; here it belongs to the platform layer.
constexpr CLSID CLSID_ChannelDictionary = "1f876e6a-6836-4a46-a725-71c7cc9e8772"_guid;

// The frame's view of the channels.
struct Y6_EXPORT IFdtChannelCollection : IDispatch {
    static constexpr GUID Iid = "e4f31a10-45bf-11d4-bbb3-0060080993ff"_guid;

    virtual HRESULT get_Count(LONG* count) = 0;
    // By 1-based position (VT_I4) or by identifier (VT_BSTR).
    virtual HRESULT get_Item(VARIANT key, IDispatch** channel) = 0;

protected:
    ~IFdtChannelCollection() = default;
};

// The DTM's side of the same object.
struct Y6_EXPORT IChannelDictionary : IDispatch {
    static constexpr GUID Iid = "230ef792-64b5-4769-8777-704d4c9e8265"_guid;

    // Replaces a channel of the same identifier, which keeps its position.
    virtual HRESULT Add(BSTR channelId, IUnknown* channel) = 0;
    virtual HRESULT RemoveAll() = 0;

protected:
    ~IChannelDictionary() = default;
};
