/*
 * Holds the built-in English text for every error code and finds it by position. The codes from
 * NotSpecified to PermissionDenied form one range without gaps, and the distance of a code from
 * NotSpecified is its index here. CBaseException falls back on these texts when the current
 * language has none.
 */
#include "DTM/Foundation/Failures/ErrorTexts.h"

#include <iterator>

namespace {

// The order is part of the data: the row for NotSpecified comes first, the row for NotSpecified +
// 1 is "Invalid index", and so on. A row inserted or removed in the middle shifts the texts of all
// later codes, so the codes must change in step.
constexpr const OLECHAR* Texts[] = {
    u"Not specified",
    u"Invalid index",
    u"Invalid conversion",
    u"Out of memory",
    u"Unknown error",
    u"Internal implementation error",
    u"Invalid state transition",
    u"Missing Resource",
    u"Language is not supported",
    u"Missing Registry Entry",
    u"Stream error",
    u"Invalid Key",
    u"Item was not found in the collection",
    u"Operation rejected by the state machine",
    u"Invalid XML format",
    u"FDT schema path is not available",
    u"Class is not initialized",
    u"DataSet is locked",
    u"Function not found",
    u"Not supported",
    u"Function does not support an ActiveX control",
    u"Function does not support documentation",
    u"Failed to create a COM object",
    u"The ActiveX ProgId is not valid",
    u"No protocols available",
    u"DTM has open view(s)",
    u"DTM is busy",
    u"DTM is not found in the topology",
    u"Requested interface is not supported",
    u"The parameter document was not accepted",
    u"Invalid Communication Pointer",
    u"Cannot create object",
    u"Failed to create thread",
    u"Missing attribute in XML",
    u"Invalid communication reference",
    u"InvokeId was modified",
    u"Interface cannot be registered to the global interface table",
    u"Catched COM wrapper exception",
    u"Catched standard C++ exception",
    u"Invalid function argument",
    u"Expected XML element not found",
    u"Type mismatch",
    u"Unknown type",
    u"Invalid communication data",
    u"Requested information is not available",
    u"Protocol is not supported",
    u"Invalid XPath",
    u"Tag contains an invalid character",
    u"Unknown Parameter",
    u"DataSet cannot be locked",
    u"DataSet cannot be unlocked",
    u"FDT communication error",
    u"DPV1 error code",
    u"Timeout",
    u"Connection aborted",
    u"Request denied",
    u"No response available",
    u"Channel parameters not accepted",
    u"No job found for request",
    u"Unsupported FDT version",
    u"Missing File",
    u"Schema version error",
    u"Protocol specific schema not found",
    u"Device type not supported",
    u"Channel scan operation failed",
    u"Channel is protected and cannot be modified",
    u"No connection is established",
    u"Unexpected response received",
    u"Insufficient COM marshaling",
    u"The file content is unexpected",
    u"The requested channel object was not found",
    u"Call to Frame Application returned an error or was not accepted",
    u"Unknown exported variable detected in parameters document",
    u"Permission not granted due to user level",
};
// Both ends of the range count, hence the + 1. This stops the build when a row is missing or left
// over, but it cannot notice two rows that have changed places.
static_assert(std::size(Texts) == ErrorCode::PermissionDenied - ErrorCode::NotSpecified + 1);

}

_bstr_t GetDefaultErrorText(std::uint16_t errorCode)
{
    // Both limits must be tested before the subtraction below, since a code outside them would
    // read beyond the table. Such a code gets a fixed marker text instead of a failure, so this
    // can be called while another failure is being reported.
    if (errorCode < ErrorCode::NotSpecified || errorCode > ErrorCode::PermissionDenied)
        return u"_not_found_";
    return Texts[errorCode - ErrorCode::NotSpecified];
}
