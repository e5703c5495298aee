#include "Tests/CapturedLog.h"
#include "Tests/DeviceModel/Methods/MethodFixture.h"

#include <atomic>

namespace {

using Texts = std::vector<std::string>;

class MethodRun : public CMethodTest {
protected:
    // Notes its runs and does nothing else.
    CTestMethod::Body Note(const std::string& name)
    {
        return [this, name](CTestMethod&, const _bstr_t&) {
            runs.push_back(name);
            return _bstr_t(u"done");
        };
    }

    Texts runs;
};

TEST_F(MethodRun, ShowsTheStartPageAndTellsOfItsEnd)
{
    AddMethod(1, Note("body"));
    EXPECT_TRUE(operations.RunMethodByName(u"method1", u"UI"));
    EXPECT_EQ(Texts { "body" }, runs);
    EXPECT_EQ((Texts { "UI 5000", "UI 5001" }), user.notifications);

    // An action of a parameter bothers nobody.
    user.notifications.clear();
    operations.RunMethod(1, {});
    EXPECT_EQ(2U, runs.size());
    EXPECT_TRUE(user.notifications.empty());
}

TEST_F(MethodRun, IsSilentForItsCaller)
{
    CTestMethod& inner = AddMethod(2, [](CTestMethod& method, const _bstr_t& argument) {
        method.BuiltIns().Acknowledge(u"inner");
        return argument + u"!";
    });
    inner.SetShowStartScreen(false);
    _bstr_t answer;
    CTestMethod& outer = AddMethod(1, [&](CTestMethod& method, const _bstr_t&) {
        answer = method.RunSubMethod(inner, u"argument");
        return _bstr_t();
    });
    outer.SetShowStartScreen(false);
    operations.RunMethod(1, u"UI");
    EXPECT_EQ(u"argument!", answer);
    EXPECT_EQ((Texts { "UI 5000", "UI 5001" }),
        user.notifications); // the inner page and the outer end
}

TEST_F(MethodRun, RunsItsAbortMethodsUnlessItFinishes)
{
    CTestMethod& cleanUp = AddMethod(2, [&](CTestMethod& method, const _bstr_t&) {
        method.BuiltIns().Acknowledge(u"The valve stays closed.");
        runs.push_back("clean-up");
        return _bstr_t();
    });
    const CTestMethod::Body endings[] = {
        [](CTestMethod&, const _bstr_t&) -> _bstr_t { CTestMethod::ThrowAbort(); },
        [](CTestMethod&, const _bstr_t&) -> _bstr_t { throw cancel_exception(); },
        [](CTestMethod&, const _bstr_t&) -> _bstr_t { throw CBuiltInAbortException(5, u""); },
        [](CTestMethod&, const _bstr_t&) -> _bstr_t { throw std::runtime_error("failed"); },
        [](CTestMethod&, const _bstr_t&) -> _bstr_t { return u"done"; },
    };
    CTestMethod::Body ending;
    CTestMethod& method = AddMethod(1, [&](CTestMethod& self, const _bstr_t& argument) {
        self.AddAbortMethod(&cleanUp);
        EXPECT_FALSE(operations.HasNoPendingAbortMethods());
        return ending(self, argument);
    });
    for (std::size_t index = 0; index < std::size(endings); ++index) {
        ending = endings[index];
        user.notifications.clear();
        runs.clear();
        const bool isFinished = index == std::size(endings) - 1;
        EXPECT_EQ(isFinished, operations.RunMethod(1, u"UI")) << index;
        EXPECT_EQ(isFinished ? Texts {} : Texts { "clean-up" }, runs) << index;
        EXPECT_EQ(isFinished ? 2U : 3U, user.notifications.size()) << index; // no start page for the clean-up
        EXPECT_FALSE(method.HasAbortMethods()) << index;
    }
}

TEST_F(MethodRun, EndsTheAbortMethodsAtTheFirstFailure)
{
    CTestMethod& broken = AddMethod(2, Note("broken"), true); // cannot make its working copy
    CTestMethod& next = AddMethod(3, Note("next"));
    CTestMethod& method = AddMethod(1, [&](CTestMethod& self, const _bstr_t&) -> _bstr_t {
        for (int count = 0; count < 20; ++count)
            EXPECT_EQ(0, self.AddAbortMethod(count == 0 ? &broken : &next));
        EXPECT_EQ(3, self.AddAbortMethod(&next));
        self.ThrowAbort();
    });
    method.Execute({}, {}, nullptr);
    EXPECT_TRUE(runs.empty());
    ASSERT_EQ(1U, services.log.size());
    EXPECT_NE(std::string::npos, services.log[0].find("0: There is an exception while processing abort method list."));
}

TEST_F(MethodRun, StartsAnewWithItsLocalVariables)
{
    AddMethod(1, [](CTestMethod& method, const _bstr_t&) {
        CParameterFactory factory(method.GetLocalVariables(), nullptr);
        CNumericParameter* variable = factory.CreateNumericParameter(0, u"result", EInt16);
        EXPECT_EQ(0, variable->GetValueWrapper().GetInt16());
        variable->GetValueWrapper().SetInt16(7);
        return _bstr_t();
    });
    operations.RunMethod(1, {});
    operations.RunMethod(1, {});
    EXPECT_TRUE(services.log.empty());
}

TEST_F(MethodRun, KeepsTheFirstVariableOfAName)
{
    CMethodVariableVM variables(services, u"MethodLocalVariables");
    CParameterFactory factory(variables, nullptr);
    const CNumericParameter* first = factory.CreateNumericParameter(0, u"result", EInt16);
    CNumericParameter* second = factory.CreateNumericParameter(1, u"result", EInt16);
    const CNumericParameter* other = factory.CreateNumericParameter(2, u"Result", EInt16);
    second->GetValueWrapper().SetInt16(7); // still there for whoever made it
    EXPECT_EQ(first, variables.GetVariable(u"result"));
    EXPECT_EQ(other, variables.GetNumericVariable(u"Result"));
    EXPECT_FALSE(variables.HasParameter(1));
    services.log.clear();
    EXPECT_EQ(nullptr, variables.GetPrimitiveVariable(u"RESULT"));
    EXPECT_EQ(Texts { "0: Access violation! Local variable RESULT does not exist" }, services.log);
}

TEST_F(MethodRun, IsAbortedAtItsNextPage)
{
    CTestMethod& method = AddMethod(1, Note("body"));
    method.Abort();
    user.onPage = nullptr;
    EXPECT_EQ(u"", method.Execute({}, u"UI", nullptr));
    EXPECT_TRUE(runs.empty());
}

TEST_F(MethodRun, ForgetsAnAbortThatCameTooLate)
{
    AddMethod(1, [&](CTestMethod&, const _bstr_t&) {
        operations.CancelMethod();
        runs.push_back("body");
        return _bstr_t();
    });
    operations.RunMethod(1, u"UI");
    operations.RunMethod(1, u"UI");
    EXPECT_EQ(2U, runs.size());
}

TEST_F(MethodRun, IsAbortedInWhateverItRuns)
{
    const CTestMethod::Body ask = [this](CTestMethod& method, const _bstr_t&) {
        method.BuiltIns().Acknowledge(u"?");
        runs.push_back("confirmed");
        return _bstr_t();
    };
    CTestMethod& first = AddMethod(2, ask);
    CTestMethod& second = AddMethod(3, ask);
    first.SetShowStartScreen(false);
    second.SetShowStartScreen(false);
    CTestMethod& method = AddMethod(1, [&](CTestMethod& self, const _bstr_t&) {
        self.RunSubMethod(first, {});
        self.RunSubMethod(second, {});
        self.Pause(60000);
        runs.push_back("finished");
        return _bstr_t();
    });
    method.SetShowStartScreen(false);
    user.onPage = [&](const _bstr_t&) {
        if (user.pages.size() == 1)
            operations.CancelMethod();
    };
    operations.RunMethod(1, u"UI");
    EXPECT_TRUE(runs.empty());
    EXPECT_EQ(2U, user.pages.size());

    // The abort ends with the run that it was meant for.
    user.onPage = [&](const _bstr_t& page) { Answer(page, u"ok"); };
    operations.RunMethod(2, u"UI");
    EXPECT_EQ(Texts { "confirmed" }, runs);
}

// Prepares the device for a transfer by another method, and has no built-in functions.
class CPreparation final : public CMethodBase {
public:
    CPreparation(CMethodEnvironment& environment, IMethod& preparing)
        : CMethodBase(environment, 1, u"preparation", {}, {}, false, EMethodStore::Selected)
        , method(preparing)
    {
    }

private:
    _bstr_t DoExecute(const _bstr_t&, IMethod*) override
    {
        const _bstr_t result = RunSubMethod(method, u"7");
        if (!method.HasFinished())
            ThrowAbort();
        return result;
    }

    IMethod& method;
};

TEST_F(MethodRun, TellsWhetherAnActionDidItsWork)
{
    bool isReachable = true;
    CTestMethod& selectEntry = AddMethod(2, [&](CTestMethod& method, const _bstr_t& argument) {
        if (!isReachable)
            method.ThrowAbort();
        runs.push_back(argument.ToUtf8());
        return _bstr_t();
    });
    environment.GetMethodStore().AddMethod(1, std::make_unique<CPreparation>(environment, selectEntry));
    EXPECT_TRUE(operations.RunMethod(1, {}));
    EXPECT_EQ(Texts { "7" }, runs);
    isReachable = false;
    EXPECT_FALSE(operations.RunMethod(1, {}));
    isReachable = true;
    EXPECT_TRUE(operations.RunMethod(1, {}));
}

TEST_F(MethodRun, TellsOfItsEndAlsoWhenItCannotBegin)
{
    CapturedLog log;
    AddMethod(1, Note("body"), true);
    EXPECT_ANY_THROW(operations.RunMethod(1, u"UI"));
    EXPECT_FALSE(operations.IsMethodRunning());
    EXPECT_EQ(Texts { "UI 5001" }, user.notifications);

    AddMethod(2, [](CTestMethod&, const _bstr_t&) -> _bstr_t { throw std::runtime_error("no such block"); });
    operations.RunMethod(2, {});
    EXPECT_NE(std::string::npos, log.Text().find("The method method2 has failed.")) << log.Text();
    EXPECT_NE(std::string::npos, log.Text().find("no such block"));
}

TEST_F(MethodRun, LetsNoOtherMethodRunBeside)
{
    AddMethod(2, Note("second"));
    AddMethod(1, [&](CTestMethod&, const _bstr_t&) {
        EXPECT_TRUE(operations.IsMethodRunning());
        EXPECT_FALSE(operations.RunMethod(2, {})); // what it was to prepare must not happen
        EXPECT_TRUE(operations.RunMethod(2, u"UI"));
        return _bstr_t();
    });
    operations.RunMethod(1, {});
    EXPECT_TRUE(runs.empty());
    ASSERT_EQ(2U, services.log.size());
    EXPECT_TRUE(services.log[0].starts_with("1: Possible endless recursion in Method Layer."));
    EXPECT_TRUE(services.log[1].starts_with("0: Possible Corruption in Method Layer."));
    EXPECT_FALSE(operations.IsMethodRunning());
}

TEST_F(MethodRun, LogsWhatFindsNoMethod)
{
    EXPECT_FALSE(operations.CancelMethod());
    EXPECT_FALSE(operations.SetMethodResponse(u"<late/>"));
    EXPECT_TRUE(operations.HasNoPendingAbortMethods());
    EXPECT_FALSE(operations.RunMethod(9, {}));
    AddMethod(1, Note("old"));
    AddMethod(1, Note("new"));
    EXPECT_EQ((Texts {
                  "1: Corruption in Method Layer There is a cancel but no method is running.",
                  "0: There was a response for a method which is not running ",
                  "0: Access violation! Method with id 9 does not exist",
                  "0: Access violation! There is already a method with id 1 ! The old one was overwritten.",
              }),
        services.log);
    operations.GetMethodByName(u"method1")->Execute({}, {}, nullptr);
    EXPECT_EQ(Texts { "new" }, runs);

    CMethodEnvironment empty(user, parameters, nullptr, services, nullptr);
    EXPECT_THROW(empty.GetMethodStore(), std::exception);
}

class MethodThreads : public CMethodTest { };

TEST_F(MethodThreads, CancelAndAnswerMeetARunAtAnyMoment)
{
    // The pages come from the thread of the runs, answers and cancels from two others.
    AddMethod(1, [](CTestMethod& method, const _bstr_t&) {
        method.BuiltIns().Acknowledge(u"?");
        method.BuiltIns().Acknowledge(u"!");
        return _bstr_t();
    });
    const _bstr_t answer = u"<MethodPage><Response clicked='ok'/></MethodPage>";
    user.onPage = nullptr;
    std::atomic<bool> isOver = false;
    const auto repeat = [&](auto action) {
        return Platform::Thread::Start([&isOver, action] {
            while (!isOver)
                action();
        });
    };
    const auto answering = repeat([&] {
        if (operations.IsMethodRunning())
            operations.SetMethodResponse(answer);
    });
    const auto cancelling = repeat([&] {
        if (operations.IsMethodRunning())
            operations.CancelMethod();
        Platform::Sleep(1);
    });
    for (int run = 0; run < 100; ++run)
        operations.RunMethod(1, u"UI");
    isOver = true;
    Platform::WaitForOne(*answering, Platform::Infinite);
    Platform::WaitForOne(*cancelling, Platform::Infinite);
    EXPECT_FALSE(operations.IsMethodRunning());
    // Nothing is left of them.
    user.onPage = [&](const _bstr_t& page) { Answer(page, u"ok"); };
    user.pages.clear();
    operations.RunMethod(1, u"UI");
    EXPECT_EQ(3U, user.pages.size());
}

} // namespace
