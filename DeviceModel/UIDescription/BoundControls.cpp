/*
 * Finds control elements in XML text by XPath, either below one view of a layout or in a flat list
 * of controls.
 */
#include "DeviceModel/UIDescription/BoundControls.h"

#include "DTM/Documents/FdtElements.h"
#include "DTM/Foundation/Text/Conversions.h"
#include "DTM/Foundation/Xml/XMLLoader.h"

std::vector<IXMLDOMNodePtr> SelectControlsOfView(const _bstr_t& layout, std::int32_t viewId)
{
    const IXMLDOMNodePtr view = GetXMLLoader()
                                    .LoadFromString(layout, false, GetNullNamespaceManager())
                                    ->selectSingleNode(u"//UILayoutDescription/ApplicationArea/GenericView[@viewId='"
                                        + CConversions::ToString(viewId) + u"']");
    // The leading dot keeps the search below this view, at any depth; without it the tagged
    // controls of all views would match.
    return view ? SelectNodes(view, u".//*[@tag]") : std::vector<IXMLDOMNodePtr>();
}

std::vector<IXMLDOMNodePtr> SelectListedControls(const _bstr_t& controlList)
{
    return SelectNodes(
        GetXMLLoader().LoadFromString(controlList, true, GetNullNamespaceManager()), u"/ListOfControls/Control");
}
