#pragma once

#include "OnlineParameterization/Pages/DeviceView.h"

// The group in which the user chooses the end of a 4 to 20 mA signal and enters the current that really flows there.
class CCurrentEndPoints final : public CPagePart {
public:
    static constexpr char Table[] = R"(
group    -    6  48 216 108  "Calibration Selection"
option 794   16  62  88  13  "Lower value:" first
entry  208  128  62  52  13  right state TT_SCAV_ED_EDITLOWER
label  812  186  64  20   9  "mA" soft
option 795   16  81  88  13  "Upper value:"
entry  209  128  81  52  13  right state TT_SCAV_ED_EDITUPPER
label  813  186  83  20   9  "mA" soft
button 503  128  99  52  15  "Reset" TT_SCAV_BN_RESET
label  450   16 121 200  11
label  451   16 134 200  11
)";

    explicit CCurrentEndPoints(CDeviceView& page);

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

    bool m_isEnabled = false;
};
