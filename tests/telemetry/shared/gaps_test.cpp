/*
 * Checks how gaps between cars are measured and then steadied for display. The tracker is fed lap
 * number, position in the lap and time for each car, and compares when two cars were at the same
 * point of the same lap. The smoother takes finished gaps and holds, follows or jumps, depending
 * on how far and how long they differ. Time is passed in by the tests, so the order of the calls
 * matters.
 */
#include "telemetry/shared/gap_smoother.h"
#include "telemetry/shared/gap_tracker.h"

#include <gtest/gtest.h>

#include <cmath>

using namespace telemetry;
using namespace std::chrono_literals;

namespace {

TEST(GapTracker, compares_the_same_point_of_the_same_lap) {
    GapTracker tracker;
    const auto drive = [&](std::uint16_t car, double start, double until, std::uint16_t first_lap = 0) {
        for (double time = start; time <= until; time += 0.1) {
            const double laps = (time - start) / 100;
            const auto lap = static_cast<std::uint16_t>(laps);
            tracker.update(car, static_cast<float>(laps - lap), static_cast<std::uint16_t>(first_lap + lap),
                           time);
        }
    };
    drive(1, 0, 150);
    drive(2, 1.4, 150);
    // Car 3 counts one lap more from the start. It passes a point of lap 1 at 0.7 s plus the way
    // there, car 1 at 100 s plus the same way, hence 99.3.
    drive(3, 0.7, 150, 1);
    EXPECT_NEAR(*tracker.gap(2, 1, 150), 1.4, 0.02);
    EXPECT_NEAR(*tracker.gap(1, 2, 150), -1.4, 0.02);
    EXPECT_NEAR(*tracker.gap(1, 3, 150), 99.3, 0.02) << "a lap apart";
    EXPECT_FALSE(tracker.gap(3, 1, 150)) << "that of the lap before is old";
    EXPECT_FALSE(tracker.gap_checked(2, 1, -1, 150));
    EXPECT_TRUE(tracker.gap_checked(2, 1, 0, 150));
    EXPECT_FALSE(tracker.gap(2, 1, 161)) << "both stand still";
    tracker.reset();
    EXPECT_FALSE(tracker.gap(2, 1, 150));
}

TEST(GapTracker, measures_also_who_is_minutes_or_laps_behind) {
    GapTracker tracker;
    constexpr double lap_s = 500;
    // The slow one is lapped again and again, and behind the line its lap is counted a moment late.
    const auto drive = [&](std::uint16_t car, double start, double pace, double now) {
        // Position follows laps and the lap number follows counted, so for 0.004 of a lap after
        // the line a car shows a new position with its old lap number. At full pace that is 2 s.
        const double laps = (now - start) / lap_s * pace, counted = laps - 0.004;
        if (laps >= 0)
            tracker.update(car, static_cast<float>(laps - std::floor(laps)),
                           static_cast<std::uint16_t>(std::max(counted, 0.0)), now);
    };
    double widest = 0;
    for (double now = 0; now < 6000; now += 0.5) {
        drive(1, 0, 1, now);
        drive(2, 180, 1, now);
        drive(3, 10, 0.6, now);
        if (now < 300) continue;
        ASSERT_NEAR(tracker.gap(2, 1, now).value_or(0), 180, 1) << now;
        // Car 3 has covered (now - 10) * 0.6 seconds of the leader's driving, and the leader was
        // there at that time. The difference is (now - 10) * 0.4 + 10, about 2,406 s at the end,
        // more than four laps.
        const double behind = (now - 10) * 0.4 + 10;  // of which it loses 7 s from one point to the next
        ASSERT_NEAR(tracker.gap(3, 1, now).value_or(0), behind, 5 * 7) << now;
        widest = std::max(widest, behind);
    }
    EXPECT_GT(widest, 4 * lap_s);
}

TEST(GapTracker, measures_nothing_from_where_a_car_was_first_seen) {
    GapTracker tracker;
    const auto drive = [&](double from, double until) {
        for (double time = from; time < until; time += 0.1)
            for (std::uint16_t car = 0; car < 2; ++car)  // 3 s apart, in a lap of 100 s
                tracker.update(car, static_cast<float>((time - 3 * car) / 100), 0, time);
    };
    // Car 0 is first seen at 0.115 of the lap, and by 13.5 s car 1 has reached about 0.105. They
    // have no point in common until car 1 gets there at 14.5 s.
    drive(11.5, 13.5);
    EXPECT_FALSE(tracker.gap(1, 0, 13.5));
    drive(13.5, 16);
    EXPECT_NEAR(tracker.gap(1, 0, 16).value_or(0), 3, 0.15);
}

TEST(GapTracker, knows_when_a_car_came_by_between_two_messages) {
    GapTracker tracker;
    for (double time = 10; time < 130; time += 0.05) {
        // The position changes every 0.25 s although updates come every 0.05 s. The gap must still
        // be right to 0.02 s, much finer than those steps.
        const double told_at = std::floor(time / 0.25) * 0.25;
        for (std::uint16_t car = 0; car < 2; ++car) {  // 0.7 s apart, in a lap of 90 s
            const double laps = (told_at - 0.7 * car) / 90;
            const auto lap = static_cast<std::uint16_t>(laps);
            tracker.update(car, static_cast<float>(laps - lap), lap, time);
        }
        if (time < 15) continue;
        EXPECT_NEAR(tracker.gap(1, 0, time).value_or(0), 0.7, 0.02) << time;
    }
}

TEST(GapSmoother, holds_still_follows_and_jumps) {
    GapSmoother smoother;
    Instant now{1h};
    const auto ahead = [&](std::optional<float> seconds, std::chrono::milliseconds later = 33ms,
                           bool known = true) {
        now += later;
        return smoother.gap_ahead(known, seconds, now);
    };
    EXPECT_EQ(ahead(1.2F), 1.2F);
    EXPECT_EQ(ahead(1.21F), 1.2F);
    // Moves a fifth of the way: 1.2 + 0.3 / 5 = 1.26.
    EXPECT_NEAR(*ahead(1.5F), 1.26, 0.005);
    EXPECT_EQ(ahead(3), 3);
    // A missing gap is bridged for a while: the last value stands after 2.9 s and is gone after
    // 3.1 s.
    EXPECT_EQ(ahead({}, 2900ms), 3);
    EXPECT_EQ(ahead({}, 200ms), std::nullopt);
    EXPECT_EQ(ahead(2), 2);
    EXPECT_EQ(ahead(2, 33ms, false), std::nullopt);
}

TEST(GapSmoother, begins_anew_behind_another_leader) {
    GapSmoother smoother;
    Instant now{1h};
    const auto delta = [&](std::optional<std::int32_t> ms) {
        now += 33ms;
        return smoother.car_delta(7, ms, now);
    };
    smoother.follow_leader(1);
    EXPECT_EQ(delta(5000), 5000);
    EXPECT_EQ(delta({}), 5000);
    EXPECT_LT(*delta(9000), 6000);
    EXPECT_EQ(delta(0), 0);
    // Puts the old value back, so that 9000 would again be smoothed to below 6000 if the new
    // leader did not clear it.
    delta(5000);
    smoother.follow_leader(2);
    EXPECT_EQ(delta(9000), 9000);
    EXPECT_EQ(smoother.gap_to_leader(2.0F, now), 2.0F);
    EXPECT_EQ(smoother.gap_to_leader(3.5F, now), 3.5F);
}

}
