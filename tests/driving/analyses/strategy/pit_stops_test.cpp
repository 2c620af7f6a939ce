/*
 * Puts made-up race situations before the pit stop analysis and the tyre saving analysis and
 * compares the keys of what they say, the spoken text and the radio calls with what is expected.
 * The helpers write the situation into the shared frame and tick, let time pass and hand both to
 * the analysis, which remembers what it has said. The calls within a test therefore depend on
 * their order, and a fresh analysis is assigned where the memory has to go. Between them the tests
 * weigh fuel, energy, tyres, brakes, stint time and the rules against the laps that are left.
 */
#include "base/log.h"
#include "driving/analyses/car/tyre_saving.h"
#include "driving/analyses/strategy/fuel_plan.h"
#include "driving/analyses/strategy/mandatory_stop.h"
#include "driving/analyses/strategy/pit_window.h"
#include "driving/driving_snapshot.h"
#include "driving/laps/lap_result.h"
#include "driving/tick_maker.h"
#include "telemetry/frame/session_codes.h"

using namespace driving;
using Keys = std::vector<std::string>;

namespace {

// 30 laps of 100 s, 3 l each
struct PitCalls : testing::Test, TickMaker {
    LogCapture log;
    // Assigning a fresh one makes it forget what it has said. The frame, the tick and the waiting
    // radio calls stay as they are, so a test that goes on to look at those calls clears them
    // itself.
    PitWindow analysis;

    // At 3 l a lap the 90 l last for the 30 laps of the race, and a full tank of 120 l for 40.
    // Tests about the rules pass 40 as fuel_laps, so that fuel is no reason to stop.
    PitCalls() {
        frame.session.session_type = telemetry::session_type::race;
        frame.session.session_phase = telemetry::session_phase::running;
        frame.fuel_capacity = 120;
        frame.speed = 180;
        frame.fuel = 90;
        tick.race = true;
        tick.fuel_per_lap = 3;
        tick.pace = 100;
        tick.game = names::GameKind::LMU;
    }
    // Lap number, laps driven and laps to go have to agree: on lap 10 there are 9 behind him and
    // 21 ahead, the current one included. The 100 s that pass first are one lap at the pace of the
    // tick.
    Keys at_lap(std::int32_t lap, float fuel_laps) {
        wait(100);
        frame.lap_number = lap;
        tick.laps_driven = static_cast<float>(lap - 1);
        frame.fuel = 3 * fuel_laps;
        tick.laps_to_go = static_cast<float>(31 - lap);
        return hear(analysis);
    }
    // The result lives on the stack, so the pointer to it is taken back before the method returns.
    // A later tick would otherwise point to a lap that is gone.
    void complete_lap(double seconds) {
        const LapResult lap{.driven = {.lap_time = seconds}};
        tick.lap = &lap;
        analysis.lap_done(tick);
        tick.lap = nullptr;
    }
    // The opening is fixed at 600 s, and the end decides how many laps of 100 s fit in: 1200 gives
    // six of them.
    void owes_a_stop(std::int32_t window_end_s) {
        frame.session.missing_mandatory_pits = 1;
        frame.session.pit_window_start_seconds = 600;
        frame.session.pit_window_end_seconds = window_end_s;
    }
    // The session clock jumps to the given second while the clock of the tick moves on by one.
    // Pauses between calls go by the latter, so a test that needs one has to wait for it, and the
    // lap number has to be moved by hand as well.
    Keys at_second(float seconds) {
        wait(1);
        frame.session.session_elapsed_ms = seconds * 1000;
        return hear(analysis);
    }
};

// Lap 10 is the first, and lap 18 the last whose end leads into the pits while the window is open.
TEST_F(PitCalls, a_stop_that_the_rules_ask_for_between_two_laps) {
    frame.session.missing_mandatory_pits = 1;
    frame.session.pit_window_start_lap = 9;
    frame.session.pit_window_end_lap = 19;
    EXPECT_EQ(at_lap(9, 40), Keys{});
    EXPECT_EQ(at_lap(10, 40), Keys{"pitwin.mandatory_open"});
    EXPECT_EQ(at_lap(15, 40), Keys{});
    // Laps 16, 17 and 18 are left to stop on.
    EXPECT_EQ(at_lap(16, 40), Keys{"pitwin.mandatory_closing"});
    EXPECT_EQ(at_lap(18, 40), Keys{"pitwin.mandatory_last_lap"});
    EXPECT_EQ(radio_calls.next(), nullptr);
    // The radio call is due later on the lap than the spoken one, so the same lap is heard again
    // from 0.6 on. Two reads of next() in a row yield the same call: it looks without taking.
    frame.normalized_position = 0.6F;
    EXPECT_EQ(hear(analysis), Keys{});
    ASSERT_NE(radio_calls.next(), nullptr) << "once more, before the pit entry";
    EXPECT_EQ(radio_calls.next()->key, "radio.pit_call");
}

TEST_F(PitCalls, who_has_missed_that_stop_is_called_in_when_his_fuel_ends) {
    frame.session.missing_mandatory_pits = 1;
    frame.session.pit_window_start_lap = 9;
    frame.session.pit_window_end_lap = 19;
    at_lap(18, 40);
    at_lap(20, 40);
    wait(100);
    // At 0.3 of lap 20 there is 0.7 of a lap to the line, which leaves 1.25 of the 1.95 laps of
    // fuel. That covers lap 21 as well, so the radio call has to wait for lap 21, where it is the
    // last chance.
    tick.laps_driven = 19.3F;
    frame.normalized_position = 0.3F;
    frame.fuel = 3 * 1.95F;
    radio_calls = {};
    EXPECT_EQ(hear(analysis), Keys{"pitwin.critical"});
    EXPECT_EQ(text(), "Box very soon, fuel is nearly gone. 2 laps left.");
    EXPECT_EQ(radio_calls.next(), nullptr) << "not on this one";
    at_lap(21, 1.25F);
    EXPECT_NE(radio_calls.next(), nullptr);
}

TEST_F(PitCalls, a_stop_on_whatever_lap_is_told_in_time_to_plan_it) {
    frame.session.missing_mandatory_pits = 1;
    frame.session.total_race_laps = 30;
    EXPECT_EQ(at_lap(9, 40), Keys{});
    // Lap 30 ends at the flag and leads to no stop that counts, so 29 is the last one: laps 10 to
    // 29 make 20.
    EXPECT_EQ(at_lap(10, 40), Keys{"pitwin.mandatory_open"});
    EXPECT_EQ(text(), "The window for your mandatory stop is open for 20 more laps.");
    EXPECT_EQ(at_lap(24, 40), Keys{});
    EXPECT_EQ(at_lap(25, 40), Keys{"pitwin.mandatory_closing"});
}

TEST_F(PitCalls, who_has_been_lapped_has_fewer_laps_to_stop_on) {
    frame.session.missing_mandatory_pits = 1;
    frame.session.total_race_laps = 32;  // of the leader
    // Laps to go are his own, 6 on lap 25, which makes lap 30 his last and 29 the last to stop on.
    // Counted from the 32 of the leader it would be lap 31.
    at_lap(25, 40);
    EXPECT_EQ(at_lap(28, 40), Keys{});
    EXPECT_EQ(at_lap(29, 40), Keys{"pitwin.mandatory_last_lap"});
}

// Nobody knows whether a later lap counts, too.
TEST_F(PitCalls, a_stop_for_which_only_a_lap_is_named) {
    for (const bool is_by_time : {false, true}) {
        analysis = {};
        frame.session.missing_mandatory_pits = 1;
        frame.session.pit_window_start_lap = 11;
        frame.session.total_race_laps = is_by_time ? std::nullopt : std::optional(30);
        // 2000 s are 20 laps of 100 s, as many as laps_to_go says on lap 11, so both ways of
        // measuring the race have to give the same calls.
        frame.session.time_remaining_ms = 2'000'000;
        EXPECT_EQ(at_lap(11, 40), Keys{});
        // A window from lap 11 is first reached at the end of lap 12, and without a named end that
        // lap is taken for the last one, too.
        EXPECT_EQ(stop_window_to_come(tick)->last_lap, 12);
        EXPECT_EQ(at_lap(12, 40), Keys{"pitwin.mandatory_this_lap"});
        EXPECT_EQ(radio_calls.next(), nullptr);
        EXPECT_EQ(at_lap(13, 40), Keys{}) << "he has decided";
        EXPECT_TRUE(owes_stop(frame.session));
        // The stop is still owed after lap 12 has gone by, so the end of the race brings one more
        // reminder on lap 29.
        EXPECT_EQ(at_lap(28, 40), Keys{});
        EXPECT_EQ(at_lap(29, 40), Keys{"pitwin.mandatory_last_lap"});
        radio_calls = {};
    }
}

// Each takes a lap of its own.
TEST_F(PitCalls, who_owes_two_stops_begins_a_lap_earlier) {
    frame.session.missing_mandatory_pits = 2;
    frame.session.total_race_laps = 30;
    // With 29 as the last lap for one stop, the first of two has to come by lap 28: laps 10 to 28
    // make 19.
    EXPECT_EQ(at_lap(10, 40), Keys{"pitwin.mandatory_open"});
    EXPECT_EQ(text(), "The window for your mandatory stop is open for 19 more laps.");
    EXPECT_EQ(at_lap(28, 40), Keys{"pitwin.mandatory_last_lap"});
    EXPECT_EQ(at_lap(29, 40), Keys{}) << "too late for one of them";
    frame.session.missing_mandatory_pits = 1;
    frame.session.mandatory_pit_done = true;  // the first one
    EXPECT_EQ(at_lap(29, 40), Keys{"pitwin.mandatory_last_lap"});
    frame.session.missing_mandatory_pits = 0;
    EXPECT_EQ(at_lap(30, 40), Keys{});
}

TEST_F(PitCalls, the_fuel_may_end_before_the_window_of_the_rules) {
    frame.session.missing_mandatory_pits = 1;
    frame.session.pit_window_start_lap = 9;
    frame.session.pit_window_end_lap = 19;
    // The rules would allow stops up to lap 18, but 5.2 laps of fuel cover laps 10 to 14 and no
    // more. The shorter limit is the one that is told.
    EXPECT_EQ(at_lap(10, 5.2F), Keys{"pitwin.mandatory_open"});
    EXPECT_EQ(text(), "The window for your mandatory stop is open for 5 more laps.");
    EXPECT_EQ(at_lap(11, 4.2F), Keys{}) << "he has one window";
    EXPECT_EQ(at_lap(13, 1.6F), Keys{"pitwin.critical"});
}

TEST_F(PitCalls, a_stop_for_fuel) {
    EXPECT_EQ(at_lap(10, 6.1F), Keys{});
    // Five whole laps from lap 10 on end with lap 14, the last one named; the window begins two
    // laps before it.
    EXPECT_EQ(at_lap(10, 5.2F), Keys{"pitwin.open"});
    EXPECT_EQ(text(), "Your pit window is lap 12 to 14.");
    EXPECT_EQ(at_lap(11, 4.2F), Keys{}) << "the driver knows";
    EXPECT_EQ(at_lap(13, 1.6F), Keys{"pitwin.critical"});
    EXPECT_EQ(text(), "Box very soon, fuel is nearly gone. One lap left.");
    EXPECT_EQ(radio_calls.next()->key, "radio.pit_call");
    EXPECT_EQ(at_lap(14, 0.6F), Keys{});
    // Being seen in the pits withdraws the radio call and ends the stint. Without this tick the
    // window on lap 15 would count as one he has already heard of.
    frame.is_in_pit = true;
    analysis.observe(tick);
    EXPECT_EQ(radio_calls.next(), nullptr) << "he has come";
    frame.is_in_pit = false;
    EXPECT_EQ(at_lap(15, 5), Keys{"pitwin.open"}) << "a new stint";
    // Two laps of fuel for two laps to go: no stop is needed, however little is left in the tank.
    EXPECT_EQ(at_lap(29, 2), Keys{}) << "it lasts to the flag";
}

TEST_F(PitCalls, name_the_tyres_that_the_road_asks_for) {
    // The first tuple fixes the type for the whole list. Wet tyres on a wet road need no change,
    // so the plain call is expected there.
    for (const auto& [wetness, tyres, call] : {std::tuple(0.8F, "dry_compound", "radio.pit_call_wets"),
                                               {0.8F, "wet_compound", "radio.pit_call"},
                                               {0.0F, "wet_compound", "radio.pit_call_slicks"}}) {
        frame.session.wetness = wetness;
        frame.tyre_compound_name = tyres;
        analysis = {};
        radio_calls = {};
        EXPECT_EQ(at_lap(13, 1.6F), Keys{"pitwin.critical"});
        EXPECT_EQ(radio_calls.next()->key, call);
    }
}

TEST_F(PitCalls, do_not_lead_him_in_so_early_that_he_has_to_stop_again) {
    // After a stop on lap 12, 13 or 14 there are 18, 17 or 16 laps to cover. A tank for 18 laps
    // will do from lap 13 on and one for 17 from lap 14 on, with a lap in hand. One for 12 needs
    // another stop in either case, so nothing is gained by narrowing the window.
    for (const auto& [tank_laps, told] : {std::pair(18, "Your pit window is lap 13 to 14."),
                                          {17, "Stop on lap 14."},
                                          {12, "Your pit window is lap 12 to 14."}}) {
        analysis = {};
        frame.fuel_capacity = static_cast<float>(3 * tank_laps);
        EXPECT_EQ(at_lap(10, 5.2F), Keys{"pitwin.open"});
        EXPECT_EQ(text(), told) << tank_laps;
    }
    frame.fuel_capacity = 120;
    // At a seventeenth of the energy per lap a full charge covers 17 laps, and 0.31 of it a little
    // over five. The result has to be that of the tank for 17 laps, though the fuel would last for
    // 30.
    frame.session.ve_fraction = 0.31F;
    frame.session.ve_per_lap = 1 / 17.0F;
    analysis = {};
    at_lap(10, 30);
    EXPECT_EQ(text(), "Stop on lap 14.") << "the energy does not last longer";
}

TEST_F(PitCalls, come_back_to_a_lap_that_was_named_long_ago) {
    for (auto& [name, level] : config.levels) level.enabled = true;  // FuelStrategy names it
    // Eleven laps from lap 4 on end with lap 14. The window is spoken of on lap 9 since five laps
    // have passed; the fresh analysis further down first learns of the stop on lap 9 and stays
    // quiet on lap 12.
    EXPECT_EQ(at_lap(4, 11), Keys{});
    EXPECT_EQ(at_lap(9, 6), Keys{"pitwin.open"});
    EXPECT_EQ(text(), "Your pit window is lap 11 to 13.");
    analysis = {};
    EXPECT_EQ(at_lap(9, 6), Keys{});
    EXPECT_EQ(at_lap(12, 3), Keys{}) << "he has just heard it";
}

TEST_F(PitCalls, wait_for_no_window_that_opens_on_an_empty_tank) {
    owes_a_stop(1200);
    // The window opens in 400 s, which is four laps. Fuel for 5.5 reaches well into it, while 4.5
    // leaves half a lap, so the stop for fuel is called at once.
    frame.session.session_elapsed_ms = 200'000;
    EXPECT_EQ(at_lap(3, 5.5F), Keys{}) << "it opens on the way";
    EXPECT_EQ(at_lap(3, 4.5F), Keys{"pitwin.open"});
    // The first lap that counts is now lap 10. From lap 7 four whole laps are 7 to 10 and reach
    // it; from lap 6 they end with lap 9.
    frame.session.pit_window_start_lap = 9;
    frame.session.pit_window_end_lap = 19;
    analysis = {};
    EXPECT_EQ(at_lap(7, 4.5F), Keys{}) << "it opens on the way";
    EXPECT_EQ(at_lap(6, 4.5F), Keys{"pitwin.open"});
}

TEST_F(PitCalls, wait_until_it_is_known_whether_saving_would_do) {
    // The estimate of the game alone is not enough for a call. With his own use per lap unknown,
    // both the spoken line and the published answer hold back, and both change as soon as it is
    // there.
    frame.fuel_estimated_laps = 4.5F;  // by the game
    tick.fuel_per_lap.reset();
    const auto answer = [&] {
        DrivingSnapshot snapshot;
        analysis.publish(tick, snapshot);
        return snapshot.figures.pit_call.kind;
    };
    EXPECT_EQ(at_lap(2, 4.5F), Keys{});
    EXPECT_EQ(answer(), PitCall::Kind::not_yet) << "for who asks, too";
    tick.fuel_per_lap = 3;
    EXPECT_EQ(at_lap(2, 4.5F), Keys{"pitwin.open"});
    EXPECT_EQ(answer(), PitCall::Kind::window_open);
}

TEST_F(PitCalls, tell_the_way_to_a_pit_lane_that_is_known) {
    tick.own_pits.entry = 5000;
    // The entry is 1449 m ahead, which is spoken as 1400.
    frame.distance = 3551;
    at_lap(10, 5.2F);
    EXPECT_EQ(text(), "Your pit window is lap 12 to 14. Pit entry in 1400 meters.");
}

TEST_F(PitCalls, a_stop_for_tyres) {
    // Seven laps from 100.0 to 102.4 s, each 0.4 s slower than the one before.
    for (int lap = 0; lap < 7; ++lap) complete_lap(100 + 0.4 * lap);
    EXPECT_EQ(at_lap(8, 15), Keys{}) << "too early to tell";
    complete_lap(125);  // a spin
    EXPECT_EQ(at_lap(9, 15), Keys{}) << "21 laps at 0.4 s do not make up for a stop";
    // The 21 laps at 0.4 s come to 8.4 s, just more than a stop that loses 8. The lap of 125 s
    // counts among the eight laps but leaves the 0.4 unchanged.
    references.pit_loss = 8;
    EXPECT_EQ(at_lap(9, 15), Keys{"pitwin.tire_deg"});
    EXPECT_EQ(text(), "After 8 laps the tires cost you 0.4 seconds a lap. Think about a stop.");
}

TEST_F(PitCalls, a_stop_for_brakes) {
    frame.pads_left = telemetry::Wheels{100, 69, 11, 100};
    EXPECT_EQ(at_lap(9, 15), Keys{"pitwin.brake_high"});
    // The most worn of the four pads is the one that is named.
    EXPECT_EQ(lines.waiting()[0].line.values[0].value, "11");
    EXPECT_EQ(at_lap(10, 15), Keys{});
}

TEST_F(PitCalls, a_stop_that_the_rules_ask_for) {
    owes_a_stop(1200);
    EXPECT_EQ(at_second(500), Keys{});
    // 600 s are left until the window closes, six laps at 100 s.
    EXPECT_EQ(at_second(600), Keys{"pitwin.mandatory_open"});
    EXPECT_EQ(text(), "The window for your mandatory stop is open for 6 more laps.");
    EXPECT_EQ(at_second(850), Keys{}) << "too soon after the last call";
    wait(60);
    // Two laps have to lie between the calls as well as some time; further down, one lap and the
    // same 60 s are not enough.
    frame.lap_number += 2;
    EXPECT_EQ(at_second(850), Keys{"pitwin.mandatory_closing"});
    // 150 s are left, enough for one more lap. This call comes a second after the one before it,
    // with no wait in between.
    EXPECT_EQ(at_second(1050), Keys{"pitwin.mandatory_last_lap"}) << "this one cannot wait";
    EXPECT_EQ(at_second(1060), Keys{});

    analysis = {};
    EXPECT_EQ(at_second(800), Keys{"pitwin.mandatory_open"});
    ++frame.lap_number;
    wait(60);
    EXPECT_EQ(at_second(850), Keys{}) << "a lap ago he heard how many there are";

    analysis = {};
    // The window counts from the green at 240 s, so second 839 is 599 in the race, one short of
    // the opening.
    tick.green_at_ms = 240'000;
    EXPECT_EQ(at_second(839), Keys{}) << "the formation lap is no part of the race";
    EXPECT_EQ(at_second(840), Keys{"pitwin.mandatory_open"});

    analysis = {};
    frame.session.missing_mandatory_pits = 0;
    EXPECT_EQ(at_second(1050), Keys{});
}

// 3 s behind the line: the place on the lap is not the share of its time, and is out by more than that.
TEST_F(PitCalls, a_window_that_closes_as_he_crosses_the_line) {
    owes_a_stop(1203);
    frame.lap_number = 10;
    // His lap began at 900 s, so the next ones end at 1000, 1100 and 1200, the last 3 s before the
    // window closes. Going by the place, second 10 at 0.05 would leave 95 s to the line, move the
    // third end to 1205 and lose a chance.
    for (const auto& [second, place] : {std::pair(10, 0.05F), {40, 0.45F}, {60, 0.55F}, {95, 0.99F}}) {
        frame.session.session_elapsed_ms = static_cast<float>(1000 * (900 + second));
        frame.current_lap_time_ms = 1000 * second;
        frame.normalized_position = place;
        EXPECT_EQ(mandatory_stop(tick).value().chances, 3) << second;
        frame.session.pit_window_start_seconds = 1097;  // before it opens, too
        // Laps 11 to 13 end at 1100, 1200 and 1300, all between 1097 and 1303. The window is put
        // back at the end of the pass, since the first check needs the other one.
        frame.session.pit_window_end_seconds = 1303;
        const StopWindow window = stop_window_to_come(tick).value();
        EXPECT_EQ(std::pair(window.first_lap, window.last_lap), std::pair(11, 13)) << second;
        owes_a_stop(1203);
    }
    // Time and place are now too far apart for the lap time to be trusted. With 0.4 of the lap to
    // go at 995 s the ends move to 1035, 1135 and 1235, and the third is too late.
    frame.current_lap_time_ms = 95'000;
    frame.normalized_position = 0.6F;
    EXPECT_EQ(mandatory_stop(tick).value().chances, 2) << "he has spun";
}

TEST_F(PitCalls, a_stop_that_only_its_window_tells_of) {
    owes_a_stop(1200);
    // With no count of missing stops, the window together with mandatory_pit_done decides whether
    // one is owed. The 30 laps of fuel cover the 10 to go, so the change of answer comes from that
    // flag alone.
    frame.session.missing_mandatory_pits.reset();
    frame.session.mandatory_pit_done = false;
    tick.laps_to_go = 10;
    EXPECT_EQ(at_second(600), Keys{"pitwin.mandatory_open"});
    DrivingSnapshot shown;
    analysis.publish(tick, shown);
    EXPECT_EQ(shown.figures.pit_call.kind, PitCall::Kind::not_yet)
        << "the fuel lasts, and yet he has to stop";
    analysis = {};
    frame.session.mandatory_pit_done = true;
    EXPECT_EQ(at_second(600), Keys{});
    analysis.publish(tick, shown);
    EXPECT_EQ(shown.figures.pit_call.kind, PitCall::Kind::never);
}

TEST_F(PitCalls, a_stint_that_may_not_last_as_long_as_the_race) {
    // laps_before is how many laps were done when the stint began. On lap 16 of a stint begun
    // after 10 laps, 1050 + 1000 - 1500 leaves 550 s, five whole laps.
    const auto at_stint_lap = [&](std::int32_t lap, std::int32_t laps_before, float longest_s = 1050,
                                  float fuel_laps = 20) {
        const auto driven_s = static_cast<float>(100 * (lap - 1));
        frame.session.time_remaining_ms = 1000 * (3000 - driven_s);
        frame.session.stint_time_remaining_ms =
            static_cast<std::int32_t>(1000 * (longest_s + static_cast<float>(100 * laps_before) - driven_s));
        return at_lap(lap, fuel_laps);
    };
    EXPECT_EQ(at_stint_lap(1, 0), Keys{});
    // 1050 s hold ten whole laps of 100 s.
    EXPECT_EQ(fuel_stop_plan(tick).stop_lap, 10) << "the fuel would last for 20";
    EXPECT_EQ(at_stint_lap(6, 0), Keys{"pitwin.stint_closing"});
    EXPECT_EQ(text(), "Your stint time is running out. Box within 5 laps.");
    EXPECT_EQ(at_stint_lap(10, 0), Keys{"pitwin.stint_last_lap"});

    frame.is_in_pit = true;
    analysis.observe(tick);
    frame.is_in_pit = false;
    EXPECT_EQ(at_stint_lap(11, 10), Keys{});
    owes_a_stop(1200);
    // A window is set but nothing is owed any more, so the stint is what has to be named.
    frame.session.missing_mandatory_pits = 0;
    frame.session.mandatory_pit_done = true;
    EXPECT_EQ(at_stint_lap(16, 10), Keys{"pitwin.stint_closing"}) << "and not that his stop didn't count";

    analysis = {};
    // Fuel for 3.5 laps covers laps 16 to 18, while the stint would allow lap 20.
    EXPECT_EQ(at_stint_lap(16, 10, 1050, 3.5F), Keys{"voice.stop_by_lap"});
    EXPECT_EQ(text(), "You need to pit by lap 18.") << "the fuel is out before the stint";

    analysis = {};
    EXPECT_EQ(at_stint_lap(26, 20), Keys{}) << "it lasts to the flag";
    // 440 s of the stint are left for 500 s of race. A limit that falls short of the flag by this
    // minute is still no reason for a stop.
    EXPECT_EQ(at_stint_lap(26, 0, 2940), Keys{}) << "as long as the race, from a moment before the green";
}

TEST_F(PitCalls, a_dry_tank_behind_a_leader_who_has_another_lap) {
    frame.session.time_remaining_ms = 0;
    at_lap(12, 0.8F);
    analysis = {};
    radio_calls = {};
    // With 1.2 laps to go he passes the pits once more before the flag, and 0.8 of a lap of fuel
    // will not last. With exactly one lap to go that chance is gone.
    tick.laps_to_go = 1.2F;
    EXPECT_EQ(hear(analysis), Keys{"pitwin.critical"});
    analysis = {};
    tick.laps_to_go = 1;
    EXPECT_EQ(hear(analysis), Keys{}) << "the next way into the pits is behind the flag";
}

TEST_F(PitCalls, the_amount_of_fuel_comes_behind_the_stop_that_it_is_for) {
    for (auto& [name, level] : config.levels) level.enabled = true;  // FuelStrategy names the lap
    frame.mfd_fuel_to_add = 0;
    tick.fuel_per_lap.reset();
    EXPECT_EQ(at_lap(2, 4.5F), Keys{});
    tick.fuel_per_lap = 3;
    // The plan is known from this tick on, but the amount is held back at first. A lap later it
    // may follow.
    EXPECT_EQ(hear(analysis), Keys{});
    EXPECT_EQ(at_lap(2, 4.5F), Keys{"pitwin.fuel_add_mfd"});
}

TEST_F(PitCalls, who_was_to_save_hears_of_the_stop_before_its_fuel) {
    for (auto& [name, level] : config.levels) level.enabled = true;
    frame.mfd_fuel_to_add = 0;
    // There are 29 laps to go, so he is half a lap short and might save that much. The drop to 4.5
    // laps makes a stop certain, and 20 s later the amount is still held back.
    EXPECT_EQ(at_lap(2, 28.5F), Keys{});
    frame.fuel = 3 * 4.5F;
    wait(20);
    EXPECT_EQ(hear(analysis), Keys{});
    wait(20);
    EXPECT_EQ(hear(analysis), Keys{"pitwin.fuel_add_mfd"});
}

TEST_F(PitCalls, the_energy_that_has_to_be_set_where_the_rules_ration_it) {
    frame.session.total_race_laps = 30;
    frame.session.ve_per_lap = 0.1F;
    // The 60 laps of fuel keep fuel out of it. At a tenth of the energy per lap a share of 0.35
    // lasts for 3.5 laps, and the extra minute keeps the lines apart.
    const auto with_energy = [&](std::int32_t lap, float share) {
        frame.session.ve_fraction = share;
        const Keys keys = at_lap(lap, 60);
        wait(60);
        return keys;
    };
    EXPECT_EQ(with_energy(20, 0.35F), Keys{"pitwin.open"});
    EXPECT_EQ(with_energy(20, 0.35F), Keys{});
    EXPECT_EQ(with_energy(21, 0.25F), Keys{"pitwin.energy_to_set"});
    EXPECT_EQ(text(), "Set the energy to 95 percent for the stop.") << "9 laps and a little more";
    EXPECT_EQ(with_energy(21, 0.22F), Keys{});

    // 0.6 lasts for six more laps, so the planned stop is late and needs little. Calling him in
    // now for another reason leaves more laps to cover after the stop, and call_in has to renew
    // the amount in the plan.
    with_energy(22, 0.6F);
    FuelStopPlan plan = fuel_stop_plan(tick);
    const auto on_its_last_lap = plan.energy_to_set;
    call_in(plan, tick, "repairs");
    EXPECT_GT(plan.energy_to_set, on_its_last_lap) << "it has to last for longer";
}

TEST_F(PitCalls, the_amount_of_fuel_that_is_set_in_the_car) {
    tick.game = names::GameKind::ACC;
    frame.mfd_fuel_to_add = 20;
    EXPECT_EQ(at_lap(20, 3), Keys{"pitwin.open"});
    EXPECT_EQ(at_lap(20, 3), Keys{"pitwin.fuel_add_mfd"});
    // The 11 laps to go need 33 l and 9 are in the tank, so 24 are missing; 26 leaves 2 to spare.
    EXPECT_EQ(text(), "Set 26 liters for the stop. It's set to 20 now.");
    frame.mfd_fuel_to_add = 22;
    EXPECT_EQ(at_lap(20, 3), Keys{}) << "nearly the same again";
}

TEST(StintPace, is_not_misled_by_a_spin) {
    StintPace pace;
    for (const float seconds : {100.0F, 100.1F, 100.2F, 100.3F}) pace.lap_done(seconds);
    // Four laps are too few to tell a loss, though they already rise by 0.1 s each.
    EXPECT_EQ(pace.loss_per_lap(), 0);
    // A lap without a time still takes its place in the count: as the sixth lap, 100.5 s lies on
    // the line of 0.1 s a lap. Left out, it would look like a jump.
    pace.lap_done(std::nullopt);
    pace.lap_done(100.5F);
    pace.lap_done(120.0F);
    EXPECT_NEAR(pace.loss_per_lap(), 0.1, 0.01);
    EXPECT_EQ(pace.laps(), 7);
}

struct WornTyres : testing::Test, TickMaker {
    TyreSaving analysis;

    WornTyres() {
        frame.speed = 150;
        tick.race = true;
    }
    // Wear is that of the whole set at the end of the lap; the front left can be given some more,
    // as the first of the four wheels.
    Keys end_lap(float wear, float of_front_left = 0) {
        wait(100);
        ++frame.lap_number;
        frame.tyre_wear = telemetry::Wheels{wear + of_front_left, wear, wear, wear};
        return hear(analysis);
    }
};

TEST_F(WornTyres, from_new_to_finished_and_new_again) {
    for (const float wear : {6.0F, 12.0F})
        EXPECT_EQ(end_lap(wear), Keys{}) << "nobody knows how fast they wear";
    EXPECT_EQ(end_lap(18), Keys{"tiresave.normal"});
    EXPECT_EQ(text(),
              "Tires are 18 percent worn. That's 6.0 percent a lap. It costs about 0.3 seconds a lap.");
    EXPECT_EQ(end_lap(24), Keys{"tiresave.deg_very_high"});
    for (const float wear : {30.0F, 36.0F, 42.0F, 48.0F}) end_lap(wear);
    EXPECT_EQ(end_lap(54), Keys{"tiresave.deg_very_high"});
    // One wheel at 68 and three at 60 make the 62 percent on average that the line names.
    EXPECT_EQ(end_lap(60, 8), Keys{"tiresave.save"});
    EXPECT_EQ(text(),
              "Save the tires, 62 percent worn. They're good for one more lap. The front left is the worst, "
              "68 percent.");
    // Wear that falls from 60 to 2 is how a new set shows itself, since no pit stop is put into
    // the frame here.
    for (const float wear : {2.0F, 4.0F}) end_lap(wear);
    frame.session.safety_car_status = telemetry::safety_car::full;
    EXPECT_EQ(end_lap(6), Keys{}) << "nobody can push";
    frame.session.safety_car_status.reset();
    EXPECT_EQ(end_lap(8), Keys{"tiresave.push"}) << "another set";
}

TEST_F(WornTyres, are_saved_only_where_that_spares_a_stop) {
    // After four laps at 5 percent the set is 20 percent worn. It would reach 90 at the end of 18
    // laps and 110 at the end of 22, so saving can spare the stop in the shorter race.
    for (const auto& [laps, is_told] : {std::pair(22, false), {18, true}}) {
        analysis = {};
        Keys all;
        for (int lap = 1; lap <= 4; ++lap) {
            tick.laps_to_go = static_cast<float>(laps - lap);
            std::ranges::copy(end_lap(5.0F * static_cast<float>(lap)), std::back_inserter(all));
        }
        // The parentheses keep the preprocessor from taking the comma between the two keys for the
        // end of a macro argument.
        EXPECT_EQ(all,
                  is_told ? (Keys{"tiresave.normal", "tiresave.deg_very_high"}) : Keys{"tiresave.normal"})
            << laps;
    }
}

TEST_F(WornTyres, nobody_is_called_in_when_the_race_is_over_first) {
    // Even 81 percent is no reason for a call with two laps or fewer to go, as no stop would pay
    // any more.
    for (const float laps_to_go : {1.0F, 2.0F}) {
        analysis = {};
        tick.laps_to_go = laps_to_go;
        for (const float wear : {2.0F, 64.0F, 72.0F, 81.0F}) EXPECT_EQ(end_lap(wear), Keys{}) << wear;
    }
    analysis = {};
    // At 3 percent a lap four more laps lead from 66 to 78, one lap short of the five that are
    // left.
    tick.laps_to_go = 5;
    for (const float wear : {54.0F, 57.0F, 60.0F, 63.0F}) end_lap(wear);
    EXPECT_EQ(end_lap(66), Keys{"tiresave.save"}) << "they are good for four";
}

TEST_F(WornTyres, long_lived_ones_are_not_finished_after_twenty_laps) {
    // One percent a lap: age by itself must not lead to a warning, so two calls are all that is
    // expected in 25 laps.
    Keys all;
    for (int lap = 1; lap <= 25; ++lap)
        for (const std::string& key : end_lap(static_cast<float>(lap))) all.push_back(key);
    EXPECT_EQ(all, (Keys{"tiresave.push", "tiresave.normal"}));
}

TEST_F(WornTyres, finished_ones_are_told_until_the_driver_has_heard_it) {
    // ask() leaves the line unheard, so it is offered again after 100 s. Once end_lap() has let it
    // be heard, the same wear brings nothing more.
    for (int lap = 0; lap < 2; ++lap) {
        wait(100);
        frame.tyre_wear = telemetry::Wheels{85, 85, 85, 85};
        EXPECT_EQ(ask(analysis), Keys{"tiresave.critical"});
    }
    EXPECT_EQ(end_lap(85), Keys{"tiresave.critical"});
    EXPECT_EQ(end_lap(85), Keys{});
}

TEST_F(WornTyres, nobody_speaks_of_wear_that_the_game_does_not_tell) {
    // In the first loop the frame has no wear at all; in the second there is a figure, but it
    // stays at 0.3 and never grows.
    for (int lap = 0; lap < 30; ++lap, wait(100)) EXPECT_EQ(hear(analysis), Keys{});
    for (int lap = 0; lap < 30; ++lap) EXPECT_EQ(end_lap(0.3F), Keys{}) << "less than a per cent";
}

}
