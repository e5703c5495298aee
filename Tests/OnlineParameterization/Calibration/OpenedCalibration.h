#pragma once

#include "Tests/OnlineParameterization/Pages/OpenedPages.h"

#include <functional>

// A calibration page before a positioner that is out of service and whose time passes with that of the control.
class OpenedCalibration : public OpenedPages {
protected:
    void SetUp() override
    {
        positioner.Run([](CPositionerChannel& channel) {
            channel.device.speed = 0;
            channel.device.duration = std::chrono::milliseconds(400);
            channel.device.SetMode(128);
        });
        OpenedPages::SetUp();
        LetPass({}); // from now on by hand
    }

    // Also a page that has no place in the navigation tree.
    QWidget& OpenByNumber(std::int32_t viewId)
    {
        Open(1400);
        CUIController& controller = control->GetController();
        controller.ActivateView(viewId);
        EXPECT_EQ(viewId, controller.GetActiveViewId());
        Settle();
        return controller.GetView(viewId)->GetPage();
    }
    void Change(const std::function<void(CPositioner&)>& change) const
    {
        positioner.Run([&](CPositionerChannel& channel) { change(channel.device); });
    }
    void LetPass(std::chrono::milliseconds time)
    {
        Settle();
        Change([=](CPositioner& device) { device.Advance(time); });
        control->GetController().GetClock().Advance(time);
        Settle();
    }
    bool Reaches(const std::function<bool()>& condition, std::chrono::milliseconds step = std::chrono::seconds(1))
    {
        Settle();
        return Waits([&] {
            if (condition())
                return true;
            LetPass(step);
            return condition();
        });
    }
    bool Says(const QWidget& page, const char* text, std::chrono::milliseconds step = std::chrono::seconds(1))
    {
        return Reaches([&] { return HasLabel(page, text); }, step);
    }
    static CButton* FindButton(const QWidget& page, const char* caption)
    {
        const auto buttons = FindFields<CButton>(page);
        const auto found = std::ranges::find_if(buttons, [&](const CButton* button) {
            return button->isVisible() && button->isEnabled() && button->text() == QString::fromLatin1(caption);
        });
        return found != buttons.end() ? *found : nullptr;
    }
    static bool Press(const QWidget& page, const char* caption)
    {
        auto* const button = FindButton(page, caption);
        if (button != nullptr)
            button->click();
        return button != nullptr;
    }
    // That have reached the device since it was switched on, but for the questions of the header.
    std::string GetCommands() const
    {
        std::string commands;
        Change([&](const CPositioner& device) {
            for (const auto& [request, argument] : device.GetCommands()) {
                if (request != 44)
                    commands += std::to_string(request) + ':' + QString::number(argument).toStdString() + ' ';
            }
        });
        return commands;
    }

    // Shows it to the test in every language and leaves pictures.
    static void Picture(QWidget& page, std::int32_t viewId, const char* name)
    {
        EXPECT_EQ("", FindPageFlaws(page).join(u'\n').toStdString()) << viewId << ' ' << name;
        ::SavePicture(page, QStringLiteral("page%1-%2").arg(viewId).arg(QString::fromLatin1(name)));
    }
};
