#pragma once

#include "Frame/FrameContainer.h"

#include <string>

// Tells the user what the frame does with its DTMs, and what they say meanwhile.
class CStory {
public:
    const ComPtr<CFrameContainer> frame = MakeObject<CFrameContainer>();

    void Begin(const std::string& chapter) const;
    // A step with the DTM's answer. Throws std::runtime_error when the DTM has refused it.
    void Tell(const std::string& step, bool isAccepted) const;
    // A step that the DTM was right to refuse.
    void TellRefusal(const std::string& step, const std::string& reason) const;
    void Add(const std::string& detail) const;
};
