/*
 * Prints chapters, steps and details to the console, each level indented further. Tell also takes
 * the frame's calls away, so each is told once, below the step that brought it, and calls that
 * DescribeCall has no words for are left out.
 */
#include "Frame/Application/Story.h"

#include "Frame/CallWords.h"
#include "Platform/Files/Files.h"

#include <iostream>
#include <stdexcept>

void CStory::Begin(const std::string& chapter) const { std::cout << "\n" << chapter << "\n"; }

void CStory::Tell(const std::string& step, bool isAccepted) const
{
    std::cout << "  " << step << ": " << (isAccepted ? "accepted" : "REFUSED") << "\n";
    for (const std::string& call : frame->TakeCalls()) {
        if (const auto words = DescribeCall(call))
            Add("the DTM: " + *words);
    }
    // Thrown last, so that what the DTM said about the refused step is printed first.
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
