/*
 * Turns three kinds of XML document into the form of FDT 1.2. Each Filter method passes its text
 * to Convert, which parses it, lets a lambda edit the tree through a CDocumentEditor and writes
 * the tree back. Removals that depend only on position are rows of SRule tables, run by Apply;
 * those that depend on values, for icons, classifications and standard functions, have code of
 * their own. A failed edit is logged and the next one follows, a failure elsewhere in a device
 * type ends that device type, and one elsewhere in the document leaves the text unchanged.
 */
#include "DTM/Documents/XMLTagFilter.h"

#include "DTM/Documents/FdtElements.h"
#include "DTM/Foundation/Failures/FailureFrames.h"
#include "DTM/Foundation/Failures/Logger.h"
#include "DTM/Foundation/Xml/XMLLoader.h"
#include "DTM/Foundation/Xml/XMLUtilities.h"

#include <algorithm>
#include <iterator>
#include <ranges>
#include <span>
#include <string_view>

namespace {

// Which of the nodes that a query selects a rule removes, or takes an attribute from.
enum class EScope {
    Each,
    First,
    Expected, // the first; its absence is logged as a failure
    AllButFirst
};

// One row of a table. Rows run from top to bottom on the same tree, and a query runs only when its
// row is reached, so it sees what earlier rows have left.
struct SRule {
    const OLECHAR* query;
    EScope scope;
    const OLECHAR* attribute = nullptr; // none: the node itself goes
    std::int32_t logLevel = LOG_LEVEL_INFO;
};

// With three BusInformation elements under one DtmDevice, the last row removes the second and the
// third and logs both as warnings.
constexpr SRule ParameterRules[] = {
    { u"//FDT", EScope::Expected, u"fdt:modifiedInDevice" },
    { u"//fdt:ChannelInformation", EScope::Each },
    { u"//DtmDevice/BusInformation", EScope::AllButFirst, nullptr, LOG_LEVEL_WARNING },
};
// Queries relative to one BusInformation element, which "." selects itself. The three names in the
// last row form a single selection: of a SlaveAddress and a MasterSlaveBus side by side, only the
// first one selected stays.
constexpr SRule BusInformationRules[] = {
    { u".", EScope::First, u"fdt:busCategory" },
    { u"fdt:BusRedundancy", EScope::First },
    { u"(SlaveAddress|MasterSlaveBus|UserDefinedBus)", EScope::AllButFirst, nullptr, LOG_LEVEL_WARNING },
};
// FDT 1.2 knows ranges of numbers only.
constexpr SRule VariableRules[] = {
    { u"//fdt:SemanticInformation", EScope::Each },
    { u"(//fdt:LowerRawValue|//fdt:UpperRawValue)", EScope::Each },
    { u"(//fdt:LowerRange/fdt:StringData|//fdt:LowerRange/fdt:TimeData"
      u"|//fdt:UpperRange/fdt:StringData|//fdt:UpperRange/fdt:TimeData)",
        EScope::Each },
};
// A row takes off one attribute, hence two rows for FDTVersion. A document without that element
// therefore logs two failures.
constexpr SRule InformationRules[] = {
    { u"//DtmSchemaPaths", EScope::First },
    { u"//FDTVersion", EScope::Expected, u"release" },
    { u"//FDTVersion", EScope::Expected, u"build" },
};
// Both group names are listed because these rules run before StandardFunctions elements are
// renamed to Functions.
constexpr SRule FunctionsRules[] = {
    { u"//FDT", EScope::Expected, u"defaultFunctionId" },
    { u"(//Functions|//StandardFunctions)", EScope::Each, u"moduleId" },
};
// Queries relative to one device type. The dot in ".//" keeps the search inside it; a plain "//"
// would start at the root and also reach the other device types of an information document.
constexpr SRule DeviceTypeRules[] = {
    { u".", EScope::First, u"deviceTypeInformationPath" },
    { u".", EScope::First, u"dtmDevTypeID" },
    { u".", EScope::First, u"dtmDevTypeIDVersion" },
    { u".//fdt:BusCategories/fdt:BusCategory/fdt:PhysicalLayer", EScope::Each },
    { u".//fdt:DtmDocuments", EScope::First },
    { u".//fdt:DeviceBitmap", EScope::Each },
    { u".//fdt:ClassificationIds", EScope::First },
    { u".//fdt:DataSetFormats", EScope::First },
    { u"(.//fdt:DeviceTypeVariants|.//fdt:DeviceTypeVariant)", EScope::First },
};

// The values of classificationId that came with FDT 1.2.1.
constexpr std::u16string_view NewClassifications[]
    = { u"universal", u"analyser", u"remoteIO", u"analogCombinedIO", u"digitalCombinedIO", u"recorder", u"controller",
          u"angle", u"limitSwitch", u"converter", u"motor", u"switchboard", u"circuitBreaker", u"powerMonitoring",
          u"distributionPanel", u"contactor", u"protectionStarter", u"softStarter", u"drive", u"axisControl",
          u"motorControlCenter", u"controlValve", u"electrical", u"density", u"quality", u"speedOrRotaryFrequency",
          u"radiation", u"weightMass", u"distanceOrPositionPresence", u"pushButton", u"joystick", u"keypad",
          u"pilotLight", u"stackLight", u"display", u"combinedButtonsAndLights", u"operatorStation", u"generalInput",
          u"generalOutput", u"combinedInputOutput", u"relay", u"timer", u"scanner", u"programmableController" };
// The standard functions that came with FDT 1.2.1.
constexpr std::u16string_view NewApplicationIds[]
    = { u"fdtIdentify", u"fdtCalibration", u"fdtMainOperation", u"fdtNetworkManagement" };

// Compares whole values, case included. An empty value is in neither of the two tables, so it
// counts as not new.
template <std::size_t Size> bool Contains(const std::u16string_view (&values)[Size], const _bstr_t& value)
{
    return std::find(std::begin(values), std::end(values), value.View()) != std::end(values);
}

// Standard functions become plain ones: the application id moves into the label, attributes lose their long names.
struct SRename {
    const OLECHAR* from;
    const OLECHAR* to;
};
constexpr SRename FunctionElements[] = { { u"StandardFunctions", u"Functions" }, { u"StandardFunction", u"Function" } };
constexpr SRename FunctionAttributes[]
    = { { u"printableStandardFunction", u"printable" }, { u"resizableStandardFunction", u"resizable" } };

_bstr_t Quote(const _bstr_t& name) { return u"\"" + name + u"\""; }

// Edits one document. Each edit is logged at its level, or its failure at level 1, and never stops the next.
class CDocumentEditor {
public:
    CDocumentEditor(IDTMStatus* owner, const OLECHAR* document)
        : m_document(document)
    {
        // The tag is not known yet, so a failure to get it is logged with an empty message. The
        // tag then stays empty and the editor still works.
        LogFailureOf({}, HERE, [&] { m_tag = owner->GetTag(); });
    }

    // For log entries: the DTM's.
    const _bstr_t& GetTag() const { return m_tag; }

    void RemoveAttribute(const IXMLDOMNodePtr& element, const _bstr_t& name, std::int32_t logLevel) const
    {
        const auto edit = [&] { CXMLUtilities::RemoveXMLAttribute(element, name); };
        LogEdit(HERE, logLevel, edit, [&] {
            return u"Removed attribute " + Quote(name) + u" from node " + Quote(element->nodeName()) + u" in "
                + m_document;
        });
    }

    void RemoveElement(const IXMLDOMNodePtr& element, std::int32_t logLevel) const
    {
        const auto edit = [&] { CXMLUtilities::RemoveXMLElement(element); };
        // The description is built after the removal. The caller's pointer still holds the
        // detached node, so its name can be read.
        LogEdit(HERE, logLevel, edit,
            [&] { return u"Removed element " + Quote(element->nodeName()) + u" from " + m_document; });
    }

    void ReplaceElement(const IXMLDOMNodePtr& oldElement, const IXMLDOMNodePtr& newElement, std::int32_t logLevel) const
    {
        const auto edit = [&] { CXMLUtilities::ReplaceXMLElement(oldElement, newElement); };
        LogEdit(HERE, logLevel, edit, [&] {
            return u"Replaced element " + Quote(oldElement->nodeName()) + u" with " + Quote(newElement->nodeName())
                + u" from " + m_document;
        });
    }

    void Apply(std::span<const SRule> rules, const IXMLDOMNodePtr& from) const
    {
        for (const SRule& rule : rules) {
            // The result is a list of its own, so removing nodes in the loop below does not
            // disturb the iteration.
            std::vector<IXMLDOMNodePtr> nodes = SelectNodes(from, rule.query);
            // Three nodes shrink to the first, and an empty list grows to one null pointer, which
            // makes the edit below fail and so puts the absence into the log. The other scopes
            // test for an empty list first: First would otherwise log failures for optional nodes,
            // and erase needs an element to remove.
            if (rule.scope == EScope::Expected)
                nodes.resize(1); // a null pointer when there is none
            else if (rule.scope == EScope::First && !nodes.empty())
                nodes.resize(1);
            else if (rule.scope == EScope::AllButFirst && !nodes.empty())
                nodes.erase(nodes.begin());
            for (const IXMLDOMNodePtr& node : nodes) {
                if (rule.attribute != nullptr)
                    RemoveAttribute(node, rule.attribute, rule.logLevel);
                else
                    RemoveElement(node, rule.logLevel);
            }
        }
    }

private:
    template <class Edit, class Describe>
    void LogEdit(const SourceLocation& here, std::int32_t logLevel, const Edit& edit, const Describe& describe) const
    {
        // The edit runs whatever the log level is; only the text is spared when nobody would see
        // it. A failure while describing is logged as well, but the edit has then already been
        // made.
        LogFailureOf(m_tag, here, [&] {
            edit();
            if (GetLogger().IsLogged(logLevel))
                GetLogger().Log(logLevel, m_tag, here, describe(), {});
        });
    }

    _bstr_t m_document;
    _bstr_t m_tag;
};

// Runs the conversion on the parsed text. The text changes only when all of it has succeeded.
template <class Conversion>
void Convert(
    const SourceLocation& here, IDTMStatus* owner, const OLECHAR* name, _bstr_t& text, const Conversion& conversion)
{
    // Stands outside the guarded body because its tag is the message for failures in there. Its
    // constructor deals with a failing GetTag itself.
    const CDocumentEditor editor(owner, name);
    LogFailureOf(editor.GetTag(), here, [&] {
        const IXMLDOMDocument2Ptr document = GetXMLLoader().LoadFromString(text, false, GetNullNamespaceManager());
        conversion(document, editor);
        // Must stay last: an exception from parsing or converting skips it and leaves the caller's
        // text alone. Failures of single edits end in the editor, so the new text may still hold
        // something that could not be removed.
        text = document->xml();
    });
}

// FDT 1.2 knows one icon, without a state.
void ReduceIcons(const IXMLDOMNodePtr& deviceType, const CDocumentEditor& editor)
{
    // Collected before anything changes, since the loop at the end needs the full list. Icons with
    // the states a, b and none shrink to the one without a state; with only a and b, the icon with
    // a stays and loses its state.
    const std::vector<IXMLDOMNodePtr> icons = SelectNodes(deviceType, u".//fdt:DeviceIcon");
    if (icons.empty())
        return;
    IXMLDOMNodePtr kept = deviceType->selectSingleNode(u".//fdt:DeviceIcon[not(@deviceGraphicState)]");
    if (!kept) {
        kept = icons.front();
        editor.RemoveAttribute(kept, u"deviceGraphicState", LOG_LEVEL_INFO);
    }
    for (const IXMLDOMNodePtr& icon : icons) {
        // The kept icon may come from a query of its own, so the nodes are compared by object
        // identity.
        if (!IsSameObject(icon, kept))
            editor.RemoveElement(icon, LOG_LEVEL_INFO);
    }
}

void ConvertDeviceType(IDTMStatus* owner, const IXMLDOMNodePtr& deviceType)
{
    // An editor and a failure frame of its own: log entries name the device type instead of the
    // whole document, and a failure in here does not reach the caller, which goes on with its
    // remaining steps.
    const CDocumentEditor editor(owner, u"fdt:DtmDeviceType");
    LogFailureOf(editor.GetTag(), HERE, [&] {
        // The attribute goes only when its value is one of the new ones; a value outside the table
        // stays as it is.
        if (Contains(NewClassifications, CXMLUtilities::GetAttributeValue(deviceType, u".", u"classificationId")))
            editor.RemoveAttribute(deviceType, u"classificationId", LOG_LEVEL_INFO);
        editor.Apply(DeviceTypeRules, deviceType);
        ReduceIcons(deviceType, editor);
    });
}

// Replaces a function or a group that has one of the new application ids; others stay untouched. A
// StandardFunction with the id fdtCalibration and printableStandardFunction="1" becomes a Function
// with label="fdtCalibration" and printable="1". The changes are made to a renamed copy, which
// takes the place of the original in the last step.
void ConvertStandardFunction(const IXMLDOMNodePtr& function, const OLECHAR* newName, const CDocumentEditor& editor)
{
    constexpr const OLECHAR* ApplicationId = u"./appId:ApplicationId";
    const _bstr_t id = CXMLUtilities::GetAttributeValue(function, ApplicationId, u"applicationId");
    if (!Contains(NewApplicationIds, id))
        return;
    const IXMLDOMNodePtr copy = CXMLUtilities::CloneNode(function, newName);
    SetAttributes(copy, { { u"label", id } });
    editor.RemoveElement(copy->selectSingleNode(ApplicationId), LOG_LEVEL_WARNING);
    for (const SRename& rename : FunctionAttributes) {
        // An attribute that is absent is not created under its new name. The value is copied
        // before the old attribute goes, as it could not be read from the element afterwards.
        if (const IXMLDOMNodePtr attribute = copy->selectSingleNode(_bstr_t(u"./@") + rename.from)) {
            SetAttributes(copy, { { rename.to, attribute->nodeValue().ToText() } });
            editor.RemoveAttribute(copy, rename.from, LOG_LEVEL_WARNING);
        }
    }
    editor.ReplaceElement(function, copy, LOG_LEVEL_WARNING);
}

}

void CXMLTagFilter_1_2::FilterParameterDocument(_bstr_t& text)
{
    Convert(
        HERE, m_owner, u"ParameterDocument", text, [&](const IXMLDOMNodePtr& document, const CDocumentEditor& editor) {
            editor.Apply(ParameterRules, document);
            // A document without a device type skips this step without a log entry.
            if (const IXMLDOMNodePtr deviceType = document->selectSingleNode(u"//FDT/fdt:DtmDeviceType"))
                ConvertDeviceType(m_owner, deviceType);
            // ParameterRules has already removed the surplus elements under DtmDevice, so this
            // loop edits only those that remain, wherever they are in the document.
            for (const IXMLDOMNodePtr& busInformation : SelectNodes(document, u"//BusInformation"))
                editor.Apply(BusInformationRules, busInformation);
            editor.Apply(VariableRules, document);
        });
}

void CXMLTagFilter_1_2::FilterInformationDocument(_bstr_t& text)
{
    Convert(HERE, m_owner, u"InformationDocument", text,
        [&](const IXMLDOMNodePtr& document, const CDocumentEditor& editor) {
            editor.Apply(InformationRules, document);
            // A device type that fails is logged by ConvertDeviceType and does not keep the next
            // ones from being converted.
            for (const IXMLDOMNodePtr& deviceType : SelectNodes(document, u"//DtmDeviceTypes/fdt:DtmDeviceType"))
                ConvertDeviceType(m_owner, deviceType);
        });
}

void CXMLTagFilter_1_2::FilterFunctionsDocument(_bstr_t& text)
{
    Convert(
        HERE, m_owner, u"FunctionsDocument", text, [](const IXMLDOMNodePtr& document, const CDocumentEditor& editor) {
            editor.Apply(FunctionsRules, document);
            // Groups first: the functions inside are then found in their copies. Inner groups before those around them,
            // whose copies then hold them converted.
            for (const SRename& rename : FunctionElements) {
                // For a group A around a group B, the reversed list gives B, then A. The other way
                // round, A would be swapped for a copy while the list still pointed to the B
                // inside the detached original, and converting that B would not change the
                // document.
                for (const IXMLDOMNodePtr& function :
                    SelectNodes(document, _bstr_t(u"//") + rename.from) | std::views::reverse)
                    ConvertStandardFunction(function, rename.to, editor);
            }
            // Runs after the renaming, so that "//Function" also finds the functions that were
            // standard functions a moment ago.
            for (const IXMLDOMNodePtr& id :
                SelectNodes(document, u"//Function/appId:FDTApplicationIds/appId:ApplicationId")) {
                if (Contains(NewApplicationIds, CXMLUtilities::GetAttributeValue(id, {}, u"applicationId")))
                    editor.RemoveElement(id, LOG_LEVEL_WARNING);
            }
        });
}
