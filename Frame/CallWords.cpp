/*
 * Words a noted call for a reader. The text before the first space picks the sentence: calls whose
 * wording depends on an argument are handled one by one, others are looked up in a table. A call
 * that neither knows comes back unchanged, and a null entry in the table gives no sentence at all.
 */
#include "Frame/CallWords.h"

#include <string_view>

namespace {

// Names are compared whole, so the order of the entries does not matter.
const struct {
    std::string_view call;
    const char* words; // null for what is not worth a line
} Words[] = {
    { "SaveRequest", "please save my data set" },
    { "LockDataSet", "nobody else may change my data set now" },
    { "UnlockDataSet", "others may change my data set again" },
    { "OnParameterChanged", "my parameters have changed" },
    { "OnFunctionChanged", "the functions that I offer have changed" },
    { "OnPreparedToReleaseCommunication", "I need the bus no longer" },
    { "OnPreparedToRelease", "I am ready to go" },
    { "OpenActiveXControlRequest", "please open a user interface of mine" },
    { "CloseActiveXControlRequest", "please close my user interface" },
    { "OnApplicationClosed", "the user interface has gone" },
    { "OnUploadFinished", "the transfer from the device has ended" },
    { "OnDownloadFinished", "the transfer to the device has ended" },
    { "OnInvokedFunctionFinished", "the function has ended" },
    { "OnProgress", nullptr },
    { "OnStartTransaction", nullptr },
    { "OnAuditTrailEvent", nullptr },
    { "OnEndTransaction", nullptr },
    { "OnStateChanged", nullptr },
};

}

std::optional<std::string> DescribeCall(const std::string& call)
{
    // A call without arguments has no space; find then gives npos, and substr takes the whole
    // text.
    const std::string_view name = std::string_view(call).substr(0, call.find(' '));
    if (name == "OnErrorMessage")
        return "sorry: " + call.substr(call.find('|') + 1);
    if (name == "UserDialog") {
        constexpr std::string_view Line = "fdt:string=\"";
        const std::size_t start = call.find(Line) + Line.size();
        return "please tell the user: " + call.substr(start, call.find('"', start) - start);
    }
    // The container writes VARIANT_TRUE as -1.
    if (name == "OnOnlineStateChanged")
        return call.ends_with("|-1") ? "I am connected with my device" : "I am no longer connected with my device";
    for (const auto& [known, words] : Words) {
        if (name != known)
            continue;
        // Must come before the concatenation below, which cannot take a null pointer.
        if (words == nullptr)
            return std::nullopt;
        // VARIANT_FALSE is written as 0, so "OnUploadFinished ID|0" becomes "the transfer from the
        // device has ended without success".
        const bool hasFailed = name.ends_with("Finished") && call.ends_with("|0");
        return words + std::string(hasFailed ? " without success" : "");
    }
    return call;
}
