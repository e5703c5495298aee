#pragma once

#include <optional>
#include <string>

// What a DTM tells its frame with a call that the frame container has written down, in words; nothing for what is not
// worth a line.
std::optional<std::string> DescribeCall(const std::string& call);
