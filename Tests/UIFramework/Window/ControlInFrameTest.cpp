/*
 * Opens two controls on one DTM held by a frame, connects and disconnects that DTM, and checks
 * that the controls follow. What the DTM reports comes from other threads, so the label text and
 * the private dialog flag are polled with qWaitFor, which keeps the event loop running. The first
 * control goes midway, the second from inside the frame's callback while the DTM is being
 * released.
 */
#include "Frame/Positioner/SimulatedPositioner.h"
#include "Tests/DTMCore/DtmInFrame.h"
#include "Tests/UIFramework/Window/TestControl.h"
#include "UIFramework/Widgets/Label.h"

#include <QTest>

namespace {

// Two user interfaces of the DTM itself, which tells them of its life from its own threads.
struct ControlInFrameThreads : DtmInFrame {
    struct COpened : CTestControl {
        COpened(const CHostedDtm& owner, const _bstr_t& id)
            : invokeId(id)
        {
            // Init takes a BSTR, while FunctionCall is a plain char16_t array; this local owns the
            // converted string for the length of the call.
            const _bstr_t functionCall = FunctionCall;
            isOpen = IsAccepted([&](VARIANT_BOOL* answer) {
                return control->Init(invokeId.GetBSTR(), owner.As<IDispatch>().Get(), functionCall.GetBSTR(), answer);
            });
        }
        bool Shows(const char* text)
        {
            // Looks up the labels afresh on each poll, so one that is created or changed meanwhile
            // is found too.
            const auto isShown = [&] {
                for (const QLabel* label : GetWindow().findChildren<QLabel*>()) {
                    if (label->text() == QString::fromUtf8(text))
                        return true;
                }
                return false;
            };
            return QTest::qWaitFor(isShown);
        }

        const _bstr_t invokeId;
        bool isOpen = false;
    };
};

TEST_F(ControlInFrameThreads, FollowsTheDtm)
{
    ASSERT_TRUE(dtm.Open(CRegisteredDtm::ProgId));
    std::optional<COpened> first(std::in_place, dtm, u"control 1");
    std::optional<COpened> second(std::in_place, dtm, u"control 2");
    EXPECT_TRUE(first->isOpen && second->isOpen);
    EXPECT_TRUE(first->Shows("Disconnected"));
    EXPECT_TRUE(first->GetController().IsEditAllowed());
    EXPECT_EQ(QStringLiteral("planningEngineer"), first->GetController().GetUserLevel());

    CSimulatedPositioner positioner;
    EXPECT_TRUE(dtm.SetCommunication(positioner.GetCommunication()));
    EXPECT_TRUE(IsAccepted([&](VARIANT_BOOL* answer) { return dtm->PrivateDialogEnabled(VARIANT_TRUE, answer); }));
    EXPECT_TRUE(QTest::qWaitFor([&] { return first->GetController().IsPrivateDialogEnabled(); }));
    EXPECT_TRUE(first->Release());
    first.reset();
    EXPECT_TRUE(dtm.ReleaseCommunication());
    EXPECT_TRUE(IsAccepted([&](VARIANT_BOOL* answer) { return dtm->PrivateDialogEnabled(VARIANT_FALSE, answer); }));
    // The first control no longer exists, so the second has to show that the flag went back to
    // false.
    EXPECT_TRUE(QTest::qWaitFor([&] { return !second->GetController().IsPrivateDialogEnabled(); }));

    // Has to be set before the DTM is released, since that is what makes the frame ask for the
    // closing of "control 2", the id given above.
    frame->onCall = [&](const std::string& call) {
        if (call == "CloseActiveXControlRequest control 2") {
            EXPECT_TRUE(second->Release());
        }
    };
    EXPECT_TRUE(dtm.Release());
    second.reset();
    EXPECT_TRUE(ServeUntil(IsUnused));
}

}
