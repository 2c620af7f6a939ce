/*
 * Checks three analyses that look at finished laps: whether the driver is uneven, what his best
 * sectors would make together, and where he lost time against a recorded lap. The fixture builds a
 * lap from three sectors, lets its time pass and asks the analysis for its lines. Much of it is
 * about silence, as laps spoilt by pits, spins, weather, traffic or other tires must not be held
 * against the driver. Each analysis also rests after it has spoken, so tests either wait or start
 * with a fresh one.
 */
#include "base/log.h"
#include "driving/analyses/laps/consistency.h"
#include "driving/analyses/laps/lap_differential.h"
#include "driving/analyses/laps/optimal_lap.h"
#include "driving/tick_maker.h"

#include <gmock/gmock.h>

#include <algorithm>

using namespace driving;
using Keys = std::vector<std::string>;

namespace {

struct LapAnalyses : testing::Test, TickMaker {
    LogCapture log;
    LapResult lap{.notes = {.is_valid = true}, .driven = {.start_speed = 180}};

    // The lap time is the sum of the sectors, so the two can't contradict each other. The clock
    // moves on by the whole lap, which also counts towards the time an analysis stays quiet.
    Keys drive(auto& analysis, std::array<double, 3> sectors) {
        lap.sectors = sectors;
        lap.driven.lap_time = sectors[0] + sectors[1] + sectors[2];
        tick.lap = &lap;
        wait(lap.driven.lap_time);
        return ask(analysis);
    }
};

TEST_F(LapAnalyses, uneven_laps_are_told_once_there_are_five_of_them) {
    Consistency consistency;
    // The first two sectors are fixed and the third takes up the rest, so all the variation of the
    // lap lies in the last one.
    const auto drive_lap = [&](double time) { return drive(consistency, {30, 30, time - 60}); };
    // The fifth lap is silent although 95.5 is among them, because the first doesn't count and so
    // only four do. The lap of 96 makes five.
    for (const double time : {91.0, 90.0, 90.2, 95.5, 90.1}) EXPECT_EQ(drive_lap(time), Keys{});
    EXPECT_EQ(drive_lap(96), Keys{"consistency.laptime_poor"}) << "the first lap was a warm-up";
    EXPECT_EQ(drive_lap(90), Keys{}) << "for a quarter of an hour";
    wait(900);
    EXPECT_EQ(drive_lap(96), Keys{"consistency.laptime_poor"});
}

TEST_F(LapAnalyses, stops_and_accidents_say_nothing_of_consistency) {
    Consistency consistency;
    const auto drive_lap = [&](double time) { return drive(consistency, {30, 30, time - 60}); };
    for (int stint = 0; stint < 3; ++stint) {
        for (const double time : {91.0, 90.0, 90.2, 130.0}) EXPECT_EQ(drive_lap(time), Keys{});
        // The lap through the pits has to divide the stints. The 130 before it is far too slow to
        // be a normal lap and is left out as well.
        lap.driven.visited_pit_lane = true;
        EXPECT_EQ(drive_lap(110), Keys{});
        lap.driven.visited_pit_lane = false;
    }
    for (int spin = 0; spin < 3; ++spin) {
        for (const double time : {90.0, 90.2}) EXPECT_EQ(drive_lap(time), Keys{});
        // The car drops from 180 to 30 while the sideways force changes sign, and is then fast
        // again. These ticks must be observed before the lap is judged, since they are what
        // excuses its 97 seconds.
        for (const auto& [speed, g_lat] : {std::pair(180.0F, 1.5F), {30.0F, -1.5F}, {180.0F, 0.0F}}) {
            frame.speed = speed;
            frame.g_lat = g_lat;
            consistency.observe(tick);
        }
        EXPECT_EQ(drive_lap(97), Keys{});
    }
}

TEST_F(LapAnalyses, one_odd_lap_or_hindered_ones_make_no_driver_uneven) {
    const auto drive_laps = [&](const std::vector<double>& times, bool slow_ones_are_hindered) {
        Consistency consistency;
        Keys heard;
        for (const double time : times) {
            lap.notes.was_hindered = slow_ones_are_hindered && time > 95;
            std::ranges::move(drive(consistency, {30, 30, time - 60}), std::back_inserter(heard));
        }
        return heard;
    };
    EXPECT_EQ(drive_laps({91, 90, 90.2, 90.1, 97, 90.3, 90}, false), Keys{});
    // Three slow laps among ten. The same list is driven twice, once with the slow laps marked as
    // hindered, so the mark alone decides between silence and a warning.
    const std::vector<double> uneven{91, 90, 97, 90.1, 96, 90.2, 96.5, 90, 90.3, 90.1};
    EXPECT_EQ(drive_laps(uneven, true), Keys{});
    EXPECT_EQ(drive_laps(uneven, false), Keys{"consistency.laptime_poor"});
}

TEST_F(LapAnalyses, neither_rain_nor_a_safety_car_makes_a_driver_uneven) {
    Consistency consistency;
    const auto drive_lap = [&](double time) { return drive(consistency, {30, 30, time - 60}); };
    for (int i = 0; i < 5; ++i) EXPECT_EQ(drive_lap(90 + 0.1 * i), Keys{});
    lap.notes.was_neutralized = true;
    EXPECT_EQ(drive_lap(97), Keys{});
    lap.notes.was_neutralized = false;
    for (int i = 0; i < 4; ++i) EXPECT_EQ(drive_lap(90 + 0.1 * i), Keys{});
    // Going back to the wet matters as much as the first change: wet laps near 97 and dry ones
    // near 90 must not be thrown together when the weather returns.
    for (const bool is_wet : {true, false, true}) {
        lap.notes.conditions.is_wet = is_wet;
        for (int i = 0; i < 6; ++i) EXPECT_EQ(drive_lap((is_wet ? 97 : 90) + 0.1 * i), Keys{}) << is_wet;
    }
}

TEST_F(LapAnalyses, a_road_that_got_damp_makes_no_driver_uneven) {
    Consistency consistency;
    // The lap's own wet flag is left alone here and only the surface of the tick changes, so that
    // must be enough to keep laps near 90 and near 96 apart.
    for (const auto surface : {coaching::TrackSurface::dry, coaching::TrackSurface::damp}) {
        tick.surface = surface;
        const double time = surface == coaching::TrackSurface::dry ? 90 : 96;
        for (int i = 0; i < 5; ++i) EXPECT_EQ(drive(consistency, {30, 30, time - 60 + 0.1 * i}), Keys{}) << i;
    }
}

TEST_F(LapAnalyses, other_tires_make_no_driver_uneven) {
    Consistency consistency;
    // A run begins with a lap through the pits and then has one lap more than the number given.
    // The swing is added to every second lap, in the first sector.
    const auto drive_run = [&](int laps, double time, double swing = 0.1) {
        lap.driven.visited_pit_lane = true;
        Keys heard = drive(consistency, {35, 35, time - 60});
        lap.driven.visited_pit_lane = false;
        for (int i = 0; i <= laps; ++i)
            for (const std::string& key : drive(consistency, {time - 60 + i % 2 * swing, 30, 30}))
                heard.push_back(key);
        return heard;
    };
    for (const double time : {90.0, 97.0, 92.0}) EXPECT_EQ(drive_run(4, time), Keys{}) << time;
    EXPECT_EQ(drive_run(1, 99), Keys{});
    // The lap through the pits must begin a new run even when it is invalid, or the laps on other
    // tires would be compared.
    lap.notes.is_valid = false;  // as its way through the pits is in some games
    EXPECT_EQ(drive_run(0, 99), Keys{});
    lap.notes.is_valid = true;
    EXPECT_NE(drive_run(9, 92, 6), Keys{}) << "whatever the tires, that is uneven";
}

TEST_F(LapAnalyses, the_lap_of_the_first_drops_counts_for_neither_weather) {
    Consistency consistency;
    const auto drive_lap = [&](double time) { return drive(consistency, {30, 30, time - 60}); };
    for (int i = 0; i < 6; ++i) EXPECT_EQ(drive_lap(90), Keys{});
    // The lap is marked wet, but at 91 seconds it was mostly driven at the pace of a dry road. It
    // belongs with neither the laps of 90 nor those of 98.
    lap.notes.conditions = {.is_wet = true, .weather_turned = true};
    EXPECT_EQ(drive_lap(91), Keys{});
    lap.notes.conditions.weather_turned = false;
    for (int i = 0; i < 6; ++i) EXPECT_EQ(drive_lap(98), Keys{});
}

TEST_F(LapAnalyses, a_sector_that_swings_by_three_seconds_is_uneven) {
    Consistency consistency;
    // Three seconds are only 2 percent of a lap of 150 seconds but 10 percent of the first sector,
    // so the sector is named and not the lap.
    for (const double first : {30, 33, 30, 33, 30}) drive(consistency, {first, 60, 60});
    EXPECT_EQ(drive(consistency, {33, 60, 60}), Keys{"consistency.s1_poor"});
}

TEST(Consistency, leaves_out_what_is_no_lap) {
    EXPECT_EQ(lap_times_in_band({90, 91, 92, 150}, 0), (std::vector<float>{90, 91, 92}));
    // The 2 is the smallest time in the list, so the band can't start from the quickest one, or it
    // would keep the 2 and drop the real laps.
    EXPECT_EQ(lap_times_in_band({2, 90, 91, 92, 93}, 0), (std::vector<float>{90, 91, 92, 93}));
    EXPECT_EQ(lap_times_in_band({0, -1}, 0), std::vector<float>());
}

TEST_F(LapAnalyses, the_best_sectors_together_are_a_faster_lap) {
    OptimalLap optimal;
    EXPECT_EQ(drive(optimal, {30.5, 40.2, 30.2}), Keys{}) << "it is the optimal lap itself";
    EXPECT_EQ(drive(optimal, {30.1, 40.4, 30.5}), Keys{"optimal.one_sector"});
    // The best of each sector so far: 30.1, 40.2 and 30.2 make 100.5, against 101.0 for the lap
    // just driven.
    EXPECT_NEAR(*optimal.time(), 100.5, 1e-9);
    EXPECT_EQ(drive(optimal, {30.6, 40.7, 29.9}), Keys{}) << "for ten minutes";
    wait(600);
    // 100.3 against a best of 100.2, which the silent lap before it had improved with its 29.9. An
    // analysis that says nothing still has to learn.
    EXPECT_EQ(drive(optimal, {30.1, 40.2, 30.0}), Keys{"optimal.tier1_close"}) << "put together";
    wait(600);
    EXPECT_EQ(drive(optimal, {31, 41, 31}), Keys{}) << "nothing has changed";
    // The 40 and the 29 would be new bests too, but the time stays at 100.2. One impossible split
    // spoils the whole lap.
    EXPECT_EQ(drive(optimal, {1.5, 40, 29}), Keys{}) << "a split that went wrong";
    EXPECT_NEAR(*optimal.time(), 100.2, 1e-9);
    OptimalLap another;
    EXPECT_EQ(drive(another, {30.5, 40.2, 30.2}), Keys{});
    // The best sectors make 100.4 and this lap took 101.1. All of the 0.7 was lost in the second
    // sector.
    EXPECT_EQ(drive(another, {30.1, 40.9, 30.1}), Keys{"optimal.sector_focus"});
}

// 2 km: 180 km/h, and from 900 to 1100 m another speed
std::vector<telemetry::TelemetryData> lap_with(float speed_in_the_middle) {
    std::vector<telemetry::TelemetryData> frames;
    // A sample every 5 m with nothing but distance and speed, so any time a trace gives has to
    // come from these two.
    for (float distance = 0; distance < 2000; distance += 5) {
        telemetry::TelemetryData frame{.distance = distance};
        frame.speed = distance >= 900 && distance <= 1100 ? speed_in_the_middle : 180;
        frames.push_back(frame);
    }
    return frames;
}

TEST_F(LapAnalyses, a_slower_lap_is_told_where_the_time_went) {
    using coaching::ReferenceTrace;
    references.trace = std::make_shared<const ReferenceTrace>(*ReferenceTrace::build(lap_with(120), 2000, 1));
    references.best = database::PersonalBest{.best_lap_time = 90, .lap_id = 1};
    tick.corners = std::make_shared<const CornerList>(
        CornerList{.corners = {{.corner_name = "La Source", .distance_entry = 850, .distance_exit = 1150}}});
    struct Case {
        float speed;
        double time;
        std::string key;
    };
    // The lap time sets how big the loss is, and the trace shows where it was. With 120 the lap
    // equals the reference, so there is no place to name and nothing is said. A lap far off at 104
    // is left out, and so is one of 89, which beat the best.
    for (const auto& [speed, time, key] :
         {Case{100, 90.9, "diff.big_speed"}, Case{60, 93, "diff.big_generic"},
          Case{100, 90.4, "diff.mod_section"}, Case{100, 90.1, "diff.slight"},
          Case{100, 90.04, "diff.matching"}, Case{100, 89.9, "diff.matching"}, Case{100, 89, ""},
          Case{120, 90.4, ""}, Case{100, 104, ""}}) {
        LapDifferential differential;
        lap.notes.frames = lap_with(speed);
        EXPECT_EQ(drive(differential, {30, 30, time - 60}), key.empty() ? Keys() : Keys{key}) << time;
    }
    references.best->lap_id = 2;  // that one was not recorded
    LapDifferential differential;
    lap.notes.frames = lap_with(112);
    EXPECT_EQ(drive(differential, {30, 30, 30}), Keys{"diff.ref_mod_section"});
    const std::vector<NamedValue>& values = lines.waiting()[0].line.values;
    // The lap took exactly the 90 seconds of the best, so the clock shows no loss. The 200 m in
    // the middle take 6.43 s at 112 km/h and 6.0 s at 120, and that gives the 0.4.
    EXPECT_EQ(values[0], (NamedValue{"delta", "0.4s"})) << "of these metres, whatever the game's clock says";

    EXPECT_EQ(values.back(), (NamedValue{"speed", "8"}));
    const auto corner = std::ranges::find(values, "corner", &NamedValue::name);
    ASSERT_NE(corner, values.end());
    EXPECT_EQ(corner->value, "La Source");

    // The wait ends the rest after the last line, so the silence that follows comes from the stop
    // and not from the clock.
    wait(600);
    const LapActivity without_a_stop = lap.notes.activity;
    // Five of a hundred samples stand still. The old activity is put back afterwards, or the last
    // check would be silent for the same reason.
    for (int i = 0; i < 100; ++i) lap.notes.activity.add({.speed = i < 95 ? 180.0F : 0.0F});
    EXPECT_EQ(drive(differential, {30, 30, 30}), Keys{}) << "the spin was no corner's fault";
    lap.notes.activity = without_a_stop;

    tick.corners = std::make_shared<const CornerList>();
    wait(600);
    EXPECT_EQ(drive(differential, {30, 30, 30}), Keys{"diff.ref_slight"}) << "few know a track by its meters";
}

TEST_F(LapAnalyses, the_corner_to_look_at_is_the_one_that_cost_the_most_in_all) {
    using coaching::ReferenceTrace;
    const auto lap_at = [](float in_the_first, float in_the_second) {
        auto frames = lap_with(180);
        for (telemetry::TelemetryData& frame : frames) {
            if (frame.distance >= 300 && frame.distance <= 350) frame.speed = in_the_first;
            if (frame.distance >= 900 && frame.distance <= 1500) frame.speed = in_the_second;
        }
        return frames;
    };
    references.trace =
        std::make_shared<const ReferenceTrace>(*ReferenceTrace::build(lap_at(100, 130), 2000, 1));
    references.best = database::PersonalBest{.best_lap_time = 90, .lap_id = 1};
    tick.corners = std::make_shared<const CornerList>(
        CornerList{.corners = {{.corner_name = "Rivage", .distance_entry = 250, .distance_exit = 400},
                               {.corner_name = "Stavelot", .distance_entry = 850, .distance_exit = 1150}}});
    LapDifferential differential;
    // The first corner loses 10 km/h, but over 50 m, which costs 0.2 s. The second loses only 7,
    // over a much longer stretch, and costs more even within its own bounds. Going by the speed
    // alone would name the wrong corner.
    lap.notes.frames = lap_at(90, 123);
    EXPECT_EQ(drive(differential, {30, 30, 30.9}), Keys{"diff.big_speed"});
    EXPECT_THAT(lines.waiting()[0].line.values, testing::Contains(NamedValue{"corner", "Stavelot"}));
}

TEST_F(LapAnalyses, a_lap_that_was_cut_short_is_compared_too_and_has_no_minutes_under_one) {
    using coaching::ReferenceTrace;
    references.trace = std::make_shared<const ReferenceTrace>(*ReferenceTrace::build(lap_with(120), 2000, 1));
    references.best = database::PersonalBest{.best_lap_time = 55, .lap_id = 1};
    lap.notes.frames = lap_with(100);
    lap.notes.is_valid = false;
    LapDifferential differential;
    // This test sets no corners, and the line is the generic one. At 55.7 seconds the time is said
    // without a leading zero minute.
    EXPECT_EQ(drive(differential, {20, 20, 15.7}), Keys{"diff.big_generic"});
    EXPECT_EQ(lines.waiting()[0].line.values[1], (NamedValue{"current", "55.7s"}));
}

}
