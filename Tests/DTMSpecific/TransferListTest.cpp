/*
 * Checks which parameters ListDataSet puts into a download or an upload and in what order. The
 * list depends on three values in the store: valve type, characteristic and table size. List
 * writes them first and then asks for the list, so one test can go through many combinations.
 */
#include "DTMSpecific/Transfers/TransferList.h"

#include "DTMSpecific/Parameters/ParameterIds.h"
#include "Tests/DeviceModel/Parameters/ParameterFixture.h"

#include <algorithm>

using namespace ParameterId;

namespace {

class CTransferListTest : public CParameterTest {
protected:
    std::vector<std::uint32_t> List(int valveType, int characteristic, int tableSize, ETransferDirection direction)
    {
        for (const auto& [parameterId, value] : { std::pair(Trans1ValveType, valveType),
                 std::pair(Trans1LinType, characteristic), std::pair(Trans1TabActualNumber, tableSize) }) {
            // List runs repeatedly on the same store, so a parameter is created only the first
            // time and just gets a new value later.
            if (!store.HasParameter(parameterId))
                factory.CreateNumericParameter(parameterId, {}, EUInt8);
            store.GetPrimitiveParameter(parameterId).GetValueWrapper().SetAsDouble(value);
        }
        return ListDataSet(store, direction);
    }
};

TEST_F(CTransferListTest, DependsOnValveAndCharacteristic)
{
    // With characteristic 1, a download grows by the size parameter and one entry per point: 52 +
    // 1 + 17 = 70. An upload grows by the points alone: 51 + 17 = 68. Other sizes count as the
    // next known one, at most 33: 0 gives 3 points, 4 gives 5 and 200 gives 33.
    const struct {
        int valveType;
        int characteristic;
        int tableSize;
        std::size_t downloads;
        std::size_t uploads;
    } cases[] = {
        { 1, 0, 33, 52, 51 }, // the travel limit is never uploaded
        { 1, 50, 33, 52, 51 },
        { 0, 0, 33, 53, 52 }, // and the lever of a linear valve
        { 0, 1, 33, 87, 85 }, // and the table; its size is not uploaded here
        { 1, 1, 3, 56, 54 },
        { 1, 1, 17, 70, 68 },
        { 1, 1, 0, 56, 54 }, // sizes that the device does not know
        { 1, 1, 4, 58, 56 },
        { 1, 1, 200, 86, 84 },
    };
    for (const auto& [valveType, characteristic, tableSize, downloads, uploads] : cases) {
        SCOPED_TRACE(testing::Message() << valveType << ' ' << characteristic << ' ' << tableSize);
        EXPECT_EQ(List(valveType, characteristic, tableSize, ETransferDirection::Download).size(), downloads);
        EXPECT_EQ(List(valveType, characteristic, tableSize, ETransferDirection::Upload).size(), uploads);
    }
}

// The device takes a table only when it knows its size, and values only in their units.
TEST_F(CTransferListTest, PutsFirstWhatOthersNeed)
{
    const std::vector<std::uint32_t> list = List(0, 1, 5, ETransferDirection::Download);
    const auto findPlace = [&](std::uint32_t parameterId) { return std::ranges::find(list, parameterId); };
    EXPECT_EQ(list.front(), LeverLength);
    // The five points follow the size directly, from point 0 to point 4, with nothing in between.
    EXPECT_EQ(*(findPlace(Trans1TabActualNumber) + 1), GetTableX(0));
    EXPECT_EQ(*(findPlace(Trans1TabActualNumber) + 5), GetTableX(4));
    EXPECT_LT(findPlace(StrokeLengthUnitIndex), findPlace(StrokeLengthValue));
    EXPECT_LT(findPlace(ActSpringRangeUnitsIndex), findPlace(ActSpringRangeLower));
}

}
