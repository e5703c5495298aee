/*
 * Declares the interfaces by which channels are read, configured, scanned and given children;
 * nothing here runs. Each derives from IDispatch, so its own methods start at the eighth slot,
 * after three of IUnknown and four of IDispatch. An object may offer several of them, and a caller
 * gets from one to another with QueryInterface and the Iid.
 */
#pragma once

#include "Platform/Com/Unknown.h"

// What the channel objects of a DTM offer.

struct Y6_EXPORT IFdtChannel : IDispatch {
    static constexpr GUID Iid = "036d1488-387b-11d4-86e1-00e0987270b9"_guid;

    // By the COM rules a text handed out belongs to the caller, who frees it, while a text passed
    // in stays the property of whoever passed it.
    virtual HRESULT GetChannelPath(BSTR* path) = 0;
    virtual HRESULT GetChannelParameters(BSTR parameterPath, BSTR protocolId, BSTR* document) = 0;
    virtual HRESULT SetChannelParameters(BSTR parameterPath, BSTR protocolId, BSTR document, VARIANT_BOOL* result) = 0;

protected:
    ~IFdtChannel() = default;
};

struct Y6_EXPORT IFdtChannelSubTopology : IDispatch {
    static constexpr GUID Iid = "036d1484-387b-11d4-86e1-00e0987270b9"_guid;

    virtual HRESULT ScanRequest(BSTR invokeId, VARIANT_BOOL* result) = 0;
    // The two Validate methods have a Boolean to answer with, so a channel can refuse a child
    // there. OnAddChild and OnRemoveChild have none: they tell of a change and ask nothing.
    virtual HRESULT ValidateAddChild(BSTR childSystemTag, VARIANT_BOOL* result) = 0;
    virtual HRESULT ValidateRemoveChild(BSTR childSystemTag, VARIANT_BOOL* result) = 0;
    virtual HRESULT OnAddChild(BSTR childSystemTag) = 0;
    virtual HRESULT OnRemoveChild(BSTR childSystemTag) = 0;

protected:
    ~IFdtChannelSubTopology() = default;
};

struct Y6_EXPORT IFdtChannelSubTopology2 : IDispatch {
    static constexpr GUID Iid = "6359fbf1-d373-4202-90e8-e696c37739d4"_guid;

    virtual HRESULT SetChildrenAddresses(BSTR deviceList, BSTR* changedList) = 0;

protected:
    ~IFdtChannelSubTopology2() = default;
};

struct Y6_EXPORT IFdtChannelScan : IDispatch {
    static constexpr GUID Iid = "64a4310d-f9ee-411d-b4f9-51d3360df359"_guid;

    // Shares its name with the method of IFdtChannelSubTopology but takes a request document too.
    // A class with both interfaces has to override both signatures.
    virtual HRESULT ScanRequest(BSTR invokeId, BSTR request, VARIANT_BOOL* result) = 0;
    virtual HRESULT CancelAction(BSTR invokeId, VARIANT_BOOL* result) = 0;

protected:
    ~IFdtChannelScan() = default;
};

struct Y6_EXPORT IFdtFunctionBlockData : IDispatch {
    static constexpr GUID Iid = "036d1475-387b-11d4-86e1-00e0987270b9"_guid;

    virtual HRESULT SelectFunctionBlock(BSTR functionBlock, VARIANT_BOOL* result) = 0;
    virtual HRESULT GetFunctionBlockData(BSTR functionBlock, BSTR* document) = 0;

protected:
    ~IFdtFunctionBlockData() = default;
};

// The DTM's own way into its channels; its definition comes with the channel dictionary.
struct Y6_EXPORT IChannelConfiguration : IDispatch {
    // Keep the order of these methods. With a new one put in before GetChannelFlags, a caller
    // built earlier that wants GetChannelId would land in GetChannelFlags.
    static constexpr GUID Iid = "1fdca682-bc31-4637-8a27-a7a143d008e4"_guid;

    virtual HRESULT SetParameterXML(BSTR document) = 0;
    virtual HRESULT GetParameterXML(BSTR* document) = 0;
    virtual HRESULT IsChannelProtected(VARIANT_BOOL* isProtected) = 0;
    virtual HRESULT GetChannelFlags(LONG* flags) = 0;
    virtual HRESULT GetChannelId(BSTR* id) = 0;
    virtual HRESULT SetChannelId(BSTR id) = 0;
    virtual HRESULT GetChannelTag(BSTR* tag) = 0;
    virtual HRESULT SetChannelTag(BSTR tag) = 0;
    virtual HRESULT GetSupportedProtocolsXML(BSTR* protocols) = 0;
    virtual HRESULT AddSupportedProtocol(BSTR protocolId, BSTR protocolName) = 0;
    // Slots that no caller uses.
    virtual HRESULT Reserved1(BSTR, BSTR, BSTR, BSTR, VARIANT_BOOL*) = 0;
    virtual HRESULT Reserved2(BSTR, VARIANT_BOOL*) = 0;

protected:
    ~IChannelConfiguration() = default;
};
