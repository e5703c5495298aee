#pragma once

#include "DeviceModel/UIDescription/LayoutDescriptionWriter.h"
#include "Platform/Text/Bstr.h"
#include "Platform/Xml/Dom.h"

#include <cstdint>

class CPrimitiveParameter;

// One page that a method shows to the user: a caption, a text or an input, and buttons. The answer is a document of its
// own. Not locked.
class CMethodPage {
public:
    // The title is a language key.
    explicit CMethodPage(const _bstr_t& title);

    // Each of these three takes one of the page's two places: a text, a list to choose from, or the input of a
    // parameter.
    void AddText(const _bstr_t& text, std::int32_t height);
    void AddList(const _bstr_t& label, const _bstr_t& options);
    void AddInput(const _bstr_t& label, CPrimitiveParameter& parameter);
    void AddButton(std::uint32_t controlId, const _bstr_t& name, const _bstr_t& labelKey);

    void SetText(const _bstr_t& text);
    _bstr_t GetXML() const { return m_document->xml(); }

    // Throws when the text does not parse; the former answer stays.
    void SetAnswer(const _bstr_t& xml);
    bool IsCanceled() const;
    // The value that the user entered or chose; thrown when there is none.
    _bstr_t GetAnswerValue() const;

private:
    IXMLDOMDocument2Ptr m_document;
    CLayoutDescriptionWriter m_layout;
    IXMLDOMDocument2Ptr m_answer;
};
