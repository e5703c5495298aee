#pragma once

#include "DeviceModel/DeviceModelBase.h"

class CProfibusPAUtilities;

// What the sample device model consists of.
namespace Sample {

enum EParameter : std::uint32_t {
    Manufacturer = 1,
    DeviceType,
    Tag,
    InstallationDate,
    Diagnosis,
    WriteLocking,
    DeadBand,
    Position, // with its status; so is the feedback
    PositionQuality,
    PositionLimits,
    Feedback,
    FeedbackStatus,
    Deviation, // between these two, worked out here
    Mode
};

constexpr const OLECHAR* AdjustDeadBand = u"AdjustDeadBand"; // the one method
constexpr std::int32_t PositionerView = 100;
constexpr const OLECHAR* OfflineControl = u"Sample.OfflineControl";
constexpr const OLECHAR* OnlineControl = u"Sample.OnlineControl";

}

// A dozen parameters of the simulated positioner, set up as the device's own tables do it.
class CSampleDeviceModel final : public CDeviceModelBase {
public:
    // Both outlive the device model.
    CSampleDeviceModel(CDTMBase& dtm, CProfibusPAUtilities& device);

private:
    void Callback_CreateCommunicationLayer() override;
    void Callback_CreateIdentificationService() override;
    void Callback_CreateMethodLayer() override;
    void Callback_CreateExportService() override;
    void Callback_RunInitializers() override;

    void AddCommands();
    void AddMenus();

    CProfibusPAUtilities& m_device;
};
