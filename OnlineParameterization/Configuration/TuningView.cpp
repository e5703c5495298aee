#include "OnlineParameterization/Configuration/TuningView.h"

#include "DTMSpecific/Parameters/ParameterIds.h"
#include "UIFramework/Widgets/Label.h"

using namespace ParameterId;

namespace {

using enum SParameterField::EKind;
using enum SParameterField::ECheck;

enum EField { P = 700, I = 701, D = 702, Kc = 692, Ti = 693, Td = 694 };

constexpr char TuningTable[] = R"(
page 447 242
group    -   6  48 440  70  "Settings"
label    -  16  64  60   9  "Closing time:" soft
entry  689  88  62  58  13  right state TT_TCOV_ED_CLOSETIME
label    - 150  64  20   9  "sec" soft
label    -  16  83  60   9  "Opening time:" soft
entry  690  88  81  58  13  right state TT_TCOV_ED_OPENTIME
label    - 150  83  20   9  "sec" soft
label    -  16 102  60   9  "Deadband:" soft
entry  691  88 100  58  13  right state TT_TCOV_ED_DEADBAND
label    - 150 102  20   9  "%" soft
label    - 214  64  86   9  "Fail Freeze:" soft
entry  695 314  62 116  13  readonly TT_TCOV_ED_FAILFREEZE
label    - 214  83  86   9  "Spring Adjust:" soft
choice 467 314  81 116  13  state TT_TCOV_CMB_SPRINGADJUST
label    - 214 102  86   9  "Overshoot Protection:" soft
choice 468 314 100 116  13  state TT_TCOV_CMB_SHOOTPROTECTION
group    -   6 120 440 116  "Expert"
group    -  16 134 200  95  "PID Parameters"
label    -  24 152  12   9  "P:" soft
entry  700  50 150  58  13  right state TT_TCOV_ED_P
label    - 124 152  16   9  "Kc:" soft
label  692 144 152  66   9  TT_TCOV_ED_KC
label    -  24 171  12   9  "I:" soft
entry  701  50 169  58  13  right state TT_TCOV_ED_I
label    - 124 171  16   9  "Ti:" soft
label  693 144 171  66   9  TT_TCOV_ED_TI
label    -  24 190  12   9  "D:" soft
entry  702  50 188  58  13  right state TT_TCOV_ED_D
label    - 124 190  16   9  "Td:" soft
label  694 144 190  66   9  TT_TCOV_ED_TD
group    - 220 134 218  95  "Min Pulse Parameters"
label    - 228 152  74   9  "Min pulse Down 1:" soft
entry  705 314 150  58  13  right state TT_TCOV_ED_MINPULSE1DOWN
label    - 228 171  74   9  "Min pulse Down 2:" soft
entry  706 314 169  58  13  right state TT_TCOV_ED_MINPULSE2DOWN
label    - 228 190  74   9  "Min pulse Up 1:" soft
entry  703 314 188  58  13  right state TT_TCOV_ED_MINPULSE1UP
label    - 228 209  74   9  "Min pulse Up 2:" soft
entry  704 314 207  58  13  right state TT_TCOV_ED_MINPULSE2UP
)";

// The four pulse entries share these rules: a whole number from 1500 to 23000. Only the field, the
// parameter and the standard value differ, with 4600 for both Down pulses and 6300 for both Up
// pulses.
constexpr SParameterField MakePulse(int field, std::uint32_t parameter, const char* standard)
{
    return { .field = field,
        .parameter = parameter,
        .kind = Number,
        .standard = standard,
        .check = Whole,
        .minimum = 1500,
        .maximum = 23000 };
}

constexpr SParameterField TuningFields[] = {
    { .field = 689, .parameter = Trans1TravelRateDec, .kind = Number, .standard = "0.00", .check = Range },
    { .field = 690, .parameter = Trans1TravelRateInc, .kind = Number, .standard = "0.00", .check = Range },
    { .field = 691, .parameter = Trans1Deadband, .kind = Number, .standard = "1.0", .check = Range },
    { .field = 695, .parameter = FailFreeze, .kind = Position, .items = "Not Installed|Installed" },
    { .field = 467, .parameter = SpringAdjust, .kind = Position, .items = "None|Medium|Strong" },
    { .field = 468, .parameter = ShootProtection, .kind = Position, .items = "Off|On" },
    { .field = P, .parameter = Trans1ServoGain1, .kind = Number, .standard = "5.00", .check = Range },
    { .field = I, .parameter = Trans1ServoReset1, .kind = Number, .standard = "1.00", .check = Range },
    { .field = D,
        .parameter = Trans1ServoRate1,
        .kind = Number,
        .standard = "0.05",
        .check = Range,
        .minimum = 0,
        .maximum = 10 },
    MakePulse(705, MinPulseDn1, "4600"),
    MakePulse(706, MinPulseDn2, "4600"),
    MakePulse(703, MinPulseUp1, "6300"),
    MakePulse(704, MinPulseUp2, "6300"),
};

constexpr SParameterPage TuningPage { TuningTable, { TuningFields } };

}

CTuningView::CTuningView(std::int32_t viewId, const SPageContext& context)
    : CParameterView(viewId, context, TuningPage)
{
}

void CTuningView::UpdateEditability()
{
    // The base goes first, so that the labels are worked out from the state it leaves behind. This
    // is the only place that renews them.
    CParameterView::UpdateEditability();
    ShowTimes();
}

void CTuningView::ShowTimes()
{
    // The device takes a zero for this.
    const auto getDivisor = [](double value) { return value == 0 ? 0.01 : value; };
    // Each label needs P as well as its own source. If either is not a number, for instance an
    // entry left empty, the label shows a dash. Without a valid P all three do.
    const auto show = [this](EField field, EField source, const char* unit, const auto& calculate) {
        bool isNumber = false;
        const double gain = GetParameters().GetValue(P).toDouble(&isNumber);
        // Uses isNumber a second time: if P was no number it stays false and the source is not
        // read at all.
        const double value = isNumber ? GetParameters().GetValue(source).toDouble(&isNumber) : 0;
        GetFields().Get<CLabel>(field).setText(
            isNumber ? QString::number(calculate(gain, value), 'f', 2) + QLatin1String(unit) : QStringLiteral("–"));
    };
    // Kc is P itself, shown with two decimals and without a unit.
    show(Kc, P, "", [](double gain, double) { return gain; });
    show(Ti, I, " s", [&](double gain, double reset) { return gain / getDivisor(reset); });
    // Td is D divided by P, so here P is the divisor. The standard values 0.05 and 5.00 give "0.01
    // s", and a P of 0 with the same D gives 0.05 / 0.01 = "5.00 s".
    show(Td, D, " s", [&](double gain, double rate) { return rate / getDivisor(gain); });
}
