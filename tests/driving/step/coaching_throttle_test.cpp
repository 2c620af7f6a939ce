#include "driving/step/coaching_throttle.h"

#include <gtest/gtest.h>

using driving::CoachingThrottle;
using telemetry::PacketStatus;
using namespace std::chrono_literals;

TEST(CoachingThrottle, says_less_at_once_and_more_again_step_by_step) {
    CoachingThrottle throttle;
    Instant now;
    const auto after = [&](auto time, PacketStatus arrival) {
        now += time;
        const auto change = throttle.step(arrival, now);
        return change ? change->throttle_level : 0;
    };
    EXPECT_EQ(after(0s, PacketStatus::Stable), 0);
    EXPECT_EQ(after(1s, PacketStatus::MinorDrops), 2);
    EXPECT_EQ(after(1s, PacketStatus::Critical), 4);
    EXPECT_EQ(after(1s, PacketStatus::Stable), 0);
    EXPECT_EQ(after(9s, PacketStatus::Stable), 0);
    EXPECT_EQ(after(1s, PacketStatus::Unstable), 0) << "it counts from the start again";
    EXPECT_EQ(after(1s, PacketStatus::Stable), 0);
    EXPECT_EQ(after(10s, PacketStatus::Stable), 2);
    EXPECT_EQ(after(1s, PacketStatus::Stable), 0);
    EXPECT_EQ(after(10s, PacketStatus::Stable), 1);
    EXPECT_EQ(after(60s, PacketStatus::Stable), 0);
}
