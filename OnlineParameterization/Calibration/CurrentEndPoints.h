#pragma once

#include "OnlineParameterization/Pages/DeviceView.h"

// The group in which the user chooses the end of a 4 to 20 mA signal and enters the current that really flows there.
class CCurrentEndPoints final : public CPagePart {
public:
    static constexpr char Table[] = R"(
page 447 158
group    -    6  48 216 108  "Calibration Selection"
option 794   16  62  88  13  "Lower value:" first
entry  208  128  62  52  13  right state
label  812  186  64  20   9  "mA" soft
option 795   16  81  88  13  "Upper value:"
entry  209  128  81  52  13  right state
label  813  186  83  20   9  "mA" soft
button 503  128  99  52  15  "Reset"
label  450   16 121 200  11  "Make sure that the physical current source"
label  451   16 134 200  11  "is set to the same value."
)";

    // The keys of the tips begin with the text.
    CCurrentEndPoints(CDeviceView& page, const char* tips, bool isUpper = false);

    std::function<void()> onChoose; // the user has picked an end
    std::function<void()> onChange; // or another current

    bool IsUpper() const;
    bool IsValid() const;
    double GetCurrent() const; // in mA
    void Reset(); // the usual currents
    void Enable(bool isEnabled);
    void Refresh() override;

private:
    void Choose();
    int GetEntry() const;
    const char* GetUsualCurrent() const;

    const char* const m_tips;
    bool m_isEnabled = false;
};
