#pragma once

#include "Platform/Text/Bstr.h"
#include "Platform/Xml/Dom.h"

#include <cstdint>

class CLayoutDescriptionWriter;
class CParameterBase;

// Serves the layout descriptions of a file, each written for one user-interface control or for all others.
class CLayoutBuilder {
public:
    // Throws CBaseException when the file cannot be used.
    void LoadLayoutFile(const _bstr_t& path);
    // The description for the control's ProgID, else the one without a ProgID, in the current language; an empty
    // description when there is neither. Throws before a file was loaded.
    _bstr_t SelectLayout(const _bstr_t& progId) const;

    // Adds the control that lets users enter the parameter to the writer's view. Without a label it gets the
    // parameter's own. Nothing for what cannot be entered.
    static void BuildInputControlXml(const _bstr_t& label, const CParameterBase& parameter,
        CLayoutDescriptionWriter& writer, std::uint32_t controlId);

private:
    IXMLDOMDocument2Ptr m_document;
};
