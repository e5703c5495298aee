#pragma once

#include <chrono>

// How long the device, the bus and the DTM may take before somebody gives them up. What has to outlast something else
// is made of it, here and where these are used: for a slower device only the first one changes, as long as it stays
// below Order.
namespace TimeLimit {

using Duration = std::chrono::milliseconds;

// A telegram without an answer is lost then, and the device counts as gone.
inline constexpr Duration Telegram = std::chrono::seconds(5);

// Nothing has come of what was asked, though a telegram may have been lost before it.
inline constexpr Duration Silence = 2 * Telegram;
// The device shows that it has begun what it was told; its first answer may be lost.
inline constexpr Duration Beginning = 2 * Telegram;
// The DTM has told what became of a write, behind all that it was asked for before.
inline constexpr Duration Write = 12 * Telegram;

// What shall move the valve has gone out, or never does: nobody would expect it any more. That is up to people and does
// not grow with the time of a telegram.
inline constexpr Duration Order = std::chrono::seconds(10);
static_assert(Order > Telegram, "one lost telegram would withdraw each order that waits behind it");

}
