#include "Tests/OnlineParameterization/OpenedControl.h"

namespace {

using OnlineControlThreads = DtmWithControl;

TEST_F(OnlineControlThreads, OpensWithTheDashboardOnceTheDeviceIsRead)
{
    Connect();
    positioner.Run([](CPositionerChannel& channel) { channel.busTime = std::chrono::milliseconds(5); });
    Open();
    EXPECT_TRUE(control->Shows(QStringLiteral("Reading the device")));
    EXPECT_TRUE(control->GetController().IsNavigationAreaHidden());
    control->SavePicture("reading");
    EXPECT_TRUE(control->ShowsView(1100));
    EXPECT_FALSE(control->GetController().IsNavigationAreaHidden());
    EXPECT_TRUE(control->GetController().IsEditAllowed());
    control->SavePicture("opened");
}

TEST_F(OnlineControlThreads, TellsWhyTheDeviceCannotBeUsed)
{
    const struct {
        const char* name;
        std::function<void()> prepare;
        const char* text;
    } cases[] = {
        { "silent", [&] { SetFault("ConnectRequest", EBusFault::Refuses); }, "does not answer" },
        { "wrong",
            [&] {
                SetFault({}, EBusFault::None);
                positioner.Run([](CPositionerChannel& channel) { channel.device = CDeviceMemory("Another"); });
            },
            "not the one that belongs here" },
    };
    Connect();
    for (const auto& [name, prepare, text] : cases) {
        SCOPED_TRACE(name);
        prepare();
        Open();
        EXPECT_TRUE(control->Shows(QString::fromLatin1(text)));
        control->SavePicture(name);
        EXPECT_TRUE(control->Close());
        control.reset();
    }
}

}
