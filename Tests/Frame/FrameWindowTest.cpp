/*
 * Drives the frame's window as a user would, through menus, dialogs, tabs and the device list, and
 * checks the project file, the log and the state of the devices. The DTM is the registered
 * library, but its online user interface is replaced by an empty control, through which the tests
 * reach the DTM behind it. A typical test opens the window, waits until it settles after each step
 * and closes it. Closing also checks that the library has no object left in use, so a test must
 * first give up any reference it holds. Dialogs are answered by timers, since they appear while
 * events are processed.
 */
#include "Frame/Window/FrameWindow.h"
#include "Platform/Com/Registry.h"
#include "Tests/DTMCore/RegisteredDtm.h"
#include "Tests/FullDisk.h"
#include "Tests/UIFramework/Picture.h"
#include "UIFramework/Window/FdtActiveXImpl.h"

#include <QCloseEvent>
#include <QDir>
#include <QFileDialog>
#include <QListWidget>
#include <QMenuBar>
#include <QMessageBox>
#include <QPlainTextEdit>
#include <QProgressBar>
#include <QPushButton>
#include <QTabBar>
#include <QTabWidget>
#include <QTest>
#include <QToolButton>
#include <QTreeWidget>
#include <QWindow>

#include <dlfcn.h>
#include <gtest/gtest.h>

#include <fstream>

namespace {

constexpr const OLECHAR* OnlineControl = u"Y6OnlineParameterization.UICtrl";
constexpr GUID OnlineControlClass = "3d1b8f5a-91c7-4d0e-a4a6-5b7f21c60e11"_guid;

// A user interface without pages, in place of the one that belongs to the DTM.
class CEmptyControl final : public CFdtActiveXImpl {
public:
    CEmptyControl()
        : CFdtActiveXImpl(OnlineControl, nullptr)
    {
        latest = this;
    }
    HRESULT Init(BSTR id, IDispatch* owner, BSTR functionCall, VARIANT_BOOL* result) override
    {
        // The owner is the DTM. This reference counts as a use of its library until the control
        // goes or a test resets it.
        dtm = ComPtr<IUnknown>(owner);
        invokeId = _bstr_t::FromBstr(id);
        return CFdtActiveXImpl::Init(id, owner, functionCall, result);
    }
    HRESULT PrepareToRelease(VARIANT_BOOL* result) override
    {
        // Runs before mustStay is read, so it can still decide whether the control refuses to go.
        if (onRelease)
            onRelease();
        return mustStay ? E_FAIL : CFdtActiveXImpl::PrepareToRelease(result);
    }

    // The control that was made last. It holds no reference, so a test that needs the control
    // beyond its page takes a ComPtr.
    static inline CEmptyControl* latest = nullptr;
    bool mustStay = false;
    std::function<void()> onRelease;
    ComPtr<IDTMBaseServices> dtm;
    _bstr_t invokeId;
};

class FrameWindow : public testing::Test {
protected:
    FrameWindow()
    {
        // The frame knows the control by its ProgID. This key leads from there to the class, and
        // the class object registered below makes the empty control.
        Platform::Registry::SetValue(OnlineControl + _bstr_t(u"\\CLSID"), {}, StringFromGUID(OnlineControlClass));
        Platform::RegisterClassObject(
            OnlineControlClass, Platform::MakeClassFactory([](IUnknown*, REFIID iid, void** object) {
                return MakeObject<CEmptyControl>()->QueryInterface(iid, object);
            }));
    }
    ~FrameWindow() override { Platform::RevokeClassObject(OnlineControlClass); }

    _bstr_t GetProjectPath() const { return Platform::FromFileSystemPath(folder.Path() / "Plant.xml"); }
    void Open()
    {
        window = std::make_unique<CFrameWindow>();
        // At first there is no such file. The window then starts a project with one positioner,
        // FV-101, connects it and opens its online page. A later call in the same test finds what
        // the earlier window has saved.
        window->OpenProject(GetProjectPath());
        window->show();
        ASSERT_TRUE(Settles());
    }
    bool Settles() const
    {
        // Processes events while it waits, for 20 seconds at most. Opening, closing and changes of
        // language or user go on after the call that began them, so their results can be checked
        // only after this.
        return QTest::qWaitFor([this] { return window->IsSettled(); }, 20000);
    }
    // As a user closes it; nothing of the DTM may be left.
    void Close()
    {
        window->close();
        // The window may stay visible for a while after close(), because the devices have to be
        // left first.
        EXPECT_TRUE(QTest::qWaitFor([this] { return !window->isVisible(); }, 20000));
        window.reset();
        // Asks again while events are processed, so objects that are released a little later are
        // no failure.
        EXPECT_TRUE(QTest::qWaitFor(IsUnused, 5000));
    }
    static bool IsUnused()
    {
        // RTLD_NOLOAD gives the library that is already in the process instead of loading it. Even
        // so the handle counts as a reference, which dlclose gives back.
        void* const module
            = dlopen(Platform::ToFileSystemPath(CRegisteredDtm::LibraryPath()).c_str(), RTLD_NOW | RTLD_NOLOAD);
        const auto canUnload = reinterpret_cast<HRESULT (*)()>(dlsym(module, "DllCanUnloadNow"));
        const bool isUnused = canUnload() == S_OK;
        dlclose(module);
        return isUnused;
    }

    // Null when the menu does not offer it.
    QAction* Find(const char* menuTitle, const char* text) const
    {
        for (QAction* title : window->menuBar()->actions()) {
            if (title->text().remove(u'&') != QLatin1String(menuTitle))
                continue;
            // A menu that isn't opened on the screen gets no such signal by itself, and whatever
            // the window updates before it shows a menu would be out of date.
            Q_EMIT title->menu()->aboutToShow();
            for (QAction* action : title->menu()->actions()) {
                if (action->text() == QLatin1String(text))
                    return action;
            }
        }
        return nullptr;
    }
    void Choose(const char* menuTitle, const char* text) const
    {
        QAction* action = Find(menuTitle, text);
        // A fatal assertion leaves only this function; the test that called it goes on.
        ASSERT_TRUE(action != nullptr && action->isEnabled()) << text;
        action->trigger();
    }
    // Does something once a dialog is shown, which may run a loop of its own. False when none comes.
    static bool OnDialog(const std::function<void(QMessageBox& dialog)>& react)
    {
        bool isDone = false;
        QTimer timer;
        QObject::connect(&timer, &QTimer::timeout, &timer, [&] {
            for (QWidget* each : QApplication::topLevelWidgets()) {
                auto* dialog = qobject_cast<QMessageBox*>(each);
                if (dialog == nullptr || !dialog->isVisible() || isDone)
                    continue;
                // Set before the call, so react runs once at most, whatever loop it starts.
                isDone = true;
                return react(*dialog);
            }
        });
        timer.start(5);
        return QTest::qWaitFor([&] { return isDone; }, 60000);
    }
    // Presses OK on the next dialog and answers its text.
    static std::string AnswerDialog()
    {
        std::string text = "no dialog";
        OnDialog([&](QMessageBox& dialog) {
            // Read before the click, which closes the dialog.
            text = dialog.text().toStdString();
            dialog.button(QMessageBox::Ok)->click();
        });
        return text;
    }
    // Answers what is asked while a call runs.
    void Answering(QMessageBox::StandardButton answer, const auto& call) const
    {
        QTimer timer;
        QObject::connect(&timer, &QTimer::timeout, &timer, [&] {
            auto* files = window->findChild<QFileDialog*>();
            if (files != nullptr && files->findChild<QMessageBox*>() == nullptr) {
                files->selectFile(QStringLiteral("Copy"));
                // Queued, so this handler has returned before a question about an existing file
                // comes up; a later tick then answers it.
                QMetaObject::invokeMethod(files, "accept", Qt::QueuedConnection); // may ask, too
            }
            for (const auto* dialog : window->findChildren<QMessageBox*>()) {
                // A dialog without the wanted button gives null and stays open. A plain message
                // with OK is therefore left for the test.
                if (QAbstractButton* button = dialog->button(answer))
                    button->click();
            }
        });
        // Ticks until the call returns, so several questions in a row all get the same answer. The
        // call has to process events itself, or nothing is pressed.
        timer.start(5);
        call();
    }
    // In the data set of the device whose user interface was opened last.
    static bool ChangeTag(const char* tag)
    {
        const _bstr_t parameters
            = u"<FDT xmlns='x-schema:DTMParameterSchema.xml' xmlns:fdt='x-schema:FDTDataTypesSchema.xml'>"
              u"<DtmDevice fdt:tag='"
            + _bstr_t::FromUtf8(tag) + u"'/></FDT>";
        // Goes past the window to the DTM itself, so the frame learns of the change only from the
        // DTM.
        const ComPtr<IDtmParameter> dtm = CEmptyControl::latest->dtm;
        return IsAccepted(
            [&](VARIANT_BOOL* answer) { return dtm->SetParameters(nullptr, parameters.GetBSTR(), answer); });
    }
    static bool Holds(const ComPtr<IStream>& dataSet, const char* tag)
    {
        const std::u16string text(_bstr_t::FromUtf8(tag));
        // The data set holds text as UTF-16, hence two bytes for each unit: "Steam 1" is sought as
        // 14 bytes.
        const auto* const bytes = reinterpret_cast<const std::uint8_t*>(text.data());
        const Bytes content = ReadAll(dataSet);
        return !std::ranges::search(content, std::span(bytes, 2 * text.size())).empty();
    }
    QTabWidget& GetTabs() const { return *window->findChild<QTabWidget*>(); }

    static const CRegisteredDtm& GetLibrary()
    {
        // Made when the first test needs it and kept until the program ends.
        static const CRegisteredDtm library; // for all of these tests
        return library;
    }

    // Refers to the library before a test can make a window, so the DTM is registered by then.
    const CRegisteredDtm& library = GetLibrary();
    const TemporaryFolder folder;
    // Declared last, so it is destroyed before the folder that holds its project.
    std::unique_ptr<CFrameWindow> window;
};

TEST_F(FrameWindow, ShowsTheDeviceWithItsFunctions)
{
    Open();
    EXPECT_TRUE(window->GetCurrentDevice()->IsConnected());
    ASSERT_EQ(1, GetTabs().count());
    EXPECT_FALSE(Find("Device", "Online parameterization")->isEnabled()); // it is open
    Choose("Device", "Offline parameterization");
    EXPECT_EQ("Offline parameterization: this user interface isn't installed.", AnswerDialog());

    Choose("Device", "Identify");
    EXPECT_NE("no dialog", AnswerDialog());
    SavePicture(*window, QStringLiteral("frame"));

    // The only tool button sought here is the one that closes the page. With the page gone, its
    // menu entry is available again.
    GetTabs().tabBar()->findChild<QToolButton*>()->click();
    EXPECT_EQ(0, GetTabs().count());
    EXPECT_TRUE(Find("Device", "Online parameterization")->isEnabled());
    Choose("Device", "Disconnect");
    EXPECT_TRUE(Settles());
    // Online functions need a connection, so the entry is off now, although its page is closed.
    EXPECT_FALSE(Find("Device", "Online parameterization")->isEnabled());
    Close();
}

TEST_F(FrameWindow, DoesWhatTheDtmAsksFor)
{
    Open();
    const auto print = [] {
        const _bstr_t item = u"PrintRequest";
        return IsAccepted([&](VARIANT_BOOL* answer) {
            // Tells only that the request was accepted. The printout arrives later as a second
            // tab, which is why the test waits for it.
            return CEmptyControl::latest->dtm->SetItem(item.GetBSTR(), _variant_t(3, VT_INT), answer);
        });
    };
    Choose("Device", "Identify"); // or it would not be read at all
    AnswerDialog();
    Choose("Simulation", "The device is busy");
    const auto isPrinted = [this] { return GetTabs().count() == 2; };
    const auto countUnread = [this] {
        return window->findChild<QTreeWidget*>()
            ->findItems(QStringLiteral("(not read)"), Qt::MatchContains | Qt::MatchRecursive, 1)
            .size();
    };
    EXPECT_TRUE(print());
    ASSERT_TRUE(QTest::qWaitFor(isPrinted));
    // A busy device leaves values that could not be read, and the printout marks them instead of
    // dropping them.
    EXPECT_GT(countUnread(), 0);
    // The first printout has to go, or the wait below would find two tabs at once and look at the
    // old one.
    qobject_cast<QToolButton*>(GetTabs().tabBar()->tabButton(1, QTabBar::RightSide))->click();
    Choose("Simulation", "The positioner answers");
    EXPECT_TRUE(print());
    ASSERT_TRUE(QTest::qWaitFor(isPrinted));
    EXPECT_GT(window->findChild<QTreeWidget*>()->topLevelItemCount(), 0);
    EXPECT_EQ(0, countUnread());
    SavePicture(*window, QStringLiteral("frame-printout"));

    // Keeps the control alive while its own request closes the page that shows it.
    const ComPtr<CEmptyControl> control(CEmptyControl::latest);
    control->dtm->CloseRequest(control->invokeId.GetBSTR());
    EXPECT_TRUE(QTest::qWaitFor([&] { return GetTabs().count() == 1; })); // the printout
    // The control outlives its page here, and its reference to the DTM would make Close find the
    // library in use.
    control->dtm.Reset();
    Close();
}

TEST_F(FrameWindow, ChangesLanguageAndUserWithOpenPages)
{
    Open();
    Choose("Settings", "Deutsch");
    EXPECT_TRUE(Settles());
    Choose("Settings", "Observer");
    EXPECT_TRUE(Settles());
    // The page and the connection have to be there again after both changes, not just one of them.
    EXPECT_TRUE(window->GetCurrentDevice()->IsConnected());
    EXPECT_EQ(1, GetTabs().count());
    // Kept to be compared with the English answer, so the test needs to know neither text.
    const std::string german = [&] {
        Choose("Device", "Identify");
        return AnswerDialog();
    }();
    Choose("Settings", "English");
    EXPECT_TRUE(Settles());
    Choose("Device", "Identify");
    EXPECT_NE(german, AnswerDialog());
    Close();
}

TEST_F(FrameWindow, KeepsItsDevicesInTheProject)
{
    Open();
    Choose("Project", "Add a positioner");
    EXPECT_TRUE(Settles());
    EXPECT_EQ(2, GetTabs().count());
    Close();
    // A new window reads the file that the old one wrote, so the two devices come from the
    // project.
    Open();
    auto& list = *window->findChild<QListWidget*>();
    ASSERT_EQ(2, list.count());

    IDesk& desk = *window;
    // Row 0 reports 10 and row 1 reports 20, so the value of the bar tells whose progress it
    // shows. An empty title ends the progress of that device.
    const auto tellProgress = [&](int row, const char* title) {
        list.setCurrentRow(row);
        desk.ShowProgress(*window->GetCurrentDevice(), QString::fromLatin1(title), 10 * (row + 1));
    };
    tellProgress(0, "Reading");
    tellProgress(1, "Reading");
    tellProgress(1, "");
    const auto& progress = *window->findChild<QProgressBar*>();
    EXPECT_TRUE(progress.isVisible() && progress.value() == 10) << "the first one goes on";
    tellProgress(0, "");
    EXPECT_FALSE(progress.isVisible());

    std::ofstream(folder.Path() / "Plant.xml") << "<Project/>"; // by another program
    // The change makes the window save, and it finds a file that isn't the one it wrote last.
    EXPECT_TRUE(ChangeTag("Steam 1"));
    EXPECT_TRUE(AnswerDialog().starts_with("Somebody else has changed ")) << "and would lose it";
    // Without the foreign file nothing is left to be overwritten, so closing can save again.
    std::filesystem::remove(folder.Path() / "Plant.xml");
    Close();
    EXPECT_TRUE(std::filesystem::exists(folder.Path() / "Plant.xml"));
}

TEST_F(FrameWindow, KeepsChangesWhileItsDevicesComeAndGo)
{
    Open();
    // Only the first device exists yet, so the change is in its data set, which has to survive all
    // that follows.
    EXPECT_TRUE(ChangeTag("Steam 1"));
    Choose("Project", "Add a positioner");
    EXPECT_TRUE(Settles());
    const ComPtr<CEmptyControl> control(CEmptyControl::latest);
    // The second device refuses to close. The first one may have been closed by then and has to be
    // opened again with its change.
    control->mustStay = true;
    window->OpenProject(folder / u"Other.xml");
    EXPECT_TRUE(Settles());
    auto& list = *window->findChild<QListWidget*>();
    ASSERT_EQ(2, list.count()) << "one of them could not close";
    EXPECT_EQ(1, list.currentRow()) << "the user looks at another device than the one that came back";
    list.setCurrentRow(0);
    EXPECT_TRUE(window->GetCurrentDevice()->IsConnected());
    // Asks the device that came back, not the file, so the change must have reached the new DTM.
    EXPECT_TRUE(Holds(window->GetCurrentDevice()->Save(), "Steam 1"));
    EXPECT_EQ(2, GetTabs().count());

    list.setCurrentRow(1);
    Choose("Settings", "Observer");
    EXPECT_TRUE(Settles());
    // One refusal stops the change for all devices, so no two of them work for different users.
    EXPECT_TRUE(Find("Settings", "Planning engineer")->isChecked()) << "its user interface is still that one's";
    Choose("Project", "Add a positioner");
    EXPECT_TRUE(Settles());
    EXPECT_TRUE(Find("Settings", "Planning engineer")->isChecked()) << "as for the others";
    control->mustStay = false;
    Choose("Settings", "Observer");
    EXPECT_TRUE(Settles());
    EXPECT_TRUE(Find("Settings", "Observer")->isChecked());
    control->dtm.Reset();
    Close();
}

TEST_F(FrameWindow, KeepsWhatADamagedProjectHolds)
{
    // The first data set has characters that are no hex digits, and the second device names no
    // DTM. Both must come back letter for letter, so the text is kept for the comparison at the
    // end.
    const std::string damaged = "<Device systemTag=\"FV-101\" dtm=\"Y6Profibus.DTMCore\">48XY</Device>"
                                "<Device systemTag=\"FV-104\">4800</Device>";
    std::ofstream(folder.Path() / "Plant.xml")
        << "<Project>" << damaged << "<Device systemTag=\"FV-102\" dtm=\"Y6Profibus.DTMCore\">4800</Device></Project>";
    window = std::make_unique<CFrameWindow>();
    window->OpenProject(GetProjectPath());
    window->show();
    EXPECT_EQ("The DTM can't be started with the data set of this device.", AnswerDialog());
    Choose("Project", "Add a positioner");
    EXPECT_TRUE(Settles());
    auto& list = *window->findChild<QListWidget*>();
    // Three devices from the file and the new one. The damaged ones stay in the list as closed.
    ASSERT_EQ(4, list.count());
    EXPECT_EQ("FV-101 - closed", list.item(0)->text().toStdString());
    EXPECT_EQ("FV-104 - closed", list.item(1)->text().toStdString());
    EXPECT_TRUE(window->GetCurrentDevice()->IsConnected());
    // 101, 102 and 104 are taken, even though these devices don't run, so the new one gets the
    // free number between them.
    EXPECT_EQ(u"FV-103", window->GetCurrentDevice()->GetSystemTag());
    Close();
    std::ifstream file(folder.Path() / "Plant.xml");
    EXPECT_NE(std::string::npos, std::string(std::istreambuf_iterator<char>(file), {}).find(damaged));
}

TEST_F(FrameWindow, LosesNoChangeToAFullDisk)
{
    Open();
    const auto isStored = [&](const char* tag, const _bstr_t& file = u"Plant.xml") {
        // Reads the file anew, so it tells what is on the disk and not what the window holds.
        return Holds(CProject(folder / file).GetDataSet(u"FV-101"), tag);
    };
    // Yes also answers the question whether an existing copy may be replaced.
    const auto copy = [&] { Answering(QMessageBox::Yes, [&] { Choose("Project", "Save a copy..."); }); };
    const QString workingFolder = QDir::currentPath();
    // The file dialog gets the bare name "Copy", which has to lead into the test's folder. The
    // former folder is set again below.
    QDir::setCurrent(QString::fromStdString(folder.Path().string()));

    EXPECT_TRUE(ChangeTag("Steam 1"));
    copy();
    {
        // While this object lives, files can't grow as needed, and writing fails with "File too
        // large".
        const FullDisk disk(100);
        EXPECT_TRUE(ChangeTag("Steam 2"));
        EXPECT_NE(std::string::npos, AnswerDialog().find("Plant.xml: File too large"));
        // The failed attempt must leave the earlier file whole, so it still has the first change.
        EXPECT_TRUE(isStored("Steam 1"));
        copy();
        EXPECT_NE(std::string::npos, AnswerDialog().find("Copy.xml: File too large"));
        EXPECT_TRUE(isStored("Steam 1", u"Copy.xml"));
        Answering(QMessageBox::No, [&] { EXPECT_FALSE(window->close()) << "the user was asked"; });
    }
    copy();
    // A copy saves the data under another name only; the project itself still lacks the second
    // change.
    EXPECT_TRUE(isStored("Steam 2", u"Copy.xml") && !isStored("Steam 2"));
    QDir::setCurrent(workingFolder);
    // Opening the project that is already open must not fall back to the older state in the file.
    window->OpenProject(GetProjectPath());
    EXPECT_TRUE(Settles());
    EXPECT_TRUE(Holds(window->GetCurrentDevice()->Save(), "Steam 2")) << "the same project again";
    Close();
    EXPECT_TRUE(isStored("Steam 2"));
}

TEST_F(FrameWindow, LeavesAProjectThatCannotBeSavedOnlyAsTheUserWants)
{
    Open();
    const auto openOther = [&](QMessageBox::StandardButton answer) {
        Answering(answer, [&] { window->OpenProject(folder / u"Other.xml"); });
        EXPECT_TRUE(Settles());
        // The title tells which project the window has after the answer, whether or not the change
        // of project went through.
        return window->windowTitle().startsWith(QStringLiteral("Other"));
    };
    std::ofstream(folder.Path() / "Plant.xml") << "<Project/>"; // by another program
    EXPECT_TRUE(ChangeTag("Steam 1"));
    // The foreign file keeps the change from being saved, so leaving would lose it. With No the
    // window stays with its project.
    EXPECT_FALSE(openOther(QMessageBox::No));
    Choose("Settings", "Observer");
    EXPECT_TRUE(Settles());
    EXPECT_EQ(1, GetTabs().count()) << "the user has stayed, and so has his page";
    Choose("Project", "Add a positioner");
    EXPECT_TRUE(Settles());
    const ComPtr<CEmptyControl> control(CEmptyControl::latest);
    control->mustStay = true;
    // The user agrees this time, but the second device's user interface refuses, so the project
    // stays open.
    EXPECT_FALSE(openOther(QMessageBox::Yes));
    window->findChild<QListWidget*>()->setCurrentRow(0);
    EXPECT_TRUE(window->GetCurrentDevice()->HasChanges()) << "it has come back with them";

    const auto save = [&](QMessageBox::StandardButton answer) {
        Answering(answer, [&] { Choose("Project", "Save"); });
        return Holds(CProject(GetProjectPath()).GetDataSet(u"FV-101"), "Steam 1");
    };
    // The file is still the empty project of the other program, so it has no data set for this
    // device.
    EXPECT_FALSE(CProject(GetProjectPath()).GetDataSet(u"FV-101")) << "nobody has allowed to write over it";
    EXPECT_TRUE(save(QMessageBox::Yes));
    EXPECT_FALSE(window->GetCurrentDevice()->HasChanges());

    control->mustStay = false;
    // Written over once more, so the next change can't be saved either.
    std::ofstream(folder.Path() / "Plant.xml") << "<Project/>";
    EXPECT_TRUE(ChangeTag("Steam 2"));
    const auto countRefusals = [this] {
        return window->findChild<QPlainTextEdit*>()->toPlainText().count(QStringLiteral("Somebody else has changed"));
    };
    const auto before = countRefusals();
    EXPECT_TRUE(openOther(QMessageBox::Yes));
    // Exactly one more refusal: leaving after a Yes must not try to save again and report the same
    // thing twice.
    EXPECT_EQ(before + 1, countRefusals()) << "the user has decided";
    control->dtm.Reset();
    Close();
    // The user gave the change up, so the other program's file is left as it was.
    EXPECT_FALSE(CProject(GetProjectPath()).GetDataSet(u"FV-101"));
}

TEST_F(FrameWindow, KeepsItsProjectWhenAFileIsNone)
{
    // Well-formed XML with another root element, so it is refused for what it holds and not for
    // its syntax.
    std::ofstream(folder.Path() / "Other.xml") << "<Letter/>";
    const auto openOther = [&] { window->OpenProject(folder / u"Other.xml"); };
    window = std::make_unique<CFrameWindow>();
    // Guard turns the exception into a message. The direct call further down lets it through.
    window->Guard(openOther);
    EXPECT_EQ("Not a project: " + (folder.Path() / "Other.xml").string(), AnswerDialog());
    EXPECT_FALSE(Find("Project", "Add a positioner")->isEnabled());

    Open();
    EXPECT_THROW(openOther(), std::runtime_error);
    EXPECT_TRUE(Settles());
    // The refused file is looked at before the open project is given up, or at least costs it
    // nothing: the device is connected.
    EXPECT_TRUE(window->GetCurrentDevice() != nullptr && window->GetCurrentDevice()->IsConnected());
    Close();
}

TEST_F(FrameWindow, WritesToTheDeviceOnlyForWhoeverMayAndMeansIt)
{
    constexpr const char* Write = "Write the data set to the device";
    Open();
    const auto answer = [](QMessageBox::StandardButton button) {
        return [button](QMessageBox& dialog) { dialog.button(button)->click(); };
    };
    const auto choose = [&](QMessageBox::StandardButton button) {
        // Begun from the event loop, because the question may hold Choose until it is answered,
        // while OnDialog waits and answers it.
        QTimer::singleShot(0, [&] { Choose("Device", Write); });
        EXPECT_TRUE(OnDialog(answer(button)));
        // Gives the loop a turn, so what follows the answer is done before the test looks.
        QTest::qWait(1);
    };
    choose(QMessageBox::No);
    EXPECT_FALSE(window->GetCurrentDevice()->IsTransferring());
    choose(QMessageBox::Yes);
    ASSERT_TRUE(window->GetCurrentDevice()->IsTransferring());

    // A transfer is running, so closing has to ask first. After No the device must still be
    // connected.
    QTimer::singleShot(0, [&] { window->close(); });
    EXPECT_TRUE(OnDialog(answer(QMessageBox::No)));
    QTest::qWait(1);
    EXPECT_TRUE(window->GetCurrentDevice()->IsConnected());
    Choose("Settings", "Deutsch"); // for which the DTM has to leave the device
    EXPECT_TRUE(Settles());
    // A transfer that the frame itself broke off must not be logged as one that failed.
    EXPECT_FALSE(window->findChild<QPlainTextEdit*>()->toPlainText().contains(QStringLiteral("without success")));

    choose(QMessageBox::Yes);
    // The transfer may have ended already, and the entry to cancel it would then be disabled,
    // which Choose reports as a failure.
    if (window->GetCurrentDevice()->IsTransferring())
        Choose("Device", "Cancel the transfer");
    EXPECT_TRUE(QTest::qWaitFor([&] { return Find("Device", Write)->isEnabled(); }));
    Choose("Settings", "Observer");
    EXPECT_TRUE(Settles());
    EXPECT_FALSE(Find("Device", Write)->isEnabled());
    Close();
}

TEST_F(FrameWindow, LetsTheDeviceMisbehave)
{
    Open();
    Choose("Device", "Identify");
    // The answer of the right device serves as the measure: both disturbances must change it, and
    // the normal state must bring back the very same text.
    const std::string rightDevice = AnswerDialog();
    for (const char* behaviour : { "Another device is in its place", "The device is busy" }) {
        Choose("Simulation", behaviour);
        Choose("Device", "Identify");
        EXPECT_NE(rightDevice, AnswerDialog()) << behaviour;
    }
    Choose("Simulation", "The positioner answers");
    Choose("Device", "Identify");
    EXPECT_EQ(rightDevice, AnswerDialog());
    Choose("Simulation", "The actuator leaks");
    EXPECT_TRUE(Find("Simulation", "The actuator leaks")->isChecked());
    Close();
}

TEST_F(FrameWindow, SaysOnceThatADeviceDoesNotAnswer)
{
    Open();
    const auto getLog = [&] { return window->findChild<QPlainTextEdit*>()->toPlainText(); };
    const auto read = [&] {
        // Counted before the transfer begins, so the wait looks for one more ending and isn't
        // satisfied by an earlier one.
        const auto count = getLog().count(QStringLiteral("the transfer from the device has ended"));
        Choose("Device", "Read the data set from the device");
        EXPECT_TRUE(QTest::qWaitFor(
            [&] { return getLog().count(QStringLiteral("the transfer from the device has ended")) > count; }));
    };
    Choose("Simulation", "The device is busy");
    read();
    read();
    // Two transfers have failed, but the silence is reported only when it begins.
    EXPECT_EQ(1, getLog().count(QStringLiteral("the device does not answer")));
    EXPECT_EQ(0, getLog().count(QStringLiteral("sorry"))) << getLog().toStdString();
    // The same list item is looked at throughout, so its text has to change in place.
    const auto& device = *window->findChild<QListWidget*>()->item(0);
    EXPECT_TRUE(device.text().endsWith(QStringLiteral("does not answer")));
    Choose("Simulation", "The positioner answers");
    read();
    EXPECT_TRUE(QTest::qWaitFor([&] { return getLog().count(QStringLiteral("the device answers again")) == 1; }));
    EXPECT_FALSE(device.text().endsWith(QStringLiteral("does not answer")));
    Choose("Simulation", "The device is busy");
    read();
    EXPECT_TRUE(device.text().endsWith(QStringLiteral("does not answer")));
    // No transfer follows, so the window has to find out by itself that the device is back, within
    // the time qWaitFor allows.
    Choose("Simulation", "The positioner answers"); // and nobody asks it for anything
    EXPECT_TRUE(QTest::qWaitFor([&] { return !device.text().endsWith(QStringLiteral("does not answer")); }));
    Close();
}

TEST_F(FrameWindow, HasAllWithinItsEdgesAndTheKeyboardsReach)
{
    Open();
    EXPECT_TRUE(window->isMaximized()) << "too high for this screen with what a window manager adds";
    auto& progress = *window->findChild<QProgressBar*>();
    for (const int width : { 800, 1366, 1920 }) {
        // A maximized window would not keep the width that is set next.
        window->showNormal();
        window->resize(width, 700);
        progress.show();
        QTest::qWait(1);
        // The bar's corner is translated into the window's coordinates, so the check holds however
        // deep the bar is nested.
        EXPECT_TRUE(window->rect().contains(QRect(progress.mapTo(window.get(), QPoint()), progress.size()))) << width;
    }
    window->activateWindow();
    // Alt+V has to move the focus to the device list. The shortcut needs an active window, hence
    // the line before.
    QTest::keyClick(window.get(), Qt::Key_V, Qt::AltModifier);
    EXPECT_TRUE(window->findChild<QListWidget*>()->hasFocus());
    Close();
}

TEST_F(FrameWindow, StaysForWhoeverHeedsAUserInterface)
{
    Open();
    Choose("Project", "Add a positioner");
    EXPECT_TRUE(Settles());
    const ComPtr<CEmptyControl> control(CEmptyControl::latest);
    // The control asks the user while it is being released. The question runs a loop of its own,
    // and the answer sets mustStay, which PrepareToRelease reads right after this returns.
    control->onRelease = [&] {
        constexpr LONG Question = 2;
        constexpr LONG YesNo = 4;
        constexpr LONG No = 6;
        constexpr LONG Yes = 6;
        const _bstr_t text = u"The valve may still move. Close?";
        LONG answer = 0;
        const ComPtr<IUserInteraction> user = control->dtm;
        user->ShowDialog(Question, text.GetBSTR(), text.GetBSTR(), YesNo, No, &answer);
        control->mustStay = answer != Yes;
    };
    QTimer::singleShot(0, [&] { window->close(); });
    EXPECT_TRUE(OnDialog([&](QMessageBox& dialog) {
        window->close(); // a second click
        QCloseEvent click; // and one as the window manager tells it
        // Sent to the native window, so it doesn't pass through QWidget::close. Neither attempt
        // may close the window while the first question is open.
        QApplication::sendEvent(window->windowHandle(), &click);
        EXPECT_FALSE(click.isAccepted());
        dialog.button(QMessageBox::No)->click();
    }));
    EXPECT_TRUE(Settles());
    EXPECT_TRUE(window->isVisible() && GetTabs().count() == 2) << "the other one has come back";

    // Reset, so that finding it set again proves that the user was asked a second time.
    control->mustStay = false;
    Answering(QMessageBox::No, [&] {
        Choose("Device", "Identify");
        EXPECT_TRUE(OnDialog([&](QMessageBox&) { window->close(); })); // its message makes way for the question
        // Ends as soon as either outcome is there; the checks below then tell which one it was.
        EXPECT_TRUE(QTest::qWaitFor([&] { return control->mustStay || !window->isVisible(); }, 20000));
    });
    EXPECT_TRUE(Settles());
    EXPECT_TRUE(window->isVisible() && control->mustStay) << "the user was asked";

    // The window is closed for good here, so only the reference to the DTM is left to be released.
    Answering(QMessageBox::Yes, [&] { window->close(); });
    EXPECT_TRUE(QTest::qWaitFor([&] { return !window->isVisible(); }, 20000));
    control->dtm.Reset();
}

TEST_F(FrameWindow, ClosesAtAnyMoment)
{
    const struct {
        const char* name;
        std::function<void()> begin;
    } moments[] = {
        { "at its start", [] {} },
        { "in a transfer", [&] { Choose("Device", "Read the data set from the device"); } },
        { "with a silent device",
            [&] {
                Choose("Device", "Identify");
                AnswerDialog();
                Choose("Simulation", "The device is silent");
                Choose("Device", "Read the data set from the device");
                // Lets the transfer begin and wait for the silent device, so closing meets it
                // halfway.
                QTest::qWait(100);
            } },
        { "with a question of the DTM",
            [&] {
                Choose("Device", "Identify");
                // Closes the window while the message is still open and unanswered; the call to
                // Close in the loop then comes on top of it.
                EXPECT_TRUE(OnDialog([&](QMessageBox&) { window->close(); }));
            } },
        { "with a message of its own", [&] { Choose("Device", "Offline parameterization"); } },
        { "while the user changes", [&] { Choose("Settings", "Observer"); } },
    };
    for (const auto& [name, begin] : moments) {
        SCOPED_TRACE(name);
        window = std::make_unique<CFrameWindow>();
        window->OpenProject(GetProjectPath());
        window->show();
        // The name is bound to the array element itself, so its address tells the first entry,
        // which is to close before the window has settled.
        if (&name != &moments[0].name)
            Settles();
        begin();
        // Nobody answers the dialogs that are still open; the window has to get rid of them
        // itself. Each round uses the project file the former one left.
        Close();
    }
}

}
