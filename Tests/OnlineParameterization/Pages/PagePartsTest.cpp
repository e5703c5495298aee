/*
 * Tests the parts from which device pages are put together: the service change, the unit of a
 * number, the result files and the page timer. One small page carries all four, and the fixture
 * puts it in place of the usual page and activates it. The tests press its buttons and read its
 * status label or the last message, while time passes only as they advance the controller's clock.
 * What the device does is steered through faults and through the session's state.
 */
#include "DTM/Foundation/Text/Conversions.h"
#include "OnlineParameterization/Pages/NumberMeaning.h"
#include "OnlineParameterization/Pages/ResultFiles.h"
#include "OnlineParameterization/Pages/ServiceChange.h"
#include "Tests/FullDisk.h"
#include "Tests/OnlineParameterization/PageWithDevice.h"
#include "UIFramework/Widgets/Button.h"
#include "UIFramework/Widgets/Label.h"

#include <QFileDialog>
#include <QLineEdit>
#include <QMessageBox>
#include <QTemporaryDir>
#include <QTest>

namespace {

using namespace std::chrono_literals;

// The number after the kind of control is the one by which the page finds it, so it has to agree
// with the numbers given to CServiceChange and with EButton. Buttons 2 and 3 start at the same
// point, 166/59.
constexpr char PartsTable[] = R"(
page 447 200
label  1  52 59  98 14
button 2 166 59 120 15  "x"
button 3 166 59  50 15  "Yes"
button 4 236 59  50 15  "No"
)";

struct CPartsPage final : CDeviceView {
    explicit CPartsPage(const SPageContext& context)
        : CDeviceView(1300, context, PartsTable)
    {
        // Set in the body, when all members exist, because it writes to message, which is declared
        // after files.
        files.onMessage = [this](const QString& text) { message = text.toStdString(); };
    }
    std::string GetStatus() const { return GetFields().Get<CLabel>(1).text().toStdString(); }
    // A pale label is one that carries a graphics effect, whatever that effect looks like.
    bool IsStatusPale() const { return GetFields().Find(1)->graphicsEffect() != nullptr; }
    bool Click(int number) const
    {
        auto& button = GetFields().Get<CButton>(number);
        // isVisibleTo asks whether the button would show if the page did, so this also works while
        // the window is hidden. The answer is taken before the click, since the click itself may
        // hide or disable the button.
        const bool canClick = button.isVisibleTo(&CApplicationViewBase::GetPage()) && button.isEnabled();
        if (canClick)
            button.click();
        return canClick;
    }

    CServiceChange service { *this, { .status = 1, .yes = 3, .no = 4, .button = 2 } };
    CNumberMeaning pressure { *this, { ParameterId::PositionerPressureUnitsIndex } };
    CResultFiles files { *this, { "rat", "Save as", "Open" } };
    CPageTimer timer { *this };
    std::string message;
};

class PagePartsThreads : public PageWithDevice {
protected:
    enum EButton { ChangeService = 2, Yes, No };

    void SetUp() override
    {
        PageWithDevice::SetUp();
        auto made = std::make_unique<CPartsPage>(session->context);
        // Taken before the move, which leaves made empty. The fixture's page owns the view from
        // then on, and this pointer only gives access to the members that CPartsPage adds.
        view = made.get();
        page = std::move(made);
        page->Activate();
    }
    void TearDown() override
    {
        // choose is static and would outlast the test, together with references to local variables
        // of its body. Left empty, it also lets the next test get the real file dialog.
        CResultFiles::choose = {};
        PageWithDevice::TearDown();
    }
    bool Says(const char* status)
    {
        // Each look moves the clock on by 100 ms, so waiting for a text also lets timers run and
        // messages grow old.
        return Waits([&] {
            controller.clock.Advance(100ms);
            return view->GetStatus() == status;
        });
    }

    CPartsPage* view = nullptr;
};

TEST_F(PagePartsThreads, HaveTimersWhileThePageIsThere)
{
    int calls = 0;
    const auto call = [&] {
        ++calls;
        // The exception has to end in the timer: if it came out of Advance, the test would stop
        // there.
        throw std::runtime_error("no answer");
    };
    view->timer.CallEach(2s, call);
    controller.clock.Advance(1500ms);
    // The first timer would be due at 2 s. Set again at 1.5 s, it is due at 3.5 s: no call at 3 s,
    // one call half a second later.
    view->timer.CallEach(2s, call);
    controller.clock.Advance(1500ms);
    EXPECT_EQ(0, calls) << "a timer that is set again starts anew";
    controller.clock.Advance(500ms);
    EXPECT_EQ(1, calls);

    view->timer.CallEachWhileVisible(2s, call);
    // Twice the interval, so a timer that ignored visibility would have called by now. Once the
    // window shows, 2 s are enough for one call.
    controller.clock.Advance(4s);
    EXPECT_EQ(1, calls) << "the frame shows something else";
    controller.window->show();
    controller.clock.Advance(2s);
    EXPECT_EQ(2, calls);
    view->Deactivate();
    controller.clock.Advance(9s);
    EXPECT_EQ(2, calls);
}

TEST_F(PagePartsThreads, TakeTheDeviceOutOfServiceAndBack)
{
    int changes = 0;
    view->service.onChange = [&] { ++changes; };
    ASSERT_TRUE(Says("OUT OF SERVICE"));
    ASSERT_TRUE(view->Click(ChangeService));
    EXPECT_EQ("Put device In Service?", view->GetStatus());
    ASSERT_TRUE(view->Click(No));
    EXPECT_EQ("OUT OF SERVICE", view->GetStatus());

    session->state.m_modeText = QStringLiteral("LO");
    // The order matters: Yes can only be clicked after the first click has brought up the
    // question, and && keeps the second click from happening if the first failed.
    ASSERT_TRUE(view->Click(ChangeService) && view->Click(Yes));
    ASSERT_TRUE(Says("IN SERVICE"));
    // The mode text was put into the session by hand, and going into service must not replace it.
    EXPECT_EQ("LO", session->state.m_modeText.toStdString());
    EXPECT_TRUE(session->state.m_inService);
    const int changesBefore = changes;

    SetFault("WriteRequest", EBusFault::DeviceError);
    ASSERT_TRUE(view->Click(ChangeService) && view->Click(Yes));
    ASSERT_TRUE(Says("The device has not confirmed the mode."));
    // A refused write must not change what the session holds; only the device's own report counts.
    EXPECT_TRUE(session->state.m_inService) << "as the device reports";
    EXPECT_EQ(changesBefore + 2, changes) << "its beginning and its failure";
    view->ShowAges();
    EXPECT_FALSE(view->IsStatusPale()) << "a message of now";
    // The failure message gives way to the mode as Says moves the clock on.
    ASSERT_TRUE(Says("IN SERVICE"));
    EXPECT_TRUE(view->IsStatusPale()) << "nobody has told how old it is";
    SetFault({}, EBusFault::None);

    controller.isEditAllowed = false;
    // The permission is only looked at again here. Click then returns false whether the button is
    // hidden or disabled.
    view->RefreshControls();
    EXPECT_FALSE(view->Click(ChangeService));
}

TEST_F(PagePartsThreads, SendNoNumberUntilTheDeviceHasToldItsUnit)
{
    constexpr std::uint32_t Unit = ParameterId::PositionerPressureUnitsIndex;
    for (const auto change : { ControlUpdate::ParameterWritten, ControlUpdate::ParameterWriteFailed,
             ControlUpdate::DownloadStarted, ControlUpdate::DownloadEnded }) {
        // In the first round this checks the state at the start, in the later ones that the update
        // before has made the unit unknown again. The last of the four is checked after the loop.
        EXPECT_FALSE(view->pressure.IsKnown());
        session->device.RequestRead(Unit);
        EXPECT_TRUE(Waits([&] { return view->pressure.IsKnown(); }));
        view->OnUpdateUI(change, CConversions::ToString(Unit));
    }
    EXPECT_FALSE(view->pressure.IsKnown());
}

TEST_F(PagePartsThreads, SaveAndOpenFilesAndTellWhenTheyCannot)
{
    const QTemporaryDir folder;
    const QString path = folder.filePath(QStringLiteral("result.rat"));
    QString answer = path;
    // Stands in for the dialog. It holds answer by reference, so the test can change the user's
    // choice between two calls.
    CResultFiles::choose = [&](const QString&) { return answer; };
    const auto save = [](const QByteArray& content) {
        return [=](const QString& file) { return CResultFiles::Write(file, content); };
    };
    view->files.Save(save("old"));
    EXPECT_EQ("result.rat has been saved.", view->message);
    // A writer that throws has to end in the same message as one that returns false.
    view->files.Save([](const QString&) -> bool { throw std::runtime_error("no more points"); });
    EXPECT_EQ("result.rat could not be saved.", view->message);
    {
        // "newer" has five bytes and still fits, "newest" has six and does not. The file must then
        // hold "newer" whole, so a failed save may not touch what was there.
        const FullDisk disk(5);
        view->files.Save(save("newer"));
        EXPECT_EQ("result.rat has been saved.", view->message);
        view->files.Save(save("newest"));
        EXPECT_EQ("result.rat could not be saved.", view->message);
    }
    EXPECT_EQ("newer", CResultFiles::Read(path)->toStdString());
    EXPECT_FALSE(CResultFiles::Read(path, 2)) << "too long";

    answer = folder.filePath(QStringLiteral("missing/result.rat"));
    view->files.Save(save("new"));
    EXPECT_EQ("result.rat could not be saved.", view->message);
    const auto open = [](const QString& file) { return CResultFiles::Read(file).has_value(); };
    view->files.Open(open);
    EXPECT_EQ("result.rat cannot be read or holds something else.", view->message);

    view->message.clear();
    answer.clear();
    view->files.Open(open);
    EXPECT_EQ("", view->message) << "the user thought better of it";
    answer = path;
    controller.isPrivateDialogEnabled = false;
    // The path is valid and the reader throws, yet the message must be about dialogs and not about
    // a file that cannot be read.
    view->files.Open([](const QString&) -> bool { throw std::logic_error("not allowed"); });
    EXPECT_NE(std::string::npos, view->message.find("private dialogs"));
}

TEST_F(PagePartsThreads, GiveEachNameItsExtensionBeforeAFileIsReplaced)
{
    const QTemporaryDir folder;
    const auto save = [&](const char* name, const QByteArray& content, int filter = 0) {
        view->message.clear();
        // With choose empty, Save opens a real dialog and returns while it is still open, so the
        // dialog can be found and filled in below.
        view->files.Save([=](const QString& file) { return CResultFiles::Write(file, content); });
        // Becomes null when the dialog is deleted on closing, which makes the delete below
        // harmless. A dialog left open would otherwise be found by the next call.
        const QPointer dialog = view->findChild<QFileDialog*>();
        dialog->setDirectory(folder.path());
        dialog->selectNameFilter(dialog->nameFilters().at(filter));
        auto& entry = *dialog->findChild<QLineEdit*>();
        entry.setText(QString::fromLatin1(name));
        QTest::keyClick(&entry, Qt::Key_Return);
        delete dialog; // unless it has closed
        return view->message;
    };
    // The ".2" does not count as an extension, so ".rat" is added. "RAT" counts in capitals too,
    // and the second filter lets ".txt" stand.
    EXPECT_EQ("Test 1.2.rat has been saved.", save("Test 1.2", "old"));
    EXPECT_EQ("Test.RAT has been saved.", save("Test.RAT", ""));
    EXPECT_EQ("Test.txt has been saved.", save("Test.txt", "", 1));

    // Queued before the save, because the question is modal and keyClick does not return until it
    // is answered. The timer fires inside the question's own event loop.
    QTimer::singleShot(0, [] {
        if (auto* question = qobject_cast<QMessageBox*>(QApplication::activeModalWidget()))
            question->button(QMessageBox::No)->click();
    });
    // The name typed has no extension, but the file with it exists, so the question must be asked
    // about the full name. After No there is neither a message nor a change to the file.
    EXPECT_EQ("", save("Test 1.2", "new"));
    EXPECT_EQ("old", CResultFiles::Read(folder.filePath(QStringLiteral("Test 1.2.rat")))->toStdString());
}

}
