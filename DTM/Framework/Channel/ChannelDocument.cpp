/*
 * Supplies the parameter document of a channel: a built-in template for a channel that knows only
 * its identity, and the loading that each document goes through. Create in the header feeds the
 * template to Load without schema validation, so both kinds of document pass the same check of the
 * tag.
 */
#include "DTM/Framework/Channel/ChannelDocument.h"

#include "DTM/Foundation/Failures/BaseException.h"
#include "DTM/Foundation/Failures/ErrorTexts.h"
#include "DTM/Foundation/Text/StringUtilities.h"
#include "DTM/Foundation/Xml/XMLLoader.h"
#include "DTM/Foundation/Xml/XMLUtilities.h"

const _bstr_t& ChannelDocument::GetTemplate()
{
    // Built on the first call and kept, so the reference handed out stays valid for later callers.
    // The tag and the id stand on FDTBasicChannel, where Tag.path and IdPath find them.
    static const _bstr_t text
        = u"<?xml version='1.0'?><FDT xmlns='x-schema:FDTBasicChannelParameterSchema.xml' "
          u"xmlns:fdt='x-schema:FDTDataTypesSchema.xml'><FDTChannelType><fdt:VersionInformation name='' />"
          u"</FDTChannelType><FDTBasicChannel fdt:tag='CHANNEL_TAG' fdt:id='CHANNEL_ID' /></FDT>";
    return text;
}

IXMLDOMDocument2Ptr ChannelDocument::Load(const _bstr_t& text, bool validate)
{
    const IXMLDOMDocument2Ptr document = GetXMLLoader().LoadFromString(text, validate, GetNullNamespaceManager());
    // Checked here because this rule holds even when validate is false. A tag such as "Pump/1"
    // throws, while "Pump1" passes.
    const _bstr_t tag = CXMLUtilities::GetNodeValue(document, Tag.path);
    if (CStringUtilities::Contains(tag, u"/"))
        throw CBaseException(HERE_AS("CChannel::ValidateChannelParameters"), ErrorCode::InvalidTagCharacter, tag);
    return document;
}
