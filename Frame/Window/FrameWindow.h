#pragma once

#include "Frame/Project.h"
#include "Frame/Window/Desk.h"
#include "Frame/Window/ProjectDevice.h"

#include <QMainWindow>
#include <QMessageBox>
#include <QTimer>

#include <functional>
#include <memory>
#include <optional>
#include <vector>

class QLabel;
class QListWidget;
class QPlainTextEdit;
class QProgressBar;
class QStackedWidget;
class QTabWidget;

// The window of the frame application: the devices of the project, the user interfaces of their DTMs in tabs, and what
// the DTMs say.
class CFrameWindow final : public QMainWindow, public IDesk {
public:
    CFrameWindow();
    ~CFrameWindow() override;

    // Closes the devices at hand first. A project without a device begins with a new one. Throws std::runtime_error
    // when the file is no project.
    void OpenProject(const _bstr_t& path);
    // Tells the user of a failure.
    void Guard(const std::function<void()>& body);
    CProjectDevice* GetCurrentDevice() const;
    // Nothing is under way between the frame and its DTMs.
    bool IsSettled() const { return !m_pace.isActive(); }

protected:
    // The window stays until every DTM has gone.
    void closeEvent(QCloseEvent* event) override;

private:
    using Body = std::function<void()>;
    struct SProgress {
        const CProjectDevice* device;
        QString title;
        int percent;
    };

    void Tell(const CProjectDevice& device, const QString& words, bool isTrouble) override;
    void ShowNotice(const CProjectDevice& device, const QString& words) override;
    void ShowProgress(const CProjectDevice& device, const QString& title, int percent) override;
    _bstr_t Ask(const CProjectDevice& device, const _bstr_t& message) override;
    void AddPage(const CProjectDevice& device, QWidget& page, const QString& title) override;
    void RemovePage(QWidget& page) override;
    void ShowPrintout(const CProjectDevice& device, const _bstr_t& document) override;
    bool Store(const CProjectDevice& device) override;

    void BuildMenus();
    // A menu that is made anew each time it opens.
    void AddMenu(const QString& title, void (CFrameWindow::*fill)(QMenu& menu));
    void FillProjectMenu(QMenu& menu);
    void FillDeviceMenu(QMenu& menu);
    void FillSimulationMenu(QMenu& menu);
    void FillSettingsMenu(QMenu& menu);
    QAction& AddAction(QMenu& menu, const QString& text, Body body);
    void AddChoice(QMenu& menu, const QString& text, bool isChosen, Body body);
    // Returns at once.
    void ShowMessage(const QString& title, const QString& text, QMessageBox::Icon kind);

    bool Confirms(const QString& question);
    // False when something could not be stored.
    bool StoreChanges();

    void LoadProject(const _bstr_t& path);
    void AddDevice(const _bstr_t& systemTag, const _bstr_t& progId, const ComPtr<IStream>& dataSet);
    void AddNewDevice();
    void ChooseProject();
    void CopyProject();
    void CloseTab(int index);
    // Leads the devices to their aims.
    void Pursue();
    void Advance();
    void ShowDevices();
    void ShowTabOf(int row); // if that device has one

    std::unique_ptr<CProject> m_project;
    QString m_folder; // of the project
    std::vector<std::unique_ptr<CProjectDevice>> m_devices;
    std::vector<SProgress> m_underWay; // one for each device at most; the newest, which is shown, last
    Body m_onAllClosed;
    QTimer m_pace;
    _bstr_t m_userLevel = u"planningEngineer";
    LONG m_language = 1033;
    int m_openQuestions = 0;
    bool m_isAdvancing = false;
    std::optional<bool> m_mayLeave; // while the user interfaces are asked to close for it
    bool m_isLeaving = false;

    QListWidget* m_list = nullptr;
    QStackedWidget* m_pages = nullptr; // a hint until there are tabs
    QTabWidget* m_tabs = nullptr;
    QPlainTextEdit* m_log = nullptr;
    QLabel* m_progressTitle = nullptr;
    QProgressBar* m_progress = nullptr;
};
