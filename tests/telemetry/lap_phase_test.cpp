/*
 * Feeds made-up frames to LapPhaseTracker and compares the ticks at which it reports a new phase.
 * A run is a list of stretches, each repeating one frame for a number of ticks, and changes()
 * plays them and gathers the transitions. The tracker keeps its state between runs, so a test can
 * go on from where the last run ended.
 */
#include "telemetry/lap_phase.h"

#include <gtest/gtest.h>

#include <vector>

using namespace telemetry;

namespace {

struct Stretch {
    int ticks;
    std::int32_t lap;
    float speed;
    bool in_box = false, in_lane = false, limiter = false;
};

// The ticks at which the phase changes, with the phase that begins.
std::vector<std::pair<int, LapPhase>> changes(LapPhaseTracker& tracker, const std::vector<Stretch>& run) {
    std::vector<std::pair<int, LapPhase>> found;
    // Ticks count from 1 in each call, even when the tracker has already seen others.
    int tick = 0;
    for (const Stretch& s : run) {
        for (int i = 0; i < s.ticks; ++i) {
            TelemetryData frame;
            frame.lap_number = s.lap;
            frame.speed = s.speed;
            frame.is_in_pit = s.in_box;
            // A car in its box is in the lane too, so a stretch need not set both.
            frame.is_in_pit_lane = s.in_lane || s.in_box;
            frame.speed_limiter = s.limiter;
            ++tick;
            if (const PhaseChange change = tracker.step(frame); change.changed())
                found.emplace_back(tick, change.to);
        }
    }
    return found;
}

using Changes = std::vector<std::pair<int, LapPhase>>;

TEST(LapPhase, from_the_box_around_and_back) {
    LapPhaseTracker tracker;
    // The box counts from the 91st tick in it: 91, and 951 for the stop that begins at 861. Coming
    // in counts from the 30th tick in the lane, which is entered at 821, hence 850. The out lap
    // ends with the new lap number at 521.
    const Changes expected{{91, LapPhase::InPitBox}, {121, LapPhase::OutLap},   {521, LapPhase::HotLap},
                           {850, LapPhase::InLap},   {951, LapPhase::InPitBox}, {961, LapPhase::OutLap}};
    EXPECT_EQ(changes(tracker, {{120, 1, 0, true, true, true},
                                {100, 1, 45, false, true, true},
                                {300, 1, 180},
                                {300, 2, 180},
                                {40, 2, 60, false, true},
                                {100, 2, 0, true, true, true},
                                {10, 2, 45, false, true, true}}),
              expected);
    EXPECT_TRUE(tracker.take_hot_lap_after_out_lap());
    // Taking the mark clears it, so one out lap is reported once.
    EXPECT_FALSE(tracker.take_hot_lap_after_out_lap());
}

TEST(LapPhase, who_drives_out_of_the_box_does_not_come_in) {
    LapPhaseTracker tracker;
    // The last 100 ticks in the lane are far more than the 30 that make an in lap at 330, but the
    // out lap begun at 441 stays.
    const Changes expected{
        {1, LapPhase::HotLap}, {330, LapPhase::InLap}, {431, LapPhase::InPitBox}, {441, LapPhase::OutLap}};
    EXPECT_EQ(changes(tracker, {{300, 2, 180},
                                {40, 2, 60, false, true},
                                {100, 2, 0, true, true},
                                {100, 2, 60, false, true},
                                {100, 2, 180}}),
              expected)
        << "the game does not tell of a limiter";
}

TEST(LapPhase, standing_without_a_lap_is_before_the_session_or_after_it) {
    LapPhaseTracker tracker;
    // Without a lap number even moving at 50 changes nothing as long as no lap has been driven.
    EXPECT_EQ(changes(tracker, {{50, 0, 0}, {50, 0, 50}}), Changes{});
    EXPECT_EQ(changes(tracker, {{1, 3, 200}, {1, 0, 0}}),
              (Changes{{1, LapPhase::HotLap}, {2, LapPhase::PostSession}}));
}

TEST(LapPhase, an_out_lap_that_the_driving_step_retires_is_over) {
    LapPhaseTracker tracker;
    EXPECT_EQ(changes(tracker, {{10, 1, 150}}), (Changes{{1, LapPhase::OutLap}}));
    tracker.retire_out_lap();
    // The same frames on the same lap now give a hot lap. As the out lap was retired and not
    // driven to its end, no mark is left to take.
    EXPECT_EQ(changes(tracker, {{10, 1, 150}}), (Changes{{1, LapPhase::HotLap}}));
    EXPECT_FALSE(tracker.take_hot_lap_after_out_lap());
}

}
