/*
 * Shows two grids, one with the tag and modes of each block and one with a few values and their
 * status. The constructor sets the headings and puts a name into the first column of each row.
 * CParameterView then fills the other cells by the positions given in BlockFields. The failure
 * mode is asked for separately, by a timer that Activate starts.
 */
#include "OnlineParameterization/Configuration/BlockInformationView.h"

#include "DTMSpecific/Parameters/ParameterIds.h"
#include "UIFramework/Display/Grid.h"

using namespace std::chrono_literals;
using namespace ParameterId;

namespace {

// The same numbers stand in BlocksTable and have to be changed together with it.
enum EField { Blocks = 655, Values = 656 };

// The boxes are stacked closely: the first ends at 48 + 128 = 176, the second runs from 178 to 178
// + 128 = 306, and the page is 308 high.
constexpr char BlocksTable[] = R"(
page 447 308
group    -   6  48 440 128  "Block Tags and Modes"
grid   655  16  61 420 111  TT_PBI_GRID_TAGS_MODES
group    -   6 178 440 128  "Block Parameters"
grid   656  16 191 420 111  TT_PBI_GRID_PARAMETERS
)";

// The device and its documents know them by these names.
constexpr const char16_t* BlockNames[] = { u"PB", u"AO TB", u"Temp TB", u"Aux TB", u"AO FB", u"Temp AI", u"Aux AI" };
// The place in this list is the row of the grid. A name added or moved here needs the cells in
// BlockFields changed as well.
constexpr const char16_t* ValueNames[]
    = { u"AOTB__GAIN", u"AOTB__RESET", u"AOTB__RATE", u"AOFB__PV", u"AOFB__SP", u"AOFB__OUT", u"TempAI__PV" };

// A cell is row and column, both counted from 0, and column 0 holds the name. Func1TagDesc at { 4,
// 1 } thus stands beside "AO FB" under BLOCK TAG, and Func1OutValue at { 5, 1 } beside "AOFB__OUT"
// under VALUE. The gain, reset, rate and OUT rows have no entry for column 2, so their status
// stays empty.
constexpr SParameterField BlockFields[] = {
    // Tag, target and actual mode
    { .field = Blocks, .parameter = PhysTagDesc, .cell = { 0, 1 } },
    { .field = Blocks, .parameter = PhysTargetMode, .cell = { 0, 2 } },
    { .field = Blocks, .parameter = PhysActualMode, .cell = { 0, 3 } },
    { .field = Blocks, .parameter = Trans1TagDesc, .cell = { 1, 1 } },
    { .field = Blocks, .parameter = Trans1TargetMode, .cell = { 1, 2 } },
    { .field = Blocks, .parameter = Trans1ActualMode, .cell = { 1, 3 } },
    { .field = Blocks, .parameter = Trans2TagDesc, .cell = { 2, 1 } },
    { .field = Blocks, .parameter = Trans2TargetMode, .cell = { 2, 2 } },
    { .field = Blocks, .parameter = Trans2ActualMode, .cell = { 2, 3 } },
    { .field = Blocks, .parameter = Trans3TagDesc, .cell = { 3, 1 } },
    { .field = Blocks, .parameter = Trans3TargetMode, .cell = { 3, 2 } },
    { .field = Blocks, .parameter = Trans3ActualMode, .cell = { 3, 3 } },
    { .field = Blocks, .parameter = Func1TagDesc, .cell = { 4, 1 } },
    { .field = Blocks, .parameter = Func1TargetMode, .cell = { 4, 2 } },
    { .field = Blocks, .parameter = Func1ActualMode, .cell = { 4, 3 } },
    { .field = Blocks, .parameter = Func2TagDesc, .cell = { 5, 1 } },
    { .field = Blocks, .parameter = Func2TargetMode, .cell = { 5, 2 } },
    { .field = Blocks, .parameter = Func2ActualMode, .cell = { 5, 3 } },
    { .field = Blocks, .parameter = Func3TagDesc, .cell = { 6, 1 } },
    { .field = Blocks, .parameter = Func3TargetMode, .cell = { 6, 2 } },
    { .field = Blocks, .parameter = Func3ActualMode, .cell = { 6, 3 } },
    // Value and status
    { .field = Values, .parameter = Func1PositionDiscreteValue, .cell = { 3, 1 } },
    { .field = Values, .parameter = Func1PositionDiscreteStatusQuality, .cell = { 3, 2 } },
    { .field = Values, .parameter = Func1SetpointValue, .cell = { 4, 1 } },
    { .field = Values, .parameter = Func1SetpointStatusQuality, .cell = { 4, 2 } },
    { .field = Values, .parameter = Func1OutValue, .cell = { 5, 1 } },
    { .field = Values, .parameter = Trans1ServoGain1, .cell = { 0, 1 } },
    { .field = Values, .parameter = Trans1ServoReset1, .cell = { 1, 1 } },
    { .field = Values, .parameter = Trans1ServoRate1, .cell = { 2, 1 } },
    { .field = Values, .parameter = Trans2MeasValue, .cell = { 6, 1 } },
    { .field = Values, .parameter = Trans2MeasValueStatusQuality, .cell = { 6, 2 } },
};

constexpr SParameterPage BlockPage { BlocksTable, { BlockFields } };

}

CBlockInformationView::CBlockInformationView(std::int32_t viewId, const SPageContext& context)
    : CParameterView(viewId, context, BlockPage)
    , m_failureMode(*this)
{
    ShowHeadings();
    // Rows are added only here, once for the life of the view. ApplyTexts must not repeat this, or
    // each change of the texts would add the names again.
    for (const char16_t* name : BlockNames)
        GetFields().Get<CGrid>(Blocks).AddRow({ QString::fromUtf16(name) });
    for (const char16_t* name : ValueNames)
        GetFields().Get<CGrid>(Values).AddRow({ QString::fromUtf16(name) });
}

void CBlockInformationView::ShowHeadings()
{
    // Takes the texts as they are at the time of the call, which is why ApplyTexts can call this
    // again to renew the headings.
    const auto translate
        = [this](const char* caption) { return TranslateCaption(GetTexts(), QString::fromLatin1(caption)); };
    // Four columns, matching the cells 0 to 3 of BlockFields. The tag takes the width that the
    // fixed columns leave.
    GetFields().Get<CGrid>(Blocks).SetColumns(
        { { translate("BLOCK"), 90 }, { .heading = translate("BLOCK TAG"), .isStretched = true },
            { translate("TARGET MODE"), 120 }, { translate("ACTUAL MODE"), 120 } });
    // Three columns for the cells 0 to 2, with the status taking the rest of the width.
    GetFields().Get<CGrid>(Values).SetColumns({ { translate("PARAMETER"), 110 }, { translate("VALUE"), 120 },
        { .heading = translate("STATUS"), .isStretched = true } });
}

void CBlockInformationView::ApplyTexts()
{
    // The headings are not part of BlocksTable, so they are renewed here in addition to what the
    // base does.
    CParameterView::ApplyTexts();
    ShowHeadings();
}

void CBlockInformationView::Activate()
{
    CParameterView::Activate();
    // None of the fields above brings the failure mode, so it is asked for on its own every 30
    // seconds.
    m_failureMode.CallEachWhileVisible(30s, [this] { GetContext().command.AskFailureMode(); });
}
