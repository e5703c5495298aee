/*
 * Puts a connected DTM through random but repeatable actions of frame and users, then checks that
 * what was begun has also ended. Each step may start, cancel or answer something, and accepted
 * requests are entered in a map with the signal that the frame is due. The test runs two rounds
 * and releases the connection in each, with one more step after that. Controls are checked by
 * comparing counts of start and end updates, the frame by looking for each entry's signal once the
 * DTM has been torn down.
 */
#include "Tests/DTMCore/ConnectedDtm.h"

#include <map>
#include <random>

using namespace ParameterId;

namespace {

// What frame and users do, chosen at random by a seed.
class AnyOrderThreads : public ConnectedDtm, public testing::WithParamInterface<std::uint32_t> {
protected:
    // Gives 0 to count - 1, so count must not be 0. The same seed gives the same series of
    // choices.
    std::uint32_t Choose(std::uint32_t count) { return m_random() % count; }
    template <class Request> void Begin(const std::string& signal, const Request& request)
    {
        // The number goes up for refused requests too, so an identifier is never used twice. The
        // bar closes the key: "OnUploadFinished 1|" does not match the signal of request 10.
        const std::string id = std::to_string(++m_lastId);
        if (request(_bstr_t::FromUtf8(id)))
            m_ends[signal + " " + id + "|"] = true;
    }
    // The frame hears nothing of a transfer that it has ended itself, unless that was over already.
    void CancelOne()
    {
        // After three requests this gives 1 to 4, so a transfer that is over, or an identifier not
        // yet used, may be cancelled as well. The call must be accepted even then.
        const std::string id = std::to_string(1 + Choose(m_lastId + 1));
        EXPECT_TRUE(Cancel(_bstr_t::FromUtf8(id)));
        for (const char* signal : { "OnUploadFinished ", "OnDownloadFinished " }) {
            // The entry stays, because a signal may have been sent before the cancel; it is now
            // allowed but no longer required.
            if (const auto end = m_ends.find(signal + id + "|"); end != m_ends.end())
                end->second = false;
        }
    }
    void AnswerMethod()
    {
        constexpr std::string_view Page = "5000 ";
        // A page can be answered only while it is the control's latest update.
        if (control->updates.empty() || !control->updates.back().starts_with(Page))
            return;
        const _bstr_t answer
            = AnswerPage(_bstr_t::FromUtf8(control->updates.back().substr(Page.size())), Choose(2) ? u"ok" : u"cancel");
        EXPECT_TRUE(IsAccepted([&](VARIANT_BOOL* isDone) {
            return dtm.As<IMethodInteraction>()->SetMethodResponse(answer.GetBSTR(), isDone);
        }));
    }
    std::ptrdiff_t CountEditActions() const
    {
        return std::ranges::count_if(
            control->updates, [](const std::string& update) { return update.starts_with("1600 "); });
    }
    void Step()
    {
        const LONG store = Choose(2) ? Online : Offline;
        switch (Choose(16)) {
        case 0:
            return Begin("OnUploadFinished", [&](const _bstr_t& id) { return Upload(id); });
        case 1:
            return Begin("OnDownloadFinished", [&](const _bstr_t& id) { return Download(id); });
        case 2:
            return Begin("OnInvokedFunctionFinished", [&](const _bstr_t& id) { return Identify(id); });
        case 3:
            return CancelOne();
        case 4:
            m_methodCount += StartMethod(u"mode_method");
            return;
        case 5:
            return AnswerMethod();
        case 6:
            EXPECT_EQ("", Enter(store, Trans1Deadband, Choose(2) ? u"2" : u"3"));
            return;
        case 7:
            Write(Trans1Deadband);
            return;
        case 8:
            Read(Trans1Deadband + Choose(20));
            return;
        case 9:
            Manage(Online, 13, u"709");
            return;
        case 10:
            Manage(store, static_cast<LONG>(Choose(8)), u"709");
            return;
        case 11:
            Print(store == Online ? u"3" : u"2");
            return;
        case 12:
            EXPECT_NE("none", GetValue(store, Trans1Deadband + Choose(20)));
            return;
        case 13:
            EXPECT_TRUE(dtm.Save());
            return;
        case 14:
            SetTag(dtm.As<IDtmParameter>(), _bstr_t::FromUtf8("FV " + std::to_string(Choose(9))));
            return;
        default:
            // The condition is never met, so messages are served until the chosen time is up.
            ServeUntil([] { return false; }, Choose(30));
        }
    }

    std::map<std::string, bool> m_ends; // the frame must hear this one, or may
    std::ptrdiff_t m_methodCount = 0;

private:
    std::minstd_rand m_random { GetParam() };
    std::uint32_t m_lastId = 0;
};

}

TEST_P(AnyOrderThreads, EndsEveryAcceptedRequestOnce)
{
    positioner.Run([](CPositionerChannel& channel) { channel.busTime = std::chrono::microseconds(200); });
    const auto hasToldControls = [&] {
        // With two methods started and three edit actions, between two and five method ends are
        // right.
        const std::ptrdiff_t editCount = CountEditActions(); // they may run a method too
        return Count("500 ") == CountAll({ "502 Success", "502 Error", "502 Canceled" })
            && Count("501 ") == CountAll({ "503 Success", "503 Error", "503 Canceled" }) && editCount == Count("1601 ")
            && Count("5001 ") >= m_methodCount && Count("5001 ") <= m_methodCount + editCount;
    };
    for (const bool isFirst : { true, false }) {
        // The first round uses the connection that the fixture has made; the second has to connect
        // again.
        ASSERT_TRUE(isFirst || dtm.SetCommunication(positioner.GetCommunication()));
        for (std::uint32_t steps = 5 + Choose(20); steps > 0; --steps)
            Step();
        ASSERT_TRUE(dtm.ReleaseCommunication());
        EXPECT_TRUE(ServeUntil(hasToldControls));
        // This step meets a DTM without a connection. A request accepted here must still come to
        // its end.
        Step();
    }
    // Called by hand so that signals sent while the DTM closes are in the record before it is
    // counted. The test framework calls it once more afterwards.
    TearDown();
    for (const auto& [signal, isDue] : m_ends) {
        const auto count
            = std::ranges::count_if(frame->calls, [&](const std::string& call) { return call.starts_with(signal); });
        // At most one signal for each request, and at least one where it is still due.
        EXPECT_GE(1, count) << signal;
        EXPECT_LE(isDue ? 1 : 0, count) << signal;
    }
}

// The end is not included: the seeds are 1 to 8.
INSTANTIATE_TEST_SUITE_P(Seeds, AnyOrderThreads, testing::Range(1U, 9U));
