/*
 * Hosts a user interface control in a window and runs it on a DTM with a simulated device, so that
 * tests can click, type and read labels as a user does. COpenedControl holds one control from Init
 * to PrepareToRelease, and DtmWithControl adds the DTM, the positioner and the place for that
 * control, which derived fixtures supply. What is set on the positioner reaches the window through
 * the DTM, hence with a delay. WaitFor bridges it with a Qt event loop; Waits, Settle and Passes
 * also serve the DTM and put the clock of the user interface forward when nothing is outstanding.
 */
#pragma once

#include "Frame/Positioner/SimulatedPositioner.h"
#include "Frame/Window/UserMessage.h"
#include "Tests/DTMCore/DtmInFrame.h"
#include "Tests/UIFramework/FindAll.h"
#include "Tests/UIFramework/PageFlaws.h"
#include "Tests/UIFramework/Picture.h"
#include "UIFramework/Areas/ActionArea.h"
#include "UIFramework/Areas/NavigationArea.h"
#include "UIFramework/Areas/ToolbarArea.h"
#include "UIFramework/Pages/ApplicationViewBase.h"
#include "UIFramework/Widgets/Button.h"
#include "UIFramework/Widgets/EntryBox.h"
#include "UIFramework/Widgets/Label.h"
#include "UIFramework/Window/FdtActiveXImpl.h"

#include <QApplication>
#include <QDeadlineTimer>
#include <QEventLoop>
#include <QTest>
#include <QTreeWidgetItemIterator>

#include <algorithm>
#include <optional>

// While the window lives on, without pauses; false when it takes too long.
inline bool WaitFor(const std::function<bool()>& condition)
{
    QEventLoop loop;
    QTimer poll;
    const QDeadlineTimer deadline(60000);
    // The condition is asked before the loop, every 2 milliseconds in it and once more after it,
    // so one with side effects, such as a click, has to bear being repeated.
    QObject::connect(&poll, &QTimer::timeout, [&] {
        if (condition() || deadline.hasExpired())
            loop.quit();
    });
    poll.start(2);
    if (!condition())
        loop.exec();
    // Asked again instead of remembered: a condition that held for a moment and no longer does
    // counts as not met.
    return condition();
}

// A user interface as a frame has it open, for a DTM that has its user.
class COpenedControl {
public:
    // Init may be refused, which a constructor cannot return, so isOpen tells it and the caller
    // has to check. There is no destructor that closes: Close has to be called before the object
    // goes.
    COpenedControl(const ComPtr<CFdtActiveXImpl>& control, const ComPtr<IDispatch>& dtm, const _bstr_t& invokeId)
        : m_invokeId(invokeId)
        , m_control(control)
    {
        GetWindow().resize(940, 680);
        GetWindow().show();
        const _bstr_t functionCall = u"<FDT xmlns='x-schema:DTMFunctionCallSchema.xml'/>";
        isOpen = IsAccepted([&](VARIANT_BOOL* answer) {
            return m_control->Init(m_invokeId.GetBSTR(), dtm.Get(), functionCall.GetBSTR(), answer);
        });
    }

    bool isOpen = false;

    CUIController& GetController() const { return m_control->GetController(); }
    // The cast is unchecked and relies on the control to hand out a CControlWindow.
    CControlWindow& GetWindow() const
    {
        QWidget* widget = nullptr;
        m_control->GetWidget(&widget);
        return static_cast<CControlWindow&>(*widget);
    }
    // Looks for part of a text in visible labels and waits up to a minute for it. It suits texts
    // that are to appear; a check that one is absent would take the whole minute.
    bool Shows(const QString& text) const
    {
        const auto isShown = [&] {
            return std::ranges::any_of(GetWindow().findChildren<QLabel*>(),
                [&](const QLabel* label) { return label->isVisible() && label->text().contains(text); });
        };
        return WaitFor(isShown);
    }
    bool ShowsView(std::int32_t viewId) const
    {
        return WaitFor([&] { return GetController().GetActiveViewId() == viewId; });
    }
    // False when there is no such button to click.
    bool Click(const QString& caption) const
    {
        // Looks once and does not wait; the caption has to match exactly. It returns right after
        // the first click, because the click may rebuild the window and leave the rest of the list
        // pointing to deleted buttons.
        for (auto* button : FindAll<CButton>(GetWindow())) {
            if (button->isVisible() && button->isEnabled() && button->text() == caption) {
                button->click();
                return true;
            }
        }
        return false;
    }
    bool Close() const
    {
        return IsAccepted([&](VARIANT_BOOL* answer) { return m_control->PrepareToRelease(answer); });
    }
    void SavePicture(const char* name) const
    {
        // Handles what is still queued, so that the picture shows the latest state.
        QApplication::processEvents();
        ::SavePicture(GetWindow(), QStringLiteral("online-") + QString::fromLatin1(name));
    }

private:
    const _bstr_t m_invokeId;
    const ComPtr<CFdtActiveXImpl> m_control;
};

// A DTM in its frame, with the simulated positioner and a place for its user interface.
struct DtmWithControl : DtmInFrame {
    // Connection and control are left to the test, since many cases depend on which comes first.
    void SetUp() override { ASSERT_TRUE(dtm.Open(CRegisteredDtm::ProgId)); }
    void TearDown() override
    {
        // The order matters: first the control, then the communication and the DTM, last the
        // events that the channel holds. IsUnused is waited for after all of them have been let
        // go.
        EXPECT_TRUE(!control || control->Close());
        control.reset();
        if (!dtm)
            return;
        // The answer is not checked, as a test may end without a connection.
        dtm.ReleaseCommunication();
        EXPECT_TRUE(dtm.Release());
        positioner.Run([](CPositionerChannel& channel) { channel.events.Reset(); });
        EXPECT_TRUE(ServeUntil(IsUnused));
    }

    void Connect() { EXPECT_TRUE(dtm.SetCommunication(positioner.GetCommunication())); }
    void Open() { Open(dtm.As<IDispatch>()); }
    // What stands in for the DTM.
    void Open(const ComPtr<IDispatch>& served)
    {
        // Replaces a control of an earlier Open without closing it, so a test that opens again
        // calls Close first.
        control.emplace(MakeControl(), served, u"UI");
        // Leaves this function alone; the test itself goes on after a failure here.
        ASSERT_TRUE(control->isOpen);
    }
    virtual ComPtr<CFdtActiveXImpl> MakeControl() const = 0;
    // There is one fault at a time, and it stays until the next call. An empty request with
    // EBusFault::None takes it back.
    void SetFault(const std::string& request, EBusFault fault) const
    {
        positioner.Run([&](CPositionerChannel& channel) {
            channel.faultyRequest = request;
            channel.fault = fault;
        });
    }
    void UseDevice(const char* type) const
    {
        // Puts in a whole new memory, so values written to the device before are gone.
        positioner.Run([&](CPositionerChannel& channel) { channel.device = CDeviceMemory(type); });
    }
    void SetBusTime(std::chrono::milliseconds time) const
    {
        positioner.Run([&](CPositionerChannel& channel) { channel.busTime = time; });
    }

    // For a user who is asked, once, and does not want to lose what is in no file.
    bool StaysForResultsOf(const std::string& page)
    {
        // Empties the record first, so that a question from earlier does not count. The user's No
        // is laid out before Close and taken away after it. True needs both: the window stayed,
        // and exactly one question named the page.
        frame->TakeCalls();
        frame->text = CUserMessage::MakeAnswer(u"buttonNo");
        const bool isClosed = control->Close();
        frame->text = {};
        const auto asks = [&](const std::string& call) {
            return call.starts_with("UserDialog") && call.find(page + ". Close the window") != call.npos;
        };
        return !isClosed && std::ranges::count_if(frame->calls, asks) == 1;
    }
    static bool Waits(const std::function<bool()>& condition)
    {
        // Serves the DTM at once.
        const auto isMet = [&] {
            QApplication::processEvents();
            return condition();
        };
        return ServeUntil(isMet, 60000);
    }
    // Until everything that was asked so far is answered, and the user interface has been told of it.
    void Settle()
    {
        FinishRequests();
        std::size_t before = 0;
        do {
            // Answers may make the pages ask for more, so the rounds go on until one adds no
            // request. With 40 requests before and 43 after, another round follows; 43 and 43 end
            // it.
            before = CountRequests();
            DeliverNotifications();
            FinishRequests(); // that the pages have made meanwhile
        } while (CountRequests() != before);
    }
    // Time goes by fast for the user interface, but never while it waits for an answer.
    bool Passes(const std::function<bool()>& condition, std::chrono::milliseconds step = std::chrono::milliseconds(100))
    {
        // Settles, then checks, then puts the clock forward, so a condition that already holds
        // costs no time. One that needs 3 seconds at a step of one second takes three steps and
        // four checks. The limit in Waits is real time, not this clock.
        return Waits([&] {
            Settle();
            if (condition())
                return true;
            control->GetController().GetClock().Advance(step);
            return false;
        });
    }
    // Of one kind, in the order of the page.
    template <class Widget> static std::vector<Widget*> FindFields(const QWidget& page)
    {
        std::vector<Widget*> fields;
        // Direct children alone, in the order Qt keeps them; fields nested in another widget are
        // not found.
        for (QObject* child : page.children()) {
            if (auto* field = dynamic_cast<Widget*>(child))
                fields.push_back(field);
        }
        return fields;
    }
    static bool IsUsable(const QWidget& page)
    {
        // The first entry box speaks for the whole page, and a page without any counts as usable.
        const auto entries = FindFields<CEntryBox>(page);
        return entries.empty() || entries.front()->isEnabled();
    }
    static bool HasLabel(const QWidget& page, const char* text)
    {
        return std::ranges::any_of(
            FindFields<CLabel>(page), [&](const CLabel* label) { return label->text() == QString::fromLatin1(text); });
    }
    // The one that follows its label.
    template <class Widget> static Widget& FindField(const QWidget& page, const char* label)
    {
        // Fields of another kind between the label and the wanted one are passed over. The
        // candidate is tested before the label is, so a search for a CLabel finds the one after
        // the label and not the label itself.
        bool isNext = false;
        for (auto* field : FindFields<QWidget>(page)) {
            if (auto* found = dynamic_cast<Widget*>(field); found != nullptr && isNext)
                return *found;
            const auto* text = dynamic_cast<const CLabel*>(field);
            isNext = isNext || (text != nullptr && text->text() == QString::fromLatin1(label));
        }
        throw std::invalid_argument(label);
    }
    // Those below another page on which no button with their name opens them, or whose Back does not return to it.
    std::string FindPagesOffTheWay() const
    {
        const CUIController& controller = control->GetController();
        INavigationArea& navigation = *controller.GetNavigationArea();
        QStringList names;
        for (QTreeWidgetItemIterator item(navigation.GetRootItem()->treeWidget()); *item != nullptr; ++item) {
            const auto* parent = navigation.GetItemData((*item)->parent());
            // Items at the top, or below an item with view id 0, have no page above them that
            // could lead there.
            if (parent == nullptr || parent->viewId == 0)
                continue;
            const auto shows = [&](std::int32_t viewId) { return controller.GetActiveViewId() == viewId; };
            // Each step starts from the page the one before has reached, and the chain stops at
            // the first that fails: select the parent, click the item's name there, arrive, click
            // Back, arrive at the parent. An empty result means that every page passed.
            const bool isOnTheWay = navigation.SelectView(parent->viewId) && shows(parent->viewId)
                && control->Click((*item)->text(0)) && shows(navigation.GetItemData(*item)->viewId)
                && control->Click(QStringLiteral("Back")) && shows(parent->viewId);
            if (!isOnTheWay)
                names.append((*item)->text(0));
        }
        return names.join(u'|').toStdString();
    }
    bool CanClick(const char* caption) const
    {
        // Looks in the action area alone and at once, without clicking, unlike Click, which
        // searches the whole window.
        const auto buttons = FindFields<CButton>(*control->GetWindow().actionArea);
        return std::ranges::any_of(buttons, [&](const CButton* button) {
            return button->isEnabled() && button->text() == QString::fromLatin1(caption);
        });
    }
    void Type(CEntryBox& entry, const char* text)
    {
        entry.setFocus();
        // Selects what is there, so that the typed text replaces it instead of being added.
        entry.selectAll();
        QTest::keyClicks(&entry, QString::fromLatin1(text));
    }
    // Wherever the keyboard is.
    void TypeOn(const char* text) const
    {
        QWidget* const focused = control->GetWindow().focusWidget();
        ASSERT_NE(nullptr, focused);
        QTest::keyClicks(focused, QString::fromLatin1(text));
    }
    // The user does nothing, and the page goes on reading.
    void Pause(std::chrono::seconds time)
    {
        const CClock& clock = control->GetController().GetClock();
        // The end is reckoned on the clock of the user interface. Two seconds take four steps of
        // 500 milliseconds, however long they really last.
        const auto end = clock.GetElapsed() + time;
        EXPECT_TRUE(Passes([&] { return clock.GetElapsed() >= end; }, std::chrono::milliseconds(500)));
    }

    CSimulatedPositioner positioner;
    // Empty until Open and again after reset. Declared after the positioner, so it is destroyed
    // first.
    std::optional<COpenedControl> control;

private:
    std::size_t CountRequests() const
    {
        std::size_t count = 0;
        // count is filled inside Run, so this relies on Run to return after the function has been
        // carried out.
        positioner.Run([&](const CPositionerChannel& channel) { count = channel.requests.size(); });
        return count;
    }
    // The DTM notes the mark once it has carried out what came before.
    void FinishRequests()
    {
        const auto countMarks = [&] {
            return std::ranges::count_if(
                frame->calls, [](const std::string& call) { return call.find("All is done") != call.npos; });
        };
        // Marks of earlier calls may still be in the record, so one more than before is waited
        // for, not just any.
        const auto before = countMarks();
        EXPECT_TRUE(IsAccepted([&](VARIANT_BOOL* answer) {
            return dtm.As<IParameterAccess>()->ManageEditSession(
                DataSource::Online, LONG(EEditRequest::LogEvent), _bstr_t(u"All is done").GetBSTR(), answer);
        }));
        EXPECT_TRUE(Waits([&] { return countMarks() > before; }));
    }
    // A setting of the frame comes after all that the DTM has told before, and is then put back.
    void DeliverNotifications()
    {
        const CUIController& controller = control->GetController();
        const bool isEnabled = controller.IsPrivateDialogEnabled();
        // The reverse value comes first, because setting the same one would change nothing to wait
        // for. If it is enabled, it goes to false and back to true, and the controller must have
        // followed each time.
        for (const bool next : { !isEnabled, isEnabled }) {
            EXPECT_TRUE(IsAccepted([&](VARIANT_BOOL* answer) {
                return dtm->PrivateDialogEnabled(next ? VARIANT_TRUE : VARIANT_FALSE, answer);
            }));
            EXPECT_TRUE(Waits([&] { return controller.IsPrivateDialogEnabled() == next; }));
        }
        EXPECT_TRUE(Waits([&] { return !controller.HasWaitingNotifications() && !controller.IsBusy(); }));
    }
};
