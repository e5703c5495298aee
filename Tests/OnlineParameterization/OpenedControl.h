#pragma once

#include "Frame/Positioner/SimulatedPositioner.h"
#include "OnlineParameterization/UICtrl.h"
#include "Tests/DTMCore/DtmInFrame.h"
#include "Tests/UIFramework/FindAll.h"
#include "Tests/UIFramework/Picture.h"
#include "UIFramework/Areas/ActionArea.h"
#include "UIFramework/Areas/NavigationArea.h"
#include "UIFramework/Areas/ToolbarArea.h"
#include "UIFramework/Pages/ApplicationViewBase.h"
#include "UIFramework/Widgets/Button.h"
#include "UIFramework/Widgets/Label.h"

#include <QApplication>
#include <QDeadlineTimer>
#include <QEventLoop>
#include <QTest>

#include <algorithm>
#include <optional>

// While the window lives on, without pauses; false when it takes too long.
inline bool WaitFor(const std::function<bool()>& condition)
{
    QEventLoop loop;
    QTimer poll;
    const QDeadlineTimer deadline(20000);
    QObject::connect(&poll, &QTimer::timeout, [&] {
        if (condition() || deadline.hasExpired())
            loop.quit();
    });
    poll.start(2);
    if (!condition())
        loop.exec();
    return condition();
}

// The user interface as a frame has it open, for a DTM that has its user.
class COpenedControl {
public:
    COpenedControl(const CHostedDtm& dtm, const _bstr_t& invokeId)
        : m_invokeId(invokeId)
    {
        GetWindow().resize(940, 680);
        GetWindow().show();
        const _bstr_t functionCall = u"<FDT xmlns='x-schema:DTMFunctionCallSchema.xml'/>";
        isOpen = IsAccepted([&](VARIANT_BOOL* answer) {
            return m_control->Init(m_invokeId.GetBSTR(), dtm.As<IDispatch>().Get(), functionCall.GetBSTR(), answer);
        });
    }

    bool isOpen = false;

    CUIController& GetController() const { return m_control->GetController(); }
    CControlWindow& GetWindow() const
    {
        QWidget* widget = nullptr;
        m_control->GetWidget(&widget);
        return static_cast<CControlWindow&>(*widget);
    }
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
        QApplication::processEvents();
        ::SavePicture(GetWindow(), QStringLiteral("online-") + QString::fromLatin1(name));
    }

private:
    const _bstr_t m_invokeId;
    const ComPtr<CUICtrl> m_control = MakeObject<CUICtrl>();
};

// A DTM in its frame, with the simulated positioner and a place for its user interface.
struct DtmWithControl : DtmInFrame {
    void SetUp() override { ASSERT_TRUE(dtm.Open(CRegisteredDtm::ProgId)); }
    void TearDown() override
    {
        EXPECT_TRUE(!control || control->Close());
        control.reset();
        if (!dtm)
            return;
        dtm.ReleaseCommunication();
        EXPECT_TRUE(dtm.Release());
        positioner.Run([](CPositionerChannel& channel) { channel.events.Reset(); });
        EXPECT_TRUE(ServeUntil(IsUnused));
    }

    void Connect() { EXPECT_TRUE(dtm.SetCommunication(positioner.GetCommunication())); }
    void Open()
    {
        control.emplace(dtm, u"UI");
        ASSERT_TRUE(control->isOpen);
    }
    void SetFault(const std::string& request, EBusFault fault) const
    {
        positioner.Run([&](CPositionerChannel& channel) {
            channel.faultyRequest = request;
            channel.fault = fault;
        });
    }
    void UseDevice(const char* type) const
    {
        positioner.Run([&](CPositionerChannel& channel) { channel.device = CDeviceMemory(type); });
    }
    void SetBusTime(std::chrono::milliseconds time) const
    {
        positioner.Run([&](CPositionerChannel& channel) { channel.busTime = time; });
    }

    CSimulatedPositioner positioner;
    std::optional<COpenedControl> control;
};
