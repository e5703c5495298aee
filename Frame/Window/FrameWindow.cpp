/*
 * Shows the devices of a project in one window and drives their DTMs step by step. Menu actions
 * run under Guard, which turns exceptions into a message, and then call Pursue, which starts a
 * timer; on each tick Advance gives every device one step, until none has anything left to do.
 * Opening another project or quitting needs all devices closed first, so the second half of such a
 * wish waits in m_onAllClosed. A device's index in m_devices is also its row in the list and the
 * data of its tabs, which is why devices are only appended or all cleared together.
 */
#include "Frame/Window/FrameWindow.h"

#include "DTM/Foundation/AutoFlag.h"
#include "DTM/Foundation/Paths.h"
#include "Frame/Window/MessageBox.h"
#include "Frame/Window/UserMessage.h"
#include "Platform/Com/ComError.h"
#include "Platform/Files/Files.h"
#include "UIFramework/Control/Texts.h"
#include "UIFramework/Widgets/Look.h"

#include <QApplication>
#include <QCloseEvent>
#include <QDialog>
#include <QFileDialog>
#include <QHBoxLayout>
#include <QInputDialog>
#include <QLabel>
#include <QListWidget>
#include <QMenuBar>
#include <QPlainTextEdit>
#include <QProgressBar>
#include <QScreen>
#include <QSplitter>
#include <QStackedWidget>
#include <QTabBar>
#include <QTabWidget>
#include <QTime>
#include <QToolButton>
#include <QTreeWidget>
#include <QWindow>

#include <algorithm>
#include <filesystem>

namespace {

constexpr const OLECHAR* ProgId = u"Y6Profibus.DTMCore";
// Also the delay after which closeEvent tries again when questions were open.
constexpr std::chrono::milliseconds Pace { 20 };
constexpr int FirstDeviceNumber = 101;
// Used twice, for the document of the log and for working out its height; the two must agree.
constexpr int LogMargin = 1;

const struct {
    const char* name;
    LONG id;
} Languages[] = { { "English", 1033 }, { "Deutsch", 1031 } };

const struct {
    const char* name;
    // These texts are compared with what the device reports, to tick the right entry here and to
    // keep an observer from writing.
    const OLECHAR* level;
} UserLevels[] = {
    { "Observer", u"observer" },
    { "Operator", u"operator" },
    { "Maintenance", u"maintenance" },
    { "Planning engineer", u"planningEngineer" },
};

const struct {
    const char* name;
    EBehaviour behaviour;
} Behaviours[] = {
    { "The positioner answers", EBehaviour::Normal },
    { "Another device is in its place", EBehaviour::OtherDevice },
    { "The device is silent", EBehaviour::Silent },
    { "The device is busy", EBehaviour::Busy },
};

// What can be true of the simulated positioner besides.
const struct {
    const char* name;
    // Asked whenever the menu opens, so the tick shows the present state of the positioner and not
    // the last choice.
    bool (*isTrue)(const CPositioner& positioner);
    // Any value but the neutral one goes back to neutral: a speed of 5 becomes 1, and 1 becomes 5.
    void (*toggle)(CPositioner& positioner);
} Conditions[] = {
    { "Its time runs five times as fast", [](const CPositioner& positioner) { return positioner.speed != 1; },
        [](CPositioner& positioner) { positioner.speed = positioner.speed != 1 ? 1 : 5; } },
    { "The air supply is low for a calibration",
        [](const CPositioner& positioner) { return positioner.calibrationFault != 0; },
        [](CPositioner& positioner) { positioner.calibrationFault = positioner.calibrationFault != 0 ? 0 : 6; } },
    { "The actuator leaks", [](const CPositioner& positioner) { return positioner.hasLeakage; },
        [](CPositioner& positioner) { positioner.hasLeakage = !positioner.hasLeakage; } },
};

// The values of a documentation, with the lists in which they stand.
void AddVariables(const IXMLDOMNodePtr& list, QTreeWidgetItem& parent)
{
    // Goes down through nested lists by calling itself. An element of another kind is passed over
    // with all that is in it.
    const IXMLDOMNodeListPtr nodes = list->selectNodes(u"*");
    while (const IXMLDOMElementPtr node = nodes->nextNode()) {
        if (!node->baseName().View().starts_with(u"DocumentVariable"))
            continue;
        const auto get = [&](const OLECHAR* name) {
            // A missing attribute gives an empty text instead of a failure; an empty name has a
            // meaning below.
            const IXMLDOMNodePtr attribute = node->attributes()->getNamedItem(name);
            return attribute ? ToQString(attribute->text()) : QString();
        };
        const QString name = get(u"fdt:name");
        // A list without a name gets no line of its own: its values stand directly under the
        // parent. A named one becomes an item, which the parent then owns.
        AddVariables(node, name.isEmpty() ? parent : *new QTreeWidgetItem(&parent, { name, get(u"fdt:display") }));
    }
}

const QString LossQuestion = QStringLiteral("The project can't be saved. Close it and lose its last changes?");

// The toolkit would close a window unasked when it is told to again while the user is being asked whether he means it.
struct CCloseBar final : QObject {
    bool eventFilter(QObject*, QEvent* event) override
    {
        // Both are needed: ignoring the event marks the closing as refused, and returning true
        // keeps it from going any further.
        if (event->type() == QEvent::Close)
            event->ignore();
        return event->type() == QEvent::Close;
    }
};

constexpr int FirstOfferedAlarm = 22; // "No alarm" is the first in the list

// Each after its number, as the DTM calls them.
QStringList GetAlarmNames()
{
    // The number stands first, followed by blanks, because the alarm dialog cuts it out of the
    // chosen text again.
    QStringList names;
    const IXMLDOMDocument2Ptr document = CreateDomDocument();
    document->load(MakeAbsolutePath(u"XML\\AlarmInformation.xml"));
    const IXMLDOMNodeListPtr alarms = document->selectNodes(u"//Alarm");
    while (const IXMLDOMElementPtr alarm = alarms->nextNode())
        names << ToQString(
            alarm->getAttribute(u"id").ToText() + u"  " + alarm->getAttribute(u"shortDescription").ToText());
    return names;
}

constexpr char16_t FrameSheet[] = uR"(
QMainWindow, QMenuBar { background: #F1F4F6; }
QMenuBar::item { padding: 4px 9px; background: transparent; } QMenuBar::item:selected { background: #C3DAF0; }
QMenu { background: #FFFFFF; border: 1px solid #788896; } QMenu::item { padding: 4px 24px; }
QMenu::item:selected { background: #C3DAF0; } QMenu::item:disabled { color: #7C8A97; }
QMenu::separator { height: 1px; background: #D3DAE0; margin: 3px 0; }
QPlainTextEdit { background: #FFFFFF; border: 1px solid #D3DAE0; }
QDialog { background: #F1F4F6; } QDialogButtonBox { dialogbuttonbox-buttons-have-icons: 0; }
QMessageBox QPushButton { min-width: 72px; min-height: 22px; }
)";

}

// The widgets start without a parent and get one when they are put into splitters, layouts or the
// menu bar; from then on Qt deletes them with the window.
CFrameWindow::CFrameWindow()
    : m_list(new QListWidget)
    , m_pages(new QStackedWidget)
    , m_tabs(new QTabWidget)
    , m_log(new QPlainTextEdit)
    , m_progressTitle(new QLabel)
    , m_progress(new QProgressBar)
{
    setWindowTitle(QStringLiteral("Frame application"));
    ApplyLook(*this);
    // Setting a style sheet replaces the one before, so the sheet that is there already is put in
    // front. Where rules are equally specific, the later ones here win.
    setStyleSheet(styleSheet() + QString::fromUtf16(FrameSheet));

    m_list->setContextMenuPolicy(Qt::CustomContextMenu);
    connect(m_list, &QWidget::customContextMenuRequested, this, [this](const QPoint& place) {
        if (m_list->itemAt(place) == nullptr)
            return;
        QMenu menu(this);
        FillDeviceMenu(menu);
        // The place is given relative to the viewport of the list, not to the list or the window.
        menu.exec(m_list->viewport()->mapToGlobal(place));
    });
    m_tabs->setDocumentMode(true);
    // The menus work on the selected device: that is the one that is seen.
    connect(m_tabs, &QTabWidget::currentChanged, this, [this](int tab) {
        // The tab is -1 when the last one has gone. The first tab becomes current already while it
        // is added, before AddPage has given it its row, so its data may still be missing.
        if (tab >= 0 && m_tabs->tabBar()->tabData(tab).isValid())
            m_list->setCurrentRow(m_tabs->tabBar()->tabData(tab).toInt());
    });
    // The other direction of the link above. The two don't chase each other: ShowTabOf changes
    // nothing when the current tab already belongs to the row.
    connect(m_list, &QListWidget::currentRowChanged, this, &CFrameWindow::ShowTabOf);
    m_log->setReadOnly(true);
    // The oldest lines go when there are more, so the log can't grow without end.
    m_log->setMaximumBlockCount(2000);
    m_log->document()->setDocumentMargin(LogMargin);

    auto* right = new QSplitter(Qt::Vertical);
    auto* hint = new QLabel(QStringLiteral("The Device menu opens the functions of the selected device."));
    hint->setAlignment(Qt::AlignCenter);
    SetLookProperty(*hint, "kind", QStringLiteral("soft"));
    m_pages->addWidget(hint);
    m_pages->addWidget(m_tabs);
    right->addWidget(m_pages);
    right->addWidget(m_log);
    right->setStretchFactor(0, 1);
    // The Tab key stays in a user interface; this leads out of it.
    auto* devicesTitle = new QLabel(QStringLiteral("De&vices"));
    devicesTitle->setBuddy(m_list);
    devicesTitle->setIndent(4);
    auto* left = new QWidget;
    auto* leftLayout = new QVBoxLayout(left);
    leftLayout->setContentsMargins({});
    leftLayout->addWidget(devicesTitle);
    leftLayout->addWidget(m_list);
    auto* all = new QSplitter;
    all->addWidget(left);
    all->addWidget(right);
    // Together the wanted width of 1366; the stretch factor below gives later growth to the right
    // side.
    all->setSizes({ 140, 1226 });
    all->setStretchFactor(1, 1);
    setCentralWidget(all);
    constexpr QSize Wanted(1366, 1000);
    constexpr QSize WindowFrame(10, 40); // about what stands around a window
    // On a screen with 1280 x 1024 available this gives 1270 x 984, which isn't what was wanted,
    // and so the window is maximized.
    resize(Wanted.boundedTo(screen()->availableSize() - WindowFrame));
    if (size() != Wanted)
        setWindowState(Qt::WindowMaximized);
    // On a small screen the pages need the room more than the log.
    constexpr int LineHeight = 15; // a list of lines wants more than their own 13
    const int logHeight = (height() < 850 ? 2 : 3) * LineHeight + 2 * LogMargin;
    m_log->setMinimumHeight(LineHeight);
    right->setSizes({ height() - logHeight, logHeight });

    BuildMenus();
    // Beside the menus: a line of their own would be lost to the pages.
    auto* corner = new QWidget;
    auto* cornerLayout = new QHBoxLayout(corner);
    cornerLayout->setContentsMargins(0, 4, 8, 4);
    m_progressTitle->setAlignment(Qt::AlignRight | Qt::AlignVCenter);
    // The menu bar places the corner once, by the size that it wants then.
    m_progressTitle->setFixedWidth(310);
    // The bar keeps its room while hidden, so the title beside it doesn't jump when a progress
    // begins or ends.
    QSizePolicy policy = m_progress->sizePolicy();
    policy.setRetainSizeWhenHidden(true);
    m_progress->setSizePolicy(policy);
    m_progress->setFixedSize(160, 12);
    m_progress->setTextVisible(false);
    m_progress->hide();
    cornerLayout->addWidget(m_progressTitle);
    cornerLayout->addWidget(m_progress);
    menuBar()->setCornerWidget(corner);

    m_pace.setInterval(Pace);
    // Guard stands around each tick, since an exception must not leave a handler that Qt has
    // called.
    connect(&m_pace, &QTimer::timeout, this, [this] { Guard([this] { Advance(); }); });
}

CFrameWindow::~CFrameWindow() = default;

void CFrameWindow::closeEvent(QCloseEvent* event)
{
    // Closing takes two rounds. With devices present the event is refused, the user is asked and
    // the devices are told to leave; when all are closed, m_onAllClosed clears them and closes the
    // window again, and this time the event is accepted.
    event->setAccepted(m_devices.empty());
    if (event->isAccepted())
        m_pace.stop(); // a project that was about to open
    // A second wish to close while the first is being dealt with is refused without another
    // question.
    if (event->isAccepted() || m_isLeaving || m_mayLeave)
        return;
    if (m_openQuestions > 0) { // nobody can be asked beside them
        for (auto* box : findChildren<QMessageBox*>())
            box->close();
        // The boxes wait in event loops of their own, which can end only after this handler has
        // returned. So the closing is tried anew a little later.
        return QTimer::singleShot(Pace, this, &QWidget::close);
    }
    // Guards the window only while this method runs; Qt forgets an event filter that is destroyed.
    CCloseBar bar;
    if (windowHandle() != nullptr)
        windowHandle()->installEventFilter(&bar);
    const bool isWriting
        = std::ranges::any_of(m_devices, [](const auto& device) { return device->IsWritingToDevice(); });
    if (isWriting && !Confirms(QStringLiteral("A data set is being written to a device. End that half-way?")))
        return;
    // Asked only if something could not be stored. Up to here a No leaves all devices as they are.
    if (!StoreChanges() && !Confirms(LossQuestion))
        return;
    // Only an open page repeats an abort that the device has not taken: the valve may still move.
    m_mayLeave = true;
    // Closing pages may make a DTM ask its user, which comes in through Ask. An answer other than
    // yes sets m_mayLeave to false there, and the remaining devices are left alone.
    for (const auto& device : m_devices) {
        if (*m_mayLeave)
            device->CloseControls();
    }
    // Takes the verdict and empties m_mayLeave in one step. Otherwise later messages of the DTMs
    // would still be treated as part of closing.
    if (!*std::exchange(m_mayLeave, {}))
        return Pursue();
    // From here on there is no asking: messages are no longer shown, questions get an empty
    // answer, and Advance tells every device to leave.
    m_isLeaving = true;
    menuBar()->setEnabled(false);
    m_progressTitle->setText(QStringLiteral("Closing"));
    m_onAllClosed = [this] {
        // The devices go first, because closeEvent accepts only when there are none.
        m_devices.clear();
        close();
    };
    Pursue();
}

void CFrameWindow::Pursue()
{
    // Starting a running timer would begin its interval anew, and frequent calls could put off the
    // tick again and again.
    if (!m_pace.isActive())
        m_pace.start();
    ShowDevices();
}

void CFrameWindow::Advance()
{
    if (m_isLeaving && QApplication::activePopupWidget() != nullptr)
        QApplication::activePopupWidget()->close();
    // Whoever waits for the user of a window that closes gets no answer.
    for (auto* dialog : m_isLeaving ? findChildren<QDialog*>() : QList<QDialog*>())
        dialog->reject();
    // A DTM that waits for its user can do nothing else, and menus and dialogs are about a device that must stay.
    if (m_isAdvancing || m_openQuestions > 0 || QApplication::activePopupWidget() != nullptr
        || QApplication::activeModalWidget() != nullptr)
        return;
    // Ticks go on in the event loops that a DTM or a dialog may run within a step. The flag keeps
    // them from entering a second time and is reset however the method ends.
    const CAutoFlag advancing(m_isAdvancing);
    bool isUnderWay = false;
    for (const auto& device : m_devices) {
        if (m_isLeaving)
            device->Leave();
        // With |= each device gets its step in every tick; || would skip those after the first
        // that is busy.
        isUnderWay |= device->Advance();
    }
    ShowDevices();
    if (isUnderWay)
        return;
    // Nothing is left to do; the next Pursue starts the timer again.
    m_pace.stop();
    if (const auto* current = GetCurrentDevice()) { // whose DTM may have refused the latest choice
        m_userLevel = current->GetUserLevel();
        m_language = current->GetLanguage();
    }
    // Taken out before it is called, so it can't run twice, and it may itself leave a new wish
    // behind. It is called after the loop over the devices, since it clears them.
    const Body onAllClosed = std::exchange(m_onAllClosed, {});
    if (!onAllClosed)
        return;
    // Also true without any device, which is how the first project opens.
    if (std::ranges::all_of(m_devices, [](const auto& device) { return device->IsClosed(); }))
        return onAllClosed();
    // One of them could not, so the others come back.
    for (const auto& device : m_devices)
        device->SetAim(CProjectDevice::EAim::Connected);
    Pursue();
}

void CFrameWindow::ShowDevices()
{
    // Items are reused and surplus ones taken from the end, so the selection survives the frequent
    // calls. What takeItem returns belongs to the caller.
    while (m_list->count() > int(m_devices.size()))
        delete m_list->takeItem(m_list->count() - 1);
    for (int i = 0; i < int(m_devices.size()); ++i) {
        if (i == m_list->count())
            m_list->addItem(QString());
        const CProjectDevice& device = *m_devices[std::size_t(i)];
        const QString text = device.GetName() + QStringLiteral(" - ") + device.GetStateText();
        constexpr int LineHeight = 18;
        m_list->item(i)->setText(text);
        // A state text with one line break needs two lines, a height of 36.
        m_list->item(i)->setSizeHint({ 0, LineHeight * int(1 + text.count(u'\n')) });
    }
    if (m_list->currentRow() < 0)
        m_list->setCurrentRow(0);
}

void CFrameWindow::ShowTabOf(int row)
{
    // Stops as soon as the current tab belongs to the row. If the device in row 1 has the tabs 2
    // and 3 and 3 is shown, it stays; coming from another device, its first tab is chosen.
    const QTabBar& bar = *m_tabs->tabBar();
    for (int tab = 0; tab < bar.count() && bar.tabData(bar.currentIndex()) != row; ++tab) {
        if (bar.tabData(tab) == row)
            m_tabs->setCurrentIndex(tab);
    }
}

CProjectDevice* CFrameWindow::GetCurrentDevice() const
{
    const int index = m_list->currentRow();
    // The list can be behind m_devices, for instance between clearing the devices and the next
    // ShowDevices, so a row alone doesn't prove that there is a device.
    return index >= 0 && index < int(m_devices.size()) ? m_devices[std::size_t(index)].get() : nullptr;
}

void CFrameWindow::OpenProject(const _bstr_t& path)
{
    // Made only for the check and thrown away: if its constructor throws, the method ends before
    // anything is stored or closed.
    const CProject isProject(path); // a file that is none changes nothing
    const bool isStored = StoreChanges();
    if (!isStored && !Confirms(LossQuestion))
        return;
    // When storing has failed and the user accepts the loss, the devices are told so; otherwise
    // unsaved changes could hold up their closing.
    for (const auto& device : m_devices)
        device->SetAim(CProjectDevice::EAim::Closed, !isStored);
    // Runs from Advance long after this call, hence the copy of the path.
    m_onAllClosed = [this, path] { LoadProject(path); };
    Pursue();
}

void CFrameWindow::LoadProject(const _bstr_t& path)
{
    // Not before: the devices may have stored their changes in the same file.
    auto project = std::make_unique<CProject>(path);
    // Only after the new project has been read: if that fails, the old one is still in place. With
    // the devices gone, CloseTab finds no owner for the remaining tabs and deletes them.
    m_devices.clear();
    while (m_tabs->count() > 0)
        CloseTab(0); // printouts of the former devices
    m_project = std::move(project);
    const std::filesystem::path file = Platform::ToFileSystemPath(path);
    // File dialogs start in this folder from now on.
    m_folder = QString::fromStdString(file.parent_path().string());
    setWindowTitle(QString::fromStdString(file.stem().string()) + QStringLiteral(" - frame application"));
    for (const _bstr_t& tag : m_project->GetSystemTags())
        AddDevice(tag, m_project->GetProgId(tag), m_project->GetDataSet(tag));
    // A project without devices gets a new one, so there is always a first device to open below.
    if (m_devices.empty())
        AddNewDevice();
    m_devices.front()->OpenWhenConnected();
    m_list->setCurrentRow(0);
    Pursue();
}

void CFrameWindow::AddDevice(const _bstr_t& systemTag, const _bstr_t& progId, const ComPtr<IStream>& dataSet)
{
    auto device = std::make_unique<CProjectDevice>(*this, systemTag, progId, dataSet);
    // Level and language are set before the first step, so the DTM can begin with them.
    device->SetUserLevel(m_userLevel);
    device->SetLanguage(m_language);
    m_devices.push_back(std::move(device));
    Pursue();
}

void CFrameWindow::AddNewDevice()
{
    std::vector<_bstr_t> taken = m_project->GetSystemTags();
    for (const auto& device : m_devices)
        taken.push_back(device->GetSystemTag()); // which may not be stored yet
    int number = FirstDeviceNumber;
    const auto makeTag = [&] { return _bstr_t::FromUtf8("FV-" + std::to_string(number)); };
    // Takes the first free number, also in a gap: with FV-101 and FV-103 taken, the new device is
    // FV-102.
    while (std::ranges::count(taken, makeTag()) > 0)
        ++number;
    AddDevice(makeTag(), ProgId, nullptr);
    m_devices.back()->OpenWhenConnected();
    // AddDevice has already brought the list up to date through Pursue, so the last row is the new
    // device.
    m_list->setCurrentRow(m_list->count() - 1);
}

bool CFrameWindow::Store(const CProjectDevice& device)
{
    // Stays false if an exception ends the storing: Guard reports it and returns normally. The
    // caller learns of it only by this value.
    bool isStored = false;
    Guard([&] {
        isStored = device.Store([&](const ComPtr<IStream>& dataSet) {
            m_project->Store(device.GetSystemTag(), device.GetProgId(), dataSet);
        });
    });
    if (!isStored)
        Tell(device, QStringLiteral("not saved"), true);
    return isStored;
}

bool CFrameWindow::StoreChanges()
{
    // True when there was nothing to store, too. Devices without changes are not touched.
    return std::ranges::count_if( // and so each of them is tried
               m_devices, [this](const auto& device) { return device->HasChanges() && !Store(*device); })
        == 0;
}

void CFrameWindow::ChooseProject()
{
    const QString path = QFileDialog::getOpenFileName(
        this, QStringLiteral("Open a project"), m_folder, QStringLiteral("Projects (*.xml)"));
    if (!path.isEmpty())
        OpenProject(ToBstr(path));
}

void CFrameWindow::CopyProject()
{
    QFileDialog dialog(
        this, QStringLiteral("Save a copy of the project"), m_folder, QStringLiteral("Projects (*.xml)"));
    dialog.setAcceptMode(QFileDialog::AcceptSave); // asks before it replaces
    dialog.setDefaultSuffix(QStringLiteral("xml"));
    if (dialog.exec() != QDialog::Accepted)
        return;
    for (const auto& device : m_devices) {
        if (device->IsClosed())
            continue;
        const ComPtr<IStream> dataSet = device->Save();
        // Given up before WriteTo, so no copy is written that lacks the changes of one device.
        // Closed devices are passed over; the project keeps the data set it has of them.
        if (!dataSet)
            return ShowNotice(*device, QStringLiteral("The data set can't be saved now: the project was not copied."));
        m_project->Put(device->GetSystemTag(), device->GetProgId(), dataSet);
    }
    const QString path = dialog.selectedFiles().first();
    m_project->WriteTo(path.toStdString());
    m_log->appendPlainText(path + QStringLiteral(" has been saved"));
}

void CFrameWindow::BuildMenus()
{
    AddMenu(QStringLiteral("&Project"), &CFrameWindow::FillProjectMenu);
    AddMenu(QStringLiteral("&Device"), &CFrameWindow::FillDeviceMenu);
    AddMenu(QStringLiteral("&Simulation"), &CFrameWindow::FillSimulationMenu);
    AddMenu(QStringLiteral("S&ettings"), &CFrameWindow::FillSettingsMenu);
}

void CFrameWindow::AddMenu(const QString& title, void (CFrameWindow::*fill)(QMenu& menu))
{
    QMenu* menu = menuBar()->addMenu(title);
    // Filled each time it opens, so that ticks and enabled entries fit the device as it is now.
    // Clearing deletes the actions of the last time, so nobody may keep a reference to one.
    connect(menu, &QMenu::aboutToShow, this, [this, menu, fill] {
        menu->clear();
        Guard([&] { (this->*fill)(*menu); });
    });
}

QAction& CFrameWindow::AddAction(QMenu& menu, const QString& text, Body body)
{
    QAction* action = menu.addAction(text);
    // Pursue follows even when the body has failed, since it may have set something going before
    // that.
    connect(action, &QAction::triggered, this, [this, body = std::move(body)] {
        Guard(body);
        Pursue();
    });
    return *action;
}

void CFrameWindow::AddChoice(QMenu& menu, const QString& text, bool isChosen, Body body)
{
    QAction& action = AddAction(menu, text, std::move(body));
    action.setCheckable(true);
    // Setting the tick from code doesn't emit triggered, so it doesn't run the body.
    action.setChecked(isChosen);
}

void CFrameWindow::FillProjectMenu(QMenu& menu)
{
    const bool hasProject = m_project != nullptr;
    AddAction(menu, QStringLiteral("Add a positioner"), [this] { AddNewDevice(); }).setEnabled(hasProject);
    menu.addSeparator();
    AddAction(menu, QStringLiteral("Open..."), [this] { ChooseProject(); });
    AddAction(menu, QStringLiteral("Save"), [this] {
        if (const auto change = m_project->FindOtherChange()) {
            // A No ends the whole saving, and no device is stored.
            if (!Confirms(QStringLiteral("Somebody else has changed the project. Write over it and lose that?")))
                return;
            m_project->GiveUpOtherChange(*change);
        }
        // Stores every device that is open, changed or not, unlike StoreChanges.
        for (const auto& device : m_devices) {
            if (device->IsClosed())
                continue;
            if (Store(*device))
                Tell(*device, QStringLiteral("saved"), false);
        }
    }).setEnabled(hasProject);
    AddAction(menu, QStringLiteral("Save a copy..."), [this] { CopyProject(); }).setEnabled(hasProject);
    menu.addSeparator();
    AddAction(menu, QStringLiteral("Quit"), [this] { close(); });
}

void CFrameWindow::FillDeviceMenu(QMenu& menu)
{
    // The actions keep this plain pointer. That works because Advance, which alone leads to the
    // clearing of devices, does nothing while a menu or dialog is open.
    CProjectDevice* device = GetCurrentDevice();
    if (device == nullptr)
        return;
    for (const SDtmFunction& function : device->GetFunctions())
        AddAction(menu, function.label, [device, function] { device->Run(function); }).setEnabled(function.isEnabled);
    menu.addSeparator();
    const bool isConnected = device->IsConnected();
    if (isConnected)
        AddAction(menu, QStringLiteral("Disconnect"), [device] { device->SetAim(CProjectDevice::EAim::Offline); });
    else
        AddAction(menu, QStringLiteral("Connect"), [device] { device->SetAim(CProjectDevice::EAim::Connected); });
    // One transfer at a time. Writing needs a level above observer as well, while reading is open
    // to all.
    const bool canTransfer = isConnected && !device->IsTransferring();
    const bool canWrite = canTransfer && device->GetUserLevel() != u"observer";
    AddAction(menu, QStringLiteral("Read the data set from the device"), [device] {
        device->ReadFromDevice();
    }).setEnabled(canTransfer);
    AddAction(menu, QStringLiteral("Write the data set to the device"), [this, device] {
        const QString question
            = QStringLiteral("Write the whole data set to %1? The valve may move.").arg(device->GetName());
        if (Confirms(question))
            device->WriteToDevice();
    }).setEnabled(canWrite);
    AddAction(menu, QStringLiteral("Cancel the transfer"), [device] {
        device->CancelTransfer();
    }).setEnabled(device->IsTransferring());
}

void CFrameWindow::FillSimulationMenu(QMenu& menu)
{
    CProjectDevice* device = GetCurrentDevice();
    if (device == nullptr)
        return;
    menu.addAction(device->GetName())->setEnabled(false);
    for (const auto& [name, behaviour] : Behaviours) {
        AddChoice(menu, QString::fromLatin1(name), device->GetBehaviour() == behaviour,
            [device, wanted = behaviour] { device->SetBehaviour(wanted); });
    }
    menu.addSeparator();
    for (const auto& [name, isTrue, toggle] : Conditions) {
        bool isChosen = false;
        // The next line reads isChosen, so this relies on Simulate having called the function by
        // the time it returns.
        device->Simulate([&, isTrue = isTrue](const CPositioner& positioner) { isChosen = isTrue(positioner); });
        AddChoice(menu, QString::fromLatin1(name), isChosen, [device, toggle = toggle] { device->Simulate(toggle); });
    }
    menu.addSeparator();
    AddAction(menu, QStringLiteral("Raise an alarm..."), [this, device] {
        const QStringList names = GetAlarmNames();
        QInputDialog dialog(this);
        dialog.setWindowTitle(QStringLiteral("Raise an alarm"));
        dialog.setLabelText(QStringLiteral("Which one"));
        dialog.setOption(QInputDialog::UseListViewForComboBoxItems);
        dialog.setComboBoxItems(names);
        // Past the end of a shorter list this gives an empty text instead of failing.
        dialog.setTextValue(names.value(FirstOfferedAlarm));
        const bool isChosen = dialog.exec() == QDialog::Accepted;
        // From "7  Some text" the part before the first blank gives 7. A text without a number
        // gives 0, for which nothing is raised.
        if (const auto id = std::uint8_t(dialog.textValue().section(u' ', 0, 0).toUInt()); isChosen && id != 0)
            device->Simulate([id](CPositioner& positioner) { positioner.RaiseAlarm(id); });
    });
    // The alarms are copied out first and the menu is built afterwards. Each action keeps only the
    // id, as the copy ends with this method.
    std::vector<SDeviceAlarm> alarms;
    device->Simulate([&](const CPositioner& positioner) { alarms = positioner.GetAlarms(); });
    for (const SDeviceAlarm& alarm : alarms) {
        if (alarm.IsActive())
            AddAction(menu, QStringLiteral("End alarm %1").arg(alarm.id), [device, id = alarm.id] {
                device->Simulate([id](CPositioner& positioner) { positioner.ClearAlarm(id); });
            });
    }
}

void CFrameWindow::FillSettingsMenu(QMenu& menu)
{
    // A DTM may have refused the latest choice.
    const CProjectDevice* current = GetCurrentDevice();
    // What the selected device really uses counts for the tick; the window's own setting is only
    // for when there is none.
    const LONG language = current != nullptr ? current->GetLanguage() : m_language;
    const _bstr_t userLevel = current != nullptr ? current->GetUserLevel() : m_userLevel;
    menu.addAction(QStringLiteral("Language of the DTM"))->setEnabled(false);
    for (const auto& [name, id] : Languages) {
        AddChoice(menu, QString::fromUtf8(name), language == id, [this, wanted = id] {
            // Kept for devices that are added later; those already there are told one by one.
            m_language = wanted;
            for (const auto& device : m_devices)
                device->SetLanguage(wanted);
        });
    }
    menu.addSeparator();
    menu.addAction(QStringLiteral("User"))->setEnabled(false);
    for (const auto& [name, level] : UserLevels) {
        AddChoice(menu, QString::fromLatin1(name), userLevel == level, [this, wanted = _bstr_t(level)] {
            if (!StoreChanges())
                return; // the DTMs could not begin anew, and would only lose their pages
            m_userLevel = wanted;
            for (const auto& device : m_devices)
                device->SetUserLevel(wanted);
        });
    }
}

void CFrameWindow::Guard(const Body& body)
{
    QString reason;
    try {
        // A body that ends well leaves here. Only a caught exception gets to the lines below,
        // which log it and show it, and the caller goes on as if nothing had been thrown.
        return body();
    } catch (const _com_error& error) {
        reason = ToQString(error.ErrorMessage());
    } catch (const std::exception& error) {
        reason = QString::fromUtf8(error.what());
    } catch (...) {
        reason = QStringLiteral("An unknown failure");
    }
    m_log->appendPlainText(reason);
    ShowMessage(windowTitle(), reason, QMessageBox::Warning);
}

void CFrameWindow::ShowMessage(const QString& title, const QString& text, QMessageBox::Icon kind)
{
    // A text that is already on the screen isn't shown again: a failure that comes back with each
    // tick would otherwise cover it with boxes.
    const auto boxes = findChildren<QMessageBox*>();
    if (m_isLeaving || std::ranges::any_of(boxes, [&](const QMessageBox* box) { return box->text() == text; }))
        return;
    auto* box = new CMessageBox(this, title, text, kind);
    // The method doesn't wait for the user, so the box has to delete itself when it is closed.
    box->setAttribute(Qt::WA_DeleteOnClose);
    box->show();
    box->activateWindow();
}

bool CFrameWindow::Confirms(const QString& question)
{
    CMessageBox box(this, windowTitle(), question, QMessageBox::Question);
    box.setStandardButtons(QMessageBox::Yes | QMessageBox::No);
    // The Enter key alone thus can't confirm a loss or a write to the device.
    box.setDefaultButton(QMessageBox::No);
    // While this is above zero, Advance gives no device a step. It is a count and not a flag
    // because a second question can come up within the first.
    ++m_openQuestions;
    const int answer = box.Ask();
    --m_openQuestions;
    // Only an explicit Yes counts; a box that is closed by closeEvent means No.
    return answer == QMessageBox::Yes;
}

void CFrameWindow::Tell(const CProjectDevice& device, const QString& words, bool isTrouble)
{
    ShowDevices(); // it may tell of another state
    // All three texts are put in by one call, so a "%1" in the words themselves is not taken for a
    // place to fill. Escaping follows, because the line is appended as HTML and a name with "<"
    // would be read as markup.
    const QString line = QStringLiteral("%1 %2 - %3")
                             .arg(QTime::currentTime().toString(QStringLiteral("HH:mm:ss")), device.GetName(), words)
                             .toHtmlEscaped();
    m_log->appendHtml(isTrouble ? QStringLiteral("<span style='color:#C0271D'><b>! </b>%1</span>").arg(line)
                                : QStringLiteral("<span>%1</span>").arg(line));
}

void CFrameWindow::ShowNotice(const CProjectDevice& device, const QString& words)
{
    Tell(device, words, true);
    ShowMessage(device.GetName(), words, QMessageBox::Information);
}

void CFrameWindow::ShowProgress(const CProjectDevice& device, const QString& title, int percent)
{
    // Each device has one entry at most, and a new report moves it to the end, where the window
    // looks. If A is at 40 and B then reports 10, B is shown; when B ends, A with its 40 comes
    // back.
    std::erase_if(m_underWay, [&](const SProgress& each) { return each.device == &device; });
    if (!title.isEmpty())
        m_underWay.push_back({ &device, device.GetName() + QStringLiteral(": ") + title, percent });
    m_progress->setVisible(!m_underWay.empty());
    m_progress->setValue(m_underWay.empty() ? 0 : m_underWay.back().percent);
    m_progressTitle->setText(!m_underWay.empty() ? m_underWay.back().title
            : m_isLeaving                        ? QStringLiteral("Closing")
                                                 : QString());
    // Painted at once, not with the next event, which may come too late.
    m_progressTitle->repaint(); // the DTM may keep this thread for a while
}

_bstr_t CFrameWindow::Ask(const CProjectDevice& device, const _bstr_t& document)
{
    const CUserMessage message(document);
    Tell(device, QStringLiteral("DTM: ") + message.GetText(), false);
    // While the window leaves, nobody is asked and the answer is empty. While closeEvent closes
    // the pages, mere messages are dropped, but questions still reach the user.
    if (m_isLeaving || (m_mayLeave && !message.IsQuestion()))
        return {};
    ++m_openQuestions;
    const _bstr_t answer = message.Show(this, device.GetName());
    --m_openQuestions;
    // Any answer without the yes button, also an empty one, calls off the closing that closeEvent
    // has begun.
    if (m_mayLeave && answer.View().find(u"buttonYes") == answer.View().npos)
        m_mayLeave = false;
    return answer;
}

void CFrameWindow::AddPage(const CProjectDevice& device, QWidget& page, const QString& title)
{
    const int index = m_tabs->addTab(&page, device.GetName() + QStringLiteral(": ") + title);
    auto* closeButton = new QToolButton;
    closeButton->setText(QStringLiteral("\u00D7"));
    closeButton->setToolTip(QStringLiteral("Close"));
    // The tab is looked up when the button is clicked, since its index changes as other tabs come
    // and go.
    connect(closeButton, &QToolButton::clicked, this, [this, &page] { CloseTab(m_tabs->indexOf(&page)); });
    m_tabs->tabBar()->setTabButton(index, QTabBar::RightSide, closeButton);
    const auto row = std::ranges::find(m_devices, &device, &std::unique_ptr<CProjectDevice>::get) - m_devices.begin();
    // Links the tab to the row of its device; the change of the current tab and ShowTabOf both go
    // by this number.
    m_tabs->tabBar()->setTabData(index, int(row));
    // A device that comes back in the background leaves the user where he is.
    if (m_list->currentRow() == row)
        m_tabs->setCurrentIndex(index);
    m_pages->setCurrentWidget(m_tabs);
}

void CFrameWindow::RemovePage(QWidget& page)
{
    // Taking out a tab doesn't delete its page. Without a parent the page no longer depends on the
    // life of the tab widget.
    m_tabs->removeTab(m_tabs->indexOf(&page));
    page.setParent(nullptr); // it goes with its user interface
    if (m_tabs->count() == 0)
        m_pages->setCurrentIndex(0);
}

void CFrameWindow::CloseTab(int index)
{
    QWidget* page = m_tabs->widget(index);
    // A page of a DTM must be closed by its device, which may have more to end than the widget.
    // What no device owns is a printout, and that is deleted here.
    for (const auto& device : m_devices) {
        if (device->OwnsPage(*page)) {
            Guard([&] { device->ClosePage(*page); });
            return;
        }
    }
    RemovePage(*page);
    // Deleted later, since events for the page may still be on their way.
    page->deleteLater();
}

void CFrameWindow::ShowPrintout(const CProjectDevice& device, const _bstr_t& document)
{
    Guard([&] {
        const IXMLDOMDocument2Ptr printout = CreateDomDocument();
        // A document that can't be read as XML is reported in the log, and no tab is opened.
        if (!printout->loadXML(document))
            return Tell(device, QStringLiteral("there is nothing to print"), true);
        auto* table = new QTreeWidget;
        table->setHeaderLabels({ QStringLiteral("Name"), QStringLiteral("Value") });
        AddVariables(printout->documentElement(), *table->invisibleRootItem());
        // Expanded first, so that the width of the first column takes the nested names into
        // account.
        table->expandAll();
        table->resizeColumnToContents(0);
        // The device is given only for title and row; it doesn't own the table, and so CloseTab
        // deletes it.
        AddPage(device, *table, QStringLiteral("Printout"));
    });
}
