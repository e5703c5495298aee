#pragma once

#include "DeviceModel/Commands/CommandStore.h"
#include "DeviceModel/Parameters/Parameters.h"
#include "DeviceModel/Services/CommunicationService.h"
#include "Tests/DeviceModel/Parameters/ParameterFixture.h"
#include "Tests/Framework/FrameFixture.h"

#include <gmock/gmock.h>

#include <functional>
#include <map>
#include <string>
#include <vector>

// A device whose records are here, by their read command; a write command is one higher.
class CTestCommunication final : public CCommunicationService {
public:
    CTestCommunication(
        IParameters& parameters, ICommonServices& commonServices, IDTMNotification& frame, IUINotification* controls)
        : CCommunicationService(parameters, commonServices, frame, controls)
    {
    }

    std::map<std::int32_t, _bstr_t> records;
    std::vector<std::string> transfers; // such as "read 10"
    std::function<void()> onTransfer; // in the middle of one; may throw
    bool hasAccess = true;

    void AddDeviceCommunication(CProfibusPAUtilities*) override { }
    std::vector<std::string> TakeTransfers() { return std::exchange(transfers, {}); }

private:
    ETransfer TransferReadCommand(const CCommandIdentifier& command) override
    {
        ExecutePreReadActions(
            *GetCommandAssembler().GetCommandStore().FindCommand(command.commandId)->GetTransaction(0));
        if (!Begin("read ", command))
            return ETransfer::NothingMoved;
        GetCommandAssembler().DisassembleReadData(command, records[command.commandId]);
        return ETransfer::Done;
    }
    ETransfer TransferWriteCommand(const CCommandIdentifier& command, const RecordSource& getRecord) override
    {
        const _bstr_t record = getRecord();
        if (record.empty() || !Begin("write ", command))
            return ETransfer::NothingMoved;
        records[command.commandId - 1] = record;
        return ETransfer::Done;
    }
    bool Begin(const char* direction, const CCommandIdentifier& command)
    {
        transfers.push_back(direction + std::to_string(command.commandId));
        if (onTransfer)
            onTransfer();
        return hasAccess;
    }
};

enum EParameter : std::uint32_t {
    Level = 1, // in Unit; Name depends on it
    Unit,
    Value, // these three share a command
    Quality,
    Limits,
    Name,
    Hidden,
    Fixed, // cannot be written
    Local, // has no command
    AccessCode = 99
};

// Both stores of a small device model, and its commands.
class CServiceTest : public FrameFixture {
protected:
    CServiceTest()
    {
        parameters.AddVirtualMemory(online, OnlineStoreId);
        parameters.AddVirtualMemory(offline, OfflineStoreId);
        for (CVirtualMemory* store : { &online, &offline })
            CreateParameters(*store);
        parameters.SelectVirtualMemory(OnlineStoreId);
        AddCommands(10, { { Level } });
        AddCommands(12, { { Unit } });
        AddCommands(14, { { Value }, { Quality, 0xFC, 1 }, { Limits, 0x03, 1 } });
        AddCommands(16, { { Name } });
        AddCommands(18, { { Hidden } });
        AddCommands(20, { { Fixed } });
        communication.records = { { 10, u"0102" }, { 12, u"01" }, { 14, u"3F8000008E" }, { 16, u"414200" },
            { 18, u"05" }, { 20, u"07" } };
        for (const OLECHAR* key : { u"COMMUNICATION_SERVICE_ERROR_READING_PARAM", u"ERROR_WRITING_PARAM",
                 u"UPLOAD_SERVICE_ERROR_READING_PARAM" })
            GetLanguageSupport().AddText(key, _bstr_t(key) + u" %s");
    }
    ~CServiceTest() override { GetLanguageSupport().Clear(); }
    void SetUp() override
    {
        FrameFixture::SetUp();
        offline.BeginEdit();
    }

    void CreateParameters(CVirtualMemory& store)
    {
        CParameterFactory factory(store, &services);
        CNumericParameter* level = factory.CreateNumericParameter(Level, u"level", EUInt16);
        CEnumParameter* unit = factory.CreateEnumParameter(Unit, u"unit", EEnum8);
        unit->AddPossibleValue(0, u"mm", {});
        unit->AddPossibleValue(1, u"inch", {});
        factory.CreateNumericParameter(Value, u"value", EFloat);
        factory.CreateNumericParameter(Quality, u"quality", EUInt8);
        factory.CreateNumericParameter(Limits, u"limits", EUInt8);
        CStringParameter* name = factory.CreateStringParameter(Name, u"name", EAscii, 3);
        factory.CreateNumericParameter(Hidden, u"hidden", EUInt8)->SetVisible(false);
        factory.CreateNumericParameter(Fixed, u"fixed", EUInt8)->SetHandling(HandlingRead);
        factory.CreateNumericParameter(Local, u"local", EUInt8);
        factory.CreateNumericParameter(AccessCode, u"code", EUInt16);
        level->SetLabel(u"LEVEL");
        level->SetUnitParameter(unit);
        level->AddDependentParameter(name);
    }

    // One command to read the items, and one to write them.
    void AddCommands(std::int32_t readCommandId, const std::vector<CTransactionItem>& items)
    {
        for (const bool writes : { false, true }) {
            const std::int32_t commandId = readCommandId + writes;
            auto command = std::make_unique<CCommand>(_bstr_t(u"command ") + CConversions::ToString(commandId));
            command->AddTransaction();
            for (const CTransactionItem& item : items) {
                writes ? command->AddWriteItem(item) : command->AddReadItem(item);
                communication.GetCommandSelector().AddParameterCommand(item.parameterId, commandId, writes);
            }
            communication.GetCommandAssembler().ForwardToCommandStore(std::move(command), commandId);
        }
    }

    // As users see it.
    static std::string Show(const IVirtualMemory& store, std::uint32_t parameterId)
    {
        return store.GetPrimitiveParameter(parameterId).GetDisplayValue().ToUtf8();
    }
    static void SetValue(const IVirtualMemory& store, std::uint32_t parameterId, const _bstr_t& text)
    {
        _bstr_t message;
        ASSERT_TRUE(store.GetPrimitiveParameter(parameterId).SetFromEngineeringValue(text, message)) << message;
    }

    CRecordingServices services;
    CParameters parameters;
    CVirtualMemory online { nullptr, services, u"OnlineParameters", true };
    CVirtualMemory offline { nullptr, services, u"OfflineParameters", false };
    CTestCommunication communication { parameters, services, *dtm, &services };
};

using testing::ElementsAre;
using testing::IsEmpty;
