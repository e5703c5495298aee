#include "DTMSpecific/Parameters/Relations.h"

#include "DTMSpecific/Parameters/MethodIds.h"
#include "DTMSpecific/Parameters/ParameterIds.h"
#include "DeviceModel/Parameters/ParameterFactory.h"
#include "DeviceModel/Parameters/ParameterStore.h"

#include <initializer_list>
#include <span>

using namespace ParameterId;

namespace {

// One parameter, or all with numbers from the first to the last.
struct SParameters {
    constexpr SParameters(std::uint32_t id)
        : SParameters(id, id)
    {
    }
    constexpr SParameters(std::uint32_t firstId, std::uint32_t lastId)
        : first(firstId)
        , last(lastId)
    {
    }

    std::uint32_t first;
    std::uint32_t last;
};

struct SRelation {
    std::uint32_t id;
    std::initializer_list<SParameters> others;
};

template <class Use> void ForEachPair(std::span<const SRelation> relations, Use use)
{
    for (const SRelation& relation : relations) {
        for (const SParameters& others : relation.others) {
            for (std::uint32_t id = others.first; id <= others.last; ++id)
                use(relation.id, id);
        }
    }
}

// The present value of the first is the unit of the others, which are read again after a change of it.
constexpr SRelation Units[] = {
    { Func1PvUnit,
        { Func1PvUpperRangeValue, Func1PvLowerRangeValue, Func1ReadbackValue, Func1SetpointValue, Func1RcasInValue,
            Func1RcasOutValue, Func1FailSafeValue, Func1SimulateValue, DiffAlarmDistance } },
    { Func1OutUnit, { Func1OutValue, Func1OutUpperRangeValue, Func1OutLowerRangeValue } },
    { Func2OutUnit,
        { Func2OutValue, Func2OutUpperRangeValue, Func2OutLowerRangeValue, Func2HiHiLim, Func2HiLim, Func2LoLoLim,
            Func2LoLim, Func2SimulateValue, Trans2MeasValue } },
    { Func3OutUnit,
        { Func3OutValue, Func3OutUpperRangeValue, Func3OutLowerRangeValue, Func3AlarmHys, Func3HiHiLim, Func3HiLim,
            Func3LoLoLim, Func3LoLim, Func3SimulateValue, Trans3PrimaryValue } },
};

// The others are read again after a change of the first, in this order; those of the characteristic come between.
constexpr SRelation DependentsBeforeTable[] = {
    { Trans1TargetMode,
        { Trans1SetpCutoffDec, Trans1SetpCutoffInc, Trans1ValveSerNum, Trans1ActuatorAction,
            Trans1TotalValveTravelLimit, Trans1ActuatorSerNum, Trans1TravelLimitLowerValue, Trans1TravelLimitUpperValue,
            Trans1ValveMan, Trans1ActuatorMan, Trans1ValveType, Trans1LinType, Trans1TabActualNumber } },
};
constexpr SRelation DependentsAfterTable[] = {
    { Trans1TargetMode,
        { Trans1Deadband, Trans1TravelRateDec, Trans1TravelRateInc, Trans1DeviceCalibDate, Trans1DeviceConfigDate,
            Trans1ValveMaintenanceDate, { Trans1ServoGain1, Trans1ServoReset1 }, SetpointModeCode, TravelControlHigh,
            TravelControlLow, LeverLength, LanguageCode, DisplayCode, { DevAlarmStatCode, DiffValveAction },
            ActuatorSize, ActuatorFunction, FailsafeAlarmEnOut, NoOfAlarms, { AlarmId1, AlarmState5 }, RecordNumber,
            { MoreAlarms, SymptomLimits2_0 + 24 }, { ServiceStatus, AlarmEnables64_86 } } },
    { Func1TargetMode,
        { { Func1BatchId, Func1BatchPhase }, Func1FailSafeType, Func1FailSafeTime, Func1FailSafeValue,
            Func1IncreaseClose, Func1PvLowerRangeValue, Func1PvUpperRangeValue, Func1PvUnit, Func1OutLowerRangeValue,
            Func1OutUpperRangeValue, Func1OutUnit } },
    { Func2OutUnit, { Func2AlarmHys } },
};

struct SMembers {
    std::int32_t firstKey;
    std::uint32_t firstId;
    std::uint32_t count = 1;
    const OLECHAR* label = u"blk_block_object_TRANSDUCER";
};

struct SCollection {
    std::uint32_t id;
    const OLECHAR* name;
    std::initializer_list<SMembers> members;
};

constexpr SCollection Collections[] = {
    { 41000, u"rename_value",
        { { 0, PhysStRev, 1, u"blk_block_object_PHYSICAL" }, { 1, Trans1StRev },
            { 2, Func1StRev, 1, u"blk_block_object_FUNCTION" } } },
    { 41001, u"__alarm_report", { { 3, NoOfAlarms }, { 4, AlarmId1, 20 }, { 24, RecordNumber }, { 25, MoreAlarms } } },
    { 41002, u"__alarm_basic_settings", { { 26, AlarmBasicSettingsId, 5 } } },
    { 41003, u"__steptest_params", { { 31, StepTestParamsStartPointSs, 11 } } },
    { 41004, u"__ramptest_params", { { 42, RampTestParamsRampType, 8 } } },
    { 41005, u"__pst_params", { { 50, PstParamsPstMode, 5 }, { 49, PstParamsPauseTime } } },
    { 41006, u"__calibration", { { 55, CalibrationCommandRequest, 5 } } },
    { 41007, u"__stroke_length_rec", { { 60, StrokeLengthValue }, { 61, StrokeLengthUnitIndex } } },
    { 41008, u"__act_dead_volume", { { 60, ActDeadVolumeValue }, { 61, ActDeadVolumeUnitsIndex } } },
    { 41009, u"__act_active_area", { { 60, ActActiveAreaValue }, { 61, ActActiveAreaUnitsIndex } } },
    { 41010, u"__act_spring_range",
        { { 62, ActSpringRangeLower }, { 63, ActSpringRangeUpper }, { 61, ActSpringRangeUnitsIndex } } },
    { 41011, u"__valve_stem_diameter", { { 60, ValveStemDiameterValue }, { 61, ValveStemDiameterUnitsIndex } } },
    { 41012, u"__temperature_rec", { { 60, TemperatureValue }, { 61, TemperatureUnitsIndex } } },
    { 41013, u"__positioner_pressure",
        { { 64, SupplyPressureValue }, { 65, CplusPressureValue }, { 66, CminusPressureValue },
            { 61, PositionerPressureUnitsIndex } } },
    { 41014, u"__deviation", { { 60, DeviationValue }, { 61, DeviationUnitsIndex } } },
    { 41015, u"__friction", { { 60, FrictionValue }, { 61, FrictionUnitIndex } } },
    { 41016, u"__torque", { { 60, TorqueValue }, { 61, TorqueUnitIndex } } },
    { 41017, u"__test_results", { { 67, TestResults0, 63 } } },
    { 41018, u"__health_status", { { 130, HealthStatus0, 8 } } },
    { 41019, u"__host_date_time", { { 138, HostYear, 6 } } },
    { 41020, u"__symptom_limits_1", { { 144, SymptomLimits1_0, 60 } } },
    { 41021, u"__symptom_limits_2", { { 204, SymptomLimits2_0, 25 } } },
};

// The method runs after the user has edited one of the parameters.
constexpr SRelation PostEditActions[] = {
    { MethodId::SetStatusLimitFunc2AO,
        { Func2AOSetpointStatusQuality, Func2AORcasInStatusQuality, Func2AOSimulateStatusQuality,
            Func2AOSetpointStatusLimit, Func2AORcasInStatusLimit, Func2AOSimulateStatusLimit,
            Trans2MeasValueStatusLimit, Trans3PrimaryValueStatusLimit } },
    { MethodId::Func3SetStatusLimit, { Func3AISimulateStatusQuality, Func3AISimulateStatusLimit } },
    { MethodId::SetStatusLimit,
        { Trans2MeasValueStatusQuality, Trans3PrimaryValueStatusQuality, Func1SetpointStatusQuality,
            Func1RcasInStatusQuality, Func1SimulateStatusQuality, Func2OutStatusQuality, Func2SimulateStatusQuality,
            Func3OutStatusQuality, Func3SimulateStatusQuality, Func1SetpointStatusLimit, Func1RcasInStatusLimit,
            Func1SimulateStatusLimit, Func2OutStatusLimit, Func2SimulateStatusLimit, Func3OutStatusLimit,
            Func3SimulateStatusLimit } },
    { MethodId::SetStatusLimitFunc2AOUnderCertainCondition, { Func2AOOutStatusQuality, Func2AOOutStatusLimit } },
    { MethodId::SetStatusLimitForFunc1TargetMode16, { Func1OutStatusQuality, Func1OutStatusLimit } },
    { MethodId::Func3SetStatusLimitForFunc3TargetMode16,
        { Func3AIOutStatusQuality, Func3SimulateStatus, Func3AIOutStatusLimit } },
};

using Members = CStandardCollectionParameter::Members;

CSharedUntilChanged<Members> MakeMembers(const SCollection& collection)
{
    Members list;
    for (const SMembers& members : collection.members) {
        for (std::uint32_t i = 0; i < members.count; ++i)
            list.emplace(members.firstKey + std::int32_t(i),
                SMember { members.firstId + i, members.label, {}, ReferenceToParameter, {} });
    }
    return CSharedUntilChanged(list);
}

// All stores share them.
const std::vector<CSharedUntilChanged<Members>>& GetMembers()
{
    static const std::vector<CSharedUntilChanged<Members>> members = [] {
        std::vector<CSharedUntilChanged<Members>> lists;
        for (const SCollection& collection : Collections)
            lists.push_back(MakeMembers(collection));
        return lists;
    }();
    return members;
}

}

void Relations::Link(const IVirtualMemory& store)
{
    const auto addDependent = [&](std::uint32_t id, std::uint32_t dependentId) {
        store.GetPrimitiveParameter(id).AddDependentParameter(&store.GetPrimitiveParameter(dependentId));
    };
    ForEachPair(Units, [&](std::uint32_t unitId, std::uint32_t id) {
        store.GetPrimitiveParameter(id).SetUnitParameter(&store.GetPrimitiveParameter(unitId));
        addDependent(unitId, id);
    });
    ForEachPair(DependentsBeforeTable, addDependent);
    for (std::uint32_t point = 0; point < TablePointCount; ++point) {
        addDependent(Trans1TargetMode, GetTableX(point));
        addDependent(Trans1TargetMode, GetTableY(point));
    }
    ForEachPair(DependentsAfterTable, addDependent);
    ForEachPair(std::span(Units).last(1), addDependent);
}

void Relations::CreateCollections(CParameterFactory& factory)
{
    auto members = GetMembers().begin();
    for (const SCollection& collection : Collections)
        factory.CreateCollection(collection.id, collection.name)->SetMembers(*members++);
}

void Relations::SetActions(const IVirtualMemory& store, IOperations* operations)
{
    ForEachPair(PostEditActions, [&](std::uint32_t methodId, std::uint32_t id) {
        store.GetPrimitiveParameter(id).SetPostEditAction(std::int32_t(methodId), operations);
    });
    for (std::uint32_t point = 0; point < TablePointCount; ++point) {
        const std::uint32_t id = GetTableX(point);
        CPrimitiveParameter& parameter = store.GetPrimitiveParameter(id);
        parameter.SetPreReadAction(std::int32_t(MethodId::PreReadTablePoint + id));
        parameter.SetPreWriteAction(std::int32_t(MethodId::PreWriteTablePoint + id));
    }
}
