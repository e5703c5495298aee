#pragma once

#include "Platform/Xml/Dom.h"

#include <vector>

// One device of the list: what is changed through the node is part of the list's text.
struct CDtmDevice {
    IXMLDOMNodePtr node;
};

// The frame's list of the devices below a channel, with their addresses.
class CDtmDeviceList {
public:
    void LoadFromXML(const _bstr_t& text);
    void AddDtmDevice(const CDtmDevice& device);
    _bstr_t GetXML() const; // throws 528 without a document
    void Clear();

    IXMLDOMDocument2Ptr document;
    std::vector<CDtmDevice> devices; // in document order
};
