#pragma once

#include "DTM/Foundation/Failures/BaseException.h"
#include "Platform/Text/Bstr.h"
#include "Platform/Xml/Dom.h"

#include <vector>

// What the DTM shows of itself and of the device types that it serves: the description file beside its library. No
// operation throws: failures are logged, and the answer is then empty or null, as it is without a file.
class CBrandingManager {
public:
    // True when a description is held; a file that cannot be used leaves the former one in force.
    bool Initialize(const _bstr_t& path);

    // The DTM information that the frame gets, with the device types served; the caller's own copy.
    IXMLDOMNodePtr GetDTMInformation() const;
    // The identification document of a device type for a protocol, in the description itself.
    IXMLDOMNodePtr GetDeviceIdentInformation(const _bstr_t& deviceType, const _bstr_t& protocolId) const;

    _bstr_t GetCompanyAddress() const; // of a web page
    // Absolute paths.
    _bstr_t GetCompanyLogoPath() const;
    _bstr_t GetAboutFilePath() const;
    _bstr_t GetDevicePicturePath(const _bstr_t& deviceType) const;
    _bstr_t GetLargeDevicePicturePath(const _bstr_t& deviceType) const; // no device type: the first picture of all
    _bstr_t GetDeviceIconPath(const _bstr_t& deviceType) const;
    _bstr_t GetGSDFilePath(const _bstr_t& deviceType) const;
    // "1": the GSD file's vendor, name and revision replace those of the description.
    _bstr_t GetOverwriteFromGSDFlag(const _bstr_t& deviceType) const;

private:
    // What belongs to one device type may stand in several places under its name.
    std::vector<IXMLDOMNodePtr> FindDeviceTypes(const _bstr_t& deviceType) const;
    // The place that holds the element, or else the first one; throws 558 when there is none.
    IXMLDOMNodePtr GetDeviceType(const _bstr_t& deviceType, const OLECHAR* element) const;
    // These log a failure; without a description they answer nothing.
    template <class Body> _bstr_t Read(const SourceLocation& here, const Body& body) const;
    _bstr_t ReadPath(const SourceLocation& here, const OLECHAR* query) const;
    _bstr_t ReadPath(const SourceLocation& here, const _bstr_t& deviceType, const OLECHAR* element) const;

    IXMLDOMDocument2Ptr m_document;
};
