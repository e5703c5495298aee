#include "DTM/Framework/DataSet/StringObject.h"

#include "DTM/Foundation/Failures/FailureFrames.h"
#include "DTM/Foundation/Text/StringUtilities.h"
#include "DTM/Foundation/Threads/AutoLock.h"
#include "DTM/Foundation/Xml/XMLLoader.h"

namespace {

_bstr_t Unwrap(const _bstr_t& text)
{
    _bstr_t content = text;
    // Spares plain texts the attempt to parse them.
    if (!CStringUtilities::Contains(text, u"StringObject"))
        return content;
    // A text that is no document is no failure: it stands for itself.
    IgnoreFailureOf([&] {
        const IXMLDOMDocument2Ptr document = GetXMLLoader().LoadFromString(text, false, GetNullNamespaceManager());
        if (const IXMLDOMNodePtr element = document->selectSingleNode(u"//StringObject"))
            content = element->text();
    });
    return content;
}

}

_bstr_t CStringObject::GetValue() const
{
    CAutoLock lock(m_lock);
    return m_value;
}

void CStringObject::SetValue(const _bstr_t& value)
{
    CAutoLock lock(m_lock);
    if (m_value == value)
        return;
    m_value = value;
    m_isModified = true;
}

void CStringObject::ReadFromXML(const _bstr_t& text)
{
    const _bstr_t value = Unwrap(text);
    CAutoLock lock(m_lock);
    m_value = value;
    m_isModified = false;
}

bool CStringObject::IsDirty() const
{
    CAutoLock lock(m_lock);
    return m_isModified;
}

void CStringObject::ResetDirty()
{
    CAutoLock lock(m_lock);
    m_isModified = false;
}
