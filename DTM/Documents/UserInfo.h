#pragma once

#include "DTM/Foundation/Failures/BaseException.h"
#include "Platform/Xml/Dom.h"

#include <cstdint>

// Who works with the DTM, as the frame says.
class CUserInfo {
public:
    // A document that is refused leaves the former one in force.
    void LoadFromXML(const _bstr_t& text);
    // 0 observer, 1 operator, 2 maintenance, 3 planning engineer; an observer while the frame has said nothing.
    std::int32_t GetUserLevel() const;
    // Both throw 528 while the frame has said nothing.
    bool IsAdministrator() const;
    bool IsOEMService() const;

private:
    bool IsSet(const SourceLocation& here, const OLECHAR* query) const;

    IXMLDOMDocument2Ptr m_document;
};
