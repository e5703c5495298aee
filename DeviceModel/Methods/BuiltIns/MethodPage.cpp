#include "DeviceModel/Methods/BuiltIns/MethodPage.h"

#include "DTM/Foundation/Text/Conversions.h"
#include "DTM/Foundation/Text/LanguageSupport.h"
#include "DTM/Foundation/Text/StringUtilities.h"
#include "DTM/Foundation/Xml/XMLLoader.h"
#include "DTM/Foundation/Xml/XMLUtilities.h"
#include "DeviceModel/Parameters/PrimitiveParameter.h"
#include "DeviceModel/UIDescription/LayoutBuilder.h"
#include "DeviceModel/UIDescription/ParameterDescriptionBuilder.h"

#include <algorithm>

namespace {

// The names by which the page's data finds its control.
constexpr const OLECHAR* TextControl = u"static_control";
constexpr const OLECHAR* ListControl = u"user_selection";

IXMLDOMDocument2Ptr Parse(const _bstr_t& xml)
{
    return GetXMLLoader().LoadFromString(xml, false, GetNullNamespaceManager());
}

_bstr_t GetButton(const IXMLDOMDocument2Ptr& answer) { return CXMLUtilities::GetNodeValue(answer, u"//@clicked"); }

std::int32_t CountLines(const _bstr_t& text)
{
    return 1 + static_cast<std::int32_t>(std::ranges::count(text.View(), u'\n'));
}

}

CMethodPage::CMethodPage(const _bstr_t& title)
    : m_document(Parse(u"<MethodPage><UILayoutDescription/><ControlData/><Response/></MethodPage>"))
    , m_controlData(m_document->selectSingleNode(u"/MethodPage/ControlData"))
    , m_response(m_document->selectSingleNode(u"/MethodPage/Response"))
    , m_layout(m_document)
{
    m_layout.AddGenericView(1, EViewLayout::SingleColumn, false, 0);
    m_layout.AddCaptionControl(1, CStringUtilities::Trim(GetLanguageText(title)));
}

void CMethodPage::AddText(const _bstr_t& text)
{
    AddStaticText(text, 100);
    AddOkAndCancel(3);
}

void CMethodPage::AddCountdown(const _bstr_t& text)
{
    AddStaticText(text, 20 * CountLines(text));
    AddButton(5, u"cancel", u"METHOD_LABEL_CANCEL");
    AddDefaultAnswer({ { u"clicked", u"cancel" } });
}

std::uint32_t CMethodPage::AddList(const _bstr_t& prompt, const _bstr_t& options)
{
    m_layout.AddComboBoxControl(2, ListControl, prompt);
    m_layout.SetOverwriteLabelLines(CountLines(prompt));
    std::vector<_bstr_t> captions;
    CStringUtilities::Split(options, captions, u";");
    std::erase(captions, u"");
    for (std::uint32_t index = 0; index < captions.size(); ++index)
        m_layout.AddChoiceToComboBox(captions[index], CConversions::ToString(index));
    AddOkAndCancel(3);
    SetAttributes(m_controlData, { { u"tag", ListControl }, { u"value", u"0" } });
    AddDefaultAnswer({ { u"tag", ListControl }, { u"value", u"0" } });
    return static_cast<std::uint32_t>(captions.size());
}

void CMethodPage::AddInput(const _bstr_t& prompt, const CPrimitiveParameter& parameter)
{
    CLayoutBuilder::BuildInputControlXml(prompt, parameter, m_layout, 3);
    AddOkAndCancel(4);
    CParameterDescriptionBuilder::BuildParameterDescription(parameter, m_controlData);
    SetAttributes(m_controlData, { { u"modified", u"0" }, { u"label", prompt } });
    AddDefaultAnswer(
        { { u"tag", CConversions::ToString(parameter.GetIdentifier()) }, { u"value", parameter.GetDisplayValue() } });
}

void CMethodPage::AddStaticText(const _bstr_t& text, std::int32_t height)
{
    m_layout.AddStaticTextControl(2, TextControl, {});
    m_layout.SetOverwriteSize(400, height);
    SetAttributes(m_controlData, { { u"tag", TextControl } });
    SetText(text);
}

void CMethodPage::AddButton(std::uint32_t controlId, const OLECHAR* name, const OLECHAR* labelKey)
{
    m_layout.AddButtonControl(controlId, name, GetLanguageText(labelKey), 0);
    m_layout.SetGroupType(1);
    m_buttons.push_back(name);
}

void CMethodPage::AddOkAndCancel(std::uint32_t firstControlId)
{
    AddButton(firstControlId, u"ok", u"METHOD_LABEL_OK");
    AddButton(firstControlId + 1, u"cancel", u"METHOD_LABEL_CANCEL");
    SetAttributes(m_response, { { u"clicked", u"ok" } });
}

void CMethodPage::AddDefaultAnswer(std::initializer_list<SAttributeValue> attributes)
{
    const IXMLDOMElementPtr value = m_document->createElement(u"Value");
    SetAttributes(value, attributes);
    m_response->appendChild(value);
}

void CMethodPage::SetAnswer(const _bstr_t& xml) { m_answer = Parse(xml); }

bool CMethodPage::IsCanceled() const { return m_answer != nullptr && GetButton(m_answer) == u"cancel"; }
bool CMethodPage::IsCancel(const _bstr_t& answer) { return GetButton(Parse(answer)) == u"cancel"; }

bool CMethodPage::IsConfirmed() const
{
    return m_answer != nullptr && !IsCanceled() && std::ranges::find(m_buttons, GetButton(m_answer)) != m_buttons.end();
}

_bstr_t CMethodPage::GetAnswerValue() const
{
    return CXMLUtilities::GetNodeValue(m_answer, u"//Response/Value/@value", true);
}
