/*
 * Checks what the driver hears of his tyres on the way out of the pits, from cold to ready. pit
 * drives in and out again and drops what is said meanwhile; drive then moves the temperature in a
 * straight line and collects the keys, with one question every 0.4 seconds. A stop made with
 * pit(0) begins a new out lap with lines of its own.
 */
#include "driving/analyses/car/tyre_warm_up.h"

#include "base/log.h"
#include "driving/tick_maker.h"
#include "simulator/floats.h"
#include "telemetry/frame/session_codes.h"

using namespace driving;
using telemetry::LapPhase;
using Keys = std::vector<std::string>;

namespace {

// A GT3 car: cold below 70 °C, ready from 80
struct WarmingTyres : testing::Test, TickMaker {
    TyreWarmUp analysis;
    bool is_refused = false;  // the queue has something else to say

    WarmingTyres() {
        frame.car = "porsche_992_gt3_r";
        frame.speed = 120;
        frame.session.session_type = telemetry::session_type::practice;
        tick.game = names::GameKind::LMU;
    }
    Keys drive(double seconds, float from, float to) {
        Keys heard;
        constexpr double every = 0.4;
        for (double time = 0; time < seconds; time += every, wait(every)) {
            // The wheels start at `from` and end just short of `to`, since the last step comes
            // before the full time.
            frame.tyre_core_temp =
                simulator::all_wheels(from + (to - from) * static_cast<float>(time / seconds));
            // ask leaves the line unheard, as if the queue had refused it; hear takes it.
            for (std::string& key : is_refused ? ask(analysis) : hear(analysis))
                heard.push_back(std::move(key));
        }
        return heard;
    }
    // A speed of 0 in the lane is a stop, and 60 drives straight through. The phase turns to
    // OutLap while the car is still in the lane, and in_pits ends after that.
    void pit(float speed_in_lane) {
        tick.phase = LapPhase::HotLap;
        drive(1, 85, 85);
        tick.phase = LapPhase::InLap;
        tick.in_pits = true;
        frame.speed = speed_in_lane;
        drive(5, 85, 85);
        tick.phase = LapPhase::OutLap;
        frame.speed = 20;
        drive(1, 50, 50);
        tick.in_pits = false;
        frame.speed = 120;
    }
};

TEST_F(WarmingTyres, before_a_fast_lap) {
    pit(0);
    EXPECT_EQ(drive(6, 50, 50), Keys{}) << "the driver is still busy";
    EXPECT_EQ(drive(3, 50, 50), Keys{"warmup.init_cold"});
    EXPECT_EQ(drive(35, 50, 72), Keys{"warmup.trans_warming"});
    EXPECT_EQ(drive(35, 76, 81), Keys{"warmup.trans_ready_quali"});
    EXPECT_EQ(drive(100, 81, 60), Keys{}) << "three lines are enough";
}

TEST_F(WarmingTyres, in_a_race_only_good_news_counts) {
    tick.race = true;
    pit(0);
    EXPECT_EQ(drive(60, 50, 74), Keys{});
    EXPECT_EQ(drive(10, 76, 76), Keys{"warmup.init_almost_race"});
    EXPECT_EQ(drive(40, 78, 82), Keys{"warmup.trans_ready_race"});
    frame.session.wetness = 0.8F;
    pit(0);
    EXPECT_EQ(drive(40, 76, 82), Keys{}) << "nobody pushes on slicks in the wet";
    frame.session.wetness.reset();
    tick.laps_to_go = 0.1F;
    pit(0);
    EXPECT_EQ(drive(40, 76, 82), Keys{}) << "the flag is in sight";
}

TEST_F(WarmingTyres, nobody_pushes_behind_a_safety_car) {
    tick.race = true;
    frame.session.safety_car_status = telemetry::safety_car::full;
    pit(0);
    EXPECT_EQ(drive(10, 76, 76), Keys{"warmup.init_almost_race"});
    // Warm tyres get init_ready_race here, not the trans_ready_race that the same temperatures
    // bring in a race without a safety car.
    EXPECT_EQ(drive(40, 78, 82), Keys{"warmup.init_ready_race"});
}

TEST_F(WarmingTyres, are_told_until_they_are_heard_of) {
    tick.race = true;
    pit(0);
    is_refused = true;
    // 25 seconds hold more than 60 questions, yet the refused line is offered just twice. Once it
    // is heard, a whole minute brings it no second time.
    EXPECT_EQ(drive(25, 82, 82), (Keys{"warmup.init_ready_race", "warmup.init_ready_race"}));
    is_refused = false;
    EXPECT_EQ(drive(60, 82, 82), Keys{"warmup.init_ready_race"});
}

TEST_F(WarmingTyres, a_start_and_a_drive_through_are_no_out_lap) {
    tick.race = true;
    tick.phase = LapPhase::OutLap;
    EXPECT_EQ(drive(60, 60, 78), Keys{});
    LogCapture log;
    tick.race = false;
    pit(60);
    EXPECT_EQ(drive(60, 60, 90), Keys{});
    EXPECT_TRUE(log.has("CVX-5833"));
}

TEST_F(WarmingTyres, first_seen_in_the_pit_lane) {
    tick.phase = LapPhase::OutLap;
    tick.in_pits = true;
    EXPECT_EQ(drive(1, 50, 50), Keys{});
    tick.in_pits = false;
    EXPECT_EQ(drive(9, 50, 50), Keys{"warmup.init_cold"});
}

TEST_F(WarmingTyres, that_are_too_hot_are_not_ready) {
    pit(0);
    EXPECT_EQ(drive(10, 112, 108), Keys{});
}

TEST_F(WarmingTyres, that_do_not_get_warmer) {
    pit(0);
    drive(9, 71, 71);
    // Two degrees in 40 seconds are 0.05 a second, so from 73 the missing 7 would take 140 seconds
    // more.
    EXPECT_EQ(drive(40, 71, 73), Keys{"warmup.rate_slow"});
    wait(40);
    pit(0);
    drive(9, 74, 74);
    EXPECT_EQ(drive(40, 74, 71), Keys{"warmup.rate_cooling"});
}

TEST_F(WarmingTyres, that_are_ready_within_a_minute_are_not_slow) {
    pit(0);
    drive(9, 70.1F, 71);
    // 3.9 degrees in 40 seconds are almost 0.1 a second, so from 74.9 the missing 5.1 take about
    // 52 seconds.
    EXPECT_EQ(drive(40, 71, 74.9F), Keys{});
}

TEST_F(WarmingTyres, want_more_on_a_green_track) {
    pit(0);
    frame.session.track_grip = 0;
    // 81 °C is above the usual 80, but with track_grip at 0 it only counts as almost ready.
    EXPECT_EQ(drive(10, 81, 81), Keys{"warmup.init_almost_quali"});
}

}
