/*
 * Checks the figures from which the rest of a race is planned: fuel and energy per lap, laps still
 * to go, and the usual lap time. The fuel tests share a fixture that burns litres lap by lap,
 * while the others build frames that describe a moment of a race. FuelTracker, RaceEnd,
 * FormationLap and PaceReference are fed step by step, and several expectations hold only because
 * of what the same object saw before. Where a test assigns a fresh object, it does so to drop that
 * memory.
 */
#include "base/log.h"
#include "driving/laps/fuel_tracker.h"
#include "driving/laps/laps_to_go.h"
#include "driving/laps/pace_reference.h"
#include "telemetry/frame/session_codes.h"

#include <gtest/gtest.h>

#include <cmath>

using namespace driving;

namespace {

// Starts each test with 100 litres on a 4 km lap. The constructor ends one lap at that level, so
// that the first drive() has a level to compare with.
struct Fuel : testing::Test {
    LogCapture log;
    FuelTracker fuel;
    float litres = 100;
    telemetry::TelemetryData frame{.distance = 4000, .fuel_capacity = 120};

    Fuel() {
        frame.fuel = litres;
        fuel.observe(frame);
        fuel.lap_done(frame, 90);
    }
    // Burns the fuel before it ends the lap, and returns what the tracker made of it: the
    // consumption, or nothing if the lap was turned down. A negative amount is refuelling.
    std::optional<float> drive(float used, double lap_time = 90,
                               FuelTracker::Lap lap = FuelTracker::Lap::usual) {
        frame.fuel = litres -= used;
        return fuel.lap_done(frame, lap_time, lap);
    }
};

TEST_F(Fuel, is_measured_over_good_laps) {
    EXPECT_FALSE(drive(2.5F, 29.5)) << "too short";
    EXPECT_TRUE(drive(2.5F));
    EXPECT_FALSE(drive(-20)) << "refuelled";
    // The limit for 4 km is 6 litres, which 6.1 just exceeds.
    EXPECT_FALSE(drive(6.1F)) << "more than 1.5 l/km";
    EXPECT_FALSE(drive(0.05F));
    // The clock has moved on by 200 s while the lap time says 90, so more was driven on this fuel
    // than the one lap.
    frame.timestamp += 200;
    EXPECT_FALSE(drive(5)) << "with the formation lap";
    frame.timestamp += 90;
    EXPECT_TRUE(drive(3.5F));
    // Of all the laps so far just two were taken: (2.5 + 3.5) / 2 = 3. Ten laps of 2 litres then
    // push both of them out.
    EXPECT_NEAR(fuel.per_lap(), 3, 1e-4);
    EXPECT_EQ(fuel.source(), "session");
    for (int lap = 0; lap < 10; ++lap) drive(2);
    EXPECT_NEAR(fuel.per_lap(), 2, 1e-4) << "the last ten";
}

TEST_F(Fuel, of_a_kart_is_little) {
    // Starts anew, so that nothing known from the 4 km lap is left. The 0.06 litres that count
    // here are hardly more than the 0.05 turned down there, but the lap is much shorter: about
    // 0.055 l/km against 0.0125.
    fuel = {};
    frame.distance = 1100;
    fuel.observe(frame);
    fuel.lap_done(frame, 50);
    EXPECT_TRUE(drive(0.06F, 50));
    EXPECT_FALSE(drive(0.01F, 50));
}

TEST_F(Fuel, is_expected_from_earlier_sessions) {
    fuel.set_historical_consumption(2, FuelTracker::History::this_track);
    EXPECT_EQ(fuel.per_lap(), 2);
    EXPECT_EQ(fuel.source(), "historical_track");
    // What is known from earlier bounds what is believed now: 3.1 litres are 1.55 times the
    // expected 2 and are refused, 2.9 are 1.45 times and pass.
    EXPECT_FALSE(drive(3.1F));
    EXPECT_TRUE(drive(2.9F));
}

TEST_F(Fuel, is_told_by_the_best_that_is_known) {
    // Thirty litres make the source readable from the result: 30 / 3 = 10 by the baseline, 30 / 2
    // = 15 by other tracks, 30 / 2.5 = 12 by this session. Each better source replaces the one
    // before, and the game's 7 is the last resort.
    const auto laps = [&] { return fuel.laps_with(30, 7); };
    EXPECT_EQ(laps(), 7) << "as the game reckons";
    fuel.set_baseline(3);
    EXPECT_EQ(laps(), 10);
    EXPECT_FALSE(fuel.shown_per_lap()) << "nothing has shown it yet";
    fuel.set_historical_consumption(2, FuelTracker::History::other_tracks);
    EXPECT_EQ(laps(), 15);
    EXPECT_TRUE(drive(2.5F));
    EXPECT_EQ(laps(), 12);
    EXPECT_EQ(fuel.best_known().source, "session");
    EXPECT_EQ(fuel.laps_with(std::nullopt, 7), 7) << "a game that tells no litres";
}

TEST_F(Fuel, is_remembered_from_session_to_session) {
    EXPECT_EQ(fuel.shown_per_lap(), std::nullopt);
    drive(2.5F);
    fuel.new_session();
    EXPECT_EQ(fuel.shown_per_lap(), 2.5F);
    // A session without a single lap must not wipe out what the one before it had shown.
    fuel.new_session();
    EXPECT_EQ(fuel.source(), "historical_track");
}

TEST_F(Fuel, is_remembered_as_a_share_of_the_tank_as_well) {
    // The litres stay at 100 here, so the lap can be measured by the share alone: 0.6 - 0.5 = 0.1
    // a lap, and half a tank lasts 5 laps.
    frame.share_of_tank = 0.6F;
    fuel.begin_lap(frame);
    frame.share_of_tank = 0.5F;
    fuel.lap_done(frame, 90);
    fuel.new_session();
    EXPECT_NEAR(fuel.laps_with_share(0.5F).value_or(0), 5, 1e-4);
}

TEST_F(Fuel, that_he_saves_does_not_change_what_a_usual_lap_takes) {
    drive(3);
    for (int lap = 0; lap < 3; ++lap) drive(2.6F, 90, FuelTracker::Lap::saved_fuel);
    // The present consumption includes the saving, (3 + 3 * 2.6) / 4 = 2.7, and the 0.3 saved is
    // the gap to the usual 3. The next session begins with 3, since he may not save again.
    EXPECT_NEAR(fuel.per_lap(), 2.7, 1e-4);
    EXPECT_NEAR(fuel.saved_per_lap(), 0.3, 1e-4);
    fuel.new_session();
    EXPECT_EQ(fuel.shown_per_lap(), 3);
}

TEST_F(Fuel, laps_behind_a_safety_car_tell_nothing_of_the_next_ones) {
    // The lap is reported as nothing, yet it is kept as the last lap and serves as a stopgap until
    // a usual lap is known.
    const auto follow_safety_car = [&] {
        EXPECT_FALSE(drive(1.5F, 90, FuelTracker::Lap::neutralized)) << "nor of the next race";
    };
    follow_safety_car();
    EXPECT_EQ(fuel.shown_per_lap(), 1.5F) << "nothing else is known yet";
    drive(3);
    for (int lap = 0; lap < 3; ++lap) follow_safety_car();
    EXPECT_EQ(fuel.shown_per_lap(), 3);
    EXPECT_EQ(fuel.saved_per_lap(), 0);
    EXPECT_EQ(fuel.last_lap(), 1.5F);
    EXPECT_TRUE(fuel.was_neutralized_lately());
    // Ten usual laps are enough for the slow ones to be forgotten.
    for (int lap = 0; lap < 10; ++lap) drive(3);
    EXPECT_FALSE(fuel.was_neutralized_lately());
}

// A litre is 2 %. The game tells the energy every five seconds, and of a lap half of what it takes.
TEST_F(Fuel, of_a_lap_goes_with_its_energy) {
    frame.session.ve_per_lap = 0.03F;
    // Burns the litres evenly over 200 ticks, but passes the energy on at every tenth tick only.
    // Between those the frame repeats an old value, so a tick by tick comparison of energy and
    // fuel would mislead.
    const auto burn = [&](float stint, float energy) {
        for (int tick = 0; tick < 200; ++tick) {
            frame.fuel = litres -= stint / 200;
            energy -= 0.02F * stint / 200;
            if (tick % 10 == 0) frame.session.ve_fraction = energy;
            fuel.observe(frame);
        }
    };
    drive(3);
    burn(4, 0.9F);
    EXPECT_EQ(fuel.energy_per_lap(frame.session), 0.03F) << "as the game tells it";
    // The first 4 litres are too few to replace the told 0.03. After 8 litres and 0.16 of energy,
    // a litre is worth 0.02, and a lap of 3 litres takes 0.06.
    burn(4, 0.82F);
    EXPECT_NEAR(*fuel.energy_per_lap(frame.session), 0.06, 0.001);
    // Litres and energy both jump while he is in the pit lane. Measured across that stop, the
    // ratio would be wrong; it has to stay at 0.06.
    frame.is_in_pit_lane = true;
    fuel.observe(frame);
    frame.is_in_pit_lane = false;
    litres = 60;
    burn(8, 1);
    EXPECT_NEAR(*fuel.energy_per_lap(frame.session), 0.06, 0.001);
    frame.session.ve_per_lap.reset();
    EXPECT_FALSE(fuel.energy_per_lap(frame.session)) << "not rationed";
}

TEST(LapsToGo, end_with_the_lap_on_which_the_time_is_up) {
    telemetry::TelemetryData frame{.lap_number = 11};
    const auto laps_to_go = [](const telemetry::TelemetryData& now, std::optional<float> pace) {
        return RaceEnd().laps_to_go(now, pace, std::nullopt);
    };
    EXPECT_EQ(laps_to_go(frame, 90.0F), std::nullopt) << "no race";
    frame.session.session_type = telemetry::session_type::race;
    frame.session.total_race_laps = 20;
    EXPECT_EQ(laps_to_go(frame, std::nullopt), 10.0F);
    frame.normalized_position = 0.5F;
    EXPECT_EQ(laps_to_go(frame, std::nullopt), 9.5F);
    frame.normalized_position = 0.98F;
    // At 1.8 s into the lap a place of 0.98 still belongs to the lap before and counts as 0. At 88
    // s the same place is believed: 20 - 10.98 = 9.02.
    frame.current_lap_time_ms = 1'800;
    EXPECT_EQ(laps_to_go(frame, std::nullopt), 10.0F) << "the place on the lap turns later than its number";
    frame.current_lap_time_ms = 88'000;
    EXPECT_NEAR(*laps_to_go(frame, std::nullopt), 9.02F, 0.001F);
    frame.normalized_position = 0.5F;
    // Lap and time limit now both apply, and the nearer one wins: 600 / 90 = 6.7 laps from 10.5
    // lead to 17.2, so lap 18 is the last and 18 - 10.5 = 7.5.
    frame.session.time_remaining_ms = 600'000;
    EXPECT_EQ(laps_to_go(frame, 90.0F), 7.5F);
    frame.session.time_remaining_ms = 0;
    EXPECT_EQ(laps_to_go(frame, std::nullopt), 0.5F);
    frame.session.time_remaining_ms = 600'000;
    frame.lap_number = 21;
    EXPECT_EQ(laps_to_go(frame, 90.0F), 0.0F) << "the clock runs on behind the last lap";
    frame.lap_number = 1;
    // The lap number is 1, but no lap is counted for the player yet, so the half lap to the line
    // comes on top of the 20.
    frame.opponents.player_lap = 0;
    frame.session.time_remaining_ms.reset();
    EXPECT_EQ(laps_to_go(frame, 90.0F), 20.5F) << "on the way to the first line";
    frame.session.session_phase = telemetry::session_phase::formation_lap;
    EXPECT_EQ(laps_to_go(frame, 90.0F), 20.0F);
    frame.outcome = telemetry::Outcome::finished;
    EXPECT_EQ(laps_to_go(frame, 90.0F), 0.0F);
}

TEST(LapsToGo, end_with_the_first_crossing_after_the_leader_has_finished) {
    constexpr float pace = 100;
    // In the row with 250 s the leader crosses after 80, 180 and 280 s. The third crossing is the
    // first one after zero, and one more lap ends his race at 380 s. The driver crosses after 90,
    // 190, 290 and 390 s, so he has 3.9 laps to go.
    const struct {
        float clock_s;  // NAN: none, the race is over 20 laps
        PlaceInRace leader, driver;
        std::int32_t laps_after_zero;
        float laps;
    } cases[] = {{5, {12, 0}, {11, 0.8F}, 0, 1.2F},      // the leader has just made it in time
                 {3, {11, 0.96F}, {11, 0.8F}, 0, 0.2F},  // ... and here it is up when he crosses
                 {5, {12, 0}, {10, 0.8F}, 0, 1.2F},      // a lap down
                 {0, {12, 0.1F}, {11, 0.9F}, 0, 1.1F},   // he is on his last lap
                 {0, {12, 0.1F}, {12, 0}, 1, 2},         {250, {12, 0.2F}, {12, 0.1F}, 1, 3.9F},
                 {NAN, {19, 0.5F}, {18, 0.2F}, 0, 1.8F}, {NAN, {20, 0.5F}, {20, 0.2F}, 0, 0.8F}};
    for (const auto& [clock_s, leader, driver, laps_after_zero, laps] : cases) {
        telemetry::TelemetryData frame{.lap_number = driver.lap_number};
        frame.normalized_position = driver.driven;
        frame.session.session_type = telemetry::session_type::race;
        frame.session.laps_after_zero = laps_after_zero;
        if (std::isnan(clock_s))
            frame.session.total_race_laps = 20;
        else
            frame.session.time_remaining_ms = clock_s * 1000;
        EXPECT_NEAR(RaceEnd().laps_to_go(frame, pace, leader).value(), laps, 0.001F)
            << clock_s << " s, lap " << driver.lap_number;
    }
}

// Behind the line of a lap that has not begun, the last row for some seconds more
TEST(LapsToGo, are_all_of_them_on_the_grid) {
    struct Case {
        std::int32_t clock_ms;
        float place, laps;
    };
    // A place near 1 means two things: in the first seconds the car stands behind the line with
    // all 5 laps ahead, but at 130 s it has nearly finished the first one and 4.02 remain.
    for (const auto& [clock_ms, place, laps] :
         {Case{0, 0.99F, 5}, {5000, 0.98F, 5}, {9000, 0.01F, 4.99F}, {130'000, 0.98F, 4.02F}}) {
        telemetry::TelemetryData frame{.lap_number = 1, .current_lap_time_ms = clock_ms};
        frame.normalized_position = place;
        frame.session.session_type = telemetry::session_type::race;
        frame.session.total_race_laps = 5;
        EXPECT_NEAR(RaceEnd().laps_to_go(frame, 140, PlaceInRace{1, place}).value(), laps, 0.001F)
            << clock_ms;
        frame.session.total_race_laps.reset();
        frame.session.time_remaining_ms = 600'000;  // 4.3 laps from the line on
        // The timed race is checked just for the cars still behind the line, where 4.3 laps of
        // time round up to 5.
        if (clock_ms >= 9000) continue;
        EXPECT_NEAR(RaceEnd().laps_to_go(frame, 140, PlaceInRace{1, place}).value(), 5, 0.001F) << clock_ms;
    }
}

TEST(FormationLap, is_driven_on_the_fuel_of_the_race) {
    using namespace telemetry::session_phase;
    FormationLap lap;
    telemetry::TelemetryData frame{.lap_number = 1};
    frame.session.session_type = telemetry::session_type::race;
    const auto to_green = [&](std::uint8_t phase, float place) {
        frame.session.session_phase = phase;
        frame.normalized_position = place;
        return lap.laps_to_green(frame);
    };
    EXPECT_EQ(to_green(pre_formation, 0.98F), 0) << "there may be none";
    frame.session.race_start = telemetry::RaceStart{.is_rolling = true};
    EXPECT_EQ(to_green(pre_formation, 0.98F), 1);
    // Short of the line at 0.99 the whole lap is still to come, whereas 0.95 further down means
    // that it is nearly over.
    EXPECT_EQ(to_green(formation_lap, 0.99F), 1) << "the line is just ahead";
    EXPECT_EQ(to_green(formation_lap, 0.01F), 1);
    EXPECT_EQ(to_green(formation_lap, 0.25F), 0.75F);
    EXPECT_NEAR(to_green(formation_lap, 0.95F), 0.05F, 1e-5F);
    EXPECT_EQ(to_green(running, 0.96F), 0);
    frame.session.race_start = telemetry::RaceStart{.is_rolling = false};
    EXPECT_EQ(to_green(pre_formation, 0.98F), 0) << "from the grid";
}

TEST(LapsToGo, go_on_to_the_lap_that_the_clock_had_shown) {
    RaceEnd end;
    telemetry::TelemetryData frame{.lap_number = 11};
    frame.session.session_type = telemetry::session_type::race;
    const auto at = [&](float clock_s, const PlaceInRace& leader, const PlaceInRace& driver) {
        frame.session.time_remaining_ms = clock_s * 1000;
        frame.lap_number = driver.lap_number;
        frame.normalized_position = driver.driven;
        return end.laps_to_go(frame, 100, leader).value();
    };
    // The leader is 5 s from the line with 1 s on the clock, so this lap is settled as the last
    // one while the time still runs.
    EXPECT_NEAR(at(1, {11, 0.95F}, {11, 0.75F}), 0.25F, 0.001F);
    EXPECT_NEAR(at(0, {11, 0.97F}, {11, 0.77F}), 0.23F, 0.001F);
    // A fresh RaceEnd gives 1.1 for these same places in the test above, as it must take the
    // leader to be on his last lap. This one remembers that his race ended at the line.
    EXPECT_NEAR(at(0, {12, 0.1F}, {11, 0.9F}), 0.1F, 0.001F) << "the leader has finished, and drives on";
    EXPECT_EQ(at(0, {12, 0.3F}, {12, 0.1F}), 0);
}

// The leader of a faster class comes to the line with him. Both drive the first half of a lap slowly.
TEST(LapsToGo, have_one_more_until_it_is_clear_who_is_first_at_the_line) {
    // The first half takes 60 of the 90 s, which decides close calls. At 0.2 the driver needs 73.3
    // s to the line and the leader at 0.05 needs 74.7 s, so the driver is first and has another
    // lap. By distance alone it would be 80 s against 76 s, the other way round.
    const coaching::ReferenceTimes usual_lap{{{0, 0}, {2500, 60}, {5000, 90}}, 5000};
    const PlaceInRace out{20, 0.05F, 0.8F}, comes_home{20, 0.96F, 0.8F}, is_home{21, 0.001F, 0.8F};
    struct Case {
        PlaceInRace leader;
        float driven;
        std::int32_t last;
    };
    // In the second row the leader is ahead by just 0.2 s at 0.965, too little to take the extra
    // lap back. It goes once he is seen on lap 21 with the driver still short of the line.
    for (const auto& cases : {std::vector<Case>{{out, 0.15F, 16}, {comes_home, 0.85F, 16}},
                              {{out, 0.2F, 17}, {comes_home, 0.965F, 17}, {is_home, 0.98F, 16}},
                              {{out, 0.22F, 17}, {comes_home, 0.99F, 17}, {is_home, 1.01F, 17}}}) {
        RaceEnd end;
        for (const auto& [leader, driven, last] : cases) {
            // Past 1.0 the driver has crossed the line: 1.01 becomes lap 17 at 0.01.
            telemetry::TelemetryData frame{.lap_number = 16 + static_cast<std::int32_t>(driven)};
            frame.normalized_position = std::fmod(driven, 1.0F);
            frame.session.session_type = telemetry::session_type::race;
            frame.session.total_race_laps = 20;
            EXPECT_NEAR(end.laps_to_go(frame, 100, leader, false, &usual_lap).value(),
                        static_cast<float>(last) - 15 - driven, 0.001F)
                << driven;
        }
    }
}

// In a race by time the last lap is reckoned from the leader's pace, and does not go to and fro.
TEST(LapsToGo, are_those_that_the_leader_has_time_for) {
    RaceEnd end;
    telemetry::TelemetryData frame;
    frame.session.session_type = telemetry::session_type::race;
    const auto at = [&](float clock_s, const PlaceInRace& leader, std::int32_t lap, float pace = 100) {
        frame.session.time_remaining_ms = clock_s * 1000;
        frame.lap_number = lap;
        frame.normalized_position = 0;
        return end.laps_to_go(frame, pace, leader).value();
    };
    // The leader crosses for the fifth time after 490 s, just in time, and must go round until 590
    // s. The driver's first crossing after that is his sixth, at 600 s.
    EXPECT_EQ(at(495, {3, 0.1F}, 3), 6);
    EXPECT_EQ(at(495, {3, 0.1F}, 3, 98), 6);
    // With 470 s left the leader's crossing at 490 s comes 20 s too late, enough to change a count
    // that was already given.
    EXPECT_EQ(at(470, {3, 0.1F}, 3), 5) << "by so much that it is sure";
    end = {};
    // The third figure scales the pace: at 97 s a lap the leader is there after 475.3 s, before
    // the clock runs out. At the driver's 100 s he would come at 490 s, and one lap less would
    // remain.
    EXPECT_EQ(at(485, {3, 0.1F, 0.97F}, 3), 6) << "he is faster";
    end = {};
    // At 80 s a lap the leader's first crossing after 1010 s comes at 1080 s, and the driver's
    // next one at 1100 s is his eleventh.
    EXPECT_EQ(at(1010, {11, 0.5F, 0.8F}, 9), 11) << "of a faster class, and laps him twice more";
    EXPECT_EQ(at(68, {12, 0.3F}, 12), 1);
    // The leader needs 70 s with 68 s left, a margin of 2 s. With 14 s left there is no doubt any
    // more.
    EXPECT_FALSE(end.is_time_up()) << "he may come round just in time";
    EXPECT_EQ(at(14, {12, 0.3F}, 12), 1);
    EXPECT_TRUE(end.is_time_up());
}

TEST(LapsToGo, go_on_while_nobody_has_finished) {
    RaceEnd end;
    telemetry::TelemetryData frame{.lap_number = 11};
    frame.session.session_type = telemetry::session_type::race;
    frame.session.time_remaining_ms = 0;
    frame.normalized_position = 0.9F;
    EXPECT_NEAR(end.laps_to_go(frame, 100, std::nullopt).value(), 0.1F, 0.001F);
    // The driver has crossed the line after zero, but no frame says that he or anybody else has
    // finished, so the count moves on to the end of the new lap.
    frame.lap_number = 12;
    frame.normalized_position = 0.1F;
    EXPECT_NEAR(end.laps_to_go(frame, 100, std::nullopt).value(), 0.9F, 0.001F);
}

// A leader whom nobody sees may have begun another lap before the time was up: just ahead of a driver who was
// late on his own, or lapping him.
TEST(LapsToGo, may_be_one_more_until_the_driver_has_driven_it) {
    struct Case {
        float driven_at_zero;
        bool was_lapped, is_in_doubt;
    };
    for (const auto& [driven, was_lapped, is_in_doubt] :
         {Case{0.3F, false, false}, Case{0.3F, true, true}, Case{0.8F, false, true}})
        for (const std::int32_t laps_after_zero : {0, 1}) {
            RaceEnd end;
            telemetry::TelemetryData frame;
            frame.session.session_type = telemetry::session_type::race;
            frame.session.laps_after_zero = laps_after_zero;
            // Gives the verdict after one step. The object lives through all the calls of a case,
            // so each of them builds on the ones before.
            const auto may_last_longer = [&](float clock_s, std::int32_t lap,
                                             std::optional<PlaceInRace> leader = {}) {
                frame.session.time_remaining_ms = clock_s * 1000;
                frame.lap_number = lap;
                frame.normalized_position = driven;
                (void)end.laps_to_go(frame, 100, leader);
                return end.may_last_longer();
            };
            // The blue flag is shown before the time is up and gone at zero, so it has to be
            // remembered from there.
            if (was_lapped) frame.session.flag_status = telemetry::flag_status::blue;
            EXPECT_FALSE(may_last_longer(20, 11)) << "the time is not up";
            frame.session.flag_status.reset();
            EXPECT_EQ(may_last_longer(0, 11), is_in_doubt);
            // A leader who is seen settles the doubt, and it returns with the next frame that
            // lacks him.
            EXPECT_FALSE(may_last_longer(0, 11, PlaceInRace{11, 0.5F}));
            // Each lap that the rules add after zero puts off by one the crossing that ends the
            // doubt.
            EXPECT_EQ(may_last_longer(0, 11 + laps_after_zero), is_in_doubt);
            EXPECT_FALSE(may_last_longer(0, 12 + laps_after_zero));
        }
}

TEST(Pace, comes_from_laps_at_speed) {
    const LogCapture log;
    PaceReference pace(5400.0F);
    EXPECT_EQ(pace.seconds(), 120);
    EXPECT_FALSE(pace.lap_done({.lap_time = 250, .start_speed = 180}, true));
    EXPECT_FALSE(pace.lap_done({.lap_time = 106, .start_speed = 40}, true));
    // The lap from a standing start is not returned as a pace, but it replaces the guess of 120
    // after an allowance: 106 becomes 100.
    EXPECT_EQ(pace.seconds(), 100) << "a standing start is better than a guess";
    EXPECT_FALSE(pace.lap_done({.lap_time = 100, .start_speed = 180}, false));
    EXPECT_FALSE(pace.lap_done({.lap_time = 100, .start_speed = 180, .visited_pit_lane = true}, true));
    EXPECT_EQ(pace.lap_done({.lap_time = 118, .start_speed = 180}, true, 8), 110)
        << "its clock has run since the green light";
    // From here on two laps count, (110 + 106) / 2 = 108. The outlier of 217 s is just above twice
    // that.
    EXPECT_EQ(pace.lap_done({.lap_time = 106, .start_speed = 180}, true), 108);
    EXPECT_TRUE(pace.is_outlier(217));
    EXPECT_EQ(pace.lap_done({.lap_time = 170, .start_speed = 180}, true), 108) << "he has spun";

    pace.race_entered();
    EXPECT_EQ(pace.seconds(), 110);
    // The 110 from before the race is no longer averaged in, or this would be 108 again.
    EXPECT_EQ(pace.lap_done({.lap_time = 106, .start_speed = 180}, true), 106);
}

TEST(Pace, follows_three_laps_that_agree_on_another_one) {
    const LogCapture log;
    PaceReference pace(7000.0F);
    // Returns the reference after the lap, whether or not the lap was accepted.
    const auto after = [&](double lap_time, bool is_green = true) {
        pace.lap_done({.lap_time = lap_time, .start_speed = 180}, true, 0, is_green);
        return pace.seconds();
    };
    EXPECT_FALSE(pace.lap_done({.lap_time = 49, .start_speed = 180, .was_seen_whole = false}, true));
    EXPECT_FALSE(pace.lap_done({.lap_time = 90, .start_speed = 180}, true, 0, false)) << "nor the first one";
    EXPECT_EQ(after(49), 49);
    // Three equal laps in a row would be enough to move the reference if they were green.
    for (const double slow : {141, 141, 141, 70, 70})
        EXPECT_EQ(after(slow, false), 49) << "behind the safety car";
    after(141);
    EXPECT_EQ(after(180), 49);
    EXPECT_EQ(after(140), 49) << "they do not agree";
    EXPECT_EQ(after(141), 49);
    // The last three laps, 140, 141 and 142, agree and replace the 49. One lap earlier the 180 was
    // still among them.
    EXPECT_EQ(after(142), 141);
}

}
