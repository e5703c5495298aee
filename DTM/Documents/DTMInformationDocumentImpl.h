#pragma once

#include "DTM/Documents/DeviceType.h"

#include <memory>

// The document in which a DTM presents itself to its frame: version, schemas and supported device types. Filled from
// a template, which brings the elements; only the schema paths are created on demand.
class CDTMInformationDocument {
public:
    virtual ~CDTMInformationDocument() = default;
    static std::unique_ptr<CDTMInformationDocument> Create();

    // Release and build exist for frames of FDT 1.2.1 only.
    virtual void SetFdtVersion(std::uint32_t major, std::uint32_t minor, std::uint32_t release, std::uint32_t build)
        = 0;
    virtual void GetFdtVersion(
        std::uint32_t& major, std::uint32_t& minor, std::uint32_t& release, std::uint32_t& build) const = 0;
    virtual void SetVersionInformation(
        const _bstr_t& name, const _bstr_t& vendor, const _bstr_t& version, const _bstr_t& date)
        = 0;
    virtual void AddSchemaPath(const _bstr_t& busCategory, const _bstr_t& path) = 0;
    // Adds a copy.
    virtual void AddDeviceType(const CDeviceType& deviceType) = 0;
    virtual _bstr_t GetXML() const = 0;
    // Both translate texts written as keys in braces.
    virtual void LoadTemplate(const _bstr_t& text) = 0;
    virtual void LoadTemplateFromFile(const _bstr_t& path) = 0;
    virtual IXMLDOMDocument2Ptr GetDocument() const = 0;
    virtual std::int32_t GetDeviceTypeCount() const = 0;
    // Attaches the device type to this document; false, and untouched, when the index has none.
    virtual bool GetDeviceType(std::int32_t index, CDeviceType& deviceType) const = 0;
    // One with the same device type identifier and name.
    virtual bool ContainsDeviceType(const CDeviceType& deviceType) const = 0;
};

class CDTMInformationDocumentImpl final : public CDTMInformationDocument {
public:
    // Gives the frame's FDT version, FDT 1.2 without an owner; not owned.
    void SetOwner(IDTMStatus* owner) { m_owner = owner; }

    void SetFdtVersion(std::uint32_t major, std::uint32_t minor, std::uint32_t release, std::uint32_t build) override;
    void GetFdtVersion(
        std::uint32_t& major, std::uint32_t& minor, std::uint32_t& release, std::uint32_t& build) const override;
    void SetVersionInformation(
        const _bstr_t& name, const _bstr_t& vendor, const _bstr_t& version, const _bstr_t& date) override;
    void AddSchemaPath(const _bstr_t& busCategory, const _bstr_t& path) override;
    void AddDeviceType(const CDeviceType& deviceType) override;
    _bstr_t GetXML() const override;
    void LoadTemplate(const _bstr_t& text) override;
    void LoadTemplateFromFile(const _bstr_t& path) override;
    IXMLDOMDocument2Ptr GetDocument() const override { return m_document; }
    std::int32_t GetDeviceTypeCount() const override;
    bool GetDeviceType(std::int32_t index, CDeviceType& deviceType) const override;
    bool ContainsDeviceType(const CDeviceType& deviceType) const override;

private:
    bool HasReleaseAndBuild() const;

    IXMLDOMDocument2Ptr m_document;
    IDTMStatus* m_owner = nullptr;
};
