/*
 * Answers and carries out small requests that come as a name, with a value when something is to be
 * set. Two tables pair the names with functions: Get searches Readable and Set searches Writable,
 * both from the top, and the function found works on the sources that the object holds. SetPDTag
 * changes those sources themselves; the other writers act on the objects behind them, or only
 * check or show something. PDTag and DeviceNodeId are in both tables, but writing DeviceNodeId
 * changes nothing that reading it returns.
 */
#include "DTMCore/NamedItems.h"

#include "DTM/Communication/Profibus/BusInformation.h"
#include "DTM/Documents/BrandingManager.h"
#include "DTM/Documents/DeviceType.h"
#include "DTM/Foundation/Failures/ErrorTexts.h"
#include "DTM/Foundation/Paths.h"
#include "DTM/Foundation/Text/Conversions.h"
#include "DTM/Foundation/Text/FdtEnumerations.h"
#include "DTM/Foundation/Text/LanguageSupport.h"
#include "DTM/Foundation/Xml/XMLUtilities.h"
#include "DTM/Framework/Controls/UserDialog.h"
#include "DTM/Framework/Object/DTMBase.h"
#include "DTMCore/Device/DeviceIdentity.h"
#include "DTMCore/Requests/DocumentationRequests.h"
#include "DTMCore/Requests/EditSessions.h"
#include "DTMCore/Requests/Transfers.h"
#include "DeviceModel/Common/Communication.h"
#include "DeviceModel/DeviceModelBase.h"
#include "DeviceModel/Profibus/Gsd/GsdExtractor.h"
#include "DeviceModel/Services/OnlineConsistencyService.h"
#include "Platform/Files/Help.h"

namespace {

using Sources = CNamedItems::SSources;

// The functions capture nothing and so fit a plain pointer; whatever a value depends on has to
// come through the sources.
struct SReadable {
    const OLECHAR* name;
    _variant_t (*get)(const Sources& from);
};

// The function's result becomes that of Set, so it has to tell whether the value was accepted.
struct SWritable {
    const OLECHAR* name;
    bool (*set)(Sources& to, const _variant_t& value);
};

// clang-format off
const SReadable Readable[] = {
    { u"CompanyLogoPath", [](const Sources& from) -> _variant_t { return from.branding.GetCompanyLogoPath(); } },
    { u"CompanyAddress", [](const Sources& from) -> _variant_t { return from.branding.GetCompanyAddress(); } },
    { u"DeviceImagePath", [](const Sources& from) -> _variant_t { return from.branding.GetDevicePicturePath(from.deviceType); } },
    { u"DeviceId", [](const Sources& from) -> _variant_t { return { from.gsd.GetNumericValue(u"Ident_Number"), VT_INT }; } },
    { u"ABOUT_VIEW_URL", [](const Sources& from) -> _variant_t { return from.branding.GetAboutFilePath(); } },
    { u"DeviceName", [](const Sources& from) -> _variant_t { return from.gsd.GetStringValue(u"Model_Name"); } },
    { u"DeviceCategory", [](const Sources&) -> _variant_t { return GetLanguageText(u"ID_CATEGORY_OF_DEVICE"); } },
    { u"Manufacturer", [](const Sources& from) -> _variant_t { return from.dtm.GetDeviceType().GetVerInfo_Vendor(); } },
    { u"DTMVersion", [](const Sources& from) -> _variant_t { return CXMLUtilities::GetAttributeValue(from.branding.GetDTMInformation(), u"./DtmInfo/fdt:VersionInformation", u"version"); } },
    { u"VFDTag", [](const Sources&) -> _variant_t { return _bstr_t(); } }, // a tag of another bus
    { u"DeviceNodeId", [](const Sources& from) -> _variant_t { return CConversions::ToString(std::uint32_t { from.busInformation.GetBusAddress() }); } },
    { u"PDTag", [](const Sources& from) -> _variant_t { return from.pdTag; } },
    { u"IsIdentityCheckNeeded", [](const Sources& from) -> _variant_t { return CConversions::ToString(from.identity.IsCheckNeeded()); } },
    { u"IsConsistencyUploadNeeded", [](const Sources& from) -> _variant_t { return CConversions::ToString(!from.model.GetOnlineConsistencyService()->IsConsistent()); } },
    { u"IsTransferring", [](const Sources& from) -> _variant_t { return CConversions::ToString(from.transfers.IsRequested()); } },
    { u"CyclicTimeInterval", [](const Sources& from) -> _variant_t { return { from.cyclicReadingInterval, VT_UINT }; } },
    { u"BrandLogoPath", [](const Sources&) -> _variant_t { return MakeAbsolutePath(u".\\Image\\HarbelonLogo.bmp"); } },
    { u"AlarmInformationPath", [](const Sources&) -> _variant_t { return MakeAbsolutePath(u".\\XML\\AlarmInformation.xml"); } },
    { u"DiagnosticAlarmInformationPath", [](const Sources&) -> _variant_t { return MakeAbsolutePath(u".\\XML\\DiagnosticAlarmInformation.xml"); } },
};
// clang-format on

bool SetQueueLimit(Sources& to, const _variant_t& value)
{
    to.editSessions.SetLimit(CConversions::ToUInt(value.ToText()));
    return true;
}

bool RequestPrinting(Sources& to, const _variant_t& value)
{
    // True once the print is queued, or when the same function is already being read for one; the
    // printing itself comes later.
    return to.documentation.Print(CConversions::ToInt(value.ToText()));
}

// The address is the frame's to give: only whether it could be one is answered.
bool CheckDeviceNodeId(Sources&, const _variant_t& value)
{
    constexpr std::uint8_t LowestAddress = 16;
    const _bstr_t text = value.ToText();
    // An empty text is refused before it is converted. A value of 15 gives false and 16 gives
    // true; neither is kept.
    return !text.empty() && CConversions::ToUInt8(text) >= LowestAddress;
}

bool SetPDTag(Sources& to, const _variant_t& value)
{
    // The tag is kept in this object's own copy of the sources, where Get finds it from then on.
    // An empty one is refused and leaves the former tag in place.
    const _bstr_t tag = value.ToText();
    if (!tag.empty())
        to.pdTag = tag;
    return !tag.empty();
}

// False, with a message to the user, when the frame forbids the DTM windows of its own.
bool MayOpenDialog(const Sources& from)
{
    if (from.dtm.IsPrivateDialogEnabled())
        return true;
    CUserDialog(&from.dtm).ShowDialog(FdtMessageInformation, u"Private Dialog Information",
        u"This action needs private dialogs enabled.\n"
        u"Please contact frame application administrator to enable this property");
    return false;
}

bool ShowHelp(Sources& from, const _variant_t& value)
{
    if (!MayOpenDialog(from))
        return false;
    const _bstr_t file = MakeAbsolutePath(u"Y6PADTMadvanced.chm");
    // When the wanted value cannot be shown, the help is tried once more with 0, and the user gets
    // a message only when that fails too. The cast keeps the low 16 bits, so 65537 asks for 1.
    if (Platform::ShowHelp(file, static_cast<std::int16_t>(value.ToInt32())) || Platform::ShowHelp(file, 0))
        return true;
    CUserDialog(&from.dtm).ShowDialog(
        FdtMessageInformation, GetLanguageText(u"HELP_DLG_TITLE"), GetLanguageText(u"HELP_DLG_MISSING_MSG"));
    return false;
}

bool ShowHealthInformation(Sources& from, const _variant_t& value)
{
    if (MayOpenDialog(from))
        CUserDialog(&from.dtm).ShowDialog(FdtMessageInformation, u"Health Information", value.ToText());
    return false;
}

const SWritable Writable[] = {
    { u"MaxNumberOfWorkerQueueItems", SetQueueLimit },
    { u"PrintRequest", RequestPrinting },
    { u"DeviceNodeId", CheckDeviceNodeId },
    { u"PDTag", SetPDTag },
    { u"ShowHelp", ShowHelp },
    { u"HealthInformationDialog", ShowHealthInformation },
};

}

_variant_t CNamedItems::Get(const _bstr_t& name) const
{
    constexpr std::u16string_view IsWritten = u"IsWritten "; // and the parameter
    // Comes before the search, since the table compares whole names and this one ends in a
    // parameter's number.
    if (name.View().starts_with(IsWritten)) {
        // The prefix has 10 characters with its blank, so "IsWritten 120" leaves "120" to convert.
        const std::uint32_t parameterId = CConversions::ToUInt(name.View().substr(IsWritten.size()));
        // The enumerator's value is the position: 1 gives "1", 2 gives "0" and 3 gives "?".
        // Whoever adds or moves an enumerator of EWriteEnd has to change this list with it.
        constexpr const OLECHAR* Answers[] = { u"", u"1", u"0", u"?", u"-" }; // by EWriteEnd
        return _bstr_t(Answers[std::size_t(m_sources.model.GetCommunicationService()->GetWriteEnd(parameterId))]);
    }
    for (const SReadable& item : Readable) {
        if (name == item.name)
            return item.get(m_sources);
    }
    // Asking for an unknown name gives an empty variant, while setting one throws.
    return {};
}

bool CNamedItems::Set(const _bstr_t& name, const _variant_t& value)
{
    for (const SWritable& item : Writable) {
        if (name == item.name)
            return item.set(m_sources, value);
    }
    throw CBaseException(HERE, ErrorCode::ItemNotFound, name);
}
