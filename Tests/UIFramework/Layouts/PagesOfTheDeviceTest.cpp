/*
 * Builds the pages that a device model describes and searches them for flaws in their layout. A
 * sample DTM is opened, connected to a simulated positioner and uploaded before each test, so the
 * pages have values to show. Show then takes a layout and its data through the controller to a
 * finished page, checks it and saves a picture if a name is given. The tests send the menu pages
 * in two languages and the pages of methods along this path.
 */
#include "DTM/Documents/UserInfo.h"
#include "DTM/Foundation/Paths.h"
#include "DTM/Foundation/Text/LanguageSupport.h"
#include "DTMSpecific/Menus/MenuTables.h"
#include "DTMSpecific/Parameters/ParameterIds.h"
#include "DTMSpecific/Y6DeviceModel.h"
#include "DeviceModel/Methods/BuiltIns/MethodPage.h"
#include "DeviceModel/Parameters/ParameterStore.h"
#include "DeviceModel/UIDescription/UIService.h"
#include "Frame/FrameContainer.h"
#include "Frame/Positioner/SimulatedPositioner.h"
#include "Frame/SampleModel/SampleDtm.h"
#include "Tests/UIFramework/Control/FakeController.h"
#include "Tests/UIFramework/PageFlaws.h"
#include "Tests/UIFramework/Picture.h"
#include "UIFramework/Layouts/LayoutDescriptionReader.h"

#include <gtest/gtest.h>

#include <algorithm>

namespace {

// Handed to the sample DTM as its way to create the model, which must be initialised before it is
// returned. The second menu table goes in first; the first table is the one read from the online
// store below.
std::unique_ptr<CDeviceModelBase> CreateModel(CDTMBase& owner, CProfibusPAUtilities& device)
{
    auto model = std::make_unique<CProfibusY6DeviceModel>(owner, device);
    model->InitializeModel(GetMenuTables()[1].progId, GetMenuTables()[0].progId);
    return model;
}

// Checks the page as a whole and then each direct child as if it were a page.
QStringList FindFlawsOfFields(const QWidget& page)
{
    QStringList flaws = FindPageFlaws(page);
    for (const QWidget* field : page.findChildren<QWidget*>(Qt::FindDirectChildrenOnly))
        flaws += FindPageFlaws(*field);
    return flaws;
}

// The pages that the DTM of the device describes, with the values of the simulated positioner.
class PagesOfTheDeviceThreads : public testing::Test {
protected:
    void SetUp() override
    {
        // The order matters: the DTM is opened, then connected, and the upload needs that
        // connection. A failed assertion here keeps the test body from running.
        ASSERT_TRUE(dtm.Open(MakeObject<CFrameContainer>(), u"FV 7"));
        ASSERT_TRUE(dtm.Connect(positioner.GetCommunication()));
        ASSERT_TRUE(dtm.RequestUpload(u"U") && dtm.Finish());
    }
    // The language is set outside the fixture and would otherwise carry over into the next test.
    void TearDown() override { GetLanguageSupport().Clear(); }

    static void SetLanguage(const _bstr_t& language)
    {
        GetLanguageSupport().SetLanguageFromFile(GetModuleFolder() + u"NLS\\Language.xml", language, false);
    }
    void Show(std::int32_t viewId, const _bstr_t& layout, const _bstr_t& data, const QString& picture)
    {
        // The layout creates the view and the data fills it, so the view is fetched after both. A
        // pointer from an earlier call may be stale, as a layout can replace a page with the same
        // number.
        ReadLayoutDescription(layout, controller);
        controller.UpdateView(viewId, data);
        CApplicationViewBase* view = controller.GetView(viewId);
        // Leaves only this function on failure, so the callers go on with their other pages.
        ASSERT_NE(nullptr, view) << viewId;
        QWidget& page = view->GetPage();
        // The smallest size the page allows leaves its fields the least room.
        page.resize(page.minimumSize());
        EXPECT_EQ("", FindFlawsOfFields(page).join(u'\n').toStdString()) << viewId;
        if (!picture.isEmpty())
            SavePicture(page, picture);
    }

    // Declared before the DTM so that it is destroyed after it, as the DTM uses its communication.
    const CSimulatedPositioner positioner;
    CSampleDtm dtm { CreateModel };
    CFakeController controller;
};

TEST_F(PagesOfTheDeviceThreads, ShowAllTheirFields)
{
    constexpr std::int32_t OnPictures[] = { 1005079, 1005032, 1005117, 1010093 };
    IUIService& pages = *dtm.GetModel().GetUIService();
    for (const _bstr_t& language : { _bstr_t(u"1033"), _bstr_t(u"1031") }) {
        SetLanguage(language);
        for (const SMenuTree& tree : GetMenuTables()) {
            // Tells the first table by its address. The loop must therefore take the trees by
            // reference; a copy would always lead to the offline store.
            const std::uint32_t store = &tree == &GetMenuTables()[0] ? OnlineStoreId : OfflineStoreId;
            for (const SMenuRow& row : tree.rows) {
                const bool isOnPicture = std::ranges::find(OnPictures, row.id) != std::end(OnPictures);
                // The language is part of the picture's name, so the second pass does not
                // overwrite the pictures of the first.
                Show(row.id, pages.GetLayoutDescription({}, tree.progId, store, row.id),
                    pages.GetViewData({}, tree.progId, store, row.id),
                    isOnPicture ? QStringLiteral("menu-%1-%2").arg(row.id).arg(ToQString(language)) : QString());
            }
        }
    }
}

TEST_F(PagesOfTheDeviceThreads, ShowTheQuestionsOfMethodsWhole)
{
    SetLanguage(u"1031");
    // Long and with a line break in it, so that the pages have to show a text of several lines.
    const _bstr_t question
        = u"Das Ventil fährt jetzt beide Endlagen an. Stellen Sie sicher, dass sich niemand am Antrieb "
          u"aufhält und dass der Prozess die Bewegung zulässt.\nWie soll kalibriert werden?";
    // The XML of a method page holds layout and data together and is therefore passed twice. All
    // these pages use view 1, each replacing the one before.
    const auto show = [&](const QString& name, const auto& fill) {
        CMethodPage page(u"METHOD_START");
        fill(page);
        Show(1, page.GetXML(), page.GetXML(), name);
    };
    show(QStringLiteral("method-text"), [&](CMethodPage& page) { page.AddText(question); });
    show(QStringLiteral("method-list"),
        [&](CMethodPage& page) { page.AddList(question, u"Nur die Endlagen;Endlagen und Regler"); });
    IVirtualMemory& store = dtm.GetModel().GetParameters().GetVirtualMemory(OnlineStoreId);
    show(QStringLiteral("method-input"), [&](CMethodPage& page) {
        page.AddInput(question, store.GetPrimitiveParameter(ParameterId::Trans1SetpCutoffInc));
    });
}

}
