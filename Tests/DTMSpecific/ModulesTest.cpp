/*
 * Runs the channel and user parameter initializers and checks what they register. CModules
 * implements both receiving interfaces and just records the calls in order, per module number for
 * process data. The channel initializer finds its modules by name, so Fill has to register the
 * names before it runs.
 */
#include "DTMSpecific/Modules/ChannelInitializer.h"
#include "DTMSpecific/Modules/UserParameterInitializer.h"
#include "DTMSpecific/Parameters/ParameterIds.h"
#include "DeviceModel/Profibus/Modules/ModuleParameters.h"
#include "Tests/DeviceModel/Parameters/ParameterFixture.h"

#include <gmock/gmock.h>

#include <map>

using namespace ParameterId;
using testing::ElementsAre;

namespace {

class CModules final : public IModuleParameters, public IUserParameters {
public:
    void AddModuleParameter(std::int32_t moduleNumber, std::uint32_t parameterId) override
    {
        processData[moduleNumber].push_back(parameterId);
    }
    void AddUserParameter(std::uint32_t parameterId) override { userParameters.push_back(parameterId); }

    std::map<std::int32_t, std::vector<std::uint32_t>> processData;
    std::vector<std::uint32_t> userParameters;
};

class CModulesTest : public CParameterTest {
protected:
    // As the GSD file names them, numbered from 1.
    void Fill(std::initializer_list<const OLECHAR*> moduleNames)
    {
        // The number is raised before use, so the first name is stored at ModuleNameBase + 1 and
        // belongs to module 1.
        std::uint32_t number = 0;
        for (const OLECHAR* name : moduleNames)
            services.names.AddNameForID(ModuleNameBase + ++number, name);
        CProfibusChannelInitializer(modules, services.names).Initialize();
    }

    CModules modules;
};

TEST_F(CModulesTest, ExchangeTheirValuesInTheOrderOfTheBus)
{
    Fill({ u"SP (short)", u"SP (long)", u"RCAS_IN+RCAS_OUT", u"SP+READBACK+POS_D", u"SP+CHECKBACK",
        u"SP+READBACK+POS_D+CHECKBACK", u"RCAS_IN+RCAS_OUT+CHECKBACK", u"SP+RIN+RB+ROUT+POS_D+CB" });
    // The size is checked before the lookups, as operator[] would itself add an empty entry for an
    // absent module.
    EXPECT_EQ(modules.processData.size(), 8u);
    EXPECT_THAT(modules.processData[1], ElementsAre(Func1SetpointValue));
    EXPECT_THAT(modules.processData[8],
        ElementsAre(Func1SetpointValue, Func1RcasInValue, Func1ReadbackValue, Func1RcasOutValue,
            Func1PositionDiscreteValue, Func1CheckBack));
}

TEST_F(CModulesTest, EndAtAModuleThatTheFileLacks)
{
    Fill({ u"SP (short)", u"SP+CHECKBACK" });
    // SP+CHECKBACK is a known module, but here it is second, where the full list has SP (long).
    // Filling ends there, so only module 1 gets values.
    EXPECT_EQ(modules.processData.size(), 1u);
}

TEST_F(CModulesTest, CarryTheUserParameters)
{
    CProfibusUserParameterInitializer(modules, services, store).Initialize();
    EXPECT_THAT(modules.userParameters, ElementsAre(597, 598, 599));
    EXPECT_THAT(services.notifications, testing::IsEmpty());
    CParameterBase& parameter = *store.GetParameter(599);
    EXPECT_EQ(Show(parameter), "0");
    EXPECT_EQ(Enter(parameter, u"-128"), "ok");
    EXPECT_EQ(Enter(parameter, u"128"), "not in -128 to 127");
    // The three user parameters take one byte each. In two's complement -128 is 0x80, stored last
    // for 599; the other two bytes stay zero.
    EXPECT_EQ(GetStoredBytes(), "000080");
}

}
