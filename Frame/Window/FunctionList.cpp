#include "Frame/Window/FunctionList.h"

#include "Platform/Xml/Dom.h"
#include "UIFramework/Control/Texts.h"

namespace {

// The DTM leaves the names of standard functions to the frame.
const struct {
    const OLECHAR* applicationId;
    const char* label;
} StandardLabels[] = {
    { u"fdtAdjustSetValue", "Adjust the set value" },
    { u"fdtAssetManagement", "Asset management" },
    { u"fdtAuditTrail", "Audit trail" },
    { u"fdtCalibration", "Calibration" },
    { u"fdtConfiguration", "Configuration" },
    { u"fdtDiagnosis", "Diagnosis" },
    { u"fdtForce", "Force" },
    { u"fdtIdentify", "Identify" },
    { u"fdtMainOperation", "Main operation" },
    { u"fdtManagement", "Management" },
    { u"fdtNetworkManagement", "Network management" },
    { u"fdtObserve", "Observe" },
    { u"fdtOfflineCompare", "Compare offline" },
    { u"fdtOfflineParameterize", "Offline parameterization" },
    { u"fdtOnlineCompare", "Compare online" },
    { u"fdtOnlineParameterize", "Online parameterization" },
};

QString GetStandardLabel(const _bstr_t& applicationId)
{
    for (const auto& [known, label] : StandardLabels) {
        if (applicationId == known)
            return QString::fromLatin1(label);
    }
    return ToQString(applicationId);
}

_bstr_t GetText(const IXMLDOMNodePtr& node, const OLECHAR* query)
{
    const IXMLDOMNodePtr found = node->selectSingleNode(query);
    return found ? found->text() : _bstr_t();
}

}

std::vector<SDtmFunction> ReadFunctions(const _bstr_t& document)
{
    std::vector<SDtmFunction> functions;
    const IXMLDOMDocument2Ptr xml = CreateDomDocument();
    if (!xml->loadXML(document))
        return functions;
    const IXMLDOMNodeListPtr nodes = xml->selectNodes(u"//*[@functionId]");
    while (const IXMLDOMNodePtr node = nodes->nextNode()) {
        if (GetText(node, u"Status/@hidden") == u"1")
            continue;
        const bool isStandard = node->baseName() == u"StandardFunction";
        const _bstr_t applicationId = GetText(node, u"*/@applicationId");
        functions.push_back({
            .id = GetText(node, u"@functionId"),
            .label = isStandard ? GetStandardLabel(applicationId) : ToQString(GetText(node, u"@label")),
            .hasWindow = isStandard || GetText(node, u"@hasGUI") == u"1",
            .isEnabled = GetText(node, u"Status/@enabled") == u"1",
            .isForConnectedDevice = applicationId == u"fdtOnlineParameterize",
        });
    }
    return functions;
}
