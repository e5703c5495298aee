#pragma once

#include "Platform/Xml/Tree.h"

#include <string>

namespace Platform::Xml {

// Fills an empty document from a text in UTF-8, whatever encoding that declares. False when anything about it is
// unusual or wrong: then it is for the thorough parser to judge, and a part of the tree is left.
bool LoadQuickly(Document& document, const std::string& text);

}
