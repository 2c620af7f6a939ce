/*
 * Checks the lines on compound and wear, pressure, heat balance and suspension over a whole stint.
 * Stint steps lap by lap, 125 seconds each; CarLines steps from corner to corner, ten seconds
 * each. Both listen with hear, which takes a line as said, so that a repeat stays silent for a
 * while; ask leaves it unsaid and it comes again. Each expectation therefore rests on the calls
 * before it in its test.
 */
#include "base/log.h"
#include "coaching/trigger.h"
#include "driving/analyses/car/suspension.h"
#include "driving/analyses/car/tyre_balance.h"
#include "driving/analyses/car/tyre_compound.h"
#include "driving/analyses/car/tyre_pressure.h"
#include "driving/corners/corner_scores.h"
#include "driving/driving_snapshot.h"
#include "driving/tick_maker.h"
#include "telemetry/frame/session_codes.h"

#include <cmath>

using namespace driving;
using Keys = std::vector<std::string>;

namespace {

struct Stint : testing::Test, TickMaker {
    LogCapture log;
    TyreCompound analysis;

    Stint() {
        frame.session.session_type = telemetry::session_type::race;
        frame.tyre_compound_name = "Soft (S)";
        frame.lap_number = 1;
        frame.tyre_wear = telemetry::Wheels{};
        tick.race = true;
        tick.laps_to_go = 40;
        // This first question lets the analysis see the stint begin on lap 1 with unworn tyres;
        // the ages below count from there.
        ask(analysis);
    }
    Keys at_lap(std::int32_t lap, float wear) {
        // Some calls depend on how long the rain or the dry has lasted, so the clock has to move
        // along with the lap number.
        wait(125);
        frame.lap_number = lap;
        frame.tyre_wear = telemetry::Wheels{wear, wear, wear, wear};
        return hear(analysis);
    }
};

TEST_F(Stint, on_soft_tyres) {
    for (int lap = 2; lap <= 10; ++lap)
        EXPECT_EQ(at_lap(lap, 5.0F * static_cast<float>(lap - 1)), Keys{}) << lap;
    // Lap 11 less lap 1 makes 10 laps, and 50 percent over them makes 5 a lap. The 6 laps left fit
    // an end at 80 percent, (80 - 50) / 5, as do the 5 of the next lap, (80 - 55) / 5.
    EXPECT_EQ(at_lap(11, 50), Keys{"compound.stint_update"});
    EXPECT_EQ(text(), "10 laps on the soft tires. 5.0 percent wear a lap, and about 6 left in them.");
    EXPECT_EQ(at_lap(11, 50), Keys{}) << "once";
    EXPECT_EQ(at_lap(12, 55), Keys{"compound.pit_window"});
    EXPECT_EQ(text(), "Your soft tires are 11 laps old, good for about 5 more. A good time to stop.");
    EXPECT_EQ(at_lap(15, 70), Keys{"compound.wear_high"});
    EXPECT_EQ(at_lap(17, 82), Keys{}) << "the driver has heard of the wear";
    // Wear back at 0 means new tyres, so 81 percent is told on the next lap, though 82 was not on
    // the old set.
    EXPECT_EQ(at_lap(18, 0), Keys{});
    EXPECT_EQ(at_lap(19, 81), Keys{"compound.wear_critical"}) << "a new stint";
}

TEST_F(Stint, that_began_before_the_program_was_started_again) {
    analysis = {};
    at_lap(8, 35);
    // The new analysis first sees the tyres on lap 8. This tells it that the stint began on lap 1,
    // which makes 10 laps on lap 11, and (50 - 35) / 3 gives the same 5 percent a lap as 50 / 10.
    tick.own_pits.resume({.stops = 1, .stint_began_on = 1});
    EXPECT_EQ(at_lap(11, 50), Keys{"compound.stint_update"});
    EXPECT_EQ(text(), "10 laps on the soft tires. 5.0 percent wear a lap, and about 6 left in them.");
}

TEST_F(Stint, that_ends_with_the_race) {
    tick.laps_to_go = 1;
    EXPECT_EQ(at_lap(20, 81), Keys{});
    tick.laps_to_go = 8;
    EXPECT_EQ(at_lap(21, 85), Keys{"compound.wear_critical"});
}

TEST_F(Stint, on_tyres_whose_name_says_nothing) {
    frame.tyre_compound_name = "Street (ST)";
    analysis = {};
    EXPECT_EQ(at_lap(1, 0), Keys{});
    frame.session.session_type = telemetry::session_type::race;
    // The window is held against laps_driven, not lap_number: the call is silent at 15 and comes
    // at 18, while lap_number stays 16. The age of 15 laps is lap 16 less lap 1.
    frame.session.pit_window_start_lap = 18;
    frame.session.pit_window_end_lap = 30;
    tick.laps_driven = 15;
    EXPECT_EQ(at_lap(16, 5), Keys{}) << "the stop that he owes would not count yet";
    tick.laps_driven = 18;
    EXPECT_EQ(at_lap(16, 5), Keys{"compound.pit_window_any"});
    EXPECT_EQ(text(), "Your tires are 15 laps old, good for about 5 more. A good time to stop.");
}

TEST_F(Stint, on_the_wrong_tyres) {
    frame.session.rain_level = 0.5F;
    wait(30);
    EXPECT_EQ(ask(analysis), Keys{}) << "rain is not a wet road";
    frame.session.wetness = 0.8F;
    EXPECT_EQ(ask(analysis), Keys{"compound.mismatch_wet"});
    EXPECT_EQ(lines.waiting().at(0).line.trigger, coaching::Trigger::pit_call);
    EXPECT_EQ(at_lap(2, 0), Keys{"compound.mismatch_wet"}) << "nobody has heard it";
    // Lets him hear the call until it is used up. One more stop then opens it again, even on the
    // same lap.
    for (int lap = 3; lap <= 12; ++lap, wait(90)) at_lap(lap, 0);
    EXPECT_EQ(at_lap(13, 0), Keys{}) << "he knows";
    ++tick.own_pits.stops;
    EXPECT_EQ(at_lap(13, 0), Keys{"compound.mismatch_wet"}) << "he has left the pits on them again";
    frame.session.rain_level = frame.session.wetness = 0;
    frame.tyre_compound_name = "Wet";
    tick.laps_to_go = 7;
    EXPECT_EQ(at_lap(14, 0), Keys{}) << "a stop costs more than he loses";
    tick.laps_to_go = 20;
    EXPECT_EQ(at_lap(15, 0), Keys{"compound.mismatch_dry"});
}

TEST_F(Stint, in_heavy_rain_where_the_game_does_not_tell_how_wet_the_road_is) {
    frame.session.rain_level = 0.7F;
    frame.tyre_compound_name = "Slick";
    // wetness is left alone, so the rain has to speak for the road: silence on the lap that first
    // sees it, and the call 125 seconds later.
    EXPECT_EQ(at_lap(2, 0), Keys{}) << "it has just begun";
    EXPECT_EQ(at_lap(3, 0), Keys{"compound.mismatch_wet"});
}

TEST_F(Stint, is_called_off_in_the_next_rain_too) {
    frame.tyre_compound_name = "Slick";
    const auto calls_in = [&](float rain) {
        frame.session.rain_level = rain;
        int calls = 0;
        for (int lap = 0; lap < 8; ++lap)
            calls += at_lap(frame.lap_number + 1, 0) == Keys{"compound.mismatch_wet"};
        return calls;
    };
    // Eight laps of one rain bring three calls. The eight dry laps in between close the matter, so
    // the next rain gets three of its own.
    EXPECT_EQ(calls_in(0.7F), 3);
    EXPECT_EQ(calls_in(0), 0);
    EXPECT_EQ(calls_in(0.7F), 3);
}

TEST_F(Stint, in_light_rain_needs_intermediates_where_there_are_any) {
    frame.session.rain_level = 0.3F;
    EXPECT_EQ(at_lap(2, 0), Keys{}) << "a shower may pass";
    EXPECT_EQ(at_lap(3, 0), Keys{}) << "there are none";
    tick.game = names::GameKind::F1;
    EXPECT_EQ(at_lap(4, 0), Keys{"compound.dry_to_inter"});
    EXPECT_EQ(at_lap(5, 0), Keys{}) << "once";
    frame.session.rain_level = 0.7F;
    at_lap(6, 0);
    EXPECT_EQ(at_lap(7, 0), Keys{"compound.mismatch_wet"});
}

TEST_F(Stint, on_wets_long_after_the_rain_where_the_game_does_not_tell_how_wet_the_road_is) {
    frame.session.rain_level = 0.7F;
    frame.tyre_compound_name = "Wet";
    EXPECT_EQ(at_lap(2, 0), Keys{});
    frame.session.rain_level = 0;
    EXPECT_EQ(at_lap(3, 0), Keys{});
    EXPECT_EQ(at_lap(4, 0), Keys{}) << "the road is still wet";
    at_lap(5, 0);
    // Lap 6 is 375 seconds after lap 3, the first dry one. Lap 5 must have been silent too, as the
    // call comes once in a stint.
    EXPECT_EQ(at_lap(6, 0), Keys{"compound.inter_to_dry"});
    EXPECT_EQ(at_lap(7, 0), Keys{}) << "once in a stint";
}

TEST(Compound, has_many_names) {
    const struct {
        const char* name;
        std::uint8_t code;
        // The name decides where there is one, and the code counts only for an empty name: Slick
        // stays unknown with the same 16 that makes a nameless tyre soft. In Soft Wet the wet wins
        // over the soft.
        Compound expected;
    } tyres[] = {{"Hard (C2)", 0, Compound::hard}, {"dry_compound", 0, Compound::medium},
                 {"DHF", 0, Compound::medium},     {"Intermediates", 0, Compound::intermediate},
                 {"Rain", 0, Compound::wet},       {"Soft Wet", 0, Compound::wet},
                 {"Slick", 16, Compound::unknown}, {"", 16, Compound::soft},
                 {"", 7, Compound::intermediate},  {"", 0, Compound::unknown}};
    for (const auto& [name, code, expected] : tyres) {
        telemetry::TelemetryData frame{.tyre_compound = code, .tyre_compound_name = name};
        EXPECT_EQ(compound_of(frame), expected) << name << static_cast<int>(code);
    }
}

// From corner to corner, a lap has ten
struct CarLines : testing::Test, TickMaker {
    LogCapture log;
    CornerPass pass{.corner = {.corner_number = 3, .corner_name = "Eau Rouge"}};

    CarLines() {
        tick.corner = &pass;
        config.levels["4"].enabled = true;
    }
    Keys corners(auto& analysis, int count) {
        Keys all;
        for (int i = 0; i < count; ++i) {
            wait(10);
            for (const std::string& key : hear(analysis)) all.push_back(key);
        }
        return all;
    }
};

TEST_F(CarLines, tyre_pressures_are_judged_once_they_are_steady) {
    TyrePressure analysis;
    // Pressures that still climb are not judged, not even 22, where 26 is called too low once they
    // are steady.
    for (const float warming : {22.0F, 23.0F, 24.0F, 25.0F, 25.6F, 25.8F}) {
        frame.tyre_pressure = telemetry::Wheels{warming, warming, warming, warming};
        EXPECT_EQ(corners(analysis, 1), Keys{});
    }
    frame.tyre_pressure = telemetry::Wheels{26.0F, 27, 27, 27};
    EXPECT_EQ(corners(analysis, 20), Keys{"pressure.too_low_medium"});
    wait(300);
    frame.tyre_pressure = telemetry::Wheels{27, 27, 27, 28.6F};
    EXPECT_EQ(corners(analysis, 10), Keys{"pressure.too_high_high"});
    wait(300);
    frame.tyre_pressure = telemetry::Wheels{25.8F, 25.8F, 25.8F, 27.4F};
    // All four have dropped by 1.2 since the corners before, which is cooling. One tyre that drops
    // by 1.2 alone is a leak, as a_tyre_loses_air shows.
    EXPECT_EQ(corners(analysis, 3), Keys{}) << "all of them cool down";
}

TEST_F(CarLines, nobody_judges_pressures_without_knowing_what_the_car_wants) {
    TyrePressure analysis;
    tick.game = names::GameKind::F1;
    frame.tyre_pressure = telemetry::Wheels{24.3F, 24.3F, 21.5F, 21.5F};
    // No ideal is known here, so nothing is told, but the corners are not lost: once there is an
    // ideal, a single further corner brings the line.
    EXPECT_EQ(corners(analysis, 7), Keys{});
    tick.game = names::GameKind::AC;
    // Each wheel is held against its own axle. For the second car 27 is right at the rear, while
    // 24 is already 2 too high at the front.
    ideal_pressures = [](auto, std::string_view car) {
        return car == "ks_ferrari_488_gt3" ? PressurePerAxle{26, 26} : PressurePerAxle{22, 27};
    };
    frame.car = "ks_ferrari_488_gt3";
    EXPECT_EQ(corners(analysis, 1), Keys{"pressure.too_low_high"});
    EXPECT_EQ(text(), "Rear left pressure is much too low, 21.5. It wants 26.0.");

    analysis = {};
    wait(900);
    frame.car = "higher_at_the_rear";
    frame.tyre_pressure = telemetry::Wheels{22, 22, 27, 27};
    EXPECT_EQ(corners(analysis, 10), Keys{});
    frame.tyre_pressure = telemetry::Wheels{22, 24, 27, 27};
    EXPECT_EQ(corners(analysis, 10), Keys{"pressure.too_high_high"});
    EXPECT_EQ(text(), "Front right pressure is much too high, 24.0. It wants 22.0.");
}

TEST_F(CarLines, a_tyre_loses_air) {
    TyrePressure analysis;
    frame.tyre_pressure = telemetry::Wheels{27, 27, 27, 27};
    EXPECT_EQ(corners(analysis, 10), Keys{});
    frame.tyre_pressure = telemetry::Wheels{27, 27, 26, 27};
    EXPECT_EQ(corners(analysis, 1), Keys{}) << "a coarse gauge";
    frame.tyre_pressure = telemetry::Wheels{27, 27, 25.8F, 27};
    // A drop of 1.0 passed in silence; 1.2 is told, and only once in four corners. Below, 25.8 to
    // 23.5 within one corner is 2.3 and counts as fast.
    EXPECT_EQ(corners(analysis, 4), Keys{"pressure.loss_other"});
    analysis = {};
    corners(analysis, 1);
    frame.tyre_pressure = telemetry::Wheels{27, 27, 23.5F, 27};
    EXPECT_EQ(corners(analysis, 1), Keys{"pressure.loss_high"});
    EXPECT_EQ(text(), "Rear left tire is losing pressure fast! Come in.");
    EXPECT_EQ(lines.waiting().at(0).line.trigger, coaching::Trigger::pit_call)
        << "advice on pressures must not keep him from hearing it";

    analysis = {};
    tick.analysis_enabled = false;  // a race's first lap
    frame.tyre_pressure = telemetry::Wheels{22, 22, 22, 22};
    EXPECT_EQ(corners(analysis, 10), Keys{}) << "they are still cold";
    // With analysis_enabled off, low pressures are let be, but a sudden loss is still told.
    frame.tyre_pressure = telemetry::Wheels{4, 22, 22, 22};
    EXPECT_EQ(corners(analysis, 1), Keys{"pressure.loss_high"});
}

TEST_F(CarLines, a_puncture_is_told_whatever_he_has_heard_of_the_tyre) {
    TyrePressure analysis;
    frame.tyre_pressure = telemetry::Wheels{27, 27, 27, 27};
    corners(analysis, 10);
    frame.tyre_pressure = telemetry::Wheels{27, 27, 25.5F, 27};
    EXPECT_EQ(corners(analysis, 2), Keys{"pressure.loss_other"});
    frame.tyre_pressure = telemetry::Wheels{27, 27, 20, 27};
    wait(15);
    // The slow loss already told for this tyre does not cover the fast one. ask leaves that open,
    // and hear takes it 15 seconds later.
    EXPECT_EQ(ask(analysis), Keys{"pressure.loss_high"}) << "the queue has no room for it";
    wait(15);
    EXPECT_EQ(hear(analysis), Keys{"pressure.loss_high"});
    EXPECT_EQ(corners(analysis, 5), Keys{});
    tick.race = true;
    // The reason for the stop stays in the snapshot after the line has been heard, until the
    // analysis observes a tick in the pits.
    const auto called_in_for = [&] {
        DrivingSnapshot shown;
        analysis.publish(tick, shown);
        return shown.fuel_stop.called_in_for;
    };
    EXPECT_EQ(called_in_for(), "a puncture");
    tick.in_pits = true;
    analysis.observe(tick);
    EXPECT_EQ(called_in_for(), "");

    tick.in_pits = false;  // on a new tire, which is cut as well
    // With 0.9 laps to go, the same fall to 20 that brought loss_high before brings loss_other.
    tick.laps_to_go = 0.9F;
    frame.tyre_pressure = telemetry::Wheels{27, 27, 27, 27};
    corners(analysis, 1);
    config.levels["4"].enabled = false;
    frame.tyre_pressure = telemetry::Wheels{27, 27, 20, 27};
    EXPECT_EQ(corners(analysis, 1), Keys{"pressure.loss_other"}) << "the flag is nearer than the pits";
}

TEST_F(CarLines, wet_tyres_have_a_window_of_their_own) {
    TyrePressure analysis;
    frame.tyre_pressure = telemetry::Wheels{27, 27, 27, 27};
    corners(analysis, 9);
    frame.tyre_compound_name = "wet_compound";
    // 31 is far above what the dry tyres want but inside the window of the wets, and the jump from
    // 27 is not judged either.
    frame.tyre_pressure = telemetry::Wheels{31, 31, 31, 31};
    EXPECT_EQ(corners(analysis, 20), Keys{});
    EXPECT_TRUE(log.has("[TIRE-PRESSURE] Compound changed to Wet, new range: 30.5-31.5 PSI"));
}

TEST_F(CarLines, hotter_tyres_on_one_side) {
    TyreBalance analysis;
    // The left averages 91 and the right 80. The line needs the ten corners of a lap; the 29 after
    // it make 290 seconds, just short of the pause of five minutes.
    frame.tyre_core_temp = telemetry::Wheels{92, 80, 90, 80};
    EXPECT_EQ(corners(analysis, 9), Keys{});
    EXPECT_EQ(corners(analysis, 1), Keys{"tirebal.severe_left"});
    EXPECT_EQ(corners(analysis, 29), Keys{}) << "five minutes";
    frame.tyre_core_temp = telemetry::Wheels{84, 84, 90, 90};
    EXPECT_EQ(corners(analysis, 10), Keys{"tirebal.moderate_rear"});
}

TEST_F(CarLines, a_track_that_turns_right_heats_the_left) {
    TyreBalance analysis;
    // 70 seconds of right turns show the analysis which side the track loads, so a left that is 11
    // degrees hotter is no news, while a hotter right still is.
    frame.g_lat = -1.5F;
    for (int second = 0; second < 70; ++second) {
        wait(1);
        analysis.observe(tick);
    }
    frame.tyre_core_temp = telemetry::Wheels{92, 80, 90, 80};
    EXPECT_EQ(corners(analysis, 20), Keys{});
    frame.tyre_core_temp = telemetry::Wheels{80, 92, 80, 90};
    EXPECT_EQ(corners(analysis, 10), Keys{"tirebal.moderate_right"});
}

TEST_F(CarLines, the_suspension_hits_its_stops) {
    Suspension analysis;
    tick.in_corner = &pass.corner;
    frame.max_suspension_travel = telemetry::Wheels{100, 100, 100, 100};
    // Holds the first wheel at 95 of its 100 for at_stops frames and at 40 for the rest, then
    // judges them all at once. The frames share one moment, so only the waits between the calls
    // move the clock.
    const auto drive = [&](int frames, int at_stops) {
        for (int i = 0; i < frames; ++i) {
            frame.suspension_travel[0] = i < at_stops ? 95.0F : 40.0F;
            analysis.observe(tick);
        }
        lines = {};
        analysis.judge(tick, lines);
        Keys keys;
        for (const auto& found : lines.waiting()) {
            keys.push_back(found.line.key);
            take(found, analysis);
        }
        return keys;
    };
    EXPECT_EQ(drive(100, 4), Keys{});
    EXPECT_EQ(drive(100, 10), Keys{"susp.minor"});
    // No time has passed since the line before, so even 40 of 100 frames bring nothing. After the
    // wait, 5 of 20, a quarter, are severe where a tenth was minor.
    EXPECT_EQ(drive(100, 40), Keys{});
    wait(180);
    EXPECT_EQ(drive(20, 5), Keys{"susp.severe_other"});
    wait(180);
    EXPECT_EQ(drive(100, 90), Keys{}) << "a car that is too low";
}

}
