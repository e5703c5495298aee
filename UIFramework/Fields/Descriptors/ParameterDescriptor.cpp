/*
 * Turns the answer of the DTM into the fields that all descriptions share. Fetch gets type and
 * text, FindControlData finds the element in the text, and Read fills the common fields before it
 * hands the same element to ReadDetails of the derived class. Reload chains these steps for an
 * existing object. The constructor reads nothing, so the getters have no content until Read or
 * Reload has run.
 */
#include "UIFramework/Fields/Descriptors/ParameterDescriptor.h"

#include "Platform/Com/ComError.h"
#include "UIFramework/Control/GlobalUtilities.h"

#include <utility>

EValueType ToValueType(const _bstr_t& name)
{
    using enum EValueType;
    static constexpr std::pair<const char*, EValueType> names[] = {
        { "euint8", UInt8 },
        { "euint16", UInt16 },
        { "euint24", UInt24 },
        { "euint32", UInt32 },
        { "eint8", Int8 },
        { "eint16", Int16 },
        { "eint24", Int24 },
        { "eint32", Int32 },
        { "eindex8", Index8 },
        { "eindex16", Index16 },
        { "eindex24", Index24 },
        { "eindex32", Index32 },
        { "efloat", Float },
        { "edouble", Double },
        { "eenum8", Enum8 },
        { "eenum16", Enum16 },
        { "eenum24", Enum24 },
        { "eenum32", Enum32 },
        { "ebitenum8", BitEnum8 },
        { "ebitenum16", BitEnum16 },
        { "ebitenum24", BitEnum24 },
        { "ebitenum32", BitEnum32 },
        { "epackedascii", PackedAscii },
        { "eascii", Ascii },
        { "ebitstring", BitString },
        { "edate", Date },
        { "etime", Time },
        { "effvisible", FFVisible },
        { "efftimevalue", FFTimeValue },
        { "effdateandtime", FFDateAndTime },
        { "effduration", FFDuration },
        { "effvaluearray", FFValueArray },
        { "eboolean", Boolean },
    };
    // Only the wanted name is lowered, so the names in the table must be in lower case: "EUInt16"
    // becomes "euint16" and gives UInt16.
    const QString wanted = ToQString(name).toLower();
    for (const auto& [known, type] : names) {
        if (wanted == QLatin1String(known))
            return type;
    }
    return Unknown;
}

CParameterDescriptor::SControlData CParameterDescriptor::Fetch(
    IParameterAccess* access, std::int32_t dataSource, std::int32_t parameterId)
{
    // A missing access ends in the same exception type as a failing DTM, so callers handle one
    // kind.
    if (access == nullptr)
        throw _com_error(E_POINTER);
    SControlData data;
    CheckResult(access->GetControlData(dataSource, parameterId, &data.parameterType, data.text.GetAddress()));
    return data;
}

IXMLDOMNodePtr CParameterDescriptor::FindControlData(const _bstr_t& text)
{
    // Text that gives no document and a document without the element both end at the empty element
    // below, so callers need no check for null.
    if (const auto document = CGlobalUtilities::CreateDocumentFromText(text)) {
        if (auto element = document->selectSingleNode(u"//ControlData"))
            return element;
    }
    return CGlobalUtilities::CreateDocumentFromText(u"<ControlData/>")->documentElement();
}

CParameterDescriptor::CParameterDescriptor(ComPtr<IParameterAccess> access, std::int32_t parameterId)
    : m_access(std::move(access))
    , m_parameterId(parameterId)
{
}

void CParameterDescriptor::Reload(std::int32_t dataSource)
{
    // Fetch comes before any field is changed: when it throws, the description still holds its
    // last reading.
    Read(FindControlData(Fetch(m_access.Get(), dataSource, m_parameterId).text));
}

void CParameterDescriptor::Read(const IXMLDOMNodePtr& controlData)
{
    // Each field is assigned without a condition, so an attribute that is gone now also clears
    // what an earlier document had set.
    m_label = CGlobalUtilities::GetNodeQString(controlData, u"./@label");
    m_unit = CGlobalUtilities::GetNodeQString(controlData, u"./@unit");
    m_name = CGlobalUtilities::GetNodeQString(controlData, u"./@name");
    m_value = CGlobalUtilities::GetNodeQString(controlData, u"./@value");
    m_tooltip = CGlobalUtilities::GetNodeQString(controlData, u"./@tooltip");
    m_valueType = ToValueType(CGlobalUtilities::GetNodeText(controlData, u"./@valueType"));
    // Must stay last: the numeric class falls back on GetValue and the date class chooses its
    // format by GetValueType.
    ReadDetails(controlData);
}
