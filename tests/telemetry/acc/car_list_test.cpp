/*
 * Checks what is derived from the cars of a broadcast: corrected lap counts, pit stops, the list
 * of known cars, the race order, and the reference lap with distances in laps. Most of these
 * objects remember earlier updates, so the tests tell short stories whose steps build on each
 * other and must stay in order. A fresh object begins each story.
 */
#include "telemetry/acc/car_list.h"

#include "telemetry/acc/gaps.h"
#include "telemetry/acc/reference_lap.h"
#include "telemetry/frame/session_codes.h"

#include <gtest/gtest.h>

using namespace telemetry::acc;
using broadcasting::Location;

namespace {

TEST(AccCarList, counts_a_lap_when_the_line_is_crossed) {
    struct Step {
        std::uint16_t laps;
        float position;
        std::uint16_t reported;
    };
    // Laps as sent, position along the lap from 0 to 1, and the laps to report. In the second
    // story the position falls from 0.97 to 0.03 while the count stays at 5, so 6 is reported
    // ahead of the game. The third takes that back by 0.51, as the count never followed. In the
    // last one 65535 must not overflow to 0.
    const std::vector<Step> stories[] = {
        {{5, 0.93F, 5}, {6, 0.95F, 5}, {6, 0.02F, 6}},                // counted before the line
        {{5, 0.97F, 5}, {5, 0.03F, 6}, {6, 0.04F, 6}, {6, 0.6F, 6}},  // counted after it
        {{5, 0.97F, 5}, {5, 0.03F, 6}, {5, 0.51F, 5}},                // never counted
        {{5, 0.97F, 5}, {5, 0.03F, 6}, {0, 0.04F, 0}},                // a new session
        {{65535, 0.97F, 65535}, {65535, 0.03F, 65535}},
    };
    for (const auto& story : stories) {
        CarLapState state;
        for (const Step& step : story)
            EXPECT_EQ(state.corrected(step.laps, step.position), step.reported)
                << step.laps << " " << step.position;
    }
}

TEST(AccCarList, counts_stops_but_not_the_one_in_progress) {
    AccPitStopCounter car;
    // A car first seen standing in the pit lane has not made a stop there. It must have been on
    // track before, and then a stop counts once, when the second argument has dropped from 50 to
    // 5.
    EXPECT_EQ(car.update(Location::pit_lane, 0), 0);
    EXPECT_EQ(car.update(Location::pit_lane, 0), 0);
    car.update(Location::on_track, 200);
    EXPECT_EQ(car.update(Location::pit_lane, 50), 0);
    EXPECT_EQ(car.update(Location::pit_lane, 5), 1);
    EXPECT_EQ(car.update(Location::pit_lane, 0), 1);
}

TEST(AccCarList, lets_the_car_gone_longest_make_room) {
    SessionCars session;
    broadcasting::Car stays{}, visitor{};
    // Car 0 is in each merge and so is never the one gone longest. Visitors 302 to 500 are 199
    // cars, which with car 0 makes 200.
    for (visitor.car_index = 1; visitor.car_index <= 500; ++visitor.car_index)
        session.merge({&stays, &visitor}, {});
    EXPECT_EQ(session.cars().size(), SessionCars::most_cars);
    EXPECT_TRUE(session.cars().find(0) && !session.cars().find(301));
    // The one visitor object is reused and ends at 501, so this holds only if the list keeps a
    // copy of its own.
    EXPECT_EQ(session.cars().find(302)->car_index, 302);
}

TEST(AccCarList, forgets_all_cars_when_the_session_begins_anew) {
    SessionCars session;
    const broadcasting::Car car{};
    // Exactly one of the two may be true: either the session is new or the car is still known. The
    // merge at the end puts the car back for the next call.
    const auto remembers_at = [&](float time) {
        const bool is_new = session.begin_if_new({.session_index = 1, .session_time = time});
        const bool remembers = session.cars().find(0) != nullptr;
        EXPECT_NE(is_new, remembers) << time;
        session.merge({&car}, {});
        return remembers;
    };
    session.merge({&car}, {});
    EXPECT_TRUE(remembers_at(190'000));
    // A clock that falls by 300 ms is still the same session, one that falls to 3'000 is not.
    EXPECT_TRUE(remembers_at(189'700)) << "the clock is not steady";
    EXPECT_FALSE(remembers_at(3'000));
}

TEST(AccCarList, knows_whose_stops_it_has_not_seen) {
    SessionCars session;
    broadcasting::Car starter{}, late{};
    session.merge({&starter}, {});
    late.car_index = 1;
    starter.laps = late.laps = 12;
    // Both have 12 laps now, but the starter was already known at 0 laps, while the other appears
    // with laps behind it that nobody watched.
    session.merge({&starter, &late}, {});
    EXPECT_FALSE(session.cars().find(0)->is_seen_late);
    EXPECT_TRUE(session.cars().find(1)->is_seen_late);
}

// Boxes lie before the line at many tracks, near the end of a lap that nobody has driven there.
TEST(AccCarList, nobody_leads_from_his_box) {
    struct Step {
        std::uint8_t phase;
        std::uint16_t laps;
        float leader, second;
        broadcasting::Location second_is;
        std::uint16_t leading;
    };
    using enum broadcasting::Location;
    // Both cars always have the same lap count, so the raw positions alone would put the second
    // car ahead at 0.99 against 0.93. In the second story it counts as behind until it has crossed
    // the line, from 0.9 to 0.01, and leads only then with 0.82 against 0.81.
    const std::vector<Step> stories[] = {
        // Who does not start
        {{4, 0, 0.98F, 0.99F, pit_lane, 0},
         {5, 0, 0.93F, 0.99F, pit_lane, 0},
         {5, 0, 0.1F, 0.99F, pit_lane, 0},
         {5, 0, 0.7F, 0.99F, pit_lane, 0}},
        // ... or too late, and passes the leader in the end
        {{4, 0, 0.98F, 0.8F, on_track, 0},
         {5, 0, 0.1F, 0.8F, on_track, 0},
         {5, 0, 0.7F, 0.9F, on_track, 0},
         {5, 0, 0.8F, 0.01F, on_track, 0},
         {5, 0, 0.81F, 0.82F, on_track, 1}},
        // Who gives up
        {{5, 6, 0.4F, 0.38F, on_track, 0},
         {5, 6, 0.41F, 0.99F, pit_lane, 0},
         {5, 6, 0.9F, 0.99F, pit_lane, 0}},
        // Who drives in has passed everybody who is behind him
        {{5, 6, 0.96F, 0.97F, on_track, 1}, {5, 6, 0.97F, 0.98F, pit_lane, 1}},
    };
    for (const auto& story : stories) {
        SessionCars session;
        Instant now{std::chrono::hours(1)};
        for (const Step& step : story) {
            now += std::chrono::milliseconds(250);
            // The session has to be known as a race, with its phase, before the cars of the same
            // step are merged.
            session.begin_if_new(
                {.session_type = telemetry::session_type::race, .session_phase = step.phase});
            broadcasting::Car cars[2];
            for (std::uint16_t i = 0; i < 2; ++i) {
                cars[i].car_index = i;
                cars[i].position = static_cast<std::uint16_t>(i + 1);
                cars[i].laps = step.laps;
                cars[i].arrived = now;
                cars[i].spline_position = i == 0 ? step.leader : step.second;
                cars[i].location = i == 0 ? on_track : step.second_is;
            }
            session.merge({&cars[0], &cars[1]}, {});
            EXPECT_EQ(acc_race_order(session.cars()).at(1)->car->car_index, step.leading)
                << step.leader << " " << step.second;
        }
    }
}

TEST(AccReferenceLap, takes_the_best_that_can_be_true) {
    ReferenceLap lap;
    EXPECT_EQ(lap.milliseconds("Spa", 138'000, {}), 138'000);
    EXPECT_EQ(lap.milliseconds("Spa", 290'000, 140'000), 140'000);
    // 70 s cannot be a lap of this track, so its own default of 145 s is used, and not the 138 s
    // given in the first call.
    EXPECT_EQ(lap.milliseconds("Spa", {}, 70'000), 145'000);
    EXPECT_EQ(lap.milliseconds("nurburgring_24h", {}, {}), 518'000);
    // The shorter name must not get the value of the longer one above.
    EXPECT_EQ(lap.milliseconds("nurburgring", {}, {}), 120'000);

    // With true the way is taken around the line if that is shorter: 0.1 - 0.9 = -0.8 becomes 0.2.
    // With false whole laps count: 4.9 - 3.1 = 1.8.
    EXPECT_NEAR(spline_delta_laps({3, 0.9F}, {3, 0.1F}, true), 0.2, 1e-6);
    EXPECT_NEAR(spline_delta_laps({3, 0.1F}, {3, 0.9F}, true), -0.2, 1e-6);
    EXPECT_NEAR(spline_delta_laps({3, 0.1F}, {4, 0.9F}, false), 1.8, 1e-6);
}

}
