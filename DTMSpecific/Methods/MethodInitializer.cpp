/*
 * Fills the method store from two sources: a table with a row for each device method, and a loop
 * that makes a reading and a writing action for each point of the characteristic. A row joins id,
 * name and body with the keys of its label and help, and becomes a CDeviceMethod that runs the
 * body when it is executed. The actions look up the methods that they need only when they run, so
 * the order of adding doesn't matter to them.
 */
#include "DTMSpecific/Methods/MethodInitializer.h"

#include "DTM/Foundation/Failures/FailureFrames.h"
#include "DTMSpecific/Methods/Calibration.h"
#include "DTMSpecific/Methods/CharacteristicTable.h"
#include "DTMSpecific/Methods/DeviceMethod.h"
#include "DTMSpecific/Methods/ModeChange.h"
#include "DTMSpecific/Methods/StatusLimits.h"
#include "DTMSpecific/Parameters/MethodIds.h"
#include "DTMSpecific/Parameters/ParameterIds.h"
#include "DeviceModel/Methods/MethodEnvironment.h"
#include "DeviceModel/Methods/MethodStore.h"

namespace {

using Method = CDeviceMethod;

// In the store of the run alone; the device hears of nothing.
template <void (*Clear)(Method&, const SBlockStatuses&), const SBlockStatuses& Block>
void ClearLimits(Method& method, const _bstr_t&)
{
    // Function and block are template arguments because the table holds plain function pointers,
    // which can't carry a block along. Each combination thus becomes a function of its own with
    // the signature of a body.
    Clear(method, Block);
}

// A new method needs a row here and an id; its name is also the beginning of its text keys. Rows
// may end after the body, and label and help are then null.
const struct {
    MethodId::EMethodId id;
    const OLECHAR* name;
    // Only functions and lambdas without captures fit here. Those that need no argument drop it in
    // a lambda.
    void (*body)(Method& method, const _bstr_t& argument);
    const OLECHAR* label = nullptr;
    const OLECHAR* help = nullptr;
} Methods[] = {
    { MethodId::SetStatusLimitFunc2AO, u"method_set_status_limit_func2_AO",
        ClearLimits<ClearLimitsOfGoodStatuses, Func2Statuses> },
    { MethodId::Func3SetStatusLimit, u"method_func3_set_status_limit",
        ClearLimits<ClearLimitsOfGoodStatuses, Func3Statuses> },
    { MethodId::SetTabEntry, u"method_set_tab_entry", SelectTableEntry, u"method_set_tab_entry_Label" },
    { MethodId::ReadTabSize, u"method_read_tab_size", [](Method& method, const _bstr_t&) { ReadTableSize(method); },
        u"method_read_tab_size_Label" },
    { MethodId::SetStatusLimit, u"method_set_status_limit", ClearLimits<ClearLimitsOfGoodStatuses, Func1Statuses>,
        u"method_set_status_limit_Label" },
    // There is nothing to do: the device takes its messages back on its own.
    { MethodId::ResetCheckback, u"method_reset_checkback", [](Method&, const _bstr_t&) {},
        u"trans_act_self_calibration_cmd_RESET", u"trans_act_self_calibration_cmd_RESET_help" },
    { MethodId::TravelCalibration, u"trav_calib_methode",
        [](Method& method, const _bstr_t&) { CalibrateTravel(method); }, u"trav_calib_methode_Label",
        u"trav_calib_methode_Help" },
    { MethodId::Calibration, u"calib_methode", [](Method& method, const _bstr_t&) { CalibrateValve(method); },
        u"calib_methode_Label", u"calib_methode_Help" },
    { MethodId::ChangeMode, u"mode_method", [](Method& method, const _bstr_t&) { ChangeMode(method); },
        u"mode_method_Label", u"mode_method_Help" },
    { MethodId::SetStatusLimitFunc2AOUnderCertainCondition, u"method_set_status_limit_func2_AO_underCertainCondition",
        ClearLimits<ClearLimitsInManualMode, Func2Statuses>,
        u"method_set_status_limit_func2_AO_underCertainCondition_Label" },
    { MethodId::SetStatusLimitForFunc1TargetMode16, u"method_set_status_limit_forFunc1TargetMode16",
        ClearLimits<ClearLimitsInManualMode, Func1Statuses>, u"method_set_status_limit_forFunc1TargetMode16_Label" },
    { MethodId::Func3SetStatusLimitForFunc3TargetMode16, u"method_func3_set_status_limit_forFunc3TargetMode16",
        ClearLimits<ClearLimitsInManualMode, Func3Statuses> },
};

}

void CMethodInitializer::Initialize()
{
    // Logged apart from each other, so that a failure among the methods doesn't keep the actions
    // from being added. Within one of the two, a failure ends the loop, and what would follow is
    // not added.
    LogFailureOf({}, HERE, [this] { AddMethods(); });
    LogFailureOf({}, HERE, [this] { AddTablePointActions(); });
}

void CMethodInitializer::AddMethods() const
{
    for (const auto& [id, name, body, label, help] : Methods) {
        auto method = std::make_unique<CDeviceMethod>(m_environment, id, name, body);
        // Without a key the setter isn't called, and the method keeps what it was constructed
        // with.
        if (label != nullptr)
            method->SetLabel(label);
        if (help != nullptr)
            method->SetHelp(help);
        m_environment.GetMethodStore().AddMethod(id, std::move(method));
    }
}

void CMethodInitializer::AddTablePointActions() const
{
    // Points count from 0, as the actions expect: point 0 is the one that also brings the table's
    // size.
    for (std::uint32_t point = 0; point < ParameterId::TablePointCount; ++point) {
        for (const ETableAccess access : { ETableAccess::Read, ETableAccess::Write }) {
            auto action = std::make_unique<CTablePointAction>(m_environment, access, point);
            // Taken before the move: within one call, the pointer might already be empty when the
            // id is asked for.
            const std::int32_t id = action->GetMethodId();
            m_environment.GetMethodStore().AddMethod(id, std::move(action));
        }
    }
}
