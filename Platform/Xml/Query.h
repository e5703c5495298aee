#pragma once

#include "Platform/Xml/Tree.h"

#include <vector>

namespace Platform::Xml {

enum class ESelect { First, All };

// The nodes that a query of the dialect selects from a context, in document order and once each. Throws _com_error when
// the query is malformed.
std::vector<Node*> Select(const Node& context, const _bstr_t& query, ESelect select);

}
