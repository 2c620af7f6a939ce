#include "driving/standings/leader_on_road.h"

#include "telemetry/frame/session_codes.h"

#include <gtest/gtest.h>

#include <cmath>
#include <numbers>

namespace driving {
namespace {

// Three cars on a round track of 100 s; the driver is the last of them.
class LeaderByPlace : public testing::Test {
protected:
    static telemetry::Vec3 place_at(double laps) {
        const double angle = 2 * std::numbers::pi * laps;
        return {static_cast<float>(800 * std::cos(angle)), 0, static_cast<float>(800 * std::sin(angle))};
    }
    std::optional<PlaceInRace> drive_until(double until) {
        std::optional<PlaceInRace> leader;
        for (; now < until; now += 0.1) {
            const double own = now / 100 - 0.01;
            telemetry::TelemetryData frame;
            frame.session.session_type = telemetry::session_type::race;
            frame.lap_number = std::max(static_cast<std::int32_t>(std::floor(own + number_early)), 0) + 1;
            frame.session.time_remaining_ms = static_cast<float>(1000 * (3600 - now));
            frame.normalized_position = static_cast<float>(own - std::floor(own));
            frame.player_world_position = place_at(own);
            frame.opponents.player_position = place;
            frame.opponents.player_best_lap_time_ms = 100'000;
            for (std::int32_t id = 1; id <= 2; ++id)
                frame.opponents.opponents.push_back(
                    {.id = id, .world_position = place_at(now / (id == 1 ? 100 - 0.1 * faster : 99))});
            leader = watch.step(frame, now + paused_s);
        }
        return leader;
    }

    LeaderOnRoad watch;
    double now = 0, faster = 100;
    double paused_s = 0;
    double number_early = 0;  // laps
    std::int32_t place = 3;
};

TEST_F(LeaderByPlace, is_found_by_the_laps_that_each_car_was_seen_to_complete) {
    EXPECT_FALSE(drive_until(95)) << "the road is not known yet";
    const auto leader = drive_until(1050);  // the first car needs 90 s
    ASSERT_TRUE(leader);
    EXPECT_EQ(leader->lap_number, 12) << "and the driver is on his eleventh";
    EXPECT_NEAR(leader->driven, 0.66, 0.02);
    EXPECT_NEAR(leader->lap_time, 0.9, 0.005);
}

TEST_F(LeaderByPlace, is_found_where_a_lap_begins_before_the_place_turns) {
    number_early = 0.02;
    EXPECT_TRUE(drive_until(520));
}

TEST_F(LeaderByPlace, is_still_known_behind_a_pause) {
    EXPECT_TRUE(drive_until(520));
    paused_s = 60;
    EXPECT_TRUE(drive_until(530));
}

TEST_F(LeaderByPlace, is_unknown_to_who_came_later_or_holds_another_place) {
    now = 300;
    EXPECT_FALSE(drive_until(700));
    now = 0;
    watch = {};
    place = 1;
    EXPECT_FALSE(drive_until(500));
    place = 3;
    EXPECT_TRUE(drive_until(520));
    now += 60;
    EXPECT_FALSE(drive_until(900)) << "nobody looked for a minute";
}

}
}
