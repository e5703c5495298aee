/*
 * Runs the built-in functions of device methods against a simulated user and a recording device,
 * and checks the pages shown, the values stored and whether the method came to its end. Run wraps
 * a test body into a method and executes it; the body calls built-ins, these show pages, and the
 * user's onPage handler answers through SetResponse. A built-in that gives up leaves the body by
 * an exception, so isFinished stays false. The second fixture puts a device behind the same
 * environment to test whole commands.
 */
#include "DTM/Foundation/Failures/Logger.h"
#include "DeviceModel/Commands/CommandAssembler.h"
#include "DeviceModel/Commands/CommandSelector.h"
#include "DeviceModel/Commands/CommunicationOptimizer.h"
#include "DeviceModel/Common/Communication.h"
#include "DeviceModel/Methods/BuiltIns/MessageExpansion.h"
#include "Tests/CapturedLog.h"
#include "Tests/DeviceModel/Methods/MethodFixture.h"

#include <limits>

namespace {

using Texts = std::vector<std::string>;

class BuiltIns : public CMethodTest {
protected:
    BuiltIns()
    {
        // The blanks around the title are deliberate: the caption on the page is expected without
        // them.
        GetLanguageSupport().AddText(u"Title", u" Calibration ");
        GetLanguageSupport().AddText(u"METHOD_LABEL_OK", u"OK");
        GetLanguageSupport().AddText(u"METHOD_LABEL_CANCEL", u"Cancel");
        online.AddNotificationTarget(u"UI");
    }
    // The texts live in an object outside the fixture, so they have to be cleared or they would
    // still be there for the next test.
    ~BuiltIns() override { GetLanguageSupport().Clear(); }

    // Runs a body for the control "UI", without a start page.
    void Run(const std::function<void(CPROFIBUSBuiltInLibrary& builtIns)>& body)
    {
        // The method is kept in the member because the user's handler answers through it while
        // Execute is still running.
        method = std::make_unique<CTestMethod>(environment, 1, u"method", [&](CTestMethod& self, const _bstr_t&) {
            body(self.BuiltIns());
            // Reached only if the body returns normally, so the flag tells a finished method from
            // one that was ended early.
            isFinished = true;
            return _bstr_t();
        });
        method->SetShowStartScreen(false);
        isFinished = false;
        method->Execute({}, u"UI", nullptr);
    }
    // The user's behaviour from now on.
    void AnswerWith(const _bstr_t& button, const _bstr_t& value = {})
    {
        // Button and value are copied into the handler, which goes on answering every page until
        // it is replaced.
        user.onPage
            = [this, button, value](const _bstr_t& page) { method->SetResponse(AnswerPage(page, button, value)); };
    }
    // What the latest page says at a place.
    std::string Read(const _bstr_t& query) const
    {
        // At least one page must have been shown, since back() on an empty list is undefined.
        return CXMLUtilities::GetNodeValue(LoadPage(user.pages.back()), query).ToUtf8();
    }
    Texts ReadAll(const _bstr_t& query) const
    {
        Texts texts;
        const IXMLDOMNodeListPtr nodes = LoadPage(user.pages.back())->selectNodes(query);
        while (const IXMLDOMNodePtr node = nodes->nextNode())
            texts.push_back(node->text().ToUtf8());
        return texts;
    }

    CParameterFactory factory { online, nullptr };
    std::unique_ptr<CTestMethod> method; // the latest one
    bool isFinished = false;
};

TEST_F(BuiltIns, AskForAcknowledgement)
{
    const struct {
        const OLECHAR* button;
        // Only ok lets the method go on. An unknown button or none at all counts like cancel.
        bool isConsent;
    } answers[] = { { u"ok", true }, { u"cancel", false }, { u"yes", false }, { u"", false } };
    for (const auto& answer : answers) {
        AnswerWith(answer.button);
        Run([](CPROFIBUSBuiltInLibrary& builtIns) { builtIns.Acknowledge(u"\nThe valve\nmoves."); });
        EXPECT_EQ(answer.isConsent, isFinished) << _bstr_t(answer.button);
    }
    // The line break at the start of the message is dropped, the one inside it stays.
    EXPECT_EQ("The valve\nmoves.", Read(u"/MethodPage/ControlData/@label"));
    EXPECT_EQ("Calibration", Read(u"//FdtCaptionControl/@label"));
    EXPECT_EQ((Texts { "OK", "Cancel" }), ReadAll(u"//FdtButtonControl/@label"));
}

TEST_F(BuiltIns, WaitForAnAnswerThatCanBeRead)
{
    user.onPage = [&](const _bstr_t& page) {
        // A broken answer throws back at its sender and does not use up the wait, so the page can
        // still be answered afterwards.
        EXPECT_ANY_THROW(method->SetResponse(u"<MethodPage"));
        method->SetResponse(AnswerPage(page, u"cancel"));
        method->SetResponse(AnswerPage(page, u"ok"));
        method->Abort(); // stronger than any answer
    };
    Run([](CPROFIBUSBuiltInLibrary& builtIns) { builtIns.Acknowledge(u"?"); });
    EXPECT_FALSE(isFinished);
    // After the method has ended, even a broken answer is ignored without an exception.
    method->SetResponse(u"<MethodPage"); // nobody waits for it
}

TEST_F(BuiltIns, WaitForNobodyWhoHasLeft)
{
    user.onPage = [&](const _bstr_t&) {
        // Closing the control has to end the wait, as no answer will come any more.
        user.isOpen = false;
        user.controlClosed.Set();
    };
    Run([](CPROFIBUSBuiltInLibrary& builtIns) { builtIns.Acknowledge(u"?"); });
    EXPECT_FALSE(isFinished);
    // The control is still closed from the run before. This time nothing happens while the page is
    // up, so the built-in must notice the earlier closing by itself or it would wait without end.
    user.onPage = nullptr;
    Run([](CPROFIBUSBuiltInLibrary& builtIns) { builtIns.Acknowledge(u"?"); });
    EXPECT_FALSE(isFinished);
}

TEST_F(BuiltIns, OfferAList)
{
    // The answer is the tag of the choice. Empty entries are left out before counting, so "A;;B;"
    // gives A with 0 and B with 1. The prompt has one line break and therefore takes two label
    // lines.
    AnswerWith(u"ok", u"1");
    std::uint32_t chosen = 0;
    Run([&](CPROFIBUSBuiltInLibrary& builtIns) { chosen = builtIns.SelectFromList(u"Which\nvalve?", u"A;;B;"); });
    EXPECT_EQ(1U, chosen);
    EXPECT_EQ((Texts { "A", "B" }), ReadAll(u"//Choice/@caption"));
    EXPECT_EQ((Texts { "0", "1" }), ReadAll(u"//Choice/@tag"));
    EXPECT_EQ("2", Read(u"//OverwriteLabelLines/@labelLines"));

    // With one entry, 0 is the only valid tag. A word, an index past the end and a negative number
    // each end the method.
    for (const OLECHAR* answer : { u"none", u"1", u"-1" }) {
        AnswerWith(u"ok", answer);
        Run([&](CPROFIBUSBuiltInLibrary& builtIns) { builtIns.SelectFromList(u"?", u"A"); });
        EXPECT_FALSE(isFinished);
    }
}

TEST_F(BuiltIns, LetTheUserEnterAParameter)
{
    CNumericParameter& lever = *factory.CreateNumericParameter(93, u"lever_length", EInt16);
    lever.AddRange(0, 100);
    lever.GetValueWrapper().SetInt16(50);
    bool isTaken = false;
    const auto enter = [&](CPROFIBUSBuiltInLibrary& builtIns) { isTaken = builtIns.GetDevVarValue(u"Length?", 93); };

    // The page shows 50 although the value is 70 afterwards, because it was made before the answer
    // arrived.
    AnswerWith(u"ok", u"70");
    Run(enter);
    EXPECT_TRUE(isTaken);
    EXPECT_EQ(70, lever.GetValueWrapper().GetInt16());
    EXPECT_EQ("50", Read(u"//Response/Value/@value"));
    EXPECT_EQ("93", Read(u"//Response/Value/@tag"));

    // 700 lies outside 0 to 100: the built-in returns false and leaves the 70, but the method
    // continues. Cancel, further down, ends the method instead, even though its 10 would be in
    // range.
    AnswerWith(u"ok", u"700");
    Run(enter);
    EXPECT_FALSE(isTaken);
    EXPECT_TRUE(isFinished);
    EXPECT_EQ(70, lever.GetValueWrapper().GetInt16());

    AnswerWith(u"cancel", u"10");
    Run(enter);
    EXPECT_FALSE(isFinished);
    EXPECT_EQ(70, lever.GetValueWrapper().GetInt16());
}

TEST_F(BuiltIns, LeaveAnUntouchedValueItsDigits)
{
    CNumericParameter& offset = *factory.CreateNumericParameter(40, u"offset", EFloat);
    // With one decimal, 0.004 is shown as 0.0. Confirming the page without a change must not store
    // the shown text, which would turn the value into 0.
    offset.SetDisplayFormat(u"%.1f");
    offset.GetValueWrapper().SetFloat(0.004F);
    AnswerWith(u"ok");
    Run([](CPROFIBUSBuiltInLibrary& builtIns) { EXPECT_TRUE(builtIns.GetDevVarValue(u"Offset?", 40)); });
    EXPECT_EQ("0.0", Read(u"//Response/Value/@value"));
    EXPECT_EQ(0.004F, offset.GetValueWrapper().GetFloat());
}

TEST_F(BuiltIns, CountADelayDown)
{
    // Nobody answers, so the countdown has to proceed on its own. A delay of 0 still shows one
    // page; a delay of 2 shows a page for 2 and one for 1, and none for 0.
    user.onPage = nullptr;
    Run([](CPROFIBUSBuiltInLibrary& builtIns) {
        builtIns.Delay(0, u"");
        builtIns.Delay(2, u"Moving");
    });
    EXPECT_TRUE(isFinished);
    Texts labels;
    for (const _bstr_t& page : user.pages)
        labels.push_back(CXMLUtilities::GetNodeValue(LoadPage(page), u"/MethodPage/ControlData/@label").ToUtf8());
    EXPECT_EQ((Texts { "Delay for 0 s", "Moving\nDelay for 2 s", "Moving\nDelay for 1 s" }), labels);

    // The long delays make sure that the answer or the abort ends them; otherwise the test would
    // run for an hour.
    AnswerWith(u"cancel");
    Run([](CPROFIBUSBuiltInLibrary& builtIns) { builtIns.Delay(3600, u"Moving"); });
    EXPECT_FALSE(isFinished);
    user.onPage = [&](const _bstr_t&) { method->Abort(); };
    Run([](CPROFIBUSBuiltInLibrary& builtIns) { builtIns.Delay(3600, u"Moving"); });
    EXPECT_FALSE(isFinished);
}

TEST_F(BuiltIns, AssignNumbers)
{
    // The last column is what the parameter holds afterwards: -1.7 loses its fraction and becomes
    // -1, and 0.1 is rounded to the nearest float. For the bit enumeration the call reports
    // success, but the value stays 0.
    const struct {
        EValueType type;
        double value;
        double stored;
    } cases[] = {
        { EUInt8, 128, 128 }, { EInt16, -1.7, -1 }, { EUInt32, 4294967295.0, 4294967295.0 }, { EFloat, 0.1, 0.1F },
        { EDouble, 0.1, 0.1 }, { EEnum8, 8, 8 }, { EBitEnum8, 8, 0 }, // cannot be assigned
    };
    std::uint32_t parameterId = 0;
    for (const auto& item : cases) {
        // The identifiers count up from 1, so parameter 1 is the EUInt8 holding 128 that the check
        // after the loop uses.
        CPrimitiveParameter* parameter = factory.CreateNumericParameter(++parameterId, u"", item.type);
        if (IsEnumType(item.type))
            parameter = factory.CreateEnumParameter(parameterId, u"", item.type);
        else if (IsBitEnumType(item.type))
            parameter = factory.CreateBitEnumParameter(parameterId, u"", item.type);
        Run([&](CPROFIBUSBuiltInLibrary& builtIns) { EXPECT_TRUE(builtIns.AssignValue(parameterId, item.value)); });
        EXPECT_EQ(item.stored, parameter->GetValueWrapper().GetAsDouble()) << item.type;
    }
    // A number that does not fit ends the method: another one must never reach the device.
    Run([&](CPROFIBUSBuiltInLibrary& builtIns) { builtIns.AssignInteger(1, 300); });
    EXPECT_FALSE(isFinished);
    EXPECT_EQ(128, online.GetPrimitiveParameter(1).GetValueWrapper().GetUInt8());

    Run([](CPROFIBUSBuiltInLibrary& builtIns) { EXPECT_FALSE(builtIns.AssignInteger(99, 1)); });
    EXPECT_TRUE(isFinished);
}

TEST_F(BuiltIns, NamePresentValuesInTheirTexts)
{
    factory.CreateNumericParameter(40, u"travel", EFloat)->GetValueWrapper().SetFloat(12.5F);
    CEnumParameter* mode = factory.CreateEnumParameter(41, u"mode", EEnum8);
    mode->AddPossibleValue(8, u"mode_AUTO", u"");
    mode->GetValueWrapper().SetUInt8(8);
    CMethodVariableVM variables(services, u"MethodLocalVariables");
    CParameterFactory(variables, nullptr).CreateNumericParameter(0, u"result", EInt16)->GetValueWrapper().SetInt16(-3);
    // A number in braces is an index into this list, not an identifier: {0} means parameter 41 and
    // {1} means 40.
    const std::uint32_t parameterIds[] = { 41, 40 };
    const auto expand = [&](const _bstr_t& message) -> std::string {
        try {
            return ExpandMessage(message, parameters, parameterIds, &variables).ToUtf8();
        } catch (const invalid_message_exception& error) {
            return error.what();
        }
    };
    // The expected text uses the parameter's own display value, also where the message puts a
    // format such as %5.1f before the brace.
    const std::string travel = online.GetPrimitiveParameter(40).GetDisplayValue().ToUtf8();
    // A percent sign without a brace, a brace without a percent sign and a brace that is not
    // closed remain plain text. A closed reference must resolve: {2} is past the two identifiers,
    // Result differs from result in case, and empty braces name nothing.
    const struct {
        const OLECHAR* message;
        std::string text;
    } cases[] = {
        { u"", "" },
        { u"no reference", "no reference" },
        { u"%{0}, %5.1f{1} and %{result}.", "mode_AUTO, " + travel + " and -3." },
        { u"100 % and %{result}%", "100 % and -3%" },
        { u"{result} %", "{result} %" },
        { u"%{result", "%{result" },
        { u"%{2}", "Input message is invalid!" },
        { u"%{Result}", "Input message is invalid!" },
        { u"%{}", "Input message is invalid!" },
    };
    for (const auto& item : cases)
        EXPECT_EQ(item.text, expand(item.message)) << _bstr_t(item.message);
}

// A device that notes what it is asked for: "read 30006/0".
class CRecordingDevice final : public ICommunication, public ICommandBasedCommunication {
public:
    void ReadParameter(std::uint32_t) override { }
    void WriteParameter(std::uint32_t, bool) override { }
    void WriteParameterFrom(const IVirtualMemory&, std::uint32_t) override { }
    std::unique_ptr<IWriteRequest> RequestWrite(std::uint32_t) override { return nullptr; }
    EWriteEnd GetWriteEnd(std::uint32_t) const override { return EWriteEnd::None; }
    void HandleCommunicationRequest(const CommunicationRequest&) override { }
    CCommunicationOptimizer* GetOptimizer() const override { return nullptr; }
    void SetOptimizer(std::unique_ptr<CCommunicationOptimizer>) override { }
    void AddDeviceCommunication(CProfibusPAUtilities*) override { }
    void SetActionExecutor(IOperations*) override { }
    void SetWrittenHandler(std::function<void(const std::vector<SWrittenValue>&)>) override { }
    bool IsFromDevice(std::uint32_t) const override { return false; }
    bool IsUnread(std::uint32_t) const override { return false; }
    void ForgetReadValues() override { }
    void SetUrgentWork(std::function<void()>) override { }
    void DoUrgentWork() override { }
    // Throws instead of returning something usable, so a built-in that took this way would be
    // noticed. The two functions that execute commands are the ones that record.
    CCommandAssembler& GetCommandAssembler() const override { throw std::logic_error("unused"); }
    CCommandSelector& GetCommandSelector() const override { throw std::logic_error("unused"); }
    void ExecuteReadCommand(const CCommandIdentifier& command) override { Execute("read ", command); }
    void ExecuteWriteCommand(const CCommandIdentifier& command, const IVirtualMemory&) override
    {
        Execute("write ", command);
    }
    CCommandIdentifier GetReadCommandIdentifier(std::uint32_t) const override { return {}; }
    CCommandIdentifier GetWriteCommandIdentifier(std::uint32_t) const override { return {}; }

    void Execute(const std::string& direction, const CCommandIdentifier& command)
    {
        // Command 13 plays the device that refuses. It throws before the request is noted, so the
        // list holds just the commands that went through.
        if (command.commandId == 13)
            throw CBaseException(HERE, u"The device is in use.", _bstr_t());
        requests.push_back(direction + std::to_string(command.commandId) + "/" + std::to_string(command.transaction));
    }

    Texts requests;
};

class DeviceBuiltIns : public BuiltIns {
protected:
    DeviceBuiltIns() { environment.communication = &device; }

    CRecordingDevice device;
};

TEST_F(DeviceBuiltIns, MoveWholeCommands)
{
    CNumericParameter& parameter = *factory.CreateNumericParameter(93, u"lever_length", EInt16);
    // Puts the store into edit mode, where assigned values could be held back from the data sent
    // to the device.
    online.BeginEdit();
    Run([](CPROFIBUSBuiltInLibrary& builtIns) {
        builtIns.AssignInteger(93, 50);
        builtIns.WriteCommand({ 30005, 0 });
        builtIns.ReadCommand({ 30006, 0 });
    });
    EXPECT_EQ((Texts { "write 30005/0", "read 30006/0" }), device.requests);
    // What is assigned goes to the device, also while a control edits the store.
    EXPECT_EQ(50, parameter.GetRawData()[0]);
}

TEST_F(DeviceBuiltIns, EndTheMethodWhenNothingWasTransferred)
{
    // The built-in turns the device's exception into its own abort with code 5. The handler only
    // looks at it and must throw it again: if it swallowed it, the body would return and the
    // method would count as finished.
    const auto transfer = [](CPROFIBUSBuiltInLibrary& builtIns) {
        try {
            builtIns.WriteCommand({ 13, 0 });
        } catch (const CBuiltInAbortException& error) {
            EXPECT_EQ(5, error.GetCode());
            EXPECT_EQ(u"Unknown error", error.GetText());
            throw;
        }
    };
    Run(transfer);
    EXPECT_FALSE(isFinished);
    // With no communication at all the method ends in the same way, and the same code and text are
    // expected.
    environment.communication = nullptr;
    Run(transfer);
    EXPECT_FALSE(isFinished);
}

} // namespace
