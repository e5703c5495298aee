#include "DTM/Foundation/Failures/BaseException.h"
#include "Tests/DeviceModel/Parameters/ParameterFixture.h"

#include <stdexcept>

namespace {

class CollectionParameters : public CParameterTest {
protected:
    CollectionParameters()
    {
        collection->AddMember(5, value->GetIdentifier(), u"label", {});
        collection->AddMember(0, 41000, {}, {});
        collection->AddMember(1, 99, {}, {});
        value->GetValueWrapper().SetFloat(-5.9f);
    }

    CNumericParameter* value = factory.CreateNumericParameter(4, {}, EFloat);
    CStandardCollectionParameter* collection = factory.CreateCollection(41000, u"collection");
};

TEST_F(CollectionParameters, GroupParametersUnderKeys)
{
    EXPECT_THROW(collection->AddMember(5, 7, {}, {}), std::runtime_error);
    EXPECT_EQ(collection->GetMemberCount(), 3u);
    EXPECT_EQ(collection->GetMember(5), value);
    EXPECT_EQ(collection->GetMember(1), nullptr);
    EXPECT_THROW(collection->GetMember(2), std::runtime_error);

    EXPECT_EQ(collection->GetMemberData(5).size(), 4u);
    EXPECT_THROW(collection->GetMemberData(0), std::runtime_error);
    EXPECT_THROW(collection->GetMemberData(1), std::runtime_error);
    EXPECT_EQ(collection->GetSize(), 0u);
    EXPECT_THROW(collection->GetDisplayValue(), std::runtime_error);
}

TEST_F(CollectionParameters, AreReachedByPaths)
{
    auto elements = std::vector<SArrayElement>(3);
    elements[0].index = -5;
    elements[0].parameterId = 41000;
    elements[1].index = 2;
    elements[1].parameterId = 41000;
    elements[1].referenceKind = ReferenceIntoCollection;
    elements[1].index = 2;
    static_cast<SMember&>(elements[1]).index = { 5, false };
    elements[2].index = 3;
    elements[2].parameterId = 99;
    store.AddParameter(std::make_unique<CHARTIndexArray>(store, 50, u"array", elements), 50);

    const IndexReference byValue { 4, true }; // -5.9 is the index -5
    const struct {
        std::uint32_t start;
        std::vector<IndexReference> path;
        CParameterBase* end;
    } cases[] = {
        { 4, { { 99, true } }, value },
        { 41000, {}, collection },
        { 41000, { { 5, false }, { 99, true } }, value },
        { 50, { byValue, { 5, false } }, value },
        { 50, { { 2, false } }, value },
        { 77, { { 5, false } }, nullptr },
    };
    for (const auto& row : cases)
        EXPECT_EQ(ResolveParameterReference(store, row.start, row.path), row.end) << row.start;

    EXPECT_EQ(ResolveIndex(store, { -1, true }), -1);
    EXPECT_THROW(ResolveIndex(store, { 99, true }), std::runtime_error);
    EXPECT_THROW(
        ResolveParameterReference(store, 41000, std::vector<IndexReference> { { 1, false } }), std::runtime_error);
    EXPECT_THROW(ResolveParameterReference(store, 50, std::vector<IndexReference> { { 3, false } }), CBaseException);
    EXPECT_THROW(ResolveParameterReference(store, 50, std::vector<IndexReference> { { 9, false } }), CBaseException);
}

}
