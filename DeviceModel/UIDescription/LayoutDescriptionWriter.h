#pragma once

#include "DTM/Documents/FdtElements.h"

#include <cstdint>

// Where a view puts its controls.
enum class EViewLayout : std::int32_t { SingleColumn = 0, AsPlaced = 1 };

// Writes views and their controls into a layout description ("UILayoutDescription"), the document from which the
// user-interface controls build themselves. Every view and every control that is added becomes the current one, which
// further additions go to. The texts are those that users see.
class CLayoutDescriptionWriter {
public:
    // The document may hold a part already; the root is added when it is missing.
    explicit CLayoutDescriptionWriter(const IXMLDOMDocument2Ptr& document);

    const IXMLDOMElementPtr& GetRootElement() const { return m_root; }
    IXMLDOMElementPtr GetApplicationArea(); // added when it is missing
    void SetCurrentView(const IXMLDOMElementPtr& view) { m_view = view; }
    void SetCurrentElement(const IXMLDOMElementPtr& element) { m_element = element; }

    // A help context of 0 is none.
    IXMLDOMElementPtr AddGenericView(
        std::uint32_t viewId, EViewLayout layout, bool autoSizeLabels, std::uint32_t helpContextId);

    // The tag binds a control to its data: the identifier of a parameter, or what the page's logic knows it by. Lengths
    // count characters; 0 is no limit.
    IXMLDOMElementPtr AddStaticTextControl(std::uint32_t controlId, const _bstr_t& tag, const _bstr_t& label);
    IXMLDOMElementPtr AddCaptionControl(std::uint32_t controlId, const _bstr_t& label);
    IXMLDOMElementPtr AddButtonControl(
        std::uint32_t controlId, const _bstr_t& tag, const _bstr_t& label, std::uint32_t actionId);
    IXMLDOMElementPtr AddTextControl(
        std::uint32_t controlId, const _bstr_t& tag, const _bstr_t& label, std::int32_t length = 0);
    IXMLDOMElementPtr AddPackedAsciiControl(
        std::uint32_t controlId, const _bstr_t& tag, const _bstr_t& label, std::int32_t length = 0);
    IXMLDOMElementPtr AddNumericControl(std::uint32_t controlId, const _bstr_t& tag, const _bstr_t& label);
    IXMLDOMElementPtr AddDatePickerControl(std::uint32_t controlId, const _bstr_t& tag, const _bstr_t& label);
    // Both without choices yet.
    IXMLDOMElementPtr AddComboBoxControl(std::uint32_t controlId, const _bstr_t& tag, const _bstr_t& label);
    IXMLDOMElementPtr AddBitEnumeratedControl(std::uint32_t controlId, const _bstr_t& tag, const _bstr_t& label);

    // Of the current control. False, with nothing written, when there is none or it is of another kind.
    bool AddChoiceToComboBox(const _bstr_t& caption, const _bstr_t& tag);
    bool AddBitEnumeratorToBitEnumerated(const _bstr_t& label, std::uint32_t mask, const _bstr_t& tooltip);
    bool SetGroupType(std::int32_t groupType);
    // Nothing without a current control. In a direction of 0 the control keeps its own size.
    void SetOverwriteSize(std::int32_t width, std::int32_t height);
    void SetOverwriteLabelLines(std::int32_t lines);

    // For any element that describes a control. A list that is already there is continued, a validator replaced.
    static void WriteChoice(const IXMLDOMNodePtr& element, const _bstr_t& caption, const _bstr_t& tag);
    static void WriteBitEnumerator(const IXMLDOMNodePtr& element, const _bstr_t& label, std::uint32_t mask,
        const _bstr_t& tooltip, const _bstr_t& status);
    static void WriteValidator(
        const IXMLDOMNodePtr& element, bool isFloating, const _bstr_t& minimum, const _bstr_t& maximum);

private:
    IXMLDOMElementPtr AddControl(const OLECHAR* kind, std::uint32_t controlId, const _bstr_t& label);
    IXMLDOMElementPtr AddControl(
        const OLECHAR* kind, std::uint32_t controlId, const _bstr_t& label, const _bstr_t& tag);
    IXMLDOMElementPtr AddTextField(
        const OLECHAR* kind, std::uint32_t controlId, const _bstr_t& tag, const _bstr_t& label, std::int32_t length);
    bool IsCurrentElement(const OLECHAR* kind) const;

    IXMLDOMElementPtr m_root;
    IXMLDOMElementPtr m_applicationArea;
    IXMLDOMElementPtr m_view;
    IXMLDOMElementPtr m_element;
};
