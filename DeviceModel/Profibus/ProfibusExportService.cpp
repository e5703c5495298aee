/*
 * Turns the content of a GSD file into names, modules, user parameters and bus master data, and
 * answers questions about them from that state. ApplyGsd does the filling: m_modules first, then
 * the names and m_tables that build on it, and last the bus master manager, which works on
 * m_modules and m_userParameters. The getters afterwards read only these members.
 * GetModuleSelectionLayout writes an XML page with one control for each user parameter that can be
 * shown and changed, using the two helpers at the top.
 */
#include "DeviceModel/Profibus/ProfibusExportService.h"

#include "DTM/Documents/FdtElements.h"
#include "DTM/Foundation/Failures/FailureFrames.h"
#include "DTM/Foundation/Text/Conversions.h"
#include "DTM/Foundation/Text/StringUtilities.h"
#include "DTM/Foundation/Xml/XMLLoader.h"
#include "DTM/Foundation/Xml/XMLUtilities.h"
#include "DTM/Framework/Object/DTMBase.h"
#include "DeviceModel/Common/CommonServices.h"
#include "DeviceModel/Parameters/Types/BitEnumParameter.h"
#include "DeviceModel/Parameters/Types/NumericParameter.h"
#include "DeviceModel/Profibus/Gsd/GsdExtractor.h"
#include "DeviceModel/UIDescription/LayoutDescriptionWriter.h"

namespace {

// Both the start of the layout and the answer when building it fails, so it must stay a complete
// document by itself.
constexpr const OLECHAR* LayoutTemplate = u"<UILayoutDescription><NavigationArea/><ApplicationArea "
                                          u"enableIconTooltip='1'></ApplicationArea></UILayoutDescription>";
constexpr const OLECHAR* ModuleView = u"2000";

// The control for a user parameter; null for one that has none.
const OLECHAR* GetControlKind(const CPrimitiveParameter& parameter)
{
    const EValueType type = parameter.GetDataType();
    if (IsNumberType(type))
        return u"FdtNumericControl";
    if (IsEnumType(type))
        return u"FdtComboBoxControl";
    if (IsBitEnumType(type)) {
        // The data type alone vouches for the class here, as the cast checks nothing. A parameter
        // that reports a bit enumeration type without being a CBitEnumParameter would break this.
        switch (static_cast<const CBitEnumParameter&>(parameter).GetDisplayKind()) {
        case 1:
            return u"FdtLEDControl";
        case 2:
            return u"FdtBitEnumControl";
        // Other display kinds have no control, so AddControl leaves the parameter out of the page.
        default:
            return nullptr;
        }
    }
    switch (type) {
    case EPackedAscii:
        return u"FdtPackedAsciiControl";
    case EAscii:
    case EBitString:
    case ETime:
        return u"FdtTextControl";
    case EDate:
        return u"FdtDatePickerControl";
    default:
        return nullptr;
    }
}

// Adds nothing for a parameter that has no control, is hidden or has exactly HandlingRead as its
// handling, so the page may show fewer controls than there are user parameters.
void AddControl(const IXMLDOMElementPtr& view, const CPrimitiveParameter& parameter)
{
    const OLECHAR* kind = GetControlKind(parameter);
    if (kind == nullptr || !parameter.IsVisible() || parameter.GetHandling() == HandlingRead)
        return;
    const IXMLDOMElementPtr control = view->appendChild(view->ownerDocument()->createElement(kind));
    // The tag is what ties the control to its parameter: the identifier as text.
    SetAttributes(control, { { u"tag", CConversions::ToString(parameter.GetIdentifier()) } });
    if (const auto* number = dynamic_cast<const CNumericParameter*>(&parameter)) {
        if (const _bstr_t& format = number->GetOptions().editFormat; !format.empty())
            SetAttributes(control, { { u"editFormat", format } });
    } else if (const auto* bits = dynamic_cast<const CBitEnumParameter*>(&parameter)) {
        // Label and help go out in braces, so a bit labelled Ready is written as {Ready}.
        for (const CPossibleEnumValue& bit : bits->GetPossibleValues())
            CLayoutDescriptionWriter::WriteBitEnumerator(
                control, u"{" + bit.label + u"}", bit.value, u"{" + bit.help + u"}", u"ok");
    }
}

}

CProfibusExportService::CProfibusExportService(ICommonServices& commonServices, IParameters& parameters,
    IAuditService* auditService, CDTMBase& dtm, const ICommandBasedCommunication& communication, IModuleTables& tables)
    : CExportServiceBase(commonServices, parameters, auditService, dtm)
    , m_dtm(dtm)
    , m_tables(tables)
    , m_userParameters(nullptr, commonServices, u"ProfibusUserParameters", false)
    , m_channels(dtm, parameters, communication, m_modules)
{
    // m_modules is declared before m_channels, which receives a reference to it. The way back can
    // only be set here, when both exist.
    parameters.AddVirtualMemory(m_userParameters, UserParameterStoreId);
    m_modules.SetChannelManager(&m_channels);
}

// The order matters: names, tables and bus master data are all derived from the modules and slots
// set first. Calling it again replaces these but keeps the user parameters of the first call.
void CProfibusExportService::ApplyGsd(const CGsdExtractor& gsd)
{
    m_modules.SetModules(gsd.GetModules(), gsd.GetSlots());
    INameLookup& names = m_commonServices.GetLookupService();
    // Each number is an offset from a base, so module 3 is found under ModuleNameBase + 3 and slot
    // 3 under SlotNameBase + 3. Trailing filling is cut from module names only.
    for (const auto& [number, module] : m_modules.GetModules())
        names.AddNameForID(
            ModuleNameBase + static_cast<std::uint32_t>(number), CStringUtilities::TrimRight(module.name));
    for (const auto& [number, slot] : m_modules.GetSlots())
        names.AddNameForID(SlotNameBase + static_cast<std::uint32_t>(number), slot.name);
    // Comes after the loops because the device's tables receive both the filled modules and the
    // lookup with the names from the file.
    m_tables.FillModules(m_modules, names);
    m_channels.SetVendorName(gsd.GetStringValue(u"Vendor_Name"));
    // An empty m_busMaster marks the first call, so this test must stay ahead of the emplace
    // below.
    if (!m_busMaster) {
        // These belong to the device, whatever its file says.
        m_tables.CreateUserParameters(m_modules, m_commonServices, m_userParameters);
        m_userParameters.BeginEdit();
    }
    // The manager is built anew for each file, and whatever the previous one held itself goes with
    // it. Values in m_userParameters survive.
    m_busMaster.emplace(gsd, m_modules, m_userParameters);
    // Set last, so that a failure further up leaves the former answer of HasGsd in place.
    m_hasGsd = gsd.IsLoaded();
}

_bstr_t CProfibusExportService::GetDPV0ConfigurationToStore() const
{
    _bstr_t configuration;
    // A failure while building is logged under the tag of the DTM and leaves the text empty, which
    // tells the caller to keep what is stored, just as a missing file does.
    if (m_hasGsd)
        LogFailureOf(m_dtm.GetTag(), HERE.NamedInLog(), [&] { configuration = m_modules.BuildDPV0Configuration(); });
    return configuration;
}

_bstr_t CProfibusExportService::GetModuleSelectionLayout(const _bstr_t& configuration) const
{
    _bstr_t layout = LayoutTemplate;
    // The result is assigned at the very end, so any failure in between yields the bare template
    // and never a half-filled page.
    IgnoreFailureOf([&] {
        const IXMLDOMDocument2Ptr document
            = GetXMLLoader().LoadFromString(LayoutTemplate, true, GetNullNamespaceManager());
        SetAttributes(document->selectSingleNode(u"//NavigationArea"), { { u"hide", u"1" } });
        const IXMLDOMElementPtr view
            = document->selectSingleNode(u"//ApplicationArea")->appendChild(document->createElement(u"GenericView"));
        SetAttributes(view, { { u"viewId", ModuleView }, { u"layoutManager", u"SingleColumnLayout" } });
        for (const std::uint32_t parameterId : m_modules.GetUserParameters())
            AddControl(view, m_userParameters.GetPrimitiveParameter(parameterId));
        // Modules have no parameters of their own, but the configuration must be one.
        const IXMLDOMDocument2Ptr slots
            = GetXMLLoader().LoadFromString(configuration, false, GetNullNamespaceManager());
        // The numbers are thrown away; the conversion is done for its failure alone. When it
        // fails, the assignment below is skipped and the page has no controls.
        for (const IXMLDOMNodePtr& slot : SelectNodes(slots, u"//Slot"))
            static_cast<void>(CConversions::ToInt32(CXMLUtilities::GetAttributeValue(slot, {}, u"selModuleID")));
        layout = document->xml();
    });
    return layout;
}

_bstr_t CProfibusExportService::GetBusMasterConfigurationPart() const
{
    // Asks for the manager and not for m_hasGsd, because ApplyGsd creates one even from a reader
    // that has no file loaded.
    return m_busMaster ? m_busMaster->GetBusMasterConfigurationPart() : _bstr_t();
}

bool CProfibusExportService::SetBusMasterConfigurationPart(const _bstr_t& text)
{
    return m_busMaster && m_busMaster->SetBusMasterConfigurationPart(text);
}
