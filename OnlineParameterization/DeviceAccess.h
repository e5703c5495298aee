#pragma once

#include "DevicePages/DataAccess.h"

// The device as the pages of one control reach it: through the DTM's online data set. What is requested happens later,
// and the DTM then tells each parameter that has come from the device (ControlUpdate::ParameterReceived) or could not
// be written (ParameterWriteFailed).
class CDeviceAccess : public CDataAccess {
public:
    CDeviceAccess(ComPtr<IParameterAccess> access, const IUIController& controller)
        : CDataAccess(std::move(access), DataSource::Online, controller)
    {
    }

    // While the device is not ready, no reads are requested: each would have the DTM check it anew.
    void SetReady(bool isReady) { m_isReady = isReady; }

    // False when the DTM takes no more requests for now.
    bool RequestRead(std::uint32_t parameterId) const;
    // Before those that wait already.
    void RequestUrgentRead(std::uint32_t parameterId) const;
    // Enters the value and has it written. Answers why not, or nothing. Refuses while nobody may edit.
    QString Write(std::uint32_t parameterId, const QString& value) const;
    // Without asking who the user is.
    void RequestWrite(std::uint32_t parameterId) const;

private:
    bool m_isReady = true;
};
