#pragma once

#include "OnlineParameterization/UICtrl.h"
#include "Tests/OnlineParameterization/OpenedControl.h"

// The control with a ready device, whose pages a test opens and uses as a person does.
class OpenedPages : public DtmWithControl {
protected:
    void SetUp() override
    {
        DtmWithControl::SetUp();
        EXPECT_TRUE(IsAccepted([&](VARIANT_BOOL* answer) { return dtm->PrivateDialogEnabled(VARIANT_TRUE, answer); }));
        Connect();
        DtmWithControl::Open();
        ASSERT_TRUE(Waits([&] { return control->GetController().GetActiveViewId() == 1100; }));
    }
    ComPtr<CFdtActiveXImpl> MakeControl() const override { return MakeObject<CUICtrl>(); }
    // The device may be checked first.
    CApplicationViewBase& Open(std::int32_t viewId)
    {
        CUIController& controller = control->GetController();
        EXPECT_TRUE(Waits([&] {
            return !controller.IsNavigationAreaHidden() && controller.GetNavigationArea()->SelectView(viewId)
                && controller.GetActiveViewId() == viewId;
        })) << viewId;
        return *controller.GetView(controller.GetActiveViewId());
    }
    // A frame changes the language while there is no connection. The device is then checked again, on a page of its
    // own.
    void Speak(int language)
    {
        ASSERT_TRUE(dtm.ReleaseCommunication());
        ASSERT_TRUE(IsAccepted([&](VARIANT_BOOL* answer) { return dtm->SetLanguage(language, answer); }));
        Connect();
        Settle();
        ASSERT_TRUE(Waits([&] { return !control->GetController().IsNavigationAreaHidden(); }));
    }
};
