/*
 * Makes parameters follow the values of others: a change of mode, status quality or table setting
 * alters what may be written, what is visible and which values are offered. The rules are rows in
 * Reactions, each with a watched parameter, a function and mostly a parameter to change.
 * AttachUpdaters cuts that table into runs with the same watched parameter and gives each run to
 * one CUpdater, which calls its rows from top to bottom under a lock on the values. The functions
 * keep no state besides their shared value lists; they read the store afresh at each call.
 */
#include "DTMSpecific/Parameters/Updaters.h"

#include "DTMSpecific/Parameters/BlockMode.h"
#include "DTMSpecific/Parameters/ParameterDescriptions.h"
#include "DTMSpecific/Parameters/TablePoints.h"
#include "DTMSpecific/Parameters/Tables/ValueLists.h"
#include "DeviceModel/Parameters/ParameterStore.h"
#include "DeviceModel/Parameters/Types/EnumParameter.h"
#include "DeviceModel/Parameters/UpdaterBase.h"

#include <algorithm>

using namespace BlockMode;
using namespace ParameterId;

namespace {

using Values = std::initializer_list<std::uint32_t>;

// One rule. `values` is only a view of its array, so rows belong in a constant with static
// storage, as Reactions is.
struct SReaction {
    std::uint32_t watchedId;
    // Gets its own row, so one plain function can serve many rows. The store is const, yet the
    // parameters it hands out can be changed.
    void (*react)(const IVirtualMemory& store, const SReaction& reaction);
    // Stays 0 where the function picks its parameters itself, as ShowTable and ResizeTable do.
    std::uint32_t changedId = 0;
    // Left empty for OfferLimits, which takes its conditions from Statuses. For OpenFor an empty
    // list would mean read only at every value.
    Values values = {}; // of the watched parameter
};

// Widens to 32 bits, the type of the numbers in Values, so that modes, types and qualities compare
// alike.
std::uint32_t Read(const IVirtualMemory& store, std::uint32_t parameterId)
{
    return store.GetPrimitiveParameter(parameterId).GetValueWrapper().GetUInt32();
}

// False for an empty list, as the search then ends at once.
bool IsOneOf(const IVirtualMemory& store, std::uint32_t parameterId, Values values)
{
    return std::ranges::find(values, Read(store, parameterId)) != values.end();
}

// Looks at the present value of the watched parameter, not at how it changed, so running a
// reaction again gives the same answer.
bool Applies(const IVirtualMemory& store, const SReaction& reaction)
{
    return IsOneOf(store, reaction.watchedId, reaction.values);
}

// Read only but for the values.
void OpenFor(const IVirtualMemory& store, const SReaction& reaction)
{
    // Sets the handling both ways: with Func1TargetMode at Manual, Func1OutValue becomes read and
    // write, and at another mode it goes back to read only.
    store.GetPrimitiveParameter(reaction.changedId)
        .SetHandling(Applies(store, reaction) ? HandlingReadWrite : HandlingRead);
}

// Stays so after the values.
void OpenForWritingFrom(const IVirtualMemory& store, const SReaction& reaction)
{
    if (Applies(store, reaction))
        store.GetPrimitiveParameter(reaction.changedId).SetHandling(HandlingWrite);
}

using SharedValues = CSharedUntilChanged<CPossibleEnumValues>;

// A present value that is not offered becomes the other one.
void Offer(const IVirtualMemory& store, std::uint32_t parameterId, const SharedValues& values, std::uint8_t otherwise)
{
    // The cast is not checked at run time: an id that gets here must belong to a CEnumParameter.
    auto& parameter = static_cast<CEnumParameter&>(store.GetPrimitiveParameter(parameterId));
    // The new list must be in place before the test below, which would otherwise judge by the old
    // one.
    parameter.SetPossibleValues(values);
    // A quality of 2 becomes 7 when the settable list comes in, since that list lacks 2; a value
    // that is still offered stays untouched.
    if (!parameter.IsPossibleValue(parameter.GetValueWrapper().GetUInt8()))
        parameter.GetValueWrapper().SetUInt8(otherwise);
}

// For the values only the qualities that users may set.
void OfferQualities(const IVirtualMemory& store, const SReaction& reaction)
{
    // Built once, at the first call, and then used for each parameter.
    static const SharedValues settable = MakePossibleValues(ValueLists::SettableQualities);
    static const SharedValues all = MakePossibleValues(ValueLists::Qualities);
    // Is in both lists, so the replacement is itself always a value on offer.
    constexpr std::uint8_t BadOutOfService = 7;
    Offer(store, reaction.changedId, Applies(store, reaction) ? settable : all, BadOutOfService);
}

// A good quality leaves a status no limits but "ok" and "constant": always, or in these modes alone.
struct SStatus {
    // The key by which OfferLimits finds the row, so it may occur only once in Statuses.
    std::uint32_t limitId;
    // May occur in several rows: Func2AOSetpointStatusQuality governs three limits.
    std::uint32_t qualityId;
    // 0 means that the mode does not matter.
    std::uint32_t modeId = 0;
    Values modes = {};
};

// A limit that Reactions passes to OfferLimits needs a row here, because the search there takes a
// hit for granted. A row with a mode needs two reactions, one watching the quality and one the
// mode, or the list would go stale when the other changes.
constexpr SStatus Statuses[] = {
    { Func1OutStatusLimit, Func1OutStatusQuality, Func1TargetMode, { Manual } },
    { Func1RcasInStatusLimit, Func1RcasInStatusQuality },
    { Func1SetpointStatusLimit, Func1SetpointStatusQuality },
    { Func1SimulateStatusLimit, Func1SimulateStatusQuality },
    { Func2AOOutStatusLimit, Func2AOOutStatusQuality, Func2AOTargetMode, { Manual, LocalOverride } },
    { Func2AORcasInStatusLimit, Func2AORcasInStatusQuality },
    { Trans2MeasValueStatusLimit, Func2AOSetpointStatusQuality },
    { Trans3PrimaryValueStatusLimit, Func2AOSetpointStatusQuality },
    { Func2AOSetpointStatusLimit, Func2AOSetpointStatusQuality },
    { Func2AOSimulateStatusLimit, Func2AOSimulateStatusQuality },
    { Func2OutStatusLimit, Func2OutStatusQuality },
    { Func2SimulateStatusLimit, Func2SimulateStatusQuality },
    { Func3OutStatusLimit, Func3OutStatusQuality },
    { Func3SimulateStatusLimit, Func3SimulateStatusQuality },
};

// Works from the status row rather than from the watched parameter, so a change of mode and a
// change of quality lead to the same result. With Func1TargetMode at Manual, a quality of 32 and a
// limit of 1, only 0 and 3 are offered and the limit becomes 3; in another mode all four are
// offered and 1 stays.
void OfferLimits(const IVirtualMemory& store, const SReaction& reaction)
{
    static const SharedValues all = MakePossibleValues(ValueLists::StatusLimits);
    static const SharedValues ofGood = MakePossibleValues(ValueLists::StatusLimitsOfGood);
    constexpr std::uint8_t Constant = 3;
    constexpr std::uint32_t Good = 32;
    constexpr std::uint32_t GoodCascade = 48;
    const SStatus& status = *std::ranges::find(Statuses, reaction.changedId, &SStatus::limitId);
    // The test for 0 comes first, so that no parameter is looked up by a missing id. Qualities are
    // compared exactly: 33 or 40 leaves the full list.
    const bool isLimited = (status.modeId == 0 || IsOneOf(store, status.modeId, status.modes))
        && IsOneOf(store, status.qualityId, { Good, GoodCascade });
    Offer(store, status.limitId, isLimited ? ofGood : all, Constant);
}

// Leaves the points below firstPoint as they are. With 5 points in use and a firstPoint of 3,
// points 3 and 4 are shown and those from 5 on are hidden.
void ShowTablePoints(const IVirtualMemory& store, std::uint32_t firstPoint)
{
    // Without a table the count is 0, which hides each point from firstPoint on.
    const std::uint32_t shownPoints = UsesTable(store) ? CountTablePoints(store) : 0;
    for (std::uint32_t point = firstPoint; point < TablePointCount; ++point) {
        store.GetPrimitiveParameter(GetTableX(point)).SetVisible(point < shownPoints);
        store.GetPrimitiveParameter(GetTableY(point)).SetVisible(point < shownPoints);
    }
}

void ShowTable(const IVirtualMemory& store, const SReaction&)
{
    // Starts at 0, since a change of the linearization type can bring in or remove the whole
    // table.
    ShowTablePoints(store, 0);
    for (const std::uint32_t parameterId : { Trans1TabActualNumber, Trans1TabXGen, Trans1TabYGen })
        store.GetPrimitiveParameter(parameterId).SetVisible(UsesTable(store));
}

void ResizeTable(const IVirtualMemory& store, const SReaction&)
{
    // Points 0 to 2 are left to ShowTable: a change in size from 3 upwards does not affect them.
    constexpr std::uint32_t SmallestTable = 3;
    ShowTablePoints(store, SmallestTable);
}

// In this order; those of one watched parameter stand together.
constexpr SReaction Reactions[] = {
    { Trans1TabActualNumber, ResizeTable },
    { Trans1LinType, ShowTable },
    { Trans1ValveType, OpenFor, LeverLength, { 0 } },
    { Trans1ValveType, OpenFor, Trans1RatedTravelValue, { 0 } },
    { Trans1ActualMode, OpenFor, Trans2TemperatureUnit, { OutOfService } },
    { Trans1ActualMode, OpenForWritingFrom, Trans3CalPointHi, { OutOfService } },
    { Trans1ActualMode, OpenFor, Trans3PrimaryValueUnit, { OutOfService } },
    { Trans1ActualMode, OpenForWritingFrom, Trans3CalPointLo, { OutOfService } },

    { Func2AOSetpointStatusQuality, OfferLimits, Trans2MeasValueStatusLimit },
    { Func2AOSetpointStatusQuality, OfferLimits, Trans3PrimaryValueStatusLimit },
    { Func2AOSetpointStatusQuality, OfferLimits, Func2AOSetpointStatusLimit },
    { Func2AORcasInStatusQuality, OfferLimits, Func2AORcasInStatusLimit },
    { Func2AOSimulateStatusQuality, OfferLimits, Func2AOSimulateStatusLimit },
    { Func2AOOutStatusQuality, OfferLimits, Func2AOOutStatusLimit },
    { Func2AOTargetMode, OfferLimits, Func2AOOutStatusLimit },
    { Func2AOTargetMode, OpenFor, Func2AOOutStatusLimit, { Manual, LocalOverride } },
    { Func2AOTargetMode, OfferQualities, Func2AOOutStatusQuality, { Manual, LocalOverride } },
    { Func2AOTargetMode, OpenFor, Func2AOOutStatusQuality, { Manual, LocalOverride } },

    { Func1SetpointStatusQuality, OfferLimits, Func1SetpointStatusLimit },
    { Func1RcasInStatusQuality, OfferLimits, Func1RcasInStatusLimit },
    { Func1SimulateStatusQuality, OfferLimits, Func1SimulateStatusLimit },
    { Func1OutStatusQuality, OfferLimits, Func1OutStatusLimit },
    { Func1TargetMode, OpenFor, Func1SimulationEnabled, { Manual, OutOfService } },
    { Func1TargetMode, OpenFor, Func1SimulateStatusQuality, { Manual, OutOfService } },
    { Func1TargetMode, OpenFor, Func1OutValue, { Manual } },
    { Func1TargetMode, OfferLimits, Func1OutStatusLimit },
    { Func1TargetMode, OpenFor, Func1OutStatusLimit, { Manual } },
    { Func1TargetMode, OpenFor, Func1InChannel, { Manual, OutOfService } },
    { Func1TargetMode, OpenFor, Func1OutChannel, { Manual, OutOfService } },
    { Func1TargetMode, OfferQualities, Func1OutStatusQuality, { Manual } },
    { Func1TargetMode, OpenFor, Func1OutStatusQuality, { Manual } },
    { Func1TargetMode, OpenFor, Func1SimulateStatusLimit, { Manual, OutOfService } },
    { Func1TargetMode, OpenFor, Func1SimulateValue, { Manual, OutOfService } },

    { Func2OutStatusQuality, OfferLimits, Func2OutStatusLimit },
    { Func2SimulateStatusQuality, OfferLimits, Func2SimulateStatusLimit },
    { Func2TargetMode, OpenFor, Func2SimulationEnabled, { Manual, OutOfService } },
    { Func2TargetMode, OpenFor, Func2OutStatusQuality, { Manual } },
    { Func2TargetMode, OpenFor, Func2SimulateStatusLimit, { Manual, OutOfService } },
    { Func2TargetMode, OpenFor, Func2Channel, { Manual, OutOfService } },
    { Func2TargetMode, OpenFor, Func2SimulateValue, { Manual, OutOfService } },
    { Func2TargetMode, OpenFor, Func2SimulateStatusQuality, { Manual, OutOfService } },
    { Func2TargetMode, OpenFor, Func2OutValue, { Manual } },
    { Func2TargetMode, OpenFor, Func2OutStatusLimit, { Manual } },

    { Func3OutStatusQuality, OfferLimits, Func3OutStatusLimit },
    { Func3SimulateStatusQuality, OfferLimits, Func3SimulateStatusLimit },
    { Func3AITargetMode, OfferQualities, Func3AIOutStatusQuality, { Manual } },
    { Func3AITargetMode, OpenFor, Func3AIOutStatusQuality, { Manual } },
    { Func3AITargetMode, OpenFor, Func3AIOutStatusLimit, { Manual } },
    { Func3AITargetMode, OfferQualities, Func3SimulateStatus, { Manual } },
    { Func3TargetMode, OpenFor, Func3SimulateStatusLimit, { Manual, OutOfService } },
    { Func3TargetMode, OpenFor, Func3OutValue, { Manual } },
    { Func3TargetMode, OpenFor, Func3SimulationEnabled, { Manual, OutOfService } },
    { Func3TargetMode, OpenFor, Func3SimulateStatusQuality, { Manual, OutOfService } },
    { Func3TargetMode, OpenFor, Func3OutStatusQuality, { Manual } },
    { Func3TargetMode, OpenFor, Func3OutStatusLimit, { Manual } },
    { Func3TargetMode, OpenFor, Func3Channel, { Manual, OutOfService } },
    { Func3TargetMode, OpenFor, Func3SimulateValue, { Manual, OutOfService } },
};

class CUpdater final : public CUpdaterBase {
public:
    // Keeps a view of the rows and not a copy, so they must outlive the updater.
    CUpdater(IVirtualMemory& store, IOperations* operations, std::span<const SReaction> reactions)
        : CUpdaterBase(store, operations)
        , m_reactions(reactions)
    {
    }

    void Update() override
    {
        // Needs a name: an unnamed temporary would be gone before the first reaction runs.
        const auto lock = LockValues(m_store);
        // The order of the table is kept, so a row may build on what the rows above it in the
        // group have done.
        for (const SReaction& reaction : m_reactions)
            reaction.react(m_store, reaction);
    }

private:
    std::span<const SReaction> m_reactions;
};

}

// Each pass takes one group off the front: first one row for Trans1TabActualNumber, then one for
// Trans1LinType, then two for Trans1ValveType. If rows of one parameter stood apart, it would get
// several updaters, each with a part of its reactions.
void AttachUpdaters(IVirtualMemory& store, IOperations* operations)
{
    for (std::span<const SReaction> rest = Reactions; !rest.empty();) {
        const std::uint32_t watchedId = rest.front().watchedId;
        // For the last group nothing differs, so this is the end of the table and the count takes
        // in all that is left.
        const auto end
            = std::ranges::find_if(rest, [&](const SReaction& reaction) { return reaction.watchedId != watchedId; });
        const std::size_t count = static_cast<std::size_t>(end - rest.begin());
        store.GetPrimitiveParameter(watchedId).AddUpdater(
            std::make_unique<CUpdater>(store, operations, rest.first(count)));
        // The front row always matches itself, so at least one row goes and the loop ends.
        rest = rest.subspan(count);
    }
}
