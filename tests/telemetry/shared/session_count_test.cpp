/*
 * Steps one counter through a weekend of sessions and checks the number it gives after each
 * observation. A change shows in identity, laps or clock, and these may arrive in separate steps
 * that must count once. The rows share the counter, so their order is part of the test.
 */
#include "telemetry/shared/session_count.h"

#include <gtest/gtest.h>

#include <array>

using namespace telemetry;

namespace {

TEST(SessionCount, takes_what_comes_one_after_the_other_for_one_change) {
    struct Row {
        const char* what;
        SessionCount<int>::Seen seen;
        std::uint64_t session;
    };
    // At the first restart the clock falls from 400,000 to 50 and raises the count to 3; the laps
    // falling to 0 in the next row belong to the same restart. Negative clocks count up towards 0,
    // so -800,000 followed by -900,000 is a step back and a new session.
    const std::array rows{
        Row{"practice", {.identity = 0, .laps = 5, .elapsed_ms = 600'000.0F}, 1},
        Row{"race, on the old clock", {.identity = 2, .laps = 5, .elapsed_ms = 600'100.0F}, 2},
        Row{"on its grid", {.identity = 2}, 2},
        Row{"green light", {.identity = 2, .elapsed_ms = 100.0F}, 2},
        Row{"lap 4", {.identity = 2, .laps = 3, .elapsed_ms = 400'000.0F}, 2},
        Row{"restart, by the clock first", {.identity = 2, .laps = 3, .elapsed_ms = 50.0F}, 3},
        Row{"and by the laps", {.identity = 2, .laps = 0, .elapsed_ms = 150.0F}, 3},
        Row{"lap 3", {.identity = 2, .laps = 2, .elapsed_ms = 300'000.0F}, 3},
        Row{"restart, by the laps first", {.identity = 2, .laps = 0, .elapsed_ms = 300'100.0F}, 4},
        Row{"and by the clock", {.identity = 2, .laps = 0, .elapsed_ms = 20.0F}, 4},
        Row{"lap 1", {.identity = 2, .laps = 0, .elapsed_ms = 60'000.0F}, 4},
        Row{"restart on the first lap", {.identity = 2, .laps = 0, .elapsed_ms = 20.0F}, 5},
        Row{"practice, by the time that is left", {.identity = 0, .elapsed_ms = -1'069'000.0F}, 6},
        Row{"qualifying, which is shorter", {.identity = 1, .elapsed_ms = -900'000.0F}, 7},
        Row{"its first lap", {.identity = 1, .elapsed_ms = -800'000.0F}, 7},
        Row{"restart", {.identity = 1, .elapsed_ms = -900'000.0F}, 8},
    };
    SessionCount<int> count;
    for (const Row& row : rows) EXPECT_EQ(count.step(row.seen), row.session) << row.what;
}

}
