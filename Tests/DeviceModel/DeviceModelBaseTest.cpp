/*
 * Starts up a device model whose creation callbacks write down their names, and checks the order
 * of the steps, the objects they leave behind and the messages sent when one of them throws. The
 * test model creates small real or simulated parts where later steps need them and merely notes
 * the others. Its updaters add entries to the same list, which shows when they run in relation to
 * the initializers.
 */
#include "DeviceModel/DeviceModelBase.h"
#include "DTM/Foundation/Text/LanguageSupport.h"
#include "DTM/Framework/Controls/UIManager.h"
#include "DeviceModel/Documentation/DocumentationService.h"
#include "DeviceModel/Methods/MethodEnvironment.h"
#include "DeviceModel/Methods/Operations.h"
#include "DeviceModel/Parameters/ParameterFactory.h"
#include "DeviceModel/Parameters/UpdaterBase.h"
#include "DeviceModel/Services/ExportService.h"
#include "DeviceModel/Services/IdentificationService.h"
#include "DeviceModel/Services/ObserveService.h"
#include "DeviceModel/Services/OnlineConsistencyService.h"
#include "DeviceModel/Services/TransferServices.h"
#include "DeviceModel/UIDescription/UIService.h"
#include "Tests/DeviceModel/Services/ServiceFixture.h"

namespace {

using Texts = std::vector<std::string>;

// Notes what it is asked to create; the step that is to fail throws.
class CTestModel final : public CDeviceModelBase {
public:
    CTestModel(CDTMBase& dtm, std::string failingStep = {})
        : CDeviceModelBase(dtm)
        , failing(std::move(failingStep))
    {
    }

    using CDeviceModelBase::Initialize;
    // Valid only once the methods step has run, since the environment is created there.
    CMethodEnvironment& GetMethodEnvironment() { return *m_methodEnvironment; }

    Texts steps;
    bool hasMenuBuilder = false; // when the updaters ran

private:
    // Writes the name of its store into the model's list when it runs. It refers to the model that
    // owns the stores, so it must not outlive it.
    struct CUpdater final : CUpdaterBase {
        CUpdater(IVirtualMemory& store, CTestModel& owner)
            : CUpdaterBase(store, nullptr)
            , model(owner)
        {
        }
        void Update() override
        {
            model.steps.push_back("update " + m_store.GetName().ToUtf8());
            // Overwritten by each run, so the tests see what the last updater found.
            model.hasMenuBuilder = m_menuBuilder != nullptr;
        }
        CTestModel& model;
    };

    void Step(const std::string& name)
    {
        // The name is noted before the throw, so a failing step is the last entry of the list. The
        // failure test relies on this.
        steps.push_back(name);
        if (name == failing)
            throw std::runtime_error("no " + name);
    }
    void Callback_CreateCommunicationLayer() override
    {
        Step("communication");
        // Created here because the transfers and methods steps use it later.
        m_communication = std::make_unique<CTestCommunication>(m_parameters, *m_commonServices, m_dtm, nullptr);
    }
    void Callback_CreateIdentificationService() override { Step("identification"); }
    void Callback_CreateUpDownLoadServices(const CUpDownLoadEnvironment& environment) override
    {
        Step("transfers");
        // The environment for the transfer services must refer to the very object made in the
        // communication step.
        EXPECT_EQ(m_communication.get(), environment.communication);
        CDeviceModelBase::Callback_CreateUpDownLoadServices(environment);
    }
    void Callback_CreateMethodLayer() override
    {
        Step("methods");
        // The operations take a reference to the environment, so it has to be created first.
        m_methodEnvironment = std::make_unique<CMethodEnvironment>(
            m_dtm.GetUIManager(), m_parameters, m_communication.get(), *m_commonServices, nullptr);
        m_operations = std::make_unique<COperations>(*m_methodEnvironment);
    }
    void Callback_CreateExportService() override { Step("export"); }
    void Callback_UIServiceCreated() override { Step("controls"); }
    void Callback_RunInitializers() override
    {
        Step("initializers");
        // The parameters are created for the online store first, yet the expected list has the
        // offline update first. The order of the updates therefore comes from the initialization,
        // not from this loop. Adding an updater does not run it either: the updates follow the
        // initializers step.
        for (CVirtualMemory* store : { m_onlineStore.get(), m_offlineStore.get() })
            CParameterFactory(*store, nullptr)
                .CreateNumericParameter(1, u"level", EUInt8)
                ->AddUpdater(std::make_unique<CUpdater>(*store, *this));
    }

    std::string failing;
};

class DeviceModelBase : public FrameFixture { };

TEST_F(DeviceModelBase, CreatesItsPartsInOrder)
{
    CTestModel model(*dtm);
    model.Initialize(EUIServiceKind::Menus, u"Offline", u"Online");
    EXPECT_EQ((Texts { "communication", "identification", "transfers", "methods", "export", "controls", "initializers",
                  "update OfflineParameters", "update OnlineParameters" }),
        model.steps);
    EXPECT_TRUE(model.hasMenuBuilder);
    // The test model hands neither the operations nor the UI service to the constructor of the
    // method environment, so both pointers must have been filled in by the end of Initialize.
    EXPECT_EQ(model.GetOperations(), model.GetMethodEnvironment().operations);
    EXPECT_EQ(model.GetUIService(), model.GetMethodEnvironment().uiService);

    IParameters& parameters = model.GetParameters();
    EXPECT_EQ(OnlineStoreId, parameters.GetSelectedVirtualMemoryId());
    IVirtualMemory& offline = parameters.GetVirtualMemory(OfflineStoreId);
    EXPECT_EQ(std::vector<_bstr_t> { u"Offline" }, offline.GetNotificationTargets());
    // Its edits wait until they are applied.
    offline.GetPrimitiveParameter(1).GetValueWrapper().SetUInt8(7);
    // The offline store is already in edit mode, so the 7 counts as a pending change. The online
    // store has no edit that could be reset.
    EXPECT_TRUE(offline.GetBufferAdministration().HasChanges());
    EXPECT_FALSE(parameters.GetVirtualMemory(OnlineStoreId).GetBufferAdministration().ResetEdit());
}

TEST_F(DeviceModelBase, NeedsNoControls)
{
    CTestModel model(*dtm);
    // Without controls there is no UI service and no menu builder for the updaters, but the
    // consistency service is still created.
    model.Initialize(EUIServiceKind::None, u"Offline", u"Online");
    EXPECT_EQ(nullptr, model.GetUIService());
    EXPECT_FALSE(model.hasMenuBuilder);
    EXPECT_NE(nullptr, model.GetOnlineConsistencyService());
}

TEST_F(DeviceModelBase, TellsTheFrameWhyItIsNotThere)
{
    // A failure in the methods or export step is reported twice, first for the step and then for
    // the model as a whole; the other steps listed lead to the closing message alone.
    const struct {
        std::string step;
        std::size_t messages; // of the step and of the whole
    } cases[]
        = { { "communication", 1 }, { "transfers", 1 }, { "methods", 2 }, { "export", 2 }, { "initializers", 1 } };
    for (const auto& item : cases) {
        // The frame is shared by the cases, so the calls of the one before have to go.
        frame->calls.clear();
        CTestModel model(*dtm, item.step);
        // The step throws a runtime_error, which Initialize passes on as a CBaseException.
        EXPECT_THROW(model.Initialize(EUIServiceKind::Menus, u"Offline", u"Online"), CBaseException) << item.step;
        // This has to be an ASSERT: with no calls recorded, the back() below would be undefined.
        ASSERT_EQ(item.messages, frame->calls.size()) << item.step;
        EXPECT_EQ("OnErrorMessage SYS|##ERROR_CREATING_DEVICE_MODEL", frame->calls.back());
        EXPECT_EQ(item.step, model.steps.back());
    }
}

}
