#include "DeviceModel/UIDescription/ViewBuilder.h"

#include "DTM/Documents/FdtElements.h"
#include "DTM/Foundation/Failures/ErrorTexts.h"
#include "DTM/Foundation/Failures/FailureFrames.h"
#include "DTM/Foundation/Text/Conversions.h"
#include "DTM/Foundation/Text/LanguageSupport.h"
#include "DTM/Foundation/Xml/XMLUtilities.h"
#include "DeviceModel/Common/Method.h"
#include "DeviceModel/Parameters/ParameterStore.h"
#include "DeviceModel/Parameters/PrimitiveParameter.h"
#include "DeviceModel/UIDescription/BoundControls.h"
#include "DeviceModel/UIDescription/ParameterDescriptionBuilder.h"

// The document under construction.
class CViewBuilder::CViewData {
public:
    CViewData()
        : m_root(m_document->appendChild(m_document->createElement(u"ViewData")))
    {
    }

    const IXMLDOMElementPtr& GetRoot() const { return m_root; }
    _bstr_t GetXML() const { return m_root->xml(); }

    // A tag is the identifier of a parameter, or else the name of a device method.
    template <class DescribeParameter>
    void Add(const IXMLDOMNodePtr& control, const IOperations* operations, const DescribeParameter& describeParameter)
    {
        const _bstr_t tag = CXMLUtilities::GetAttributeValue(control, {}, u"tag");
        if (tag.empty()) // a picture, bound to nothing
            return;
        IXMLDOMElementPtr description;
        const CBaseException failure
            = CaptureFailure(HERE, [&] { description = describeParameter(m_document, CConversions::ToUInt32(tag)); });
        if (failure.HasError() && operations != nullptr)
            description = DescribeMethod(tag, *operations);
        if (description)
            m_root->appendChild(description);
    }

private:
    IXMLDOMElementPtr DescribeMethod(const _bstr_t& name, const IOperations& operations)
    {
        const IMethod* method = operations.GetMethodByName(name);
        if (method == nullptr)
            throw CBaseException(HERE, ErrorCode::FunctionNotFound, name);
        const IXMLDOMElementPtr element = m_document->createElement(u"ControlData");
        const _bstr_t help = method->GetHelp();
        SetAttributes(element,
            { { u"tag", name }, { u"label", GetLanguageText(method->GetLabel()) }, { u"name", {} },
                { u"tooltip", help.empty() ? help : GetLanguageText(help) }, { u"onlineMethod", u"1" } });
        return element;
    }

    const IXMLDOMDocument2Ptr m_document = CreateDomDocument();
    const IXMLDOMElementPtr m_root;
};

template <class Body> _bstr_t CViewBuilder::Answer(const Body& body)
{
    LogFailureOf(u"Error in GetViewData()", HERE, [&] {
        CViewData data;
        body(data);
        m_latestAnswer = data.GetXML();
    });
    return m_latestAnswer;
}

_bstr_t CViewBuilder::GetViewData(const IParameterDescriptionBuilder& descriptions, const IVirtualMemory& store,
    const _bstr_t& layout, std::int32_t viewId)
{
    return Answer([&](CViewData& data) {
        for (const IXMLDOMNodePtr& control : SelectControlsOfView(layout, viewId)) {
            data.Add(control, m_operations, [&](const IXMLDOMDocument2Ptr& document, std::uint32_t parameterId) {
                const _bstr_t enabled = CXMLUtilities::GetAttributeValue(control, {}, u"enabled");
                return descriptions.CreateParameterDescription(
                    document, store, parameterId, enabled.empty() || CConversions::ToBool(enabled));
            });
        }
    });
}

_bstr_t CViewBuilder::GetViewDataForControls(
    const IParameterDescriptionBuilder& descriptions, const IVirtualMemory& store, const _bstr_t& controlList)
{
    return Answer([&](CViewData& data) {
        bool hasPreEditAction = false;
        for (const IXMLDOMNodePtr& control : SelectListedControls(controlList)) {
            data.Add(control, m_operations, [&](const IXMLDOMDocument2Ptr& document, std::uint32_t parameterId) {
                const auto* parameter = store.HasParameter(parameterId)
                    ? dynamic_cast<const CPrimitiveParameter*>(store.GetParameter(parameterId))
                    : nullptr;
                hasPreEditAction |= parameter != nullptr && parameter->GetPreEditAction() > 0;
                return descriptions.CreateParameterDescription(document, store, parameterId, true);
            });
        }
        SetAttributes(data.GetRoot(), { { u"preEditActionFlag", CConversions::ToString(hasPreEditAction) } });
    });
}
