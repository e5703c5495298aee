/*
 * Gives tests a store that CParameterInitializer has filled before the test body starts, with
 * short helpers to reach its parameters. Set and GetValue go through double whatever the data type
 * is.
 */
#pragma once

#include "DTMSpecific/Parameters/ParameterIds.h"
#include "DTMSpecific/Parameters/ParameterInitializer.h"
#include "Tests/DeviceModel/Parameters/ParameterFixture.h"

// A store with all parameters of the device.
class CParameterStoreTest : public CParameterTest {
protected:
    CParameterStoreTest() { CParameterInitializer(store, &services, &operations).Initialize(); }

    CPrimitiveParameter& Get(std::uint32_t id) const { return store.GetPrimitiveParameter(id); }
    // The cast is unchecked: the identifier must belong to an enum parameter, which also holds for
    // GetOffered.
    CEnumParameter& GetEnum(std::uint32_t id) const { return static_cast<CEnumParameter&>(Get(id)); }
    void Set(std::uint32_t id, double value) { Get(id).GetValueWrapper().SetAsDouble(value); }
    double GetValue(std::uint32_t id) const { return Get(id).GetValueWrapper().GetAsDouble(); }
    std::vector<std::uint32_t> GetOffered(std::uint32_t id) const
    {
        std::vector<std::uint32_t> values;
        for (const CPossibleEnumValue& value : GetEnum(id).GetPossibleValues())
            values.push_back(value.value);
        return values;
    }

    // Members exist before the constructor's body runs, so the initializer can be given this
    // address.
    CRecordingOperations operations;
};
