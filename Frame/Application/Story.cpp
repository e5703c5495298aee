#include "Frame/Application/Story.h"

#include "Platform/Files/Files.h"

#include <iostream>
#include <optional>
#include <stdexcept>
#include <string_view>

namespace {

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

std::optional<std::string> Describe(const std::string& call)
{
    const std::string_view name = std::string_view(call).substr(0, call.find(' '));
    if (name == "OnErrorMessage")
        return "sorry: " + call.substr(call.find('|') + 1);
    if (name == "UserDialog") {
        constexpr std::string_view Line = "fdt:string=\"";
        const std::size_t start = call.find(Line) + Line.size();
        return "please tell the user: " + call.substr(start, call.find('"', start) - start);
    }
    if (name == "OnOnlineStateChanged")
        return call.ends_with("|-1") ? "I am connected with my device" : "I am no longer connected with my device";
    for (const auto& [known, words] : Words) {
        if (name == known)
            return words != nullptr ? std::optional<std::string>(words) : std::nullopt;
    }
    return call;
}

}

void CStory::Begin(const std::string& chapter) const { std::cout << "\n" << chapter << "\n"; }

void CStory::Tell(const std::string& step, bool isAccepted) const
{
    std::cout << "  " << step << ": " << (isAccepted ? "accepted" : "REFUSED") << "\n";
    for (const std::string& call : frame->TakeCalls()) {
        if (const auto words = Describe(call))
            Add("the DTM: " + *words);
    }
    if (!isAccepted)
        throw std::runtime_error("The log of the DTM may tell why: "
            + Platform::ToFileSystemPath(Platform::GetApplicationDataFolder() + u"\\Vantrosoft\\DTMlogging").string());
}

void CStory::TellRefusal(const std::string& step, const std::string& reason) const
{
    std::cout << "  " << step << ": refused\n";
    Add("the DTM: " + reason);
}

void CStory::Add(const std::string& detail) const { std::cout << "      " << detail << "\n"; }
