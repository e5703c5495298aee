#pragma once

#include "Platform/Xml/Tree.h"

#include <string_view>

namespace Platform::Xml {

// Elements stand in each other at most this deep in what is loaded.
constexpr int MaximumDepth = 1000;

// Fill an empty document, checked as its settings ask; on a failure it is left with a part of the tree. Neither reads
// anything but its input: a document type declaration is refused.
ParseFailure LoadText(Document& document, std::u16string_view text);
ParseFailure LoadFile(Document& document, const _bstr_t& path);

// What a document and its fragments may name an element or attribute.
bool IsName(std::u16string_view text);

}
