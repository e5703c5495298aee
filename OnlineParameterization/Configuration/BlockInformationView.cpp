#include "OnlineParameterization/Configuration/BlockInformationView.h"

#include "UIFramework/Display/Grid.h"

using namespace std::chrono_literals;

namespace {

enum EField { Blocks = 655, Values = 656 };

constexpr char BlocksTable[] = R"(
page 447 308
group    -   6  48 440 128  "Block Tags and Modes"
grid   655  16  61 420 111  TT_PBI_GRID_TAGS_MODES
group    -   6 178 440 128  "Block Parameters"
grid   656  16 191 420 111  TT_PBI_GRID_PARAMETERS
)";

// The device and its documents know them by these names.
constexpr const char16_t* BlockNames[] = { u"PB", u"AO TB", u"Temp TB", u"Aux TB", u"AO FB", u"Temp AI", u"Aux AI" };
constexpr const char16_t* ValueNames[]
    = { u"AOTB__GAIN", u"AOTB__RESET", u"AOTB__RATE", u"AOFB__PV", u"AOFB__SP", u"AOFB__OUT", u"TempAI__PV" };

constexpr SParameterField BlockFields[] = {
    // Tag, target and actual mode
    { .field = Blocks, .parameter = 17, .cell = { 0, 1 } },
    { .field = Blocks, .parameter = 20, .cell = { 0, 2 } },
    { .field = Blocks, .parameter = 21, .cell = { 0, 3 } },
    { .field = Blocks, .parameter = 610, .cell = { 1, 1 } },
    { .field = Blocks, .parameter = 613, .cell = { 1, 2 } },
    { .field = Blocks, .parameter = 614, .cell = { 1, 3 } },
    { .field = Blocks, .parameter = 698, .cell = { 2, 1 } },
    { .field = Blocks, .parameter = 701, .cell = { 2, 2 } },
    { .field = Blocks, .parameter = 702, .cell = { 2, 3 } },
    { .field = Blocks, .parameter = 724, .cell = { 3, 1 } },
    { .field = Blocks, .parameter = 727, .cell = { 3, 2 } },
    { .field = Blocks, .parameter = 728, .cell = { 3, 3 } },
    { .field = Blocks, .parameter = 746, .cell = { 4, 1 } },
    { .field = Blocks, .parameter = 749, .cell = { 4, 2 } },
    { .field = Blocks, .parameter = 750, .cell = { 4, 3 } },
    { .field = Blocks, .parameter = 775, .cell = { 5, 1 } },
    { .field = Blocks, .parameter = 778, .cell = { 5, 2 } },
    { .field = Blocks, .parameter = 779, .cell = { 5, 3 } },
    { .field = Blocks, .parameter = 798, .cell = { 6, 1 } },
    { .field = Blocks, .parameter = 801, .cell = { 6, 2 } },
    { .field = Blocks, .parameter = 802, .cell = { 6, 3 } },
    // Value and status
    { .field = Values, .parameter = 468, .cell = { 3, 1 } },
    { .field = Values, .parameter = 469, .cell = { 3, 2 } },
    { .field = Values, .parameter = 452, .cell = { 4, 1 } },
    { .field = Values, .parameter = 453, .cell = { 4, 2 } },
    { .field = Values, .parameter = 477, .cell = { 5, 1 } },
    { .field = Values, .parameter = 70, .cell = { 0, 1 } },
    { .field = Values, .parameter = 72, .cell = { 1, 1 } },
    { .field = Values, .parameter = 71, .cell = { 2, 1 } },
    { .field = Values, .parameter = 427, .cell = { 6, 1 } },
    { .field = Values, .parameter = 428, .cell = { 6, 2 } },
};

constexpr SParameterPage BlockPage { BlocksTable, { BlockFields } };

}

CBlockInformationView::CBlockInformationView(std::int32_t viewId, const SPageContext& context)
    : CParameterView(viewId, context, BlockPage)
    , m_failureMode(*this)
{
    ShowHeadings();
    for (const char16_t* name : BlockNames)
        GetFields().Get<CGrid>(Blocks).AddRow({ QString::fromUtf16(name) });
    for (const char16_t* name : ValueNames)
        GetFields().Get<CGrid>(Values).AddRow({ QString::fromUtf16(name) });
}

void CBlockInformationView::ShowHeadings()
{
    const auto translate
        = [this](const char* caption) { return TranslateCaption(GetTexts(), QString::fromLatin1(caption)); };
    GetFields().Get<CGrid>(Blocks).SetColumns(
        { { translate("BLOCK"), 90 }, { .heading = translate("BLOCK TAG"), .isStretched = true },
            { translate("TARGET MODE"), 120 }, { translate("ACTUAL MODE"), 120 } });
    GetFields().Get<CGrid>(Values).SetColumns({ { translate("PARAMETER"), 110 }, { translate("VALUE"), 120 },
        { .heading = translate("STATUS"), .isStretched = true } });
}

void CBlockInformationView::ApplyTexts()
{
    CParameterView::ApplyTexts();
    ShowHeadings();
}

void CBlockInformationView::Activate()
{
    CParameterView::Activate();
    m_failureMode.CallEachWhileVisible(30s, [this] { GetContext().command.AskFailureMode(); });
}
