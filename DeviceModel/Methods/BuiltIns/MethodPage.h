#pragma once

#include "DeviceModel/UIDescription/LayoutDescriptionWriter.h"
#include "Platform/Text/Bstr.h"
#include "Platform/Xml/Dom.h"

#include <cstdint>
#include <vector>

class CPrimitiveParameter;

// One page that a method shows to the user: a caption, one of the contents below and its buttons. The control answers
// with the same document, in which it has noted the button and the value. Takes no lock of its own.
class CMethodPage {
public:
    // The title is a language key.
    explicit CMethodPage(const _bstr_t& title);

    void AddText(const _bstr_t& text);
    void AddCountdown(const _bstr_t& text); // replaced by SetText again and again
    // The options are separated by semicolons. Answers how many there are; they are counted from 0.
    std::uint32_t AddList(const _bstr_t& prompt, const _bstr_t& options);
    void AddInput(const _bstr_t& prompt, const CPrimitiveParameter& parameter);

    void SetText(const _bstr_t& text) { SetAttributes(m_controlData, { { u"label", text } }); }
    _bstr_t GetXML() const { return m_document->xml(); }

    // Throws when the text does not parse; the former answer stays.
    void SetAnswer(const _bstr_t& xml);
    bool IsCanceled() const;
    static bool IsCancel(const _bstr_t& answer);
    // Only a button that the page has offered is a consent.
    bool IsConfirmed() const;
    // What the user entered or chose; thrown when there is nothing.
    _bstr_t GetAnswerValue() const;

private:
    void AddStaticText(const _bstr_t& text, std::int32_t height);
    void AddButton(std::uint32_t controlId, const OLECHAR* name, const OLECHAR* labelKey);
    void AddOkAndCancel(std::uint32_t firstControlId);
    // What the answer says unless the user changes it.
    void AddDefaultAnswer(std::initializer_list<SAttributeValue> attributes);

    IXMLDOMDocument2Ptr m_document;
    IXMLDOMElementPtr m_controlData;
    IXMLDOMElementPtr m_response;
    CLayoutDescriptionWriter m_layout;
    IXMLDOMDocument2Ptr m_answer;
    std::vector<_bstr_t> m_buttons;
};
