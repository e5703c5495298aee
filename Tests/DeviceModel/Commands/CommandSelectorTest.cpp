/*
 * Registers read commands for a parameter and checks which one is found and how a missing write
 * command is reported.
 */
#include "DeviceModel/Commands/CommandSelector.h"
#include "DTM/Foundation/Failures/BaseException.h"
#include "Tests/DeviceModel/Parameters/ParameterFixture.h"

namespace {

TEST(CommandSelector, KeepsTheFirstCommandOfEachDirection)
{
    CRecordingServices services;
    CCommandSelector selector(services);
    // The last argument is false for reading. The earlier command, 30006, wins over 30020.
    selector.AddParameterCommand(93, 30006, false);
    selector.AddParameterCommand(93, 30020, false);
    EXPECT_EQ((CCommandIdentifier { 30006, 0 }), selector.GetCommandIdentifierForParameter(93, false));
    EXPECT_TRUE(selector.HasReadCommand(93));
    EXPECT_FALSE(selector.HasWriteCommand(93));
    try {
        selector.GetCommandIdentifierForParameter(93, true);
        FAIL();
    } catch (const CBaseException& error) {
        EXPECT_EQ(512, error.GetErrorCode());
        EXPECT_EQ(u"##COMMAND_SELECTOR_NO_COMMAND_WRITE", error.GetErrorText());
    }
    // The whole log is compared, so the successful lookups must have written nothing.
    EXPECT_EQ(std::vector<std::string> { "0: No command to write parameter with ID 93 " }, services.log);
}

}
