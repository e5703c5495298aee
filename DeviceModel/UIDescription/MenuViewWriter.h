#pragma once

#include "Platform/Text/Bstr.h"
#include "Platform/Xml/Dom.h"

class CBrandingManager;
class CMenuItemBase;
class CParameterBase;
class CPrimitiveParameter;
class IVirtualMemory;
struct CUIServiceEnvironment;
struct CViewElement;

// Writes the view of a menu item into a layout description, with the control that suits each parameter of the store.
class CMenuViewWriter {
public:
    // Without a branding manager, the view of an item without elements stays empty. Nothing is owned.
    CMenuViewWriter(
        const CUIServiceEnvironment& environment, const IVirtualMemory& store, const CBrandingManager* brandingManager)
        : m_environment(environment)
        , m_store(store)
        , m_brandingManager(brandingManager)
    {
    }

    // Throws for a button whose method is unknown.
    void Write(const IXMLDOMElementPtr& applicationArea, const CMenuItemBase& item);

private:
    // These answer null where nothing is to be shown.
    IXMLDOMElementPtr CreateControl(const CViewElement& element) const;
    IXMLDOMElementPtr CreateParameterControl(const CViewElement& element, const CParameterBase* parameter) const;
    IXMLDOMElementPtr CreateValueControl(const CViewElement& element, const CPrimitiveParameter& parameter) const;
    IXMLDOMElementPtr CreateFloatBar(const CViewElement& element) const;
    IXMLDOMElementPtr CreateMethodButton(const _bstr_t& methodName) const;
    IXMLDOMElementPtr CreateImage(const _bstr_t& tag, const _bstr_t& path) const;
    CParameterBase* FindParameter(std::uint32_t parameterId) const;

    const CUIServiceEnvironment& m_environment;
    const IVirtualMemory& m_store;
    const CBrandingManager* m_brandingManager;
    IXMLDOMDocument2Ptr m_document;
};
