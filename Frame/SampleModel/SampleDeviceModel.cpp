/*
 * Sets up the device model of a simulated positioner: its parameters, the bus commands that carry
 * them, one method and the menus of two controls. The constructor starts it all by Initialize, and
 * the Callback_ methods each build one layer from layers that stand already: the identification
 * needs the communication, the method environment needs both, and the initializers need the
 * operations. The ids of EParameter tie everything together, since the stores, commands, menus and
 * transfer services know a value by its id alone. One initializer fills the online and the offline
 * store, so that both hold the same parameters.
 */
#include "Frame/SampleModel/SampleDeviceModel.h"

#include "DTM/Foundation/Failures/FailureFrames.h"
#include "DTM/Foundation/Text/LanguageSupport.h"
#include "DTM/Foundation/Text/StringUtilities.h"
#include "DTM/Framework/Controls/UIManager.h"
#include "DTM/Framework/Object/DTMBase.h"
#include "DeviceModel/Documentation/DocumentationService.h"
#include "DeviceModel/Methods/MethodEnvironment.h"
#include "DeviceModel/Methods/MethodStore.h"
#include "DeviceModel/Methods/Operations.h"
#include "DeviceModel/Methods/ProfibusMethodBase.h"
#include "DeviceModel/Parameters/ParameterFactory.h"
#include "DeviceModel/Parameters/UpdaterBase.h"
#include "DeviceModel/Profibus/ProfibusCommandBlock.h"
#include "DeviceModel/Profibus/ProfibusCommunicationService.h"
#include "DeviceModel/Services/ExportService.h"
#include "DeviceModel/Services/IdentificationService.h"
#include "DeviceModel/Services/ObserveService.h"
#include "DeviceModel/Services/OnlineConsistencyService.h"
#include "DeviceModel/Services/TransferServices.h"
#include "DeviceModel/UIDescription/MenuBuilder.h"

using namespace Sample;

namespace {

constexpr std::int32_t AdjustDeadBandId = 500;

// The texts of the sample are their own keys.
const OLECHAR* MakeKey(const OLECHAR* text)
{
    // Only string literals are passed in, so the returned pointer stays good for as long as the
    // program runs.
    GetLanguageSupport().AddText(text, text);
    return text;
}

// Position and Feedback get an updater each, because the difference depends on both. It works in
// the store that its parameter belongs to, so the online and the offline deviation stay apart.
class CDeviationUpdater final : public CUpdaterBase {
public:
    using CUpdaterBase::CUpdaterBase;

    void Update() override
    {
        const auto read = [this](EParameter parameter) {
            return m_store.GetPrimitiveParameter(parameter).GetValueWrapper().GetFloat();
        };
        // The sign is kept: position 40 and feedback 37.5 give 2.5, position 40 and feedback 42
        // give -2.
        m_store.GetPrimitiveParameter(Deviation).GetValueWrapper().SetFloat(read(Position) - read(Feedback));
    }
};

// Runs once for each store, and whenever the method environment asks for one through
// createParameterInitializer. A parameter added here also needs a label below and, if the device
// holds it, a place in AddCommands.
class CSampleParameterInitializer final : public CParameterInitializerBase {
public:
    using CParameterInitializerBase::CParameterInitializerBase;

    void Initialize() override
    {
        // HandlingRead does more than describe the value: AddCommands looks at it and makes no
        // write command for such a parameter.
        AddNumber(Manufacturer, u"Manufacturer", EUInt16).SetHandling(HandlingRead);
        AddText(DeviceType, u"DeviceType", 16).SetHandling(HandlingRead);
        AddText(Tag, u"Tag", 32);
        AddText(InstallationDate, u"InstallationDate", 16);
        // Each value is a bit of its own, so both failures can be present at once: 0x03000000
        // holds the two of them.
        CBitEnumParameter* diagnosis = m_factory.CreateBitEnumParameter(Diagnosis, u"Diagnosis", EBitEnum32);
        diagnosis->AddPossibleValue(0x01000000, MakeKey(u"Electronics failed"), {});
        diagnosis->AddPossibleValue(0x02000000, MakeKey(u"Mechanics failed"), {});
        diagnosis->SetHandling(HandlingRead);
        // Not marked as HandlingRead like the diagnosis above, but left out of the upload and
        // download lists in Callback_RunInitializers.
        CEnumParameter* writeLocking = m_factory.CreateEnumParameter(WriteLocking, u"WriteLocking", EEnum16);
        writeLocking->AddPossibleValue(0, MakeKey(u"Locked"), {});
        writeLocking->AddPossibleValue(2457, MakeKey(u"Open"), {});

        AddPercentage(DeadBand, u"DeadBand").AddRange(0, 10);
        // The two values that the deviation is worked out from are set up alike: read only,
        // refreshing, and with an updater that the parameter takes over.
        for (const auto& [parameterId, name] : { std::pair(Position, u"Position"), std::pair(Feedback, u"Feedback") }) {
            CNumericParameter& value = AddPercentage(parameterId, name);
            value.SetHandling(HandlingRead);
            value.SetRefreshing(true);
            value.AddUpdater(std::make_unique<CDeviationUpdater>(m_store, m_operations));
        }
        AddNumber(PositionQuality, u"PositionQuality", EUInt8).SetHandling(HandlingRead);
        AddNumber(PositionLimits, u"PositionLimits", EUInt8).SetHandling(HandlingRead);
        AddNumber(FeedbackStatus, u"FeedbackStatus", EUInt8).SetHandling(HandlingRead);
        // No command brings this value from the device; it comes from CDeviationUpdater. That
        // looks it up by id when it runs, so it may be created after the updaters.
        AddPercentage(Deviation, u"Deviation").SetHandling(HandlingRead);

        CEnumParameter* mode = m_factory.CreateEnumParameter(Mode, u"Mode", EEnum8);
        mode->AddPossibleValue(8, MakeKey(u"Automatic"), {});
        mode->AddPossibleValue(16, MakeKey(u"Manual"), {});
        mode->AddPossibleValue(128, MakeKey(u"Out of service"), {});
        // The default must be set before it is applied. After that the mode is Automatic in a
        // store that has read nothing yet.
        mode->SetDefaultValue(8);
        mode->ApplyDefault();

        // The names given above are for the program, these labels for the user. All fourteen
        // parameters are listed.
        const struct {
            EParameter parameter;
            const OLECHAR* label;
        } labels[] = {
            { Manufacturer, u"Manufacturer" },
            { DeviceType, u"Device type" },
            { Tag, u"Tag" },
            { InstallationDate, u"Installation date" },
            { Diagnosis, u"Diagnosis" },
            { WriteLocking, u"Write locking" },
            { DeadBand, u"Dead band" },
            { Position, u"Position" },
            { PositionQuality, u"Quality of the position" },
            { PositionLimits, u"Limits of the position" },
            { Feedback, u"Feedback" },
            { FeedbackStatus, u"Status of the feedback" },
            { Deviation, u"Deviation" },
            { Mode, u"Mode" },
        };
        // The result of GetParameter is used unchecked, so this loop has to follow the creation of
        // every parameter in the table.
        for (const auto& [parameter, label] : labels)
            m_store.GetParameter(parameter)->SetLabel(MakeKey(label));
    }

private:
    CNumericParameter& AddNumber(EParameter parameter, const OLECHAR* name, EValueType type)
    {
        return *m_factory.CreateNumericParameter(parameter, name, type);
    }
    CNumericParameter& AddPercentage(EParameter parameter, const OLECHAR* name)
    {
        // A percentage is a float with a unit; the caller adds range, handling and updaters
        // through the reference it gets back.
        CNumericParameter& number = AddNumber(parameter, name, EFloat);
        number.SetUnit(MakeKey(u"%"));
        return number;
    }
    CStringParameter& AddText(EParameter parameter, const OLECHAR* name, std::uint32_t length)
    {
        return *m_factory.CreateStringParameter(parameter, name, EAscii, length);
    }

    // Built from the members of the base, which are complete before it. The services are null for
    // the offline store.
    CParameterFactory m_factory { m_store, m_commonServices };
};

// Asks the user for the dead band, then writes it to the device.
class CAdjustDeadBand final : public CPROFIBUSMethodBase {
public:
    explicit CAdjustDeadBand(CMethodEnvironment& environment)
        : CPROFIBUSMethodBase(environment, AdjustDeadBandId, AdjustDeadBand, MakeKey(u"Adjust the dead band"),
            MakeKey(u"The dead band keeps the valve from moving all the time."), true)
    {
        // DoExecute only puts the new value into the method's own reach. Ending with Send is what
        // passes it on to the device.
        m_builtIns.SetMethodEnd(EMethodEnd::Send);
    }

private:
    _bstr_t DoExecute(const _bstr_t&, IMethod*) override
    {
        // Without a value the method aborts instead of returning, so it doesn't reach its regular
        // end and the sending that goes with it.
        if (!m_builtIns.GetDevVarValue(u"How far may the valve be from its position?", DeadBand))
            ThrowAbort();
        return {};
    }
};

// Keeps references only: the communication layer and the online store must outlive it.
class CSampleIdentification final : public IIdentificationService {
public:
    CSampleIdentification(ICommunication& communication, const IVirtualMemory& online)
        : m_communication(communication)
        , m_online(online)
    {
    }

    bool ReadIdentificationData() override
    {
        // The reads come first because the comparisons look at the online store that they fill. If
        // a read fails, the chain ends there, and values left from an earlier connection can't
        // pass for the present device. The type is compared without the blanks at its end, so "Y6
        // PA   " matches, while a blank in front of it would not.
        return LogFailureOf({}, HERE,
                   [&] {
                       m_communication.ReadParameter(Manufacturer);
                       m_communication.ReadParameter(DeviceType);
                   })
            && m_online.GetPrimitiveParameter(Manufacturer).GetDisplayValue() == u"155"
            && CStringUtilities::TrimRight(m_online.GetPrimitiveParameter(DeviceType).GetDisplayValue()) == u"Y6 PA";
    }

private:
    ICommunication& m_communication;
    const IVirtualMemory& m_online;
};

}

CSampleDeviceModel::CSampleDeviceModel(CDTMBase& dtm, CProfibusPAUtilities& device)
    : CDeviceModelBase(dtm)
    , m_device(device)
{
    // Called here and not by the base constructor, from which virtual calls would not reach the
    // overrides of this class. The reference to the device must also be bound before the
    // communication layer takes its address.
    Initialize(EUIServiceKind::Menus, OfflineControl, OnlineControl);
}

void CSampleDeviceModel::Callback_CreateCommunicationLayer()
{
    m_communication = std::make_unique<CProfibusCommunicationService>(
        m_parameters, *m_commonServices, m_dtm, m_dtm, &m_dtm.GetUIManager());
    // The device is lent, not handed over; it belongs to whoever made this model.
    m_communication->AddDeviceCommunication(&m_device);
}

void CSampleDeviceModel::Callback_CreateIdentificationService()
{
    // Both pointers are dereferenced, so the communication layer and the online store must exist
    // by now.
    m_identificationService = std::make_unique<CSampleIdentification>(*m_communication, *m_onlineStore);
}

void CSampleDeviceModel::Callback_CreateMethodLayer()
{
    m_methodEnvironment = std::make_unique<CMethodEnvironment>(
        m_dtm.GetUIManager(), m_parameters, m_communication.get(), *m_commonServices, m_identificationService.get());
    // The environment gets a recipe instead of a finished initializer: it can give any store the
    // same parameters as the two stores of the model.
    m_methodEnvironment->createParameterInitializer
        = [](IVirtualMemory& store, ICommonServices* commonServices, IOperations* operations) {
              return std::make_unique<CSampleParameterInitializer>(store, commonServices, operations);
          };
    m_operations = std::make_unique<COperations>(*m_methodEnvironment);
    // The id is given twice, here and in the constructor of the method; both use the one constant,
    // so they can't differ.
    m_methodEnvironment->GetMethodStore().AddMethod(
        AdjustDeadBandId, std::make_unique<CAdjustDeadBand>(*m_methodEnvironment));
    // The communication layer is older than the operations, which need it through the environment.
    // So it can't get them when it is made and is told of them here.
    m_communication->SetActionExecutor(m_operations.get());
}

void CSampleDeviceModel::Callback_CreateExportService()
{
    m_exportService
        = std::make_unique<CExportServiceBase>(*m_commonServices, m_parameters, m_auditService.get(), m_dtm);
    // Only the dead band goes into the parameter document that CSampleDtm::Callback_FillParameters
    // writes.
    m_exportService->AddExportedVariable(DeadBand);
}

void CSampleDeviceModel::Callback_RunInitializers()
{
    // The stores are filled before AddCommands, which asks the online store for the name and the
    // handling of each place's first parameter. The offline store gets no common services.
    CSampleParameterInitializer(*m_onlineStore, m_commonServices.get(), m_operations.get()).Initialize();
    CSampleParameterInitializer(*m_offlineStore, nullptr, m_operations.get()).Initialize();
    AddCommands();
    AddMenus();
    // These four are what an upload or download carries. Measured values, diagnosis and
    // identification are read only and have no business in a data set.
    for (const EParameter parameter : { Tag, InstallationDate, DeadBand, Mode }) {
        m_uploadService->AddParameter(parameter);
        m_downloadService->AddParameter(parameter);
    }
}

void CSampleDeviceModel::AddCommands()
{
    // The numbers run on, 40000, 40001 and 40002. They are keys: a command names its block by the
    // same number under which the block store knows it.
    enum EBlock : std::uint32_t { Physical = 40000, Positioner, Output };

    // A cast of a reference throws when the service is of another type, so nothing after it needs
    // a check.
    auto& communication = dynamic_cast<CProfibusCommunicationService&>(*m_communication);
    communication.GetBlockStore().AddBlock({ EPABlockType::PhysicalBlock, 1 }, Physical);
    communication.GetBlockStore().AddBlock({ EPABlockType::TransducerBlock, 1 }, Positioner);
    communication.GetBlockStore().AddBlock({ EPABlockType::FunctionBlock, 1 }, Output);

    // Each place in the device has a command to read it and, unless all in it is read only, one to write it.
    const struct {
        EBlock block;
        std::uint8_t index;
        // Several items share one answer of the device. PositionQuality and PositionLimits even
        // share a byte, by masks that don't overlap: of 0x83, the bits 0x80 belong to the first
        // and 0x03 to the second.
        std::vector<CTransactionItem> items;
    } places[] = {
        { Physical, 2, { { Tag } } },
        { Physical, 10, { { Manufacturer } } },
        { Physical, 11, { { DeviceType } } },
        { Physical, 13, { { Diagnosis } } },
        { Physical, 18, { { WriteLocking } } },
        { Physical, 22, { { InstallationDate } } },
        { Positioner, 22, { { DeadBand } } },
        { Positioner, 57, { { Position }, { PositionQuality, 0xFC, 1 }, { PositionLimits, 0x03, 1 } } },
        { Positioner, 58, { { Feedback }, { FeedbackStatus } } },
        { Output, 5, { { Mode } } },
    };
    // Counted up before each use, so the first command is 101. The tag takes 101 for reading and
    // 102 for writing, the manufacturer, read only, just 103. A place put in between shifts all
    // ids after it.
    std::int32_t commandId = 100;
    for (const auto& [block, index, items] : places) {
        for (const bool writes : { false, true }) {
            // Only the first item is asked, so all items of one place must have the same handling.
            // Skipping happens before the id is counted up and leaves no gap.
            if (writes && m_onlineStore->GetPrimitiveParameter(items[0].parameterId).GetHandling() == HandlingRead)
                continue;
            // The first item also gives the name, such as ReadPosition for the place that holds
            // quality and limits too.
            const _bstr_t name
                = (writes ? u"Write" : u"Read") + m_onlineStore->GetParameter(items[0].parameterId)->GetName();
            auto command = std::make_unique<CProfibusCommandBlock>(++commandId, name, block, index, writes);
            for (const CTransactionItem& item : items) {
                writes ? command->AddWriteItem(item) : command->AddReadItem(item);
                // Each item is registered with the same command: a wish for the quality alone
                // leads to the command that brings all three.
                communication.GetCommandSelector().AddParameterCommand(item.parameterId, commandId, writes);
            }
            // Comes last, since the command is given away here and the pointer is empty
            // afterwards.
            communication.GetCommandAssembler().ForwardToCommandStore(std::move(command), commandId);
        }
    }
}

void CSampleDeviceModel::AddMenus()
{
    auto& menus = dynamic_cast<IMenuBuilder&>(*m_uiService);
    // Both controls get the same positioner menu. The builder adds to what was opened last, so the
    // root item comes first, and EndSubMenu must close what AddMenuItem has opened.
    for (const OLECHAR* control : { OfflineControl, OnlineControl }) {
        menus.CreateRootItem(control, false);
        menus.AddMenuItem(PositionerView, u"PositionerMenu", u"Positioner", true, -1);
        for (const EParameter parameter : { Tag, Mode, DeadBand })
            menus.AddParameterControl(parameter, true, false, false, -1);
        // Compares pointers, not texts, which works because the list holds these very constants.
        // The bar and the method button make sense only with a device at hand.
        if (control == OnlineControl) {
            menus.AddFloatBarControl(Position, true, true);
            menus.AddLabelButtonControl(AdjustDeadBand, true);
        }
        menus.EndSubMenu();
    }
}
