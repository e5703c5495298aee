/*
 * Writes the view of one menu item as XML, element by element, below the application area. Write
 * creates the view and keeps track of rows and columns, CreateControl picks the function for each
 * kind of element, and a table maps the value types of parameters to controls. A null control
 * means that there is nothing to show and is passed over, whereas an unknown method throws and
 * ends the writing. Parameters are looked up at this point, so the view reflects their present
 * state.
 */
#include "DeviceModel/UIDescription/MenuViewWriter.h"

#include "DTM/Documents/BrandingManager.h"
#include "DTM/Documents/FdtElements.h"
#include "DTM/Foundation/Failures/ErrorTexts.h"
#include "DTM/Foundation/Paths.h"
#include "DTM/Foundation/Text/Conversions.h"
#include "DTM/Foundation/Text/LanguageSupport.h"
#include "DTM/Foundation/Threads/AutoLock.h"
#include "DeviceModel/Common/CommonServices.h"
#include "DeviceModel/Common/Method.h"
#include "DeviceModel/Parameters/ParameterStore.h"
#include "DeviceModel/Parameters/Types/BitEnumParameter.h"
#include "DeviceModel/Parameters/Types/CollectionParameters.h"
#include "DeviceModel/Parameters/Types/EnumParameter.h"
#include "DeviceModel/Parameters/Types/NumericParameter.h"
#include "DeviceModel/Parameters/Types/StringParameter.h"
#include "DeviceModel/UIDescription/LayoutDescriptionWriter.h"
#include "DeviceModel/UIDescription/MenuItem.h"
#include "DeviceModel/UIDescription/UIServiceBase.h"

#include <algorithm>

namespace {

// The display kinds that ask for another control than the type's usual one.
constexpr std::int32_t BitsAsLEDs = 1;
constexpr std::int32_t EnumAsOptions = 2;

// Covers the types from firstType to lastType, both included, and so depends on the order of the
// enumerators in EValueType.
struct SControlRow {
    EValueType firstType;
    EValueType lastType;
    const OLECHAR* control;
    bool hasHelpContext;
    std::int32_t displayKind = -1; // -1 is any
};

// The first row that fits wins, so a row for one display kind must stand before the general row of
// the same types. An EEnum8 of display kind 2 becomes an FdtOptionControl, of any other kind an
// FdtCustomComboBoxControl.
constexpr SControlRow Controls[] = {
    { EUInt8, EUInt32, u"FdtNumericControl", true },
    { EInt8, EInt32, u"FdtNumericControl", true },
    { EFloat, EDouble, u"FdtNumericControl", true },
    { EEnum8, EEnum32, u"FdtOptionControl", true, EnumAsOptions },
    { EEnum8, EEnum32, u"FdtCustomComboBoxControl", true },
    { EBitEnum8, EBitEnum32, u"FdtLEDControl", false, BitsAsLEDs },
    { EBitEnum8, EBitEnum32, u"FdtBitEnumeratedControl", false },
    { EPackedAscii, EPackedAscii, u"FdtPackedAsciiControl", false },
    { EAscii, EBitString, u"FdtTextControl", true },
    { EOctetString, EOctetString, u"FdtTextControl", false },
    { ETime, ETime, u"FdtTextControl", true },
};

// Null for a type that no row covers. Parameters without listed values count as display kind 0,
// which only the rows for any kind accept. The result points into the constant table and stays
// valid.
const SControlRow* FindControl(const CPrimitiveParameter& parameter)
{
    const auto* listed = dynamic_cast<const CListedValueParameter*>(&parameter);
    const std::int32_t displayKind = listed != nullptr ? listed->GetDisplayKind() : 0;
    const EValueType type = parameter.GetDataType();
    const auto found = std::ranges::find_if(Controls, [&](const SControlRow& row) {
        return type >= row.firstType && type <= row.lastType
            && (row.displayKind == -1 || row.displayKind == displayKind);
    });
    return found != std::end(Controls) ? found : nullptr;
}

// The element belongs to the document but has no place in it until the caller appends it.
IXMLDOMElementPtr CreateElement(
    const IXMLDOMDocument2Ptr& document, const OLECHAR* name, std::initializer_list<SAttributeValue> attributes = {})
{
    const IXMLDOMElementPtr element = document->createElement(name);
    SetAttributes(element, attributes);
    return element;
}

// In a view of two columns: where the next control goes.
struct SPlace {
    // The defaults describe the start of a row, which is why a new row is simply a fresh SPlace.
    bool isNewRow = true;
    bool isSecondColumn = false;
};

}

void CMenuViewWriter::Write(const IXMLDOMElementPtr& applicationArea, const CMenuItemBase& item)
{
    // Must come first: the functions that create elements all take the document from this member.
    m_document = applicationArea->ownerDocument();
    const IXMLDOMElementPtr view = applicationArea->appendChild(CreateElement(m_document, u"GenericView",
        { { u"viewId", CConversions::ToString(static_cast<std::uint32_t>(item.GetId())) },
            { u"layoutManager", item.IsTwoColumn() ? u"DoubleColumnLayout" : u"SingleColumnLayout" } }));
    // A divider has a meaning between two columns only, so a view of one column does not mention
    // it.
    if (item.IsTwoColumn())
        SetAttributes(view, { { u"verticalDivider", CConversions::ToString(item.HasVerticalDivider()) } });
    if (item.GetHelpContextId() >= 0)
        SetAttributes(view, { { u"helpContextId", CConversions::ToString(item.GetHelpContextId()) } });

    SPlace place;
    // The place is captured by reference, so each control gets the position that the loop has
    // reached. In a view of one column no position is written and the order of the controls is all
    // that counts.
    const auto add = [&](const IXMLDOMElementPtr& control) {
        if (!control)
            return;
        if (item.IsTwoColumn())
            control->appendChild(CreateElement(m_document, u"Location",
                { { u"newRow", CConversions::ToString(place.isNewRow) },
                    { u"column", CConversions::ToString(place.isSecondColumn) } }));
        view->appendChild(control);
    };
    // An item to which no element was added shows the large picture of the device. One whose
    // elements are all hidden does not.
    if (item.GetElements().empty() && m_brandingManager != nullptr)
        add(CreateImage({}, m_brandingManager->GetLargeDevicePicturePath({})));
    // In a view of two columns, the sequence control, NewColumn, control, NewRow, control gives
    // newRow and column as true and false, then false and true, then true and false.
    for (const CViewElement& element : item.GetElements()) {
        if (element.kind == EViewElement::NewColumn) {
            // isNewRow is left alone, so a NewColumn right after a NewRow puts the next control
            // into the second column of the new row.
            place.isSecondColumn = true;
        } else if (element.kind == EViewElement::NewRow) {
            place = {};
        } else if (element.isVisible) {
            add(CreateControl(element));
            place.isNewRow = false;
        }
    }
}

IXMLDOMElementPtr CMenuViewWriter::CreateControl(const CViewElement& element) const
{
    // The worker thread may be changing what parameters look like.
    const CAutoLock lock(*m_environment.parameters.GetLock());
    switch (element.kind) {
    case EViewElement::Parameter:
        return CreateParameterControl(element, FindParameter(element.identifier));
    case EViewElement::CollectionMember:
        return CreateParameterControl(element, ResolveParameterReference(m_store, element.identifier, element.path));
    case EViewElement::MethodButton:
        return CreateMethodButton(element.text);
    case EViewElement::Caption:
        return CreateElement(m_document, u"FdtCaptionControl", { { u"label", element.text } });
    case EViewElement::StaticText:
        return CreateElement(m_document, u"FdtStaticTextControl", { { u"label", element.text } });
    case EViewElement::Image:
        return CreateImage({}, element.text);
    case EViewElement::FloatBar:
        return CreateFloatBar(element);
    case EViewElement::CustomDialog:
        return CreateElement(
            m_document, u"FdtCustomDialogControl", { { u"tag", CConversions::ToString(element.identifier) } });
    default:
        return nullptr;
    }
}

// Asks first, so that GetParameter is called only for identifiers that the store knows.
CParameterBase* CMenuViewWriter::FindParameter(std::uint32_t parameterId) const
{
    return m_store.HasParameter(parameterId) ? m_store.GetParameter(parameterId) : nullptr;
}

// The parameter may be null: both casts then give null, and so does the function.
IXMLDOMElementPtr CMenuViewWriter::CreateParameterControl(
    const CViewElement& element, const CParameterBase* parameter) const
{
    // The image is a text for the current language, made into an absolute path. IsVisible is asked
    // only of the primitive parameters below.
    if (const auto* image = dynamic_cast<const CImageParameter*>(parameter))
        return CreateImage(
            CConversions::ToString(image->GetIdentifier()), MakeAbsolutePath(GetLanguageText(image->GetImage())));
    const auto* primitive = dynamic_cast<const CPrimitiveParameter*>(parameter);
    return primitive != nullptr && primitive->IsVisible() ? CreateValueControl(element, *primitive) : nullptr;
}

IXMLDOMElementPtr CMenuViewWriter::CreateValueControl(
    const CViewElement& element, const CPrimitiveParameter& parameter) const
{
    // A type without a row is left out of the view without an error.
    const SControlRow* row = FindControl(parameter);
    if (row == nullptr)
        return nullptr;
    const IXMLDOMElementPtr control
        = CreateElement(m_document, row->control, { { u"tag", CConversions::ToString(parameter.GetIdentifier()) } });
    // Both must agree: the kind of control takes a help context, and the element names one.
    if (row->hasHelpContext && element.helpContextId != -1)
        SetAttributes(control, { { u"helpContextID", CConversions::ToString(element.helpContextId) } });
    const auto* text = dynamic_cast<const CStringParameter*>(&parameter);
    // Only strings can size themselves, as the control needs their length for it; for other
    // parameters the flag has no effect.
    if (text != nullptr && element.autoSize)
        SetAttributes(
            control, { { u"autoSize", u"1" }, { u"stringLength", CConversions::ToString(text->GetLength()) } });
    // Written only to switch the control off. Without the attribute nothing is said about it, and
    // the parameter itself is not asked.
    if (element.isReadOnly)
        SetAttributes(control, { { u"enabled", u"0" } });

    if (const auto* number = dynamic_cast<const CNumericParameter*>(&parameter)) {
        if (const _bstr_t& format = number->GetOptions().editFormat; !format.empty())
            SetAttributes(control, { { u"editFormat", format } });
    } else if (const auto* bits = dynamic_cast<const CBitEnumParameter*>(&parameter)) {
        // Each possible value is one bit, with its value as the mask. This holds for the LED
        // control as well as for the usual one. An empty help text is passed on as it is instead
        // of being looked up.
        for (const CPossibleEnumValue& bit : bits->GetPossibleValues())
            CLayoutDescriptionWriter::WriteBitEnumerator(control, GetLanguageText(bit.label), bit.value,
                bit.help.empty() ? bit.help : GetLanguageText(bit.help), u"ok");
    } else if (row->displayKind == EnumAsOptions) {
        // The row is asked, not the parameter: it covers only the enumeration types, on which the
        // static_cast relies. A combo box gets no choices here, just its tag.
        for (const CPossibleEnumValue& value : static_cast<const CEnumParameter&>(parameter).GetPossibleValues())
            CLayoutDescriptionWriter::WriteChoice(
                control, GetLanguageText(value.label), CConversions::ToString(value.value));
    }
    return control;
}

// A bar needs a number to show, so an unknown parameter or one of another type gives null.
IXMLDOMElementPtr CMenuViewWriter::CreateFloatBar(const CViewElement& element) const
{
    if (dynamic_cast<const CNumericParameter*>(FindParameter(element.identifier)) == nullptr)
        return nullptr;
    return CreateElement(m_document, u"FdtFloatBarControl",
        { { u"tag", CConversions::ToString(element.identifier) },
            { u"horizontalBar", CConversions::ToString(element.isHorizontal) } });
}

// The tag is the identifier of an image parameter; pictures that come from a path alone pass an
// empty one.
IXMLDOMElementPtr CMenuViewWriter::CreateImage(const _bstr_t& tag, const _bstr_t& path) const
{
    return CreateElement(m_document, u"FdtImageControl", { { u"tag", tag }, { u"imagePath", path } });
}

IXMLDOMElementPtr CMenuViewWriter::CreateMethodButton(const _bstr_t& methodName) const
{
    const IMethod* method
        = m_environment.operations != nullptr ? m_environment.operations->GetMethodByName(methodName) : nullptr;
    // Without operations every method counts as unknown. Unlike a missing parameter this is an
    // error, which leaves Write with the view unfinished.
    if (method == nullptr)
        throw CBaseException(HERE, ErrorCode::FunctionNotFound, methodName);
    const IXMLDOMElementPtr button = CreateElement(m_document, u"FdtLabelButtonControl", { { u"tag", methodName } });
    // A method without a title gets a button without the buttonText attribute.
    if (method->HasStartScreenTitle())
        SetAttributes(button, { { u"buttonText", GetLanguageText(method->GetStartScreenTitle()) } });
    // The button carries the method twice: by name in the tag, and here by the number that the
    // lookup service has for that name.
    const std::uint32_t actionId = m_environment.commonServices.GetLookupService().GetIDForName(methodName);
    SetAttributes(button, { { u"actionId", CConversions::ToString(actionId) } });
    return button;
}
