#include "DTM/Framework/Controls/UserDialog.h"

#include "DTM/Foundation/Failures/FailureFrames.h"
#include "DTM/Foundation/Text/FdtEnumerations.h"
#include "DTM/Foundation/Xml/XMLLoader.h"
#include "DTM/Foundation/Xml/XMLUtilities.h"

namespace {

constexpr const OLECHAR* UserMessage
    = u"<?xml version='1.0'?><FDT xmlns='x-schema:FDTUserMessageSchema.xml' "
      u"xmlns:fdt='x-schema:FDTDataTypesSchema.xml'>"
      u"<FDTUserMessage messageType='' messageButtons='' messageDefault='' title='' ><TextLine fdt:string=''/>"
      u"</FDTUserMessage></FDT>";

_bstr_t BuildUserMessage(std::int32_t messageType, const _bstr_t& title, const _bstr_t& message, std::int32_t buttonSet,
    std::int32_t defaultButton)
{
    const IXMLDOMDocument2Ptr document = GetXMLLoader().LoadFromString(UserMessage, false, GetNullNamespaceManager());
    CXMLUtilities::SetNodeValue(document, u"//TextLine/@fdt:string", message);
    CXMLUtilities::SetNodeValue(document, u"//FDTUserMessage/@title", title);
    CXMLUtilities::SetNodeValue(document, u"//FDTUserMessage/@messageType", FdtMessageTypeToString(messageType));
    CXMLUtilities::SetNodeValue(document, u"//FDTUserMessage/@messageButtons", FdtButtonSetToString(buttonSet));
    CXMLUtilities::SetNodeValue(document, u"//FDTUserMessage/@messageDefault", FdtButtonToString(defaultButton));
    const _bstr_t xml = document->xml();
    GetXMLLoader().Validate(HERE_AS("CUserDialog::ShowDialog"), xml, true);
    return xml;
}

}

void CUserDialog::ShowDialog(std::int32_t messageType, const _bstr_t& title, const _bstr_t& message)
{
    constexpr std::int32_t ButtonOk = FdtAnswerOk - 1;
    m_containerServices->UserDialog(BuildUserMessage(messageType, title, message, FdtButtonsOk, ButtonOk));
}

std::int32_t CUserDialog::ShowDialog(std::int32_t messageType, const _bstr_t& title, const _bstr_t& message,
    std::int32_t buttonSet, std::int32_t defaultButton)
{
    std::int32_t answer = FdtAnswerNone;
    LogFailureOf({}, HERE, [&] {
        const _bstr_t xml
            = m_containerServices->UserDialog(BuildUserMessage(messageType, title, message, buttonSet, defaultButton));
        const IXMLDOMDocument2Ptr document = GetXMLLoader().LoadFromString(xml, false, GetNullNamespaceManager());
        answer = StringToFdtButton(CXMLUtilities::GetNodeValue(document, u"//@resultMessage", true));
    });
    return answer;
}
