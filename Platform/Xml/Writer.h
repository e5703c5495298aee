/*
 * Declares the function that turns a node of the tree into text.
 */
#pragma once

#include "Platform/Xml/Tree.h"

namespace Platform::Xml {

_bstr_t Write(const Node& node);

}
