#pragma once

#include "Platform/Text/Bstr.h"
#include "Platform/Xml/Dom.h"

#include <cstdint>
#include <vector>

// The controls whose "tag" may bind them to a parameter or a device method, in document order. A text that does not
// parse is thrown.

// Of a view in a layout description; none when it lacks the view.
std::vector<IXMLDOMNodePtr> SelectControlsOfView(const _bstr_t& layout, std::int32_t viewId);
// Of a "ListOfControls", with which a user-interface control names what it shows.
std::vector<IXMLDOMNodePtr> SelectListedControls(const _bstr_t& controlList);
