#pragma once

#include "DeviceModel/Parameters/PrimitiveParameter.h"

enum class ETimeKind : std::int32_t {
    DateAndTime = 0, // 2024-01-31 10:00:00.000, from 1984 on
    TimeOfDay = 1, // 10:00:00.000
    Duration = 2 // 3Days-10:00:00.000
};

// Milliseconds and days in six bytes.
class CTimeParameter final : public CPrimitiveParameter {
public:
    CTimeParameter(IVirtualMemory& store, std::uint32_t identifier, const _bstr_t& name, ETimeKind kind);

    _bstr_t GetDisplayValue() const override;
    bool SetFromEngineeringValue(const _bstr_t& text, _bstr_t& errorText) override;
    void ApplyDefault() override;

private:
    ETimeKind m_kind;
};
