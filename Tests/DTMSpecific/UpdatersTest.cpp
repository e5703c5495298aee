/*
 * Changes the quality, mode and type parameters of a parameter store and checks what the dependent
 * parameters then offer, hold and allow. The fixture condenses the handling of a list of
 * parameters into a string of digits, so that one comparison covers a whole group. Within a test
 * the steps build on one another: the values, offers and visibility left by one Set are the
 * starting point of the next, so the steps cannot be reordered freely.
 */
#include "Tests/DTMSpecific/ParameterStoreFixture.h"

#include <gmock/gmock.h>

using namespace ParameterId;
using testing::ElementsAre;

namespace {

class Updaters : public CParameterStoreTest {
protected:
    // The handling of each parameter as a digit.
    std::string GetAccess(std::initializer_list<std::uint32_t> ids) const
    {
        // The digits stand in the order of the ids, so "2211" means 2 for the first two and 1 for
        // the last two. The comparison relies on handlings below 10, which take one character
        // each.
        std::string access;
        for (const std::uint32_t id : ids)
            access += std::to_string(Get(id).GetHandling());
        return access;
    }
    std::size_t CountVisiblePoints() const
    {
        // Counts the unbroken run of points from index 0 whose X and Y are both visible. The
        // second loop then expects the X of the later points to be hidden, so a gap in the table
        // is reported with its index instead of just shortening the count.
        std::size_t count = 0;
        while (count < TablePointCount && Get(GetTableX(std::uint32_t(count))).IsVisible()
            && Get(GetTableY(std::uint32_t(count))).IsVisible())
            ++count;
        for (std::size_t point = count; point < TablePointCount; ++point)
            EXPECT_FALSE(Get(GetTableX(std::uint32_t(point))).IsVisible()) << point;
        return count;
    }
};

TEST_F(Updaters, LeaveAGoodStatusNoLimits)
{
    const struct {
        std::uint32_t quality;
        std::vector<std::uint32_t> limits;
    } statuses[] = { { Func1SetpointStatusQuality, { Func1SetpointStatusLimit } },
        { Func1RcasInStatusQuality, { Func1RcasInStatusLimit } },
        { Func1SimulateStatusQuality, { Func1SimulateStatusLimit } },
        { Func2AORcasInStatusQuality, { Func2AORcasInStatusLimit } },
        { Func2AOSetpointStatusQuality,
            { Trans2MeasValueStatusLimit, Trans3PrimaryValueStatusLimit, Func2AOSetpointStatusLimit } },
        { Func2AOSimulateStatusQuality, { Func2AOSimulateStatusLimit } },
        { Func2OutStatusQuality, { Func2OutStatusLimit } },
        { Func2SimulateStatusQuality, { Func2SimulateStatusLimit } },
        { Func3OutStatusQuality, { Func3OutStatusLimit } },
        { Func3SimulateStatusQuality, { Func3SimulateStatusLimit } } };
    for (const auto& [quality, limits] : statuses) {
        for (const std::uint32_t limit : limits) {
            // A limit offers nothing until its quality has been set for the first time. One
            // quality here governs three limits, and setting it for the first of them fills the
            // others too. The loop at the end therefore empties the whole group, so that the next
            // limit starts from nothing again.
            EXPECT_THAT(GetOffered(limit), ElementsAre());
            Set(quality, 1);
            Set(limit, 2);
            EXPECT_THAT(GetOffered(limit), ElementsAre(0, 1, 2, 3)) << limit;
            // Quality 48 narrows the offer to 0 and 3, and the 2 set before, which is no longer
            // among them, is replaced by 3. A 0 is kept when the quality changes to 32.
            Set(quality, 48);
            EXPECT_THAT(GetOffered(limit), ElementsAre(0, 3)) << limit;
            EXPECT_EQ(GetValue(limit), 3) << limit;
            Set(limit, 0);
            Set(quality, 32);
            EXPECT_EQ(GetValue(limit), 0) << limit;
            for (const std::uint32_t other : limits)
                GetEnum(other).ClearPossibleValues();
        }
    }
}

TEST_F(Updaters, OpenTheAnalogOutputByItsMode)
{
    const auto getAccess = [&] { return GetAccess({ 475, 474, 462, 760, 763, 473, 477, 764, 478 }); };
    Set(Func1OutStatusQuality, 5);
    Set(Func1TargetMode, 16);
    // Mode 16 opens the nine parameters, 128 leaves the first six at 2 and closes the last three,
    // and 32 closes them all.
    EXPECT_EQ(getAccess(), "222222222");
    EXPECT_EQ(GetOffered(Func1OutStatusQuality).size(), 22U);
    // The 5 set above is not among the 22 qualities of this mode and has become 7.
    EXPECT_EQ(GetValue(Func1OutStatusQuality), 7);
    Set(Func1OutStatusQuality, 32);
    EXPECT_THAT(GetOffered(Func1OutStatusLimit), ElementsAre(0, 3));
    // The mode alone brings back the four limits that quality 32 had cut down to two; the test
    // does not touch the quality again.
    Set(Func1TargetMode, 128);
    EXPECT_EQ(getAccess(), "222222000");
    EXPECT_EQ(GetOffered(Func1OutStatusQuality).size(), 24U);
    EXPECT_THAT(GetOffered(Func1OutStatusLimit), ElementsAre(0, 1, 2, 3));
    Set(Func1TargetMode, 32);
    EXPECT_EQ(getAccess(), "000000000");
}

// The quality that manual mode does not offer changes the limits once more.
TEST_F(Updaters, FollowTheValuesThatTheyReplace)
{
    // The quality has to be set before the mode, because the mode change must find a value to
    // replace: 48 becomes 7. The limits then follow the 7, with four on offer instead of 0 and 3.
    Set(Func1OutStatusQuality, 48);
    Set(Func1OutStatusLimit, 1);
    Set(Func1TargetMode, 16);
    EXPECT_EQ(GetValue(Func1OutStatusQuality), 7);
    EXPECT_THAT(GetOffered(Func1OutStatusLimit), ElementsAre(0, 1, 2, 3));
    EXPECT_EQ(GetValue(Func1OutStatusLimit), 3);
}

TEST_F(Updaters, OpenTheOtherBlocksByTheirModes)
{
    // Sets the mode first and reads the handlings afterwards, so each expectation shows the state
    // after its own mode change.
    const auto getAccess = [&](std::uint32_t modeId, double mode, std::initializer_list<std::uint32_t> ids) {
        Set(modeId, mode);
        return GetAccess(ids);
    };
    EXPECT_EQ(getAccess(Func2AOTargetMode, 32, { 712, 433 }), "22");
    EXPECT_EQ(GetOffered(Func2AOOutStatusQuality).size(), 22U);
    // The same number acts differently from block to block: 128 closes both parameters here, but
    // leaves the first five of eight open for Func2 and Func3 below.
    EXPECT_EQ(getAccess(Func2AOTargetMode, 128, { 712, 433 }), "00");
    EXPECT_EQ(GetOffered(Func2AOOutStatusQuality).size(), 24U);
    EXPECT_EQ(getAccess(Func2TargetMode, 16, { 526, 788, 497, 524, 525, 491, 490, 786 }), "22222222");
    EXPECT_EQ(getAccess(Func2TargetMode, 128, { 526, 788, 497, 524, 525, 491, 490, 786 }), "22222000");
    EXPECT_EQ(getAccess(Func3TargetMode, 128, { 812, 573, 572, 542, 571, 535, 536, 809 }), "22222000");
    EXPECT_EQ(getAccess(Func3TargetMode, 8, { 812, 573, 572, 542, 571, 535, 536, 809 }), "00000000");
    EXPECT_EQ(getAccess(Func3AITargetMode, 16, { 569, 813, 811 }), "222");
    EXPECT_EQ(GetOffered(Func3SimulateStatus).size(), 22U);
    EXPECT_EQ(GetOffered(Func3AIOutStatusLimit).size(), 4U);
}

TEST_F(Updaters, OpenTransducersByModeAndValveType)
{
    // The list can be passed on repeatedly because the array behind a named initializer_list lives
    // as long as the list itself. The last two parameters stay at 1 in either mode.
    const std::initializer_list<std::uint32_t> ids = { 434, 444, 439, 440 };
    Set(Trans1ActualMode, 128);
    EXPECT_EQ(GetAccess(ids), "2211");
    Set(Trans1ActualMode, 8);
    EXPECT_EQ(GetAccess(ids), "0011");
    Set(Trans1ValveType, 0);
    EXPECT_EQ(GetAccess({ LeverLength, Trans1RatedTravelValue }), "22");
    Set(Trans1ValveType, 1);
    EXPECT_EQ(GetAccess({ LeverLength, Trans1RatedTravelValue }), "00");
}

TEST_F(Updaters, ShowAsManyTablePointsAsTheUsersCharacteristicHas)
{
    EXPECT_EQ(CountVisiblePoints(), 0U);
    Set(Trans1LinType, 1);
    EXPECT_TRUE(Get(Trans1TabActualNumber).IsVisible());
    // Pairs of the number that is set and the points that are then shown. A number that is no
    // table size goes up to the next one: 4 shows 5 points and 0 shows 3.
    const std::pair<std::uint32_t, std::size_t> sizes[]
        = { { 3, 3 }, { 5, 5 }, { 9, 9 }, { 17, 17 }, { 33, 33 }, { 4, 5 }, { 0, 3 } };
    for (const auto& [size, count] : sizes) {
        Set(Trans1TabActualNumber, size);
        EXPECT_EQ(CountVisiblePoints(), count) << size;
    }
    Set(Trans1LinType, 50);
    EXPECT_EQ(CountVisiblePoints(), 0U);
    EXPECT_FALSE(Get(Trans1TabXGen).IsVisible());
}

}
