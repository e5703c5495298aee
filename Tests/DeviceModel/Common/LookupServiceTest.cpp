/*
 * Checks the lookup between identifiers and names in both directions, and the sharing of equal
 * tables between services.
 */
#include "DeviceModel/Common/LookupService.h"
#include "DTM/Foundation/Failures/BaseException.h"

#include <gtest/gtest.h>

TEST(LookupService, KeepsTheFirstEntryEachWay)
{
    CLookupService names;
    // Each direction keeps its own first entry: 5 stays A although B leads to 5, and 6 is called A
    // although A leads to 5.
    names.AddNameForID(5, u"A");
    names.AddNameForID(5, u"B");
    names.AddNameForID(6, u"A");
    EXPECT_EQ(names.GetNameForID(5), u"A");
    EXPECT_EQ(names.GetIDForName(u"B"), 5u);
    EXPECT_EQ(names.GetNameForID(6), u"A");
    EXPECT_EQ(names.GetIDForName(u"A"), 5u);
    EXPECT_EQ(names.GetNameForID(42), u"No name for 42");
    try {
        names.GetIDForName(u"a");
        FAIL();
    } catch (const CBaseException& error) {
        EXPECT_EQ(error.GetErrorText(), u"no id for name a found");
    }
}

TEST(LookupService, KeepsSharedNamesBesideItsOwn)
{
    CLookupService first;
    CLookupService second;
    // Both services share the same table before the first one adds to it. The second must not see
    // 6 afterwards.
    for (CLookupService* names : { &first, &second }) {
        names->AddNameForID(5, u"A");
        names->ShareNames();
    }
    first.AddNameForID(5, u"B");
    first.AddNameForID(6, u"C");
    first.ShareNames();
    EXPECT_EQ(first.GetNameForID(5), u"A");
    EXPECT_EQ(first.GetIDForName(u"B"), 5u);
    EXPECT_EQ(first.GetNameForID(6), u"C");
    EXPECT_EQ(second.GetNameForID(5), u"A");
    EXPECT_FALSE(second.HasID(6));
}
