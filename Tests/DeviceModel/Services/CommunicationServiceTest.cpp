/*
 * Tests which commands a read or write of a parameter leads to, what the stores hold afterwards,
 * and what the frame is told when something fails. The simulated communication notes each command
 * as "read 14" or "write 15" and keeps the device's data in records under the number of the read
 * command. Parameters can share a record: Value, Quality and Limits all come with 14 and go with
 * 15, so a write of one has to take care of the others. A requested write is an object that is
 * sent, withdrawn or dropped, and its end can be asked for later.
 */
#include "Tests/DeviceModel/Services/ServiceFixture.h"

namespace {

class CommunicationService : public CServiceTest {
protected:
    // The failure's text; empty for none.
    template <class Body> static std::string FailureOf(const Body& body)
    {
        // Turns a failure into text that can be compared. An exception of another type is not
        // caught and fails the test.
        try {
            body();
            return {};
        } catch (const CBaseException& error) {
            return error.GetErrorText().ToUtf8();
        }
    }
    void Request(ECommunicationRequest kind, std::uint32_t parameterId)
    {
        communication.HandleCommunicationRequest({ kind, parameterId });
    }
};

TEST_F(CommunicationService, TransfersWhatMayBeTransferred)
{
    const struct {
        std::uint32_t parameterId;
        std::vector<std::string> reading;
        std::vector<std::string> writing;
    } cases[] = {
        // The unit is read ahead of the value, and what depends on the value is read back.
        { Level, { "read 12", "read 10" }, { "write 11", "read 16" } },
        { Quality, { "read 14" }, { "write 15" } },
        { Hidden, {}, {} },
        { Fixed, { "read 20" }, {} },
    };
    for (const auto& entry : cases) {
        // For Level this leads to "read 12", which fetches the unit, and then "read 10". Hidden
        // may be neither read nor written, and Fixed only read, so their lists stay empty without
        // an error.
        Request(ECommunicationRequest::Read, entry.parameterId);
        EXPECT_EQ(entry.reading, communication.TakeTransfers()) << entry.parameterId;
        Request(ECommunicationRequest::Write, entry.parameterId);
        EXPECT_EQ(entry.writing, communication.TakeTransfers()) << entry.parameterId;
    }
    // Somebody may have changed the unit at the device.
    Request(ECommunicationRequest::Read, Level);
    EXPECT_THAT(communication.TakeTransfers(), ElementsAre("read 10"));
    // Makes the unit look old by setting its time stamp back by 61, and the next read of Level
    // fetches it again.
    online.GetPrimitiveParameter(Unit).RenewTimeStamp(CParameterBase::GetCurrentTimeStamp() - 61);
    Request(ECommunicationRequest::Read, Level);
    EXPECT_THAT(communication.TakeTransfers(), ElementsAre("read 12", "read 10"));
    // Local has no command for reading. That is no failure: nothing is transferred and the frame
    // hears nothing.
    communication.ReadParameter(Local);
    EXPECT_THAT(communication.transfers, IsEmpty());
    EXPECT_EQ("258", Show(online, Level));
    EXPECT_THAT(frame->calls, IsEmpty());
}

TEST_F(CommunicationService, ReportsAFailureToLogAndFrame)
{
    frame->calls.clear();
    // Lets every transfer fail. The exception must reach the caller and the frame must be told as
    // well.
    communication.onTransfer = [] { throw CBaseException(HERE, _bstr_t(u"bus"), {}); };
    EXPECT_EQ("bus", FailureOf([&] { communication.ReadParameter(Quality); }));
    EXPECT_EQ("bus", FailureOf([&] { communication.WriteParameter(Level, true); }));
    // Reading Local does nothing, but writing it is an error, as the caller would otherwise
    // believe the value had been sent. An unknown id such as 4711 fails even when it is read.
    EXPECT_NE("", FailureOf([&] { communication.WriteParameter(Local, true); }));
    EXPECT_NE("", FailureOf([&] { communication.ReadParameter(4711); }));
    EXPECT_THAT(frame->calls,
        ElementsAre("OnErrorMessage SYS|COMMUNICATION_SERVICE_ERROR_READING_PARAM ##",
            "OnErrorMessage SYS|ERROR_WRITING_PARAM ##LEVEL", "OnErrorMessage SYS|ERROR_WRITING_PARAM ##",
            "OnErrorMessage SYS|##COMMUNICATION_SERVICE_PARAM_NOT_EXIST"));
    // The next request is not taken for a repetition.
    EXPECT_TRUE(communication.GetOptimizer()->IsReadNeeded(Quality));

    // What was written is not told as unwritten when only what depends on it cannot be read back.
    frame->calls.clear();
    // The transfer is noted before this handler runs, so the last entry is the current one. "write
    // 11" passes and the "read 16" that follows it fails.
    communication.onTransfer = [this] {
        if (communication.transfers.back().starts_with("read"))
            throw CBaseException(HERE, _bstr_t(u"bus"), {});
    };
    // The caller gets no exception, because the value is in the device; only the failed reading is
    // told.
    EXPECT_EQ("", FailureOf([&] { communication.RequestWrite(Level)->Send(); }));
    EXPECT_THAT(frame->calls, ElementsAre("OnErrorMessage SYS|COMMUNICATION_SERVICE_ERROR_READING_PARAM ##"));
}

TEST_F(CommunicationService, TellsAValueThatCouldNotBeTransferred)
{
    communication.hasAccess = false;
    // A queued request that lacks access stays quiet, while the direct calls below throw for the
    // same reason.
    Request(ECommunicationRequest::Read, Quality); // comes again
    EXPECT_THAT(frame->calls, IsEmpty());
    EXPECT_EQ("Request denied", FailureOf([&] { communication.ReadParameter(Quality); }));
    EXPECT_EQ("Request denied", FailureOf([&] { communication.WriteParameter(Quality, false); }));
    // The commands of a method have no parameter whose failure would be told.
    frame->calls.clear();
    EXPECT_EQ("Request denied", FailureOf([&] { communication.ExecuteReadCommand({ 10, 0 }); }));
    EXPECT_EQ("Request denied", FailureOf([&] { communication.ExecuteWriteCommand({ 11, 0 }, online); }));
    const char* const failure = "OnErrorMessage SYS|##DEVICE_COMMUNICATION_ERROR";
    EXPECT_THAT(frame->calls, ElementsAre(failure, failure));
}

// A user enters 3.5 and then 4.5 while reads bring the old value, 1, and news of the rest of the record.
TEST_F(CommunicationService, WritesWhatWasRequested)
{
    SetValue(online, Value, u"3.5");
    online.KeepEntry(Value, {});
    // Brings the device's 1, which must not overwrite the entry that still waits to be written.
    communication.ReadParameter(Value);
    const auto first = communication.RequestWrite(Value);
    // The float 1.0 followed by a new byte 0x41 for the rest of the record. The rest has to be
    // taken over, the value not.
    communication.records[14] = u"3F80000041";
    communication.ReadParameter(Value);
    EXPECT_EQ("3.50", Show(online, Value));
    SetValue(online, Value, u"4.5");
    auto second = communication.RequestWrite(Value);
    first->Send();
    // 0x40600000 is 3.5, the value at the time of the request, and not the 4.5 entered since. The
    // 0x41 of the rest has been kept.
    EXPECT_EQ(u"4060000041", communication.records[14]);
    communication.ReadParameter(Value);
    EXPECT_EQ("4.50", Show(online, Value)) << "still waits for its write";
    EXPECT_EQ(EWriteEnd::None, communication.GetWriteEnd(Value)) << "what ended was the first one";

    communication.hasAccess = false;
    frame->calls.clear();
    EXPECT_EQ("Request denied", FailureOf([&] { second->Send(); }));
    EXPECT_EQ(EWriteEnd::Refused, communication.GetWriteEnd(Value));
    // The refused 4.5 disappears, and the last value that the device is known to have takes its
    // place.
    EXPECT_EQ("3.50", Show(online, Value)) << "the device's own";
    communication.hasAccess = true;
    second = communication.RequestWrite(Value);
    // Dropping a request unsent counts as a failed write and is told to the frame, which makes the
    // second message below. Withdraw, in contrast, ends it silently.
    second.reset();
    EXPECT_THAT(frame->calls,
        ElementsAre("OnErrorMessage SYS|ERROR_WRITING_PARAM ##", "OnErrorMessage SYS|ERROR_WRITING_PARAM ##"));
    communication.ReadParameter(Value);
    EXPECT_EQ("3.50", Show(online, Value));
    frame->calls.clear();
    communication.RequestWrite(Value)->Withdraw();
    EXPECT_THAT(frame->calls, IsEmpty());

    // Nor does the next write to the record take along what the device did not get.
    communication.ReadParameter(Value);
    const auto former = online.GetPrimitiveParameter(Value).GetRawData();
    // A copy of the bytes, since SetValue changes the parameter they belong to. KeepEntry needs
    // them to put the former value back if the entry is not written.
    const std::vector<std::uint8_t> formerValue(former.begin(), former.end());
    SetValue(online, Value, u"5.5");
    online.KeepEntry(Value, formerValue);
    {
        auto own = communication.RequestWrite(Value);
        // This request covers the same record and so holds the 5.5 too. The entry may be taken
        // back only when the last request that has it is gone, not when the first one ends.
        const auto behind = communication.RequestWrite(Quality); // has the entry too
        own->Withdraw();
        own.reset();
        behind->Withdraw();
    }
    communication.RequestWrite(Quality)->Send();
    // Writing Quality sends the whole record. It must carry 3.5 again (0x40600000) and not the
    // withdrawn 5.5.
    EXPECT_EQ(u"4060000041", communication.records[14]);

    {
        const auto replaced = communication.RequestWrite(Value);
        // The temporary is dropped at the end of the line while an older request for the same
        // value still exists. Together they must lead to one message, not two.
        communication.RequestWrite(Value);
    }
    EXPECT_THAT(frame->calls, ElementsAre("OnErrorMessage SYS|ERROR_WRITING_PARAM ##"));
    frame->calls.clear();

    // What cannot be written keeps nothing, and is only told where a write would tell it.
    communication.RequestWrite(Fixed)->Send();
    EXPECT_THAT(frame->calls, IsEmpty());
    EXPECT_NE("", FailureOf([&] { communication.RequestWrite(Local)->Send(); }));
    EXPECT_NE("", FailureOf([&] { communication.RequestWrite(4711)->Send(); }));
    communication.GetCommandSelector().AddParameterCommand(Local, 4711, true);
    communication.hasAccess = false;
    EXPECT_NE("", FailureOf([&] { communication.RequestWrite(Local)->Send(); })) << "without its command";
}

// The record of Value holds settings that nobody has entered.
TEST_F(CommunicationService, WritesNoSettingThatNeitherUserNorDeviceHasSaid)
{
    std::vector<std::string> written;
    // Receives the values that a write has changed. Each becomes "id before after", so "3 1.00
    // 2.00" says that parameter 3 went from 1.00 to 2.00.
    communication.SetWrittenHandler([&](const std::vector<SWrittenValue>& values) {
        for (const auto& [parameterId, before, after] : values)
            written.push_back(std::to_string(parameterId) + " " + (before + u" " + after).ToUtf8());
    });
    const auto enter = [&](std::uint32_t parameterId, const _bstr_t& value) {
        const auto former = online.GetPrimitiveParameter(parameterId).GetRawData();
        const std::vector<std::uint8_t> formerValue(former.begin(), former.end());
        SetValue(online, parameterId, value);
        online.KeepEntry(parameterId, formerValue);
    };
    enter(Value, u"2");
    communication.RequestWrite(Value)->Send();
    // The rest of the record has not been read yet. It is fetched first, so that the write returns
    // the device's own byte 0x8E and not a default.
    EXPECT_THAT(communication.TakeTransfers(), ElementsAre("read 14", "write 15"));
    EXPECT_EQ(u"400000008E", communication.records[14]);
    EXPECT_THAT(std::exchange(written, {}), ElementsAre("3 1.00 2.00"));

    // One write takes both along, and each change is told once.
    enter(Value, u"3");
    enter(Quality, u"1");
    const auto first = communication.RequestWrite(Value);
    const auto second = communication.RequestWrite(Quality);
    first->Send();
    second->Send();
    EXPECT_THAT(communication.TakeTransfers(), ElementsAre("write 15"));
    // Quality lies in the upper six bits of the last byte and Limits in the lower two: 0x8E is
    // 142, or 35 * 4 + 2, hence the former quality 35. The second request finds its value already
    // written and sends nothing.
    EXPECT_THAT(std::exchange(written, {}), ElementsAre("3 2.00 3.00", "4 35 1"));

    communication.records[14] = u"4040000008"; // somebody else has changed the rest meanwhile
    // Makes the rest look old, so that the write reads it again. Otherwise it would send back the
    // former byte and undo the change to 0x08.
    for (const std::uint32_t parameterId : { Quality, Limits })
        online.GetPrimitiveParameter(parameterId).RenewTimeStamp(CParameterBase::GetCurrentTimeStamp() - 60);
    enter(Value, u"2");
    communication.RequestWrite(Value)->Send();
    EXPECT_THAT(communication.TakeTransfers(), ElementsAre("read 14", "write 15"));
    EXPECT_EQ(u"4000000008", communication.records[14]);
    written.clear();
    communication.ExecuteWriteCommand({ 15, 0 }, online); // of a method
    EXPECT_THAT(communication.TakeTransfers(), ElementsAre("write 15"));
    // A method's command writes the record as it stands, without reading ahead. No former value is
    // given, so the text between the two spaces is empty. The byte 0x08 gives quality 2 and limits
    // 0.
    EXPECT_THAT(std::exchange(written, {}), ElementsAre("3  2.00", "4  2", "5  0"));

    // From here on nothing is known of the record, so it must be read before a write. When that
    // read fails, "write 15" must not follow, and no change may be told.
    communication.ForgetReadValues(); // another device
    communication.onTransfer = [this] {
        if (communication.transfers.back() == "read 14")
            throw CBaseException(HERE, _bstr_t(u"bus"), {});
    };
    enter(Value, u"4");
    EXPECT_EQ("bus", FailureOf([&] { communication.RequestWrite(Value)->Send(); }));
    EXPECT_THAT(communication.TakeTransfers(), ElementsAre("read 14"));
    EXPECT_THAT(written, IsEmpty());
}

// Users act on it: only what was sent can have moved the valve.
TEST_F(CommunicationService, KnowsWhetherTheDeviceMayHaveTheValue)
{
    // Shows how the end follows from where it failed. If the read ahead fails, nothing was sent:
    // Refused. If the device answers the write with an error, it has not taken the value: Refused
    // as well. If the answer is missing or unreadable, the value may have arrived: Doubtful.
    const struct {
        std::string failing;
        std::uint16_t code;
        EWriteEnd end;
    } cases[] = {
        { "read 14", ErrorCode::NoResponse, EWriteEnd::Refused }, // the rest of the record
        { "write 15", ErrorCode::Dpv1Error, EWriteEnd::Refused },
        { "write 15", ErrorCode::NoResponse, EWriteEnd::Doubtful },
        { "write 15", ErrorCode::InvalidXmlFormat, EWriteEnd::Doubtful }, // an answer that nobody understands
        { "none", 0, EWriteEnd::Written },
    };
    for (const auto& [failing, code, end] : cases) {
        // Makes each case read the record first. Otherwise "read 14" would not occur, and the
        // first case could not fail.
        communication.ForgetReadValues();
        communication.onTransfer = [&] {
            if (communication.transfers.back() == failing)
                throw CBaseException(HERE, code, {});
        };
        FailureOf([&] { communication.RequestWrite(Value)->Send(); });
        EXPECT_EQ(end, communication.GetWriteEnd(Value)) << failing << " " << code;
    }

    // The last one was written. Another value of the device may forbid the next.
    online.GetPrimitiveParameter(Value).SetHandling(HandlingRead);
    communication.TakeTransfers();
    auto request = communication.RequestWrite(Value);
    // A new request clears the end of the former one, here Written, so that nobody takes the old
    // result for the new.
    EXPECT_EQ(EWriteEnd::None, communication.GetWriteEnd(Value));
    request->Send();
    EXPECT_EQ(EWriteEnd::Refused, communication.GetWriteEnd(Value));
    request = communication.RequestWrite(Value);
    request.reset();
    EXPECT_EQ(EWriteEnd::Refused, communication.GetWriteEnd(Value)) << "dropped";
    request = communication.RequestWrite(Value);
    request->Withdraw();
    EXPECT_EQ(EWriteEnd::Withdrawn, communication.GetWriteEnd(Value));
    EXPECT_THAT(communication.transfers, IsEmpty());
}

TEST_F(CommunicationService, RunsTheActionsOfAParameter)
{
    CRecordingOperations operations;
    online.GetPrimitiveParameter(Quality).SetPreReadAction(12);
    online.GetPrimitiveParameter(Limits).SetPreReadAction(13);
    // Without an executor the actions are passed over and the record is read as usual.
    communication.ReadParameter(Value); // nobody runs them yet
    EXPECT_THAT(communication.TakeTransfers(), ElementsAre("read 14"));
    communication.SetActionExecutor(&operations);
    // Value has no action itself, but its record also brings Quality and Limits, so the actions of
    // both run before the read. Their failure stops it: no "read 14" follows.
    EXPECT_EQ("Error executing action", FailureOf([&] { communication.ReadParameter(Value); }));
    EXPECT_THAT(operations.runs, ElementsAre("12 ", "13 "));
    EXPECT_THAT(communication.transfers, IsEmpty());
}

TEST_F(CommunicationService, QueuesOneReadForACommand)
{
    CCommunicationOptimizer& optimizer = *communication.GetOptimizer();
    // The question itself marks the command as pending. That is why Quality, which comes with the
    // same command, needs no read of its own in the next line.
    EXPECT_TRUE(optimizer.IsReadNeeded(Value));
    EXPECT_FALSE(optimizer.IsReadNeeded(Quality));
    communication.ReadParameter(Value);
    EXPECT_TRUE(optimizer.IsReadNeeded(Quality)) << "what has arrived may be read again";
    // Value is left out because Quality already brings its record. The selection neither looks at
    // what is pending nor marks anything: Quality is chosen although the line above has marked it,
    // and Name is still needed afterwards.
    EXPECT_THAT(optimizer.SelectReads({ Quality, Name, Value }), ElementsAre(Quality, Name));
    EXPECT_TRUE(optimizer.IsReadNeeded(Name)) << "a view still needs it";
    // Releases the command through any of its parameters: naming Limits makes Value readable
    // again.
    optimizer.InvalidateCommand(Limits);
    EXPECT_TRUE(optimizer.IsReadNeeded(Value));
    optimizer.Clear();
    EXPECT_TRUE(optimizer.IsReadNeeded(Value));
    EXPECT_FALSE(optimizer.IsReadNeeded(Local));
}

TEST_F(CommunicationService, WorksWithoutOptimizer)
{
    // A null optimizer is allowed. What depends on Level is still read back after the write.
    communication.SetOptimizer(nullptr);
    communication.WriteParameter(Level, true);
    EXPECT_THAT(communication.transfers, ElementsAre("write 11", "read 16"));
}

}
