#include "DTMSpecific/Parameters/Tables/ValueLists.h"

using namespace ParameterId;
using namespace ValueLists;

namespace {

constexpr const OLECHAR* XHelp = u"lin_tab_x_value_help";
constexpr const OLECHAR* YHelp = u"lin_tab_y_value_help";

// Shown when the characteristic is the user's own and has so many points.
constexpr SParameterRow MakePoint(std::uint32_t id, const OLECHAR* name, double percent, const OLECHAR* help)
{
    return { id, name, EFloat,
        { .isHidden = true, .minimum = 0, .maximum = 100, .initial = percent, .unit = u"Percent", .help = help } };
}

// The characteristic, also in the first transducer block. Points are entered in percent.
constexpr SParameterRow Rows[] = {
    { Trans1TabEntry, u"trans1_tab_entry", EUInt8, { .initial = 1, .label = u"lin_tab_entry" } },
    { Trans1TabMinNumber, u"trans1_tab_min_number", EUInt8,
        { .access = HandlingRead, .initial = 21, .label = u"lin_tab_min_number" } },
    { Trans1TabMaxNumber, u"trans1_tab_max_number", EUInt8,
        { .access = HandlingRead, .initial = 21, .label = u"lin_tab_max_number" } },
    { Trans1TabActualNumber, u"trans1_tab_actual_number", EEnum8,
        { .isHidden = true, .initial = 33, .values = { 3, 5, 9, 17, 33 }, .label = u"lin_tab_actual_number" } },
    { Trans1TabOpCode, u"trans1_tab_op_code", EEnum8,
        { .initial = 0,
            .values = { { 0, u"lin_tab_op_code_NOT_INIT" }, { 1, u"lin_tab_op_code_START" },
                { 3, u"lin_tab_op_code_END" }, { 4, u"lin_tab_op_code_DELETE_VALUE" },
                { 5, u"lin_tab_op_code_INSERT_VALUE" }, { 6, u"lin_tab_op_code_REPLACE_VALUE" } },
            .label = u"lin_tab_op_code" } },
    { Trans1TabStatus, u"trans1_tab_status", EEnum8,
        { .access = HandlingRead,
            .initial = 0,
            .values = { { 0, u"lin_tab_status_NOT_INIT" }, { 1, u"lin_tab_status_GOOD" },
                { 2, u"lin_tab_status_NOT_INC" }, { 3, u"lin_tab_status_NOT_DEC" },
                { 4, u"lin_tab_status_NOT_ENOUGH_VALUES" }, { 5, u"lin_tab_status_TOO_MANY_VALUES" },
                { 6, u"lin_tab_status_GRADIENT" }, { 7, u"lin_tab_status_NOT_ACCEPTED" } },
            .label = u"lin_tab_status" } },
    { Trans1TabYGen, u"trans1_tab_y_gen", EFloat,
        { .isHidden = true, .unit = u"Percent", .help = u"lin_tab_y_value_help" } },
    { Trans1TabXGen, u"trans1_tab_x_gen", EFloat,
        { .isHidden = true, .unit = u"Percent", .help = u"lin_tab_y_value_help" } },
    MakePoint(Trans1TabYValue0, u"trans1_tab_y_value_0", 0, YHelp),
    { Trans1LinType, u"trans1_lin_type", EEnum8,
        { .initial = 0,
            .values = { { 0, u"linear" }, 1, 10, { 50, u"lin_type_PERC_1_33" }, { 51, u"lin_type_PERC_1_33_INVERSE" } },
            .label = u"trans_lin_type" } },
    MakePoint(Trans1TabXValue0, u"trans1_tab_x_value_0", 0, XHelp),
    MakePoint(GetTableY(1), u"trans1_tab_y_value_1", 5, YHelp),
    MakePoint(GetTableX(1), u"trans1_tab_x_value_1", 5, YHelp),
    MakePoint(GetTableY(2), u"trans1_tab_y_value_2", 10, YHelp),
    MakePoint(GetTableX(2), u"trans1_tab_x_value_2", 10, XHelp),
    MakePoint(GetTableY(3), u"trans1_tab_y_value_3", 15, YHelp),
    MakePoint(GetTableX(3), u"trans1_tab_x_value_3", 15, XHelp),
    MakePoint(GetTableY(4), u"trans1_tab_y_value_4", 20, YHelp),
    MakePoint(GetTableX(4), u"trans1_tab_x_value_4", 20, XHelp),
    MakePoint(GetTableY(5), u"trans1_tab_y_value_5", 25, YHelp),
    MakePoint(GetTableX(5), u"trans1_tab_x_value_5", 25, XHelp),
    MakePoint(GetTableY(6), u"trans1_tab_y_value_6", 30, YHelp),
    MakePoint(GetTableX(6), u"trans1_tab_x_value_6", 30, XHelp),
    MakePoint(GetTableY(7), u"trans1_tab_y_value_7", 35, YHelp),
    MakePoint(GetTableX(7), u"trans1_tab_x_value_7", 35, XHelp),
    MakePoint(GetTableY(8), u"trans1_tab_y_value_8", 40, YHelp),
    MakePoint(GetTableX(8), u"trans1_tab_x_value_8", 40, XHelp),
    MakePoint(GetTableY(9), u"trans1_tab_y_value_9", 45, YHelp),
    MakePoint(GetTableX(9), u"trans1_tab_x_value_9", 45, XHelp),
    MakePoint(GetTableY(10), u"trans1_tab_y_value_10", 50, YHelp),
    MakePoint(GetTableX(10), u"trans1_tab_x_value_10", 50, XHelp),
    MakePoint(GetTableY(11), u"trans1_tab_y_value_11", 55, YHelp),
    MakePoint(GetTableX(11), u"trans1_tab_x_value_11", 55, XHelp),
    MakePoint(GetTableY(12), u"trans1_tab_y_value_12", 60, YHelp),
    MakePoint(GetTableX(12), u"trans1_tab_x_value_12", 60, XHelp),
    MakePoint(GetTableY(13), u"trans1_tab_y_value_13", 65, YHelp),
    MakePoint(GetTableX(13), u"trans1_tab_x_value_13", 65, XHelp),
    MakePoint(GetTableY(14), u"trans1_tab_y_value_14", 70, YHelp),
    MakePoint(GetTableX(14), u"trans1_tab_x_value_14", 70, XHelp),
    MakePoint(GetTableY(15), u"trans1_tab_y_value_15", 75, YHelp),
    MakePoint(GetTableX(15), u"trans1_tab_x_value_15", 75, XHelp),
    MakePoint(GetTableY(16), u"trans1_tab_y_value_16", 80, YHelp),
    MakePoint(GetTableX(16), u"trans1_tab_x_value_16", 80, XHelp),
    MakePoint(GetTableY(17), u"trans1_tab_y_value_17", 85, YHelp),
    MakePoint(GetTableX(17), u"trans1_tab_x_value_17", 85, XHelp),
    MakePoint(GetTableY(18), u"trans1_tab_y_value_18", 90, YHelp),
    MakePoint(GetTableX(18), u"trans1_tab_x_value_18", 90, XHelp),
    MakePoint(GetTableY(19), u"trans1_tab_y_value_19", 95, YHelp),
    MakePoint(GetTableX(19), u"trans1_tab_x_value_19", 95, XHelp),
    MakePoint(GetTableY(20), u"trans1_tab_y_value_20", 100, YHelp),
    MakePoint(GetTableX(20), u"trans1_tab_x_value_20", 100, YHelp),
    MakePoint(GetTableY(21), u"trans1_tab_y_value_21", 55, YHelp),
    MakePoint(GetTableX(21), u"trans1_tab_x_value_21", 55, XHelp),
    MakePoint(GetTableY(22), u"trans1_tab_y_value_22", 60, YHelp),
    MakePoint(GetTableX(22), u"trans1_tab_x_value_22", 60, XHelp),
    MakePoint(GetTableY(23), u"trans1_tab_y_value_23", 65, YHelp),
    MakePoint(GetTableX(23), u"trans1_tab_x_value_23", 65, XHelp),
    MakePoint(GetTableY(24), u"trans1_tab_y_value_24", 70, YHelp),
    MakePoint(GetTableX(24), u"trans1_tab_x_value_24", 70, XHelp),
    MakePoint(GetTableY(25), u"trans1_tab_y_value_25", 75, YHelp),
    MakePoint(GetTableX(25), u"trans1_tab_x_value_25", 75, XHelp),
    MakePoint(GetTableY(26), u"trans1_tab_y_value_26", 80, YHelp),
    MakePoint(GetTableX(26), u"trans1_tab_x_value_26", 80, XHelp),
    MakePoint(GetTableY(27), u"trans1_tab_y_value_27", 85, YHelp),
    MakePoint(GetTableX(27), u"trans1_tab_x_value_27", 85, XHelp),
    MakePoint(GetTableY(28), u"trans1_tab_y_value_28", 90, YHelp),
    MakePoint(GetTableX(28), u"trans1_tab_x_value_28", 90, XHelp),
    MakePoint(GetTableY(29), u"trans1_tab_y_value_29", 95, YHelp),
    MakePoint(GetTableX(29), u"trans1_tab_x_value_29", 95, XHelp),
    MakePoint(GetTableY(30), u"trans1_tab_y_value_30", 95, YHelp),
    MakePoint(GetTableX(30), u"trans1_tab_x_value_30", 95, YHelp),
    MakePoint(GetTableY(31), u"trans1_tab_y_value_31", 95, YHelp),
    MakePoint(GetTableX(31), u"trans1_tab_x_value_31", 95, XHelp),
    MakePoint(GetTableY(32), u"trans1_tab_y_value_32", 100, YHelp),
    MakePoint(GetTableX(32), u"trans1_tab_x_value_32", 100, XHelp),
};

}

std::span<const SParameterRow> ParameterTables::GetCharacteristic() { return Rows; }
