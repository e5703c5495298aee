/*
 * Runs one CBusTrouble object through a timed series of failures and checks which of them are to
 * be told; each row depends on the rows before it.
 */
#include "DTM/Communication/Profibus/BusTrouble.h"

#include <gtest/gtest.h>

TEST(BusTrouble, IsToldOnceUntilAnotherBegins)
{
    using namespace std::chrono_literals;
    using enum CBusTrouble::EKind;
    // With an answer in between, the same kind stays untold at 135s, 25s after the previous
    // failure, but is told at 200s, 64s after it. The pause counts from the latest failure, not
    // from the last one told: at 110s the first telling is long past, yet nothing is told.
    const struct {
        const char* name;
        std::chrono::seconds time;
        CBusTrouble::EKind kind;
        bool isAnswered; // before it
        bool isTold;
    } failures[] = {
        { "first", 0s, NoConnection, false, true },
        { "goes on", 100s, NoConnection, false, false },
        { "shows itself in another way", 101s, NoAnswer, false, false },
        { "comes and goes", 110s, NoConnection, true, false },
        { "still does", 135s, NoConnection, true, false },
        { "another one", 136s, ConnectionLost, true, true },
        { "again after a while", 200s, ConnectionLost, true, true },
    };
    CBusTrouble trouble;
    const CBusTrouble::Clock::time_point start = CBusTrouble::Clock::now();
    for (const auto& [name, time, kind, isAnswered, isTold] : failures) {
        if (isAnswered)
            trouble.OnAnswer();
        EXPECT_EQ(isTold, trouble.OnFailure(kind, start + time)) << name;
        // Asked after OnFailure, whose verdict it has to repeat.
        EXPECT_EQ(isTold, trouble.OnUnwritten({ 7, true, 1 })) << name;
    }
}
