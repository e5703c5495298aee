#include "DTM/Documents/UserInfo.h"

#include "DTM/Foundation/Failures/BaseException.h"
#include "DTM/Foundation/Failures/ErrorTexts.h"
#include "DTM/Foundation/Failures/FailureFrames.h"
#include "DTM/Foundation/Text/FdtEnumerations.h"
#include "DTM/Foundation/Xml/XMLLoader.h"
#include "DTM/Foundation/Xml/XMLUtilities.h"

void CUserInfo::LoadFromXML(const _bstr_t& text)
{
    RethrowFrom(HERE, [&] {
        // The user's rights come from this document: nothing of a refused one may count.
        const IXMLDOMDocument2Ptr document = GetXMLLoader().LoadFromString(text, true, GetFdtNamespaceManager());
        GetXMLLoader().CheckNamespace(document, u"x-schema:FDTUserInformationSchema.xml");
        m_document = document;
    });
}

std::int32_t CUserInfo::GetUserLevel() const
{
    if (!m_document)
        return FdtUserObserver;
    return StringToFdtUserLevel(CXMLUtilities::GetNodeValue(m_document, u"//@userLevel"));
}

bool CUserInfo::IsAdministrator() const { return IsSet(HERE, u"//@administrator"); }
bool CUserInfo::IsOEMService() const { return IsSet(HERE, u"//@oemService"); }

bool CUserInfo::IsSet(const SourceLocation& here, const OLECHAR* query) const
{
    if (!m_document)
        throw CBaseException(here, ErrorCode::NotInitialized, {});
    return CXMLUtilities::GetNodeValue(m_document, query) == u"1";
}
