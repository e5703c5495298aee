/*
 * Edits parameters through the menu builder as a user interface would and watches what follows:
 * the message for the user, the stored value, the audit trail and the methods that run before and
 * after an edit. An empty message means success. The last test lets a second thread write to the
 * same parameter, to show that values are read and written as a whole.
 */
#include "DTM/Foundation/Threads/AutoLock.h"
#include "Tests/CapturedLog.h"
#include "Tests/DeviceModel/UIDescription/UIFixture.h"

#include <thread>

namespace {

class UIService : public CUITest {
protected:
    std::string Enter(std::uint32_t dataSource, std::uint32_t parameterId, const _bstr_t& text)
    {
        return menus.SetEngineeringValue(dataSource, parameterId, text).ToUtf8();
    }
    // "<name>: <before> -> <after>" of each audited change.
    std::vector<std::string> TakeAuditTrail()
    {
        // Edits wait in the audit service until the commit hands them to the frame, whose recorded
        // calls are then taken. A second call therefore reports later changes alone.
        audit.StartTransaction();
        audit.CommitCachedEvents();
        std::vector<std::string> changes;
        for (const std::string& call : frame->TakeCalls()) {
            if (!call.starts_with("OnAuditTrailEvent"))
                continue;
            // A recorded call has its name first and the event's XML after the first '|'.
            const _bstr_t event = _bstr_t::FromUtf8(call.substr(call.find('|') + 1));
            // at() throws when an event lacks the attribute, so that an incomplete event fails the
            // test.
            const auto get = [&](const OLECHAR* query) { return Select(event, query).at(0); };
            changes.push_back(get(u"//AuditTrailVariableEvent/@fdt:name") + ": "
                + get(u"//ChangedFrom/AuditTrailVariable/@fdt:display") + " -> "
                + get(u"//ChangedTo/AuditTrailVariable/@fdt:display"));
        }
        return changes;
    }
};

TEST_F(UIService, SetsValuesAndAuditsThem)
{
    GetNumber(Level, OfflineStoreId).AddRange(5, 500);
    EXPECT_EQ(Enter(OfflineStoreId, Level, u"7"), "");
    // Entering the same value again is audited too, as "7 -> 7".
    EXPECT_EQ(Enter(OfflineStoreId, Level, u"7"), "");
    EXPECT_EQ(Enter(OfflineStoreId, AccessCode, u"4321"), "");
    // The access code is masked on both sides in the trail, while the store keeps the real one.
    EXPECT_THAT(TakeAuditTrail(), ElementsAre("level: 0 -> 7", "level: 7 -> 7", "code: **** -> ****"));
    EXPECT_EQ(Show(offline, AccessCode), "4321");
    EXPECT_EQ(Show(online, Level), "0");

    services.log.clear();
    // One more than the upper limit of 500. The wording of the message is left open.
    EXPECT_THAT(Enter(OfflineStoreId, Level, u"501"), testing::Not(IsEmpty()));
    EXPECT_EQ(Enter(OfflineStoreId, 4711, u"1"), "##UISERVICE_NONEXISTENT_PARAM");
    // The user's message does not name the parameter; the log adds its ID.
    EXPECT_THAT(services.log, testing::Contains("0: ##UISERVICE_NONEXISTENT_PARAM ParameterID: 4711"));
    EXPECT_EQ(Enter(OnlineStoreId, Picture, u"1"), "##UISERVICE_UNKNOWN_ERROR");
    EXPECT_THAT(Enter(3, Level, u"1"), testing::StartsWith("##UISERVICE_"));
    // None of the refused entries leaves a trace, and the 7 from above is still stored.
    EXPECT_THAT(TakeAuditTrail(), IsEmpty());
    EXPECT_EQ(Show(offline, Level), "7");
}

TEST_F(UIService, RunsActionsAroundEdits)
{
    const CapturedLog log(u"LOG_LEVEL_ERROR");
    // Level gets an action before and another after the edit. Mode already has Prepare as its
    // first action from the fixture.
    online.GetPrimitiveParameter(Level).SetPreEditAction(Calibrate, &operations);
    online.GetPrimitiveParameter(Level).SetPostEditAction(Prepare, &operations);
    // Of these tags only 1 and 31 have an action before an edit. The one that is no number, the
    // one without an action and the unknown one are passed over without a log entry.
    const _bstr_t layout = u"<UILayoutDescription><ApplicationArea><GenericView viewId='2'><C tag='1'/><C tag='x'/>"
                           u"<C tag='2'/><C tag='4711'/><C tag='31'/></GenericView></ApplicationArea>"
                           u"</UILayoutDescription>";
    menus.ExecutePreEditActions(OnlineStoreId, layout, 2);
    EXPECT_THAT(std::exchange(runs, {}), ElementsAre(Calibrate, Prepare));
    menus.ExecutePreEditActions(OnlineStoreId, layout, 3);
    EXPECT_THAT(runs, IsEmpty());
    // Without a view ID the text is a plain list of controls. Missing and negative tags do no
    // harm.
    menus.ExecutePreEditActions(
        OnlineStoreId, u"<ListOfControls><Control/><Control tag='-1'/><Control tag='1'/></ListOfControls>");
    EXPECT_THAT(std::exchange(runs, {}), ElementsAre(Calibrate));
    EXPECT_EQ(log.Text(), "");
    // Text that is no XML is logged as an error, and the exception does not reach the caller.
    menus.ExecutePreEditActions(OnlineStoreId, u"no list");
    EXPECT_THAT(log.Text(), testing::HasSubstr("Error in ExecutePreEditActions()"));

    EXPECT_TRUE(menus.ExecutePostEditAction(OnlineStoreId, Level));
    EXPECT_THAT(runs, ElementsAre(Prepare));
    // A collection has no action of its own to run.
    EXPECT_FALSE(menus.ExecutePostEditAction(OnlineStoreId, Group));
}

using UIServiceThreads = UIService;

// The device answers on the worker thread while the user edits and the controls ask for data.
TEST_F(UIServiceThreads, ShowWholeValuesOnly)
{
    // Long enough for a half-written value to show up as a mixture of letters.
    constexpr EParameter Note { 40 };
    constexpr std::uint32_t Length = 256;
    CParameterFactory(online, nullptr).CreateStringParameter(Note, u"note", EAscii, Length);
    menus.CreateRootItem(u"A", false);
    menus.AddMenuItem(1, {}, {}, true, -1);
    menus.AddParameterControl(Note, true, false, false, -1);
    menus.EndSubMenu();

    // The destructor of std::jthread asks for the stop and joins, so the thread has ended before
    // the fixture is taken down.
    const std::jthread device([&](const std::stop_token& stop) {
        for (std::uint8_t letter = 'a'; !stop.stop_requested(); letter = letter == 'z' ? 'a' : letter + 1) {
            const std::vector<std::uint8_t> answer(Length, letter);
            // The writer holds the lock of the parameters. The calls of the menu builder below get
            // none from the test and rely on their own locking.
            const CAutoLock lock(*parameters.GetLock());
            online.SetRawValue(Note, answer);
        }
    });
    for (int i = 0; i < 50; ++i) {
        EXPECT_EQ(Enter(OnlineStoreId, Note, std::u16string(Length, u'A')), "");
        const std::string value
            = Select(menus.GetViewData(observer, u"A", OnlineStoreId, 1), u"//ControlData/@value").at(0);
        // Which letter it is depends on who wrote last, "A" from the user or a small one from the
        // device. What counts is that all 256 are equal.
        EXPECT_EQ(value, std::string(Length, value.front()));
    }
}

}
