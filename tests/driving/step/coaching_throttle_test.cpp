/*
 * Checks how coaching is cut back on a poor packet stream and comes back, and when a row of grades
 * makes a struggle. The fixture moves its own clock and turns each change into a short string, so
 * a test reads as a timeline and never waits. The order of the steps matters, since the throttle
 * remembers its level, the stable spell and the last announcement.
 */
#include "driving/step/coaching_throttle.h"

#include <gtest/gtest.h>

namespace {

using telemetry::PacketStatus;
using enum PacketStatus;
using namespace std::chrono_literals;

struct CoachingThrottle : testing::Test {
    driving::CoachingThrottle throttle;
    Instant now;
    bool may_pause = false;

    // The new level, "pause" for a pause, and a "!" for what the driver is told
    std::string after(std::chrono::seconds time, PacketStatus arrival) {
        now += time;
        const auto change = throttle.step(arrival, may_pause, now);
        if (!change) return "";
        return (change->coaching_paused ? "pause" : std::to_string(change->throttle_level))
               + (change->is_announced ? "!" : "");
    }
};

TEST_F(CoachingThrottle, says_less_at_once_and_more_again_step_by_step) {
    EXPECT_EQ(after(0s, Stable), "");
    EXPECT_EQ(after(1s, MinorDrops), "2");
    EXPECT_EQ(after(1s, Critical), "4");
    EXPECT_EQ(after(1s, Stable), "");
    // Ten seconds after the Critical packet, but only 9 after the first Stable one, so the level
    // stays. Each step back, from 4 to 2 and from 2 to 1, needs 10 stable seconds.
    EXPECT_EQ(after(9s, Stable), "");
    EXPECT_EQ(after(1s, Unstable), "") << "it counts from the start again";
    EXPECT_EQ(after(1s, Stable), "");
    EXPECT_EQ(after(10s, Stable), "2");
    EXPECT_EQ(after(1s, Stable), "");
    EXPECT_EQ(after(10s, Stable), "1");
    EXPECT_EQ(after(60s, Stable), "");
}

TEST_F(CoachingThrottle, speaks_of_pauses_once_a_minute_at_most) {
    may_pause = true;
    EXPECT_EQ(after(0s, Unstable), "4");
    EXPECT_EQ(after(1s, Critical), "pause!");
    EXPECT_EQ(after(50s, Stable), "");
    // 60 s after the first announcement the driver is told again. The next pause comes 1 s later
    // and ends 12 s later, so both stay unannounced.
    EXPECT_EQ(after(10s, Stable), "4!");
    EXPECT_EQ(after(1s, Critical), "pause");
    EXPECT_EQ(after(1s, Stable), "");
    EXPECT_EQ(after(10s, Stable), "4");
}

TEST(RecentGrades, more_than_half_of_five_to_ten_make_a_struggle) {
    // A grade with a score of 0 is left out, so "xxxx0" holds four and is too short. Of the
    // fifteen in the last row the newest ten count, and five bad ones are not more than half.
    // is_still_bad needs the majority and a bad newest grade.
    for (const auto& [grades, majority, still] : {std::tuple("xxxx", false, false),
                                                  {"xxxx0", false, false},
                                                  {"..xxx", true, true},
                                                  {"xxxx..", true, false},
                                                  {"...xxx", false, false},
                                                  {"xxxxxxxxxx.....", false, false}}) {
        driving::RecentGrades recent;
        for (const char grade : std::string_view(grades))
            recent.note({.stability_score = grade == '0' ? 0.0F : 60.0F,
                         .status = grade == '.' ? MinorDrops : Unstable});
        EXPECT_EQ(recent.perf_flags_majority(), majority) << grades;
        EXPECT_EQ(recent.is_still_bad(), still) << grades;
    }
}

}
