#include "DTM/Foundation/Failures/ErrorTexts.h"
#include "DTM/Foundation/Failures/FailureFrames.h"
#include "DTM/Foundation/Failures/Logger.h"
#include "DTM/Foundation/Text/Conversions.h"
#include "DTM/Foundation/Text/StringUtilities.h"
#include "DTM/Foundation/Xml/XMLLoader.h"
#include "DTM/Foundation/Xml/XMLUtilities.h"
#include "DTM/Framework/Object/DTMBaseImpl.h"

namespace {

// The frame's project below one of the DTM's channels.
struct ChannelTopology {
    ChannelTopology(CDTMBaseImpl& dtm, const _bstr_t& channelName)
    {
        dtm.VerifyCondition(EFrameCall::FdtTopology);
        frame = dtm.GetFrameInterface();
        if (!frame)
            throw CBaseException(HERE, ErrorCode::InterfaceNotSupported, u"IFdtTopology");
        CheckResult(dtm.FindChannelByName(channelName)->GetChannelPath(path.GetAddress()));
    }

    ComPtr<IFdtTopology> frame;
    _bstr_t path;
};

void VerifyFrameCall(bool isAccepted, const SourceLocation& here, const OLECHAR* call, HRESULT result)
{
    if (!isAccepted)
        throw CBaseException(here, ErrorCode::FrameCallFailed, call + (u" hr=" + CConversions::ToString(result)));
}

void AppendSystemTags(
    const _bstr_t& nodes, bool validate, const INamespaceManager& namespaces, std::vector<_bstr_t>& systemTags)
{
    if (nodes.empty()) // some frames say so that there are none
        return;
    CXMLNodeSelection selection;
    selection.Load(nodes, u"//DtmSystemTag/@systemTag", validate, namespaces);
    while (selection.NextNode())
        systemTags.push_back(selection.GetNode()->nodeValue().ToText());
}

}

_bstr_t CDTMBaseImpl::CreateChild(const _bstr_t& channelName, const _bstr_t& childDescription)
{
    return RethrowFrom(HERE, [&] {
        const ChannelTopology topology(*this, channelName);
        _bstr_t child;
        const HRESULT result
            = topology.frame->CreateChild(childDescription.GetBSTR(), topology.path.GetBSTR(), child.GetAddress());
        VerifyFrameCall(SUCCEEDED(result) && !child.empty(), HERE, u"IFdtTopology::CreateChild", result);
        return child;
    });
}

void CDTMBaseImpl::DeleteChild(const _bstr_t& channelName, const _bstr_t& child)
{
    RethrowFrom(HERE, [&] {
        const ChannelTopology topology(*this, channelName);
        VARIANT_BOOL isDeleted = VARIANT_FALSE;
        const HRESULT result = topology.frame->DeleteChild(child.GetBSTR(), topology.path.GetBSTR(), &isDeleted);
        VerifyFrameCall(SUCCEEDED(result) && FromVariantBool(isDeleted), HERE, u"IFdtTopology::DeleteChild", result);
    });
}

void CDTMBaseImpl::GetChildren(const _bstr_t& channelName, std::vector<_bstr_t>& systemTags)
{
    RethrowFrom(HERE, [&] {
        const ChannelTopology topology(*this, channelName);
        _bstr_t children;
        const HRESULT result
            = topology.frame->GetChildNodes(GetSystemTag().GetBSTR(), topology.path.GetBSTR(), children.GetAddress());
        VerifyFrameCall(SUCCEEDED(result), HERE, u"IFdtTopology::GetChildren", result);
        AppendSystemTags(children, false, GetNullNamespaceManager(), systemTags);
    });
}

void CDTMBaseImpl::GetLinkedDTMs(const _bstr_t& systemTag, const _bstr_t& channelPath, std::vector<_bstr_t>& systemTags)
{
    LogFailureOf(GetTag(), HERE, [&] {
        const auto warn = [&](const OLECHAR* text, const _bstr_t& details) {
            GetLogger().Log(LOG_LEVEL_WARNING, GetTag(), HERE, text, details);
        };
        VerifyCondition(EFrameCall::FdtTopology);
        const ComPtr<IFdtTopology> frame = GetFrameInterface();
        if (!frame)
            return warn(u"Container application does not suppoert IFdtTopology", {});
        _bstr_t nodes;
        const HRESULT result = frame->GetChildNodes(systemTag.GetBSTR(), channelPath.GetBSTR(), nodes.GetAddress());
        if (FAILED(result))
            return warn(u"IFdtContainer::GetChildNodes failed!", CConversions::ToString(result));
        AppendSystemTags(nodes, true, GetFdtNamespaceManager(), systemTags);
    });
}

bool CDTMBaseImpl::IsProtocolRequired(const _bstr_t& systemTag, const _bstr_t& protocolId)
{
    bool isRequired = false;
    const ComPtr<IUnknown> dtm = GetDTMForSystemTag(systemTag);
    LogFailureOf(GetTag(), HERE, [&] {
        const ComPtr<IDtmParameter> parameters = dtm;
        _bstr_t document;
        if (!parameters || FAILED(parameters->GetParameters(_bstr_t(u"FDT").GetBSTR(), document.GetAddress())))
            return;
        CXMLNodeSelection protocols;
        protocols.Load(CDeviceType(document, this).ExtractRequiredProtocols(), u"//fdt:BusCategory/@busCategory", true,
            GetNullNamespaceManager());
        GetLogger().Log(LOG_LEVEL_LIBRARY_TRACE, GetTag(), HERE, u"Required protocols of the child DTM",
            protocols.GetDocument()->xml());
        while (!isRequired && protocols.NextNode())
            isRequired = CStringUtilities::IsEqual(protocols.GetNode()->nodeValue().ToText(), protocolId, true);
    });
    if (dtm)
        ReleaseDTMForSystemTag(systemTag);
    return isRequired;
}
