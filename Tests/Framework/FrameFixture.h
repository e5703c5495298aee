#pragma once

#include "DTM/Foundation/Threads/MessagePump.h"
#include "DTM/Framework/Object/DTMBase.h"
#include "Frame/FrameContainer.h"

#include <gtest/gtest.h>

#include <functional>
#include <vector>

// A DTM without a device.
class CTestDtm : public CDTMBase {
public:
    std::function<void()> onInitNew;
    std::vector<std::int32_t> events;
    bool supportsDeviceType = true;

    bool Callback_IsDeviceTypeSupported(const CDeviceType&) override { return supportsDeviceType; }
    void Callback_InitNew(const CDeviceType&) override
    {
        if (onInitNew)
            onInitNew();
    }
    void Callback_OnStatusChanged(std::int32_t event) override { events.push_back(event); }
    _bstr_t Callback_GetTag() const override { return u"Valve 7"; }
};

// A DTM under the system tag SYS in its frame, on a thread with a message queue.
class FrameFixture : public testing::Test {
protected:
    static constexpr std::int32_t LongWait = 60000; // for whatever is sure to come

    FrameFixture()
    {
        CoInitialize();
        frame = MakeObject<CFrameContainer>();
        dtm = std::make_unique<CTestDtm>();
    }
    ~FrameFixture() override
    {
        dtm->Terminate();
        dtm.reset();
        frame.Reset();
        CoUninitialize();
    }
    void SetUp() override
    {
        ASSERT_TRUE(dtm->Initialize(nullptr, nullptr));
        VARIANT_BOOL result = VARIANT_FALSE;
        ASSERT_EQ(S_OK, dtm->_InitNew());
        dtm->_Environment(u"SYS", frame, &result);
        ASSERT_EQ(VARIANT_TRUE, result);
    }
    void Enter(EDtmState state) { dtm->SetState(state, true, {}); }
    // On a thread of its own; the frame goes on serving meanwhile.
    void RunOnWorker(const std::function<void()>& work)
    {
        const auto thread = Platform::Thread::Start([&] {
            CoInitialize();
            work();
            CoUninitialize();
        });
        ASSERT_TRUE(WaitForSingleObjectWithMessageLoop(*thread, LongWait));
    }

    ComPtr<CFrameContainer> frame;
    std::unique_ptr<CTestDtm> dtm;
};
