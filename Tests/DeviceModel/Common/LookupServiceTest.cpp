#include "DeviceModel/Common/LookupService.h"
#include "DTM/Foundation/Failures/BaseException.h"

#include <gtest/gtest.h>

TEST(LookupService, KeepsTheFirstEntryEachWay)
{
    CLookupService names;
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
