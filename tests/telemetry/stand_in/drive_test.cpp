/*
 * Checks the simulated drive against itself: the state it gives for a moment, the happenings it
 * lists, the passes through corners and the frames made from a lap must tell the same story. Tests
 * that need a drive build it from a Plan of their own, so they share no state and may run in any
 * order. They then sample it at fixed steps or just behind a happening. Times are in seconds,
 * places in metres and speeds in m/s, but happenings carry whole milliseconds and frames km/h,
 * hence the factors 1000 and 3.6.
 */
#include "simulator/drive.h"

#include "base/record/json.h"
#include "simulator/circuit.h"
#include "simulator/frames.h"
#include "simulator/race_timing.h"
#include "simulator/speed_profile.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>

using namespace simulator;

namespace {

// The points must close to a ring; the gap is measured on the ground alone, without the height.
// The two times at a third and two thirds of 7004 m pin the sectors to 43.5 s and 52.4 s, which
// leaves 44.0 s of the 139.9 s for the last one.
TEST(StandInDrive, goes_round_spa) {
    const auto& points = spa().points;
    EXPECT_LT(std::hypot(points.back().x - points.front().x, points.back().z - points.front().z), 0.1);
    const SpeedProfile& lap = speed_profiles().flying;
    EXPECT_NEAR(lap.duration(), 139.9, 0.05);
    EXPECT_NEAR(lap.time_at(7004.0 / 3), 43.5, 0.05);
    EXPECT_NEAR(lap.time_at(7004.0 * 2 / 3), 43.5 + 52.4, 0.05);
    EXPECT_NEAR(std::ranges::min(lap.speed) * 3.6, 62, 0.1);
}

TEST(StandInDrive, what_happens_is_what_its_moments_show) {
    const Drive drive({.kind = Kind::race, .cars = 12, .laps = 4, .seed = 3});
    int laps = 0, passes = 0, stops = 0;
    for (const Happening& happening : drive.happenings()) {
        // A happening may concern no car at all, and the index below needs one.
        if (!happening.car) continue;
        // A hundredth of a second later the state has taken the happening in; at the very instant,
        // rounding could still show the moment before.
        const Moment after = drive.at(happening.at + 0.01);
        const CarState& car = after.cars[static_cast<std::size_t>(*happening.car)];
        if (happening.what == Happening::What::lap) {
            ++laps;
            EXPECT_EQ(car.completed_laps, happening.lap);
            EXPECT_EQ(std::lround(*car.last_lap * 1000), happening.time_ms);
        }
        if (happening.what == Happening::What::pass) {
            ++passes;
            // A lower number is the better place, so who has passed must now have the smaller one.
            EXPECT_LT(car.position, after.cars[static_cast<std::size_t>(*happening.passed_car)].position);
        }
        if (happening.what == Happening::What::pit_stop) {
            ++stops;
            EXPECT_EQ(car.place, Place::box);
            EXPECT_EQ(car.speed, 0);
        }
    }
    // Twelve cars times four laps are 48. The stops and passes depend on how this plan and seed
    // turn out, so a change to either may ask for other numbers.
    EXPECT_EQ(laps, 48);
    EXPECT_EQ(stops, 3);
    EXPECT_GT(passes, 5);
}

TEST(StandInDrive, behind_a_safety_car_all_take_longer_and_keep_their_places) {
    // Both drives share one plan and differ in the safety car alone, so the later end can come
    // from nothing else.
    Plan plan{.cars = 6, .laps = 4, .has_stops = false};
    const Drive free(plan);
    plan.safety_car = SafetyCar{.from = 200, .until = 500};
    const Drive held_up(plan);
    // It is out for 500 - 200 = 300 s and costs 0.4 s in each of them, 120 s in all, as if the
    // field covered in 300 s what it otherwise does in 180 s.
    EXPECT_NEAR(held_up.end() - free.end(), 0.4 * 300, 0.01);
    EXPECT_EQ(held_up.at(190).caution, Caution::none);
    EXPECT_EQ(held_up.at(230).caution, Caution::pits_closed);
    EXPECT_EQ(held_up.at(490).caution, Caution::last_lap);
    for (const Happening& happening : held_up.happenings()) {
        if (happening.what != Happening::What::lap) continue;
        const Moment after = held_up.at(happening.at + 0.01);
        const CarState& car = after.cars[static_cast<std::size_t>(*happening.car)];
        EXPECT_EQ(car.completed_laps, happening.lap);
        // The lap's time is stretched by the slow phase and is compared within 2 ms here, not to
        // the millisecond as in a free race. The sectors must be stretched with it, or they would
        // no longer add up to the lap.
        EXPECT_NEAR(*car.last_lap * 1000, *happening.time_ms, 2);
        EXPECT_NEAR(car.last_lap_sectors[0] + car.last_lap_sectors[1] + car.last_lap_sectors[2],
                    *car.last_lap, 0.001);
    }
}

// The plans cover the places where a car changes from one kind of movement to another: grid,
// formation lap, garage, pit stop, crash and repair.
TEST(StandInDrive, no_car_jumps) {
    for (const Plan& plan : {Plan{.cars = 5, .laps = 3}, Plan{.cars = 5, .laps = 1, .formation_lap = true},
                             Plan{.cars = 5, .laps = 1, .standing_start = true},
                             Plan{.kind = Kind::practice, .cars = 5, .runs = {1, 1}},
                             Plan{.cars = 5,
                             .laps = 3,
                             .standing_start = true,
                             .crashes = {{.car = 1, .laps = 0.4, .stands = 20}, {.car = 2, .laps = 1.5}},
                             .repaired = {3},
                             .brake_at_flag = {0}}}) {
        const Drive drive(plan);
        Moment before = drive.at(0);
        for (double time = 0.1; time < drive.end(); time += 0.1) {
            const Moment now = drive.at(time);
            for (std::size_t car = 0; car < now.cars.size(); ++car) {
                const auto &a = before.cars[car].coordinates, &b = now.cars[car].coordinates;
                // In 0.1 s, 7.6 m are 76 m/s or about 274 km/h, a little above what a car reaches,
                // so a larger step means that it was moved and not driven.
                ASSERT_LT(std::hypot(b[0] - a[0], b[1] - a[1], b[2] - a[2]), 7.6)
                    << "car " << car << " at " << time;
            }
            before = now;
        }
    }
}

// What the player's car goes through, one after the other.
std::vector<Stage> stages(const Plan& plan) {
    // Samples twice a second and keeps a stage only when it differs from the one before. Laps of
    // the same stage in a row thus give one entry, and a stage shorter than half a second could be
    // missed.
    const Drive drive(plan);
    std::vector<Stage> stages;
    for (double time = 0; time < drive.end(); time += 0.5) {
        const Moment now = drive.at(time);
        const Stage stage = now.cars[static_cast<std::size_t>(now.player)].stage;
        if (stages.empty() || stages.back() != stage) stages.push_back(stage);
    }
    return stages;
}

TEST(StandInDrive, begins_in_the_garage_or_on_the_grid) {
    using enum Stage;
    using Stages = std::vector<Stage>;
    // The first run has two timed laps and the second one, yet both show a single Stage::lap.
    // Where the garage lies must not change the order.
    for (const bool before_line : {false, true})
        EXPECT_EQ(stages({.kind = Kind::practice, .runs = {2, 1}, .garage_before_line = before_line}),
                  (Stages{garage, out_lap, Stage::lap, in_lap, garage, out_lap, Stage::lap, in_lap, garage}));
    EXPECT_EQ(stages({.laps = 1, .formation_lap = true}), (Stages{grid, formation, Stage::lap}));
    EXPECT_EQ(stages({.laps = 1, .standing_start = true}), (Stages{grid, Stage::lap}));
    EXPECT_EQ(stages({.laps = 1, .formation_lap = true, .standing_start = true}),
              (Stages{grid, formation, grid, Stage::lap}));
}

TEST(StandInDrive, counts_laps_with_and_without_those_out_of_the_garage) {
    for (const bool before_line : {false, true}) {
        const Drive drive(
            {.kind = Kind::practice, .cars = 1, .runs = {2}, .garage_before_line = before_line});
        // After 60 s the car is still on its way out: no lap is complete, but from a garage before
        // the line it has crossed that line once already.
        const CarState out = drive.at(60).cars[0], home = drive.at(drive.end()).cars[0];
        EXPECT_EQ(out.completed_laps, 0);
        EXPECT_EQ(out.lines_crossed, before_line ? 1 : 0);
        EXPECT_NEAR(out.run_up + out.metres, spa().length(), 0.1);
        // Four crossings either way. From a garage before the line they are the exit, the end of
        // the out lap and two timed laps, so 2 laps count. From one behind it they are the end of
        // the out lap, two timed laps and the line in the pit lane, so 3 count.
        EXPECT_EQ(home.completed_laps, before_line ? 2 : 3) << "the in lap ends in the pit lane";
        EXPECT_EQ(home.lines_crossed, 4);
        EXPECT_EQ(home.fuel, drive.at(0).cars[0].fuel);
    }
}

TEST(StandInDrive, a_race_by_time_ends_a_lap_behind_its_clock) {
    const Drive drive({.cars = 2, .laps = 2, .standing_start = true, .by_time = true});
    const auto& happenings = drive.happenings();
    const auto first_lap = std::ranges::find(happenings, Happening::What::lap, &Happening::what);
    const auto flag = std::ranges::find(happenings, TrackFlag::chequered, &Happening::flag);
    // The end of the first lap less its time is the green light, so the lap is timed from there
    // and not from where the car first crosses the line.
    EXPECT_NEAR(first_lap->at - *first_lap->time_ms / 1000.0, drive.at(0).started_at, 0.001);
    // More than 60 s behind zero at the flag, yet still above zero 100 s earlier: the clock runs
    // out between 60 and 100 s before the flag, while the last lap is under way.
    EXPECT_LT(drive.at(flag->at).time_left, -60);
    EXPECT_GT(drive.at(flag->at - 100).time_left, 0);
}

TEST(StandInDrive, whose_first_lap_is_timed_from_the_green_light_has_no_better_best_than_he_was_shown) {
    const Drive drive({.kind = Kind::race, .cars = 12, .laps = 4});
    std::vector<std::optional<double>> best(12);
    for (double time = 0; time < drive.end(); ++time) {
        const Moment now = drive.at(time);
        for (std::size_t car = 0; car < now.cars.size(); ++car) {
            const LapClock clock = clock_from_green(now, now.cars[car]);
            // Remembers the best of what was shown so far. One look a second is enough, as a lap
            // takes over two minutes. Until the first lap is timed both sides are empty, which
            // counts as equal.
            if (clock.last_lap) best[car] = std::min(*clock.last_lap, best[car].value_or(*clock.last_lap));
            ASSERT_EQ(clock.best_lap, best[car]) << car << " at " << time;
        }
    }
}

TEST(StandInDrive, is_the_same_for_the_same_seed) {
    // Joins all happenings as text, so a difference in anything that is written out shows, not
    // just in their number.
    const auto story = [](std::uint32_t seed) {
        const Drive drive({.laps = 3, .seed = seed});
        std::string lines;
        for (const Happening& happening : drive.happenings()) lines += to_json(happening);
        return lines;
    };
    EXPECT_EQ(story(7), story(7));
    EXPECT_NE(story(7), story(8));
}

// Without scatter the laps repeat one another, so a difference between two of them comes from the
// mistake.
Drive practice(std::vector<Mistake> mistakes, double scatter = 0) {
    return Drive(
        {.kind = Kind::practice, .cars = 1, .laps = 3, .habits = Habits{scatter, std::move(mistakes)}});
}
// Takes the first pass listed for the lap. The lap must have one, as the result is dereferenced at
// once.
Pass at_la_source(const Drive& drive, int lap) {
    return *std::ranges::find_if(drive.passes(), [&](const Pass& pass) { return pass.lap == lap; });
}

TEST(StandInDriver, every_mistake_costs_time_on_its_laps_alone) {
    // The last part of the text is the range of laps. With 2-2, lap 1 before it and lap 3 behind
    // it stay as they were and serve as the measure: lap 2 must lose over 0.1 s in the corner, lap
    // 3 at most 5 ms.
    for (const char* text : {"brakes_early,360,30,2-2", "brakes_late,360,25,2-2", "holds_brake,360,20,2-2",
                             "too_slow,360,9,2-2", "brakes_turning,360,0.5,2-2", "lifts_early,360,1.2,2-2",
                             "coasts,360,1,2-2", "late_throttle,360,20,2-2", "wrong_gear,360,1,2-2",
                             "early_upshift,360,2000,2-2", "wide_apex,360,2,2-2", "off_line,360,-2,2-2"}) {
        const Drive drive = practice({mistake_from(text).value()});
        EXPECT_GT(at_la_source(drive, 2).seconds, at_la_source(drive, 1).seconds + 0.1) << text;
        EXPECT_NEAR(at_la_source(drive, 3).seconds, at_la_source(drive, 1).seconds, 0.005) << text;
    }
    // Refused are an unknown kind, a missing range of laps, a range of three numbers and a word in
    // place of a number.
    for (const char* text : {"", "sleeps,360,1,2", "coasts,360,1", "coasts,360,1,2-3-4", "coasts,x,1,2"})
        EXPECT_FALSE(mistake_from(text)) << text;
}

TEST(StandInDriver, takes_every_corner_alike_with_less_grip) {
    const auto with = [](const char* grip) {
        return Drive({.kind = Kind::practice,
                      .cars = 1,
                      .laps = 3,
                      .habits = Habits{.scatter = 0, .grip = grip_from(grip).value()}});
    };
    const Drive usual = with("1,1"), worn = with("0.9,2-3");
    ASSERT_EQ(worn.passes().size(), usual.passes().size());
    for (std::size_t i = 0; i < worn.passes().size(); ++i) {
        const Pass &pass = worn.passes()[i], &as_ever = usual.passes()[i];
        // The grip falls evenly over the laps of the range 2-3: it is whole on lap 1, 0.95 on lap
        // 2 and 0.9 on lap 3.
        const double left = pass.lap < 2 ? 1 : pass.lap < 3 ? 0.95 : 0.9;
        // The sideways force a corner needs grows with the square of the speed, so the speed goes
        // with the root of the grip: 0.9 leaves about 0.949 of it.
        EXPECT_NEAR(pass.lowest_speed / as_ever.lowest_speed, std::sqrt(left), 0.02) << pass.lap;
    }
    EXPECT_NEAR(at_la_source(usual, 3).brake_m - at_la_source(worn, 3).brake_m, 11, 3);
    for (const char* text : {"", "0.9", "0,2", "0.9,x", "0.9,2-3-4"}) EXPECT_FALSE(grip_from(text)) << text;
}

TEST(StandInDriver, the_frames_show_what_the_passes_tell) {
    const Drive drive = practice({{MistakeKind::brakes_early, 360, 30, 2}}, 1);
    const Pass pass = at_la_source(drive, 2);
    // The mistake moves the braking point 30 m forward; the wide tolerance is for the scatter,
    // which this drive has and the one beside it has not.
    EXPECT_NEAR(at_la_source(practice({}), 2).brake_m - pass.brake_m, 30, 10);
    auto lap = lap_as_frames(drive, 2);
    // At 0.033 s a frame this keeps about 20 s, so that no later, slower corner is taken for the
    // slowest point.
    lap.resize(600);
    const auto braking = std::ranges::find_if(lap, [](const auto& frame) { return frame.brake > 0.1F; });
    EXPECT_NEAR(braking->distance, pass.brake_m + 1, 1.5);
    const auto slowest = std::ranges::min(lap, {}, &telemetry::TelemetryData::speed);
    EXPECT_NEAR(slowest.speed, pass.lowest_speed * 3.6, 0.5);
}

TEST(StandInDriver, has_cars_of_his_pace_around_him) {
    const Drive race({.cars = 20, .laps = 3, .habits = Habits(), .standing_start = true});
    // 230 s behind the start is well into the second lap, as one takes about 140 s. A place from 2
    // to 9 means that there are cars both ahead and behind.
    const Moment second_lap = race.at(race.at(0).started_at + 230);
    const int position = second_lap.cars[static_cast<std::size_t>(second_lap.player)].position;
    EXPECT_GT(position, 1);
    EXPECT_LT(position, 10);
}

TEST(StandInDrive, gives_a_lap_as_frames) {
    const auto lap = lap_as_frames(Drive({.cars = 5, .laps = 2}), 2);
    // A second more than the flying lap of 139.9 s, or about 4270 frames. At 250 km/h a car covers
    // some 2.3 m in a frame, hence the 3 m allowed for the first one.
    EXPECT_NEAR(static_cast<double>(lap.size()) * 0.033, 140.9, 1);
    EXPECT_LT(lap.front().distance, 3);
    EXPECT_GT(lap.back().distance, 7000);
    EXPECT_TRUE(std::ranges::all_of(lap, [](const auto& frame) { return frame.lap_number == 2; }));
}

}
