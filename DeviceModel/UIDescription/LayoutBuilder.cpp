/*
 * Picks one layout description out of a loaded file and returns a translated copy, and adds input
 * controls to a layout under construction. LoadLayoutFile must come before SelectLayout, which
 * searches the document it keeps. BuildInputControlXml does not use that document and works on the
 * writer passed in.
 */
#include "DeviceModel/UIDescription/LayoutBuilder.h"

#include "DTM/Documents/Translator.h"
#include "DTM/Foundation/Failures/FailureFrames.h"
#include "DTM/Foundation/Text/Conversions.h"
#include "DTM/Foundation/Text/LanguageSupport.h"
#include "DTM/Foundation/Xml/XMLLoader.h"
#include "DeviceModel/Parameters/Types/BitEnumParameter.h"
#include "DeviceModel/UIDescription/LayoutDescriptionWriter.h"

void CLayoutBuilder::LoadLayoutFile(const _bstr_t& path)
{
    RethrowFrom(HERE, [&] { m_document = GetXMLLoader().LoadFromFile(path, true, GetNullNamespaceManager()); });
}

_bstr_t CLayoutBuilder::SelectLayout(const _bstr_t& progId) const
{
    IXMLDOMNodePtr layout
        = m_document->selectSingleNode(u"//UILayoutDescription[@progId=" + Platform::QuoteForQuery(progId) + u"]");
    if (!layout)
        layout = m_document->selectSingleNode(u"//UILayoutDescription[not(@progId)]");
    if (!layout)
        return u"<UILayoutDescription />";
    // The translation changes its document in place, so it gets a copy parsed from the node's
    // text. The loaded file keeps its untranslated attributes for a later call in another
    // language.
    const IXMLDOMDocument2Ptr document = GetXMLLoader().LoadFromString(layout->xml(), false, GetNullNamespaceManager());
    CTranslator::TranslateAttributeValues(document);
    return document->xml();
}

void CLayoutBuilder::BuildInputControlXml(
    const _bstr_t& label, const CParameterBase& parameter, CLayoutDescriptionWriter& writer, std::uint32_t controlId)
{
    const auto* primitive = dynamic_cast<const CPrimitiveParameter*>(&parameter);
    if (primitive == nullptr)
        return;
    const _bstr_t tag = CConversions::ToString(parameter.GetIdentifier());
    const _bstr_t caption = label.empty() ? GetLanguageText(parameter.GetLabel()) : label;
    const EValueType type = primitive->GetDataType();
    if (IsNumberType(type))
        writer.AddNumericControl(controlId, tag, caption);
    else if (IsEnumType(type)) // its choices come with its data
        writer.AddComboBoxControl(controlId, tag, caption);
    else if (type == EPackedAscii)
        writer.AddPackedAsciiControl(controlId, tag, caption);
    else if (type == EAscii)
        writer.AddTextControl(controlId, tag, caption);
    else if (const auto* bits = dynamic_cast<const CBitEnumParameter*>(&parameter)) {
        // The writer appends bits to the control added last, so this call must come before the
        // loop, with no other control in between. A parameter that fits none of the branches gets
        // no control.
        writer.AddBitEnumeratedControl(controlId, tag, caption);
        for (const CPossibleEnumValue& bit : bits->GetPossibleValues())
            writer.AddBitEnumeratorToBitEnumerated(GetLanguageText(bit.label), bit.value, GetLanguageText(bit.help));
    }
}
