#pragma once

#include "DeviceModel/Methods/ProfibusMethodBase.h"

#include <functional>
#include <vector>

// The commands that methods send on their own.
enum class EMethodCommand : std::int32_t {
    WriteLeverLength = 30005,
    ReadLeverLength = 30006,
    WriteActuatorFunction = 30013,
    WriteTabEntry = 30246,
    ReadTabActualNumber = 30317,
    WriteSelfCalibrationCommand = 30330,
    ReadSelfCalibrationStatus = 30331,
    WriteValveType = 30363,
    WriteFunc1TargetMode = 30422,
    ReadFunc1Mode = 30423,
    WriteFunc1IncreaseClose = 30452,
    WriteFunc2TargetMode = 30466,
    WriteFunc3TargetMode = 30504
};

// A method of the device: a body, and the steps that the bodies consist of. Texts are named by their number behind the
// method's name. A step that the user cancels or that the device refuses ends the run; nothing is undone.
class CDeviceMethod final : public CPROFIBUSMethodBase {
public:
    using Body = std::function<void(CDeviceMethod& method, const _bstr_t& argument)>;

    CDeviceMethod(CMethodEnvironment& environment, std::int32_t methodId, const _bstr_t& name, Body body);

    // The text may show the parameters' values, as %{0}, %{1} and so on. The note, if any, stands behind it.
    void Acknowledge(
        std::int32_t textNumber, const std::vector<std::uint32_t>& parameterIds = {}, const _bstr_t& note = {});
    // What the user has to know of the end of the run, also when it ends because he has cancelled it. The frame tells
    // it when no user interface can.
    void Conclude(std::int32_t textNumber, const _bstr_t& note = {});
    void Delay(std::uint32_t seconds, std::int32_t textNumber);
    std::uint32_t Select(std::int32_t promptNumber, std::int32_t optionsNumber);
    // False when the parameter has refused the user's value.
    bool Enter(std::int32_t promptNumber, std::uint32_t parameterId);

    // In the store of the run alone.
    std::uint8_t GetValue(std::uint32_t parameterId) const;
    void Assign(std::uint32_t parameterId, std::int32_t value);

    void Read(EMethodCommand command);
    std::uint8_t Read(EMethodCommand command, std::uint32_t parameterId);
    void Write(EMethodCommand command);
    void Write(EMethodCommand command, std::uint32_t parameterId, std::int32_t value);

    // Another one for each connection to the device: it may have started anew in between. 0 without any.
    std::uint32_t GetConnectionNumber() const;

    using CMethodBase::Pause;
    using CMethodBase::ThrowAbort;

private:
    _bstr_t DoExecute(const _bstr_t& argument, IMethod* caller) override;
    _bstr_t GetText(std::int32_t number) const;
    _bstr_t GetText(std::int32_t number, const _bstr_t& note) const;

    const Body m_body;
};
