/*
 * Checks the alarm texts that the DTM supplies in English and German: both lists must be complete,
 * filled in and agree on the names. Load reads one list through the DTM's services, so the DTM has
 * to be open before.
 */
#include "OnlineParameterization/AlarmInformation.h"
#include "Tests/DTMCore/DtmInFrame.h"

#include <set>

namespace {

constexpr std::uint32_t AlarmCount = 87;

class AlarmInformationTest : public DtmInFrame {
protected:
    CAlarmInformation Load(const _bstr_t& name, const _bstr_t& language)
    {
        CAlarmInformation alarms;
        alarms.Load(dtm.As<IDTMBaseServices>(), name + u"Path", name, language);
        return alarms;
    }
};

}

// Pages find an alarm by its name too, so no two may share one.
TEST_F(AlarmInformationTest, TellsOfEveryAlarmInEachLanguage)
{
    ASSERT_TRUE(dtm.Open(CRegisteredDtm::ProgId));
    // One set for both languages, 174 names in the end, so an English name may not come back in
    // German either. The diagnostic list is compared instead, because it repeats the names.
    std::set<QString> names;
    for (const OLECHAR* language : { u"en", u"de" }) {
        const CAlarmInformation alarms = Load(u"AlarmInformation", language);
        const CAlarmInformation diagnosticAlarms = Load(u"DiagnosticAlarmInformation", language);
        ASSERT_EQ(alarms.GetAlarms().size(), AlarmCount);
        ASSERT_EQ(diagnosticAlarms.GetAlarms().size(), AlarmCount);
        for (std::uint32_t id = 0; id < AlarmCount; ++id) {
            const CAlarmTextEntry& alarm = alarms.GetAlarm(id);
            EXPECT_TRUE(names.insert(alarm.shortDescription).second) << id;
            EXPECT_FALSE(alarm.faultDescription.isEmpty() || alarm.consequences.isEmpty()) << id;
            EXPECT_EQ(diagnosticAlarms.GetAlarms()[id].id, id);
            EXPECT_EQ(diagnosticAlarms.GetAlarm(id).shortDescription, alarm.shortDescription);
        }
    }
    // For a language without texts the English ones are expected.
    EXPECT_EQ(Load(u"AlarmInformation", u"fr").GetAlarm(22).shortDescription, QStringLiteral("Friction too high"));
    EXPECT_TRUE(dtm.Release());
}
