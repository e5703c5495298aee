#pragma once

#include "OnlineParameterization/DeviceSession.h"
#include "OnlineParameterization/Pages/DeviceView.h"
#include "Tests/DTMCore/ConnectedDtm.h"
#include "Tests/UIFramework/Control/FakeController.h"

#include <QApplication>

// A single page, or what pages are made of, with the DTM and the simulated positioner behind it. A page hears of the
// device while it is in "page" and active.
class PageWithDevice : public ConnectedDtm {
protected:
    void SetUp() override
    {
        ConnectedDtm::SetUp();
        session.emplace(GetAccess(), controller);
        control->onUpdate = [this] {
            const std::string update = control->updates.back();
            const std::int32_t kind = std::stoi(update);
            const _bstr_t data = _bstr_t::FromUtf8(update.substr(update.find(' ') + 1));
            session->command.OnUpdateUI(kind, data);
            if (page != nullptr && page->IsActive())
                page->OnUpdateUI(kind, data);
        };
        positioner.Run([](CPositionerChannel& channel) {
            channel.device.speed = 0;
            channel.device.SetMode(128); // else it refuses tests and calibrations
        });
        ASSERT_TRUE(Read(ParameterId::Trans1Deadband) && Finish()) << "the device must have been read";
    }
    void TearDown() override
    {
        control->onUpdate = {};
        page.reset();
        session.reset();
        ConnectedDtm::TearDown();
    }

    static bool Waits(const std::function<bool()>& condition)
    {
        const auto isMet = [&] {
            QApplication::processEvents();
            return condition();
        };
        return ServeUntil(isMet, 60000);
    }
    // The DTM tells its controls later what the device has answered: a setting of the frame comes after all that.
    bool FinishAndHear()
    {
        if (!Finish())
            return false;
        control->updates.clear();
        for (const VARIANT_BOOL isEnabled : { VARIANT_TRUE, VARIANT_FALSE }) {
            if (!IsAccepted([&](VARIANT_BOOL* answer) { return dtm->PrivateDialogEnabled(isEnabled, answer); }))
                return false;
        }
        return Hears("1 <DTMInfo isPrivateDialogEnabled='0' />");
    }
    // In the device, whose time stands still otherwise.
    void LetPass(std::chrono::milliseconds time) const
    {
        positioner.Run([=](CPositionerChannel& channel) { channel.device.Advance(time); });
    }
    // Commands that have reached the device, the newest last.
    std::vector<SDeviceCommand> GetCommands() const
    {
        std::vector<SDeviceCommand> commands;
        positioner.Run([&](CPositionerChannel& channel) { commands = channel.device.GetCommands(); });
        return commands;
    }
    std::uint8_t GetLastCommand() const
    {
        const std::vector<SDeviceCommand> commands = GetCommands();
        return commands.empty() ? std::uint8_t { 0 } : commands.back().request;
    }

    CFakeController controller;
    std::optional<SDeviceSession> session;
    std::unique_ptr<CDeviceView> page;
};
