#include "DTM/Documents/DtmDeviceList.h"

#include "DTM/Documents/FdtElements.h"
#include "DTM/Foundation/Failures/BaseException.h"
#include "DTM/Foundation/Failures/ErrorTexts.h"
#include "DTM/Foundation/Xml/XMLLoader.h"

void CDtmDeviceList::LoadFromXML(const _bstr_t& text)
{
    Clear();
    CNamespaceManager namespaces;
    namespaces.AddNamespace(u"devList", u"x-schema:DTMDeviceListSchema.xml");
    document = GetXMLLoader().LoadFromString(text, true, namespaces);
    // Frames write the list with and without its namespace.
    constexpr const OLECHAR* Query = u"/FDT/DeviceList/Device|/devList:FDT/devList:DeviceList/devList:Device";
    for (const IXMLDOMNodePtr& node : SelectNodes(document, Query))
        AddDtmDevice({ node });
}

void CDtmDeviceList::AddDtmDevice(const CDtmDevice& device)
{
    if (!device.node)
        throw CBaseException(HERE, ErrorCode::InvalidArgument, {});
    devices.push_back(device);
}

_bstr_t CDtmDeviceList::GetXML() const
{
    if (!document)
        throw CBaseException(HERE, ErrorCode::NotInitialized, {});
    return document->xml();
}

void CDtmDeviceList::Clear()
{
    devices.clear();
    document.Reset();
}
