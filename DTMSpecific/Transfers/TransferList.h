#pragma once

#include <cstdint>
#include <vector>

class IVirtualMemory;

enum class ETransferDirection { Upload, Download };

// The parameters that make up the data set, in the order of their transfer. The values of the valve type, the
// characteristic and the size of its table decide which these are. Some are listed twice.
std::vector<std::uint32_t> ListDataSet(const IVirtualMemory& parameters, ETransferDirection direction);
