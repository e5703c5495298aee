/*
 * Builds a layout description in a DOM document, from the root through application area and views
 * down to the controls and their details. The writer remembers the current view and the control
 * added last: a view must be added before any control, and choices, bits, group type and
 * overwritten sizes go to that last control. A root or application area that the document already
 * has is used again. The Write methods work on the element passed to them instead and leave the
 * remembered ones alone.
 */
#include "DeviceModel/UIDescription/LayoutDescriptionWriter.h"

#include "DTM/Foundation/Text/Conversions.h"

namespace {

IXMLDOMElementPtr AddChild(const IXMLDOMNodePtr& parent, const OLECHAR* name)
{
    const IXMLDOMDocument2Ptr owner = parent->ownerDocument();
    // A document has no owner document, so when the parent is the document itself, as for a new
    // root, it creates the element on its own.
    return parent->appendChild((owner ? owner : IXMLDOMDocument2Ptr(parent))->createElement(name));
}

IXMLDOMElementPtr FindOrAddChild(const IXMLDOMNodePtr& parent, const OLECHAR* name)
{
    // Looks at direct children only; an element of the same name deeper down is not taken.
    const IXMLDOMNodePtr child = parent->selectSingleNode(_bstr_t(u"./") + name);
    return child ? IXMLDOMElementPtr(child) : AddChild(parent, name);
}

}

CLayoutDescriptionWriter::CLayoutDescriptionWriter(const IXMLDOMDocument2Ptr& document)
    : m_root(document->selectSingleNode(u"//UILayoutDescription"))
    , m_applicationArea(document->selectSingleNode(u"//ApplicationArea"))
{
    // Only the root is ensured here. The application area waits for the first view, so a document
    // without views does not get an empty one.
    if (!m_root)
        m_root = AddChild(document, u"UILayoutDescription");
}

IXMLDOMElementPtr CLayoutDescriptionWriter::GetApplicationArea()
{
    if (!m_applicationArea)
        m_applicationArea = AddChild(m_root, u"ApplicationArea");
    return m_applicationArea;
}

IXMLDOMElementPtr CLayoutDescriptionWriter::AddGenericView(
    std::uint32_t viewId, EViewLayout layout, bool autoSizeLabels, std::uint32_t helpContextId)
{
    // From here on AddControl appends to this view. The control added last stays the current
    // element until the next AddControl, even though it belongs to an earlier view.
    m_view = AddChild(GetApplicationArea(), u"GenericView");
    SetAttributes(
        m_view, { { u"layoutManager", layout == EViewLayout::AsPlaced ? u"DummyLayout" : u"SingleColumnLayout" } });
    if (autoSizeLabels)
        SetAttributes(m_view, { { u"autoSizeLables", u"1" } });
    // 0 stands for no help context and leaves the attribute out.
    if (helpContextId != 0)
        SetAttributes(m_view, { { u"helpContextId", CConversions::ToString(helpContextId) } });
    SetAttributes(m_view, { { u"viewId", CConversions::ToString(viewId) } });
    return m_view;
}

IXMLDOMElementPtr CLayoutDescriptionWriter::AddControl(
    const OLECHAR* kind, std::uint32_t controlId, const _bstr_t& label)
{
    // Needs a view from AddGenericView. The new element becomes the one to which the later calls
    // add their details.
    m_element = AddChild(m_view, kind);
    SetAttributes(m_element, { { u"controlId", CConversions::ToString(controlId) }, { u"label", label } });
    return m_element;
}

IXMLDOMElementPtr CLayoutDescriptionWriter::AddControl(
    const OLECHAR* kind, std::uint32_t controlId, const _bstr_t& label, const _bstr_t& tag)
{
    AddControl(kind, controlId, label);
    SetAttributes(m_element, { { u"tag", tag } });
    return m_element;
}

IXMLDOMElementPtr CLayoutDescriptionWriter::AddStaticTextControl(
    std::uint32_t controlId, const _bstr_t& tag, const _bstr_t& label)
{
    constexpr const OLECHAR* Kind = u"FdtStaticTextControl";
    // An empty tag is left out, not written as an empty attribute: SelectControlsOfView asks only
    // whether the attribute exists and would take the plain text for a bound control.
    return tag.empty() ? AddControl(Kind, controlId, label) : AddControl(Kind, controlId, label, tag);
}

IXMLDOMElementPtr CLayoutDescriptionWriter::AddCaptionControl(std::uint32_t controlId, const _bstr_t& label)
{
    return AddControl(u"FdtCaptionControl", controlId, label);
}

IXMLDOMElementPtr CLayoutDescriptionWriter::AddButtonControl(
    std::uint32_t controlId, const _bstr_t& tag, const _bstr_t& label, std::uint32_t actionId)
{
    AddControl(u"FdtButtonControl", controlId, label, tag);
    SetAttributes(m_element, { { u"actionId", CConversions::ToString(actionId) } });
    return m_element;
}

IXMLDOMElementPtr CLayoutDescriptionWriter::AddTextField(
    const OLECHAR* kind, std::uint32_t controlId, const _bstr_t& tag, const _bstr_t& label, std::int32_t length)
{
    AddControl(kind, controlId, label, tag);
    // 0 or less means that no length is given; the control then has no stringLength.
    if (length > 0)
        SetAttributes(m_element, { { u"stringLength", CConversions::ToString(length) } });
    return m_element;
}

IXMLDOMElementPtr CLayoutDescriptionWriter::AddTextControl(
    std::uint32_t controlId, const _bstr_t& tag, const _bstr_t& label, std::int32_t length)
{
    return AddTextField(u"FdtTextControl", controlId, tag, label, length);
}

IXMLDOMElementPtr CLayoutDescriptionWriter::AddPackedAsciiControl(
    std::uint32_t controlId, const _bstr_t& tag, const _bstr_t& label, std::int32_t length)
{
    return AddTextField(u"FdtPackedAsciiControl", controlId, tag, label, length);
}

IXMLDOMElementPtr CLayoutDescriptionWriter::AddNumericControl(
    std::uint32_t controlId, const _bstr_t& tag, const _bstr_t& label)
{
    return AddControl(u"FdtNumericControl", controlId, label, tag);
}

IXMLDOMElementPtr CLayoutDescriptionWriter::AddDatePickerControl(
    std::uint32_t controlId, const _bstr_t& tag, const _bstr_t& label)
{
    return AddControl(u"FdtDatePickerControl", controlId, label, tag);
}

IXMLDOMElementPtr CLayoutDescriptionWriter::AddComboBoxControl(
    std::uint32_t controlId, const _bstr_t& tag, const _bstr_t& label)
{
    // The collection is there even when no choice follows. AddChild does not change the current
    // element, so that stays the combo box and AddChoiceToComboBox finds it.
    AddChild(AddControl(u"FdtComboBoxControl", controlId, label, tag), u"ChoiceCollection");
    return m_element;
}

IXMLDOMElementPtr CLayoutDescriptionWriter::AddBitEnumeratedControl(
    std::uint32_t controlId, const _bstr_t& tag, const _bstr_t& label)
{
    // As with the combo box, the list exists without any bit, and the current element stays the
    // control and not its list.
    AddChild(AddControl(u"FdtBitEnumeratedControl", controlId, label, tag), u"BitEnumeratorList");
    return m_element;
}

bool CLayoutDescriptionWriter::IsCurrentElement(const OLECHAR* kind) const
{
    // The first test covers the time before any control was added.
    return m_element && m_element->nodeName() == kind;
}

bool CLayoutDescriptionWriter::AddChoiceToComboBox(const _bstr_t& caption, const _bstr_t& tag)
{
    // Refused once another control was added: after a combo box and then a numeric control,
    // nothing is written and the result is false.
    if (!IsCurrentElement(u"FdtComboBoxControl"))
        return false;
    WriteChoice(m_element, caption, tag);
    return true;
}

bool CLayoutDescriptionWriter::AddBitEnumeratorToBitEnumerated(
    const _bstr_t& label, std::uint32_t mask, const _bstr_t& tooltip)
{
    if (!IsCurrentElement(u"FdtBitEnumeratedControl"))
        return false;
    // What is written is the mask and not the position of the bit: bit 3, counted from 0, has the
    // value 8. Bits added this way have the status "ok"; WriteBitEnumerator takes any other.
    WriteBitEnumerator(m_element, label, mask, tooltip, u"ok");
    return true;
}

bool CLayoutDescriptionWriter::SetGroupType(std::int32_t groupType)
{
    if (!m_element)
        return false;
    SetAttributes(m_element, { { u"groupType", CConversions::ToString(groupType) } });
    return true;
}

void CLayoutDescriptionWriter::SetOverwriteSize(std::int32_t width, std::int32_t height)
{
    if (!m_element)
        return;
    const IXMLDOMElementPtr size = AddChild(m_element, u"OverwriteSize");
    // Width and height are independent: 120 by 0 writes controlWidth alone. With neither above 0
    // the element is still added, without attributes.
    if (width > 0)
        SetAttributes(size, { { u"controlWidth", CConversions::ToString(width) } });
    if (height > 0)
        SetAttributes(size, { { u"controlHeight", CConversions::ToString(height) } });
}

void CLayoutDescriptionWriter::SetOverwriteLabelLines(std::int32_t lines)
{
    if (!m_element)
        return;
    const IXMLDOMElementPtr label = AddChild(m_element, u"OverwriteLabelLines");
    // Only 0 is left out; unlike with the size, a negative number is written.
    if (lines != 0)
        SetAttributes(label, { { u"labelLines", CConversions::ToString(lines) } });
}

void CLayoutDescriptionWriter::WriteChoice(const IXMLDOMNodePtr& element, const _bstr_t& caption, const _bstr_t& tag)
{
    // Uses the collection that AddComboBoxControl has made and adds one to an element that lacks
    // it. Each call appends a choice; the same tag twice gives two.
    SetAttributes(AddChild(FindOrAddChild(element, u"ChoiceCollection"), u"Choice"),
        { { u"caption", caption }, { u"tag", tag } });
}

void CLayoutDescriptionWriter::WriteBitEnumerator(const IXMLDOMNodePtr& element, const _bstr_t& label,
    std::uint32_t mask, const _bstr_t& tooltip, const _bstr_t& status)
{
    // Finds or adds the list in the same way as WriteChoice does its collection, and appends
    // without looking for a bit that has the same mask.
    SetAttributes(AddChild(FindOrAddChild(element, u"BitEnumeratorList"), u"BitEnumerator"),
        { { u"label", label }, { u"value", CConversions::ToString(mask) }, { u"tooltip", tooltip },
            { u"status", status } });
}

void CLayoutDescriptionWriter::WriteValidator(
    const IXMLDOMNodePtr& element, bool isFloating, const _bstr_t& minimum, const _bstr_t& maximum)
{
    // An element has one validator: a second call finds the first and overwrites its type and
    // limits. The limits are written as the texts passed in, without a check that the minimum is
    // below the maximum.
    SetAttributes(FindOrAddChild(element, u"Validator"),
        { { u"type", isFloating ? u"numericRange_double" : u"numericRange" }, { u"min", minimum },
            { u"max", maximum } });
}
