#pragma once

#include "DTM/Foundation/Failures/BaseException.h"
#include "DTM/Foundation/Streams/ChangeMark.h"
#include "DTM/Interfaces/DtmInterfaces.h"

enum class EFdtDeviceGraphicState : std::int32_t { Device = 0, Diagnosis = 1, Oem = 2, None = 3 };

enum class EFdtDocumentClassification : std::int32_t {
    Help = 0,
    TechnicalDocumentation = 1,
    OrderingInformation = 2,
    Miscellaneous = 3
};

enum class EDtmDocumentKind : std::int32_t { File = 0, Url = 1, Executable = 2 };

enum class EFdtLevelOfSupport : std::int32_t { Full = 0, Partial = 1 };

// One device type description: an fdt:DtmDeviceType element, read and changed in place. Copies share the element and
// the document that holds it; the owner is not owned. Without an element every operation on it throws 528.
class CDeviceType final : public IPersistence {
public:
    CDeviceType() = default; // counts as modified
    CDeviceType(const _bstr_t& text, IDTMStatus* owner); // counts as modified

    // Takes the first device type of the text; throws 526 and keeps the former one when there is none.
    void ReadFromXML(const _bstr_t& text) override;
    _bstr_t WriteToXML() override;
    bool IsDirty() const override { return m_isModified; }
    void ResetDirty() override { m_isModified = false; }

    // The document must know the prefix fdt in queries.
    void Attach(const IXMLDOMDocument2Ptr& document, const IXMLDOMNodePtr& element, IDTMStatus* owner);
    IXMLDOMNodePtr GetNode() const; // a deep copy
    IXMLDOMDocument2Ptr GetDocument() const { return m_document; }
    void CopyTo(CDeviceType& target) const { target = *this; }
    bool IsEqual(const CDeviceType& other) const;

    // In the user's short form of a date when formatted.
    _bstr_t GetVerInfo_Date(bool formatted) const;
    _bstr_t GetVerInfo_Version() const;
    _bstr_t GetVerInfo_Name() const; // throws 558 when missing
    _bstr_t GetVerInfo_Vendor() const;
    _bstr_t GetDeviceTypeInformation() const;
    _bstr_t GetDeviceTypeInformationPath() const;
    _bstr_t GetSubDeviceType() const;
    _bstr_t GetDtmDevTypeID() const;
    // A missing number is a failure.
    std::uint32_t GetManufacturerId() const;
    std::uint32_t GetDeviceTypeId() const;
    std::uint32_t GetDtmDevTypeIDVersion() const;

    void SetVersionInfo(const _bstr_t& name, const _bstr_t& vendor, const _bstr_t& version, const _bstr_t& date);
    void SetSubDeviceType(const _bstr_t& subDeviceType);
    void SetDeviceTypeId(std::uint32_t id);
    // These four log what fails after the check for an element.
    void SetDeviceTypeInformationFromFile(const _bstr_t& path);
    void SetDeviceTypeInformationFromString(const _bstr_t& text);
    void SetDtmDevTypeID(const _bstr_t& id);
    void SetDtmDevTypeIDVersion(std::int32_t version);

    // Paths; empty when nothing fits. A single icon without a state serves every state.
    _bstr_t GetDeviceIcon(EFdtDeviceGraphicState state) const;
    _bstr_t GetDeviceBitmap(EFdtDeviceGraphicState state) const;
    void AddDeviceIcon(EFdtDeviceGraphicState state, const _bstr_t& path);
    void AddDeviceBitmap(EFdtDeviceGraphicState state, const _bstr_t& path);

    // Language 0 asks for any. The reference is a file, a URL or a program with its parameters.
    bool GetDtmDocument(EFdtDocumentClassification classification, std::uint32_t languageId, EDtmDocumentKind& kind,
        _bstr_t& label, _bstr_t& reference, _bstr_t& parameters) const;
    void AddDtmDocument(EFdtDocumentClassification classification, std::uint32_t languageId, EDtmDocumentKind kind,
        const _bstr_t& label, const _bstr_t& reference, const _bstr_t& parameters);

    _bstr_t GetCurrentDataSetFormat() const;
    void AddCurrentDataSetFormat(const _bstr_t& dataSetId, const _bstr_t& description);
    // Needs a current format; without one it logs and does nothing.
    void AddSupportedDataSetFormat(const _bstr_t& dataSetId, EFdtLevelOfSupport level, const _bstr_t& description);

    bool HasProtocol(const _bstr_t& protocolId) const; // ignores case
    // Documents of the protocols; throw 536 when there are none.
    _bstr_t ExtractSupportedProtocols() const;
    // A bus category that names no use counts as required, and says so afterwards.
    _bstr_t ExtractRequiredProtocols();
    // Communication type: 0 supported, 1 required, 2 both; any other names none.
    void AddBusCategory(const _bstr_t& protocolId, const _bstr_t& name, std::int32_t communicationType);

private:
    // All but InsertInSchemaOrder and FindOrCreateChild throw 528 without an element.
    void VerifyInitialized(const SourceLocation& here) const;
    _bstr_t GetValue(const SourceLocation& here, const OLECHAR* query, bool mustExist = false) const;
    void SetValue(const SourceLocation& here, const OLECHAR* attribute, const _bstr_t& value);
    void TrySetValue(const SourceLocation& here, const OLECHAR* attribute, const _bstr_t& value);
    _bstr_t FindGraphic(
        const SourceLocation& here, const OLECHAR* query, EFdtDeviceGraphicState state, bool oneServesAll) const;
    void InsertInSchemaOrder(const IXMLDOMNodePtr& child);
    IXMLDOMNodePtr FindOrCreateChild(const OLECHAR* name);

    IXMLDOMNodePtr m_element;
    IXMLDOMDocument2Ptr m_document;
    CChangeMark m_isModified;
    IDTMStatus* m_owner = nullptr;
};
