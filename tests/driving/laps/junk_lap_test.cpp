/*
 * Runs exclusion_of over a table of laps and compares the reason and the sector mask it gives. A
 * row starts from one good lap and changes the few facts it is about, so a reason that turns up
 * belongs to that change. An empty reason stands for a lap that is not excluded.
 */
#include "driving/laps/junk_lap.h"

#include <gtest/gtest.h>

using namespace driving;

namespace {

TEST(JunkLap, is_no_lap_to_learn_from) {
    // 95 s against a best of 90 is a ratio of about 1.06, so the base lap is slower than the best
    // and still accepted. The first row checks just that.
    const LapFacts good{
        .driven = {.lap_time = 95, .start_speed = 180, .lap_number = 4}, .best = 90, .reference = 92};
    const auto with = [&](auto change) {
        LapFacts lap = good;
        change(lap);
        return lap;
    };
    const auto driven = [&](LapSignals signals) {
        return with([&](LapFacts& lap) { lap.signals = signals; });
    };
    // 95 s against a session best of 84, about 1.13 times, with 2000 easy frames out of 3000
    // samples, counts as cruising. The last four rows take away one condition each and expect no
    // exclusion.
    const auto rolled = [&](auto change) {
        LapFacts lap = good;
        lap.signals = LapSignals{.samples = 3000, .avg_speed_kmh = 150};
        lap.easy_frames = 2000;
        lap.session_best = 84;
        change(lap);
        return lap;
    };
    struct Case {
        LapFacts lap;
        std::string_view reason;
        int mask = 0;
    };
    const std::vector<Case> cases{
        {good, ""},
        {with([](LapFacts& lap) {
             lap.driven.start_speed = 20;
             lap.pit_sectors = 5;
         }),
         "pit_lap", 5},
        {with([](LapFacts& lap) { lap.driven.visited_pit_lane = true; }), "pit_lap"},
        {with([](LapFacts& lap) { lap.driven.lap_number = 1; }), ""},
        {with([](LapFacts& lap) {
             lap.driven.lap_number = 1;
             lap.driven.start_speed = 0;
         }),
         "first_lap", 1},
        {with([](LapFacts& lap) {
             lap.driven.lap_number = 1;
             lap.is_race = true;
             lap.driven.start_speed = 30;  // from a standing start
         }),
         "first_lap", 1},
        {with([](LapFacts& lap) {
             lap.driven.lap_number = 1;
             lap.is_race = true;
             lap.has_flashback = true;
         }),
         "flashback"},
        {with([](LapFacts& lap) { lap.best = 60; }), "pace_vs_pb"},
        {with([](LapFacts& lap) {
             // The driver's own best goes before the reference: 95 / 70 is accepted, though 95 /
             // 50 would be too slow, as the next row shows once the best is gone.
             lap.best = 70;
             lap.reference = 50;
         }),
         ""},
        {with([](LapFacts& lap) {
             lap.best.reset();
             lap.reference = 50;
         }),
         "pace_vs_reference"},
        {with([](LapFacts& lap) {
             // A reference of 0 means there is nothing to compare with, so it must not make a lap
             // look slow.
             lap.best.reset();
             lap.reference = 0;
         }),
         ""},
        {with([](LapFacts& lap) { lap.driven.was_seen_whole = false; }), "joined"},
        {with([](LapFacts& lap) { lap.was_neutralized = true; }), "safety_car"},
        {with([](LapFacts& lap) {
             lap.was_neutralized = true;
             lap.best.reset();
         }),
         "safety_car"},
        {with([](LapFacts& lap) {
             // The lap of 95 s beats this best of 95.1, and so it counts in spite of the
             // neutralization.
             lap.was_neutralized = true;
             lap.best = 95.1;
         }),
         ""},
        {with([](LapFacts& lap) {  // an oval of 850 m
             lap.driven.lap_time = 21;
             lap.best = 20.8;
         }),
         ""},
        {with([](LapFacts& lap) {
             // With neither a best nor a reference only the absolute limit is left to catch 730 s.
             lap.best.reset();
             lap.reference = 0;
             lap.driven.lap_time = 730;
         }),
         "implausible_lap_time"},
        {driven({.stationary_fraction = 0.6F}), "afk"},
        {driven({.off_track_fraction = 0.4F}), "off_track"},
        {driven({.drift_fraction = 0.3F, .avg_speed_kmh = 60}), "drift"},
        {driven({.drift_fraction = 0.3F, .full_throttle_fraction = 0.5F, .avg_speed_kmh = 120}), ""},
        {driven({.no_input_fraction = 0.7F, .avg_speed_kmh = 60}), "cruise"},
        {rolled([](LapFacts&) {}), "cruise"},
        {rolled([](LapFacts& lap) { lap.session_best = 92; }), ""},  // so he drives today
        {rolled([](LapFacts& lap) { lap.easy_frames = 300; }), ""},
        {rolled([](LapFacts& lap) { lap.is_wet = true; }), ""},
        {rolled([](LapFacts& lap) { lap.is_race = true; }), ""},
    };
    for (std::size_t i = 0; i < cases.size(); ++i) {
        const auto exclusion = exclusion_of(cases[i].lap);
        EXPECT_EQ(exclusion ? exclusion->reason : "", cases[i].reason) << i;
        EXPECT_EQ(exclusion ? exclusion->sector_mask : 0, cases[i].mask) << i;
    }
}

}
