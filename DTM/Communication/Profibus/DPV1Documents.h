#pragma once

#include "DTM/Documents/SchemaVersion.h"
#include "Platform/Xml/Dom.h"

#include <cstdint>

// Writes the requests that go to the parent channel. Bytes travel as hexadecimal text.
class CDPV1XMLBuilder {
public:
    _bstr_t ReadRequest(std::uint8_t slot, std::uint8_t index, const _bstr_t& communicationReference) const;
    _bstr_t WriteRequest(
        std::uint8_t slot, std::uint8_t index, const _bstr_t& communicationReference, const _bstr_t& byteArray) const;
    // The system tag goes only to a parent of version 1.2.1.0 or newer.
    _bstr_t ConnectRequest(std::uint8_t busAddress, std::uint8_t api, const _bstr_t& systemTag) const;
    _bstr_t DisconnectRequest(std::uint8_t busAddress, std::uint8_t api, const _bstr_t& communicationReference) const;
    _bstr_t Abort(const _bstr_t& communicationReference) const;
    void SetParentVersion(const SchemaVersion& version) { m_parentVersion = version; }

private:
    SchemaVersion m_parentVersion;
};

// Reads the parent channel's answers. Without a loaded answer the queries throw 528, for a missing attribute 545.
class CDPV1XMLExtractor {
public:
    // The former answer stays when the text cannot be read.
    void LoadXML(const _bstr_t& text);
    IXMLDOMNodePtr GetNode(const _bstr_t& query, bool isRequired) const;
    bool Contains(const _bstr_t& query) const;
    bool HasCommunicationError() const;
    _bstr_t GetCommunicationError() const; // empty when there is none, or none is named
    _bstr_t GetByteArray() const;
    _bstr_t GetErrorCode() const;

private:
    IXMLDOMDocument2Ptr m_document;
};
