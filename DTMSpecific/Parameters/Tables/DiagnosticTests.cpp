/*
 * Supplies the fixed rows that describe the parameters for step tests, ramp tests, calibration
 * commands, test results, health status, host time and symptom limits. A row states its id, name
 * and type, and then just the details that differ from the defaults in SParameterDetails: without
 * `.access` a parameter is read and written, without `.isDynamic` views do not refresh it.
 * Designated initializers must follow the order in which SParameterDetails declares its members,
 * so `.values` comes before `.format` and `.count` before `.access`. GetDiagnosticTests is the one
 * way to the rows from outside, as the table has internal linkage.
 */
#include "DTMSpecific/Parameters/Tables/ValueLists.h"

using namespace ParameterId;
using namespace ValueLists;

namespace {

// Diagnostic tests, their results and limits, in the first transducer block.
constexpr SParameterRow Rows[] = {
    { StepTestParamsStartPointSs, u"__steptest_params_start_point_ss", EInt16, { .isDynamic = true } },
    { StepTestParamsAmplitudeSs, u"__steptest_params_amplitude_ss", EInt16, { .isDynamic = true } },
    { StepTestParamsStepLengthSs, u"__steptest_params_step_length_ss", EUInt16,
        { .isDynamic = true, .format = u"%d" } },
    { StepTestParamsPreStepTimeSs, u"__steptest_params_pre_step_time_ss", EUInt16, { .isDynamic = true } },
    { StepTestParamsNoOfStepsSs, u"__steptest_params_no_of_steps_ss", EUInt8, { .isDynamic = true } },
    { StepTestParamsNoOfCyclesSs, u"__steptest_params_no_of_cycles_ss", EUInt8, { .isDynamic = true } },
    { StepTestParamsStartPointMs, u"__steptest_params_start_point_ms", EInt16, { .isDynamic = true } },
    { StepTestParamsAmplitudeMs, u"__steptest_params_amplitude_ms", EInt16, { .isDynamic = true } },
    { StepTestParamsStepLengthMs, u"__steptest_params_step_length_ms", EUInt16,
        { .isDynamic = true, .format = u"%d" } },
    { StepTestParamsPreStepTimeMs, u"__steptest_params_pre_step_time_ms", EUInt16,
        { .isDynamic = true, .format = u"%d" } },
    { StepTestParamsNoOfWavesMs, u"__steptest_params_no_of_waves_ms", EInt8, { .isDynamic = true } },
    { RampTestParamsRampType, u"__ramptest_params_ramp_type", EEnum8, { .isDynamic = true, .values = { 0, 1 } } },
    { RampTestParamsStartPoint, u"__ramptest_params_start_point", EInt16, { .isDynamic = true } },
    { RampTestParamsTimeWidth, u"__ramptest_params_time_width", EUInt16, { .isDynamic = true, .format = u"%d" } },
    { RampTestParamsBreakPoint1, u"__ramptest_params_break_point1", EInt16, { .isDynamic = true } },
    { RampTestParamsBreakPoint2, u"__ramptest_params_break_point2", EInt16, { .isDynamic = true } },
    { RampTestParamsEnd, u"__ramptest_params_end", EInt16, { .isDynamic = true } },
    { RampTestParamsPreRampTime, u"__ramptest_params_pre_ramp_time", EUInt16, { .isDynamic = true, .format = u"%d" } },
    { RampTestParamsPauseTime, u"__ramptest_params_pause_time", EUInt16, { .isDynamic = true, .format = u"%d" } },
    { PstParamsPstMode, u"__pst_params_pst_mode", EEnum8, { .isDynamic = true, .values = { 0, 1 } } },
    { PstParamsPstType, u"__pst_params_pst_type", EEnum8, { .isDynamic = true, .values = { 0, 1 } } },
    { PstParamsSetpointChange, u"__pst_params_setpoint_change", EInt16, { .isDynamic = true } },
    { PstParamsTimeInterval, u"__pst_params_time_interval", EInt16, { .isDynamic = true } },
    { PstParamsMaxWaitTime, u"__pst_params_max_wait_time", EUInt16, { .isDynamic = true, .format = u"%d" } },
    { PstParamsPauseTime, u"__pst_params_pause_time", EUInt16, { .isDynamic = true, .format = u"%d" } },
    { CalibrationCommandRequest, u"__calibration_command_request", EUInt8, { .isDynamic = true } },
    { CalibrationCommandStatus, u"__calibration_command_status", EEnum8,
        { .access = HandlingRead, .isDynamic = true, .values = { 0, 1, 2, 3, 4 } } },
    { CalibrationCommandResponse, u"__calibration_command_response", EEnum8,
        { .access = HandlingRead, .isDynamic = true, .values = { 0, 1, 2, 3, 4, 5, 6, 7, 255 } } },
    { CalibrationCommandArgument, u"__calibration_command_argument", EFloat,
        { .minimum = -99999.99, .maximum = 99999.99, .format = u"%.2f" } },
    { CalibrationCommandCompletion, u"__calibration_command_completion", EUInt16,
        { .access = HandlingRead, .isDynamic = true } },
    { TestResults0, u"__test_results_", EInt16, { .count = 63, .access = HandlingRead, .isDynamic = true } },
    { HealthStatus0, u"__health_status_", EUInt16, { .count = 8, .access = HandlingRead, .isDynamic = true } },
    { HostYear, u"__host_year", EUInt8 },
    { HostMonth, u"__host_month", EUInt8 },
    { HostDay, u"__host_day", EUInt8 },
    { HostHour, u"__host_hour", EUInt8 },
    { HostMinute, u"__host_minute", EUInt8 },
    { HostSeconds, u"__host_seconds", EUInt8 },
    { SymptomLimits1_0, u"__symptom_limits_1_", EUInt16, { .count = 60 } },
    { SymptomLimits2_0, u"__symptom_limits_2_", EUInt16, { .count = 25 } },
};

}

// The span is a view without a copy. It stays valid for the whole run because Rows and the arrays
// behind its value lists have static storage; a table local to the function would need `static`
// for that. One element is one row, not one parameter: the row of TestResults0 has a count of 63
// and stands for __test_results_0 to __test_results_62, so code that goes through the span has to
// expand such series itself. Value lists without labels take their texts from the name, as in
// "__pst_params_pst_mode_1_EnumDescr" for value 1.
std::span<const SParameterRow> ParameterTables::GetDiagnosticTests() { return Rows; }
