/*
 * Checks how add_live_facts turns a telemetry frame, a driving snapshot and the fuel tracker into
 * the facts that the coach speaks from. The fixture holds these inputs, a test changes a few
 * fields, and facts() builds a new summary from their present state. Some checks read the
 * sentences meant for the language model, others the typed fields such as fuel, place and to_go.
 * Much of it is about lines that must be absent: figures nobody measured, advice that another line
 * already gives, and calls to the pits that no longer make sense. Two tests go one step further
 * and pass the facts to answer_on_topic.
 */
#include "ai_coach/answers/live_facts.h"

#include "ai_coach/answers/spoken_answers.h"
#include "ai_coach/questions/voice_command.h"
#include "base/texts.h"
#include "driving/driving_snapshot.h"
#include "driving/laps/fuel_tracker.h"
#include "telemetry/frame/session_codes.h"

#include <gmock/gmock.h>

#include <cmath>

using namespace ai_coach;
using driving::PitCall;
using testing::AllOf;
using testing::HasSubstr;
using testing::Not;

namespace {

struct Live : testing::Test {
    // The numbers below build on this frame: lap 14, with 30 L in a tank of 120 L.
    telemetry::TelemetryData frame{
        .lap_number = 14, .car = "porsche_992_gt3_r", .fuel = 30, .fuel_capacity = 120};
    driving::DrivingSnapshot snapshot;
    driving::FuelTracker tracker;
    names::GameKind game = names::GameKind::ACC;

    // Nothing is kept between calls, so a test can change one input and ask again.
    [[nodiscard]] SessionSummary facts() const {
        SessionSummary summary;
        add_live_facts(summary, {frame, snapshot, tracker, game});
        return summary;
    }
    // Gives the tracker a burn per lap as if from earlier driving on this track, so that a test
    // need not drive a lap first.
    void burns(float litres) {
        tracker.set_historical_consumption(litres, driving::FuelTracker::History::this_track);
    }
};

TEST_F(Live, what_was_not_measured_gives_no_figure) {
    // For a car that is not known, the brake bias of 70 gives no line in this game, while the test
    // below gets its 57.5 told as it stands in another game.
    frame.car = "a car of tomorrow";
    frame.brake_bias = 70;
    EXPECT_EQ(facts().race_strategy,
              "Pit window: Pit window not yet open (not open); Fuel: Standard mode, burn not measured yet");
    EXPECT_EQ(facts().vehicle_dynamics, "");
    // Joined together, one comparison shows that all three are empty.
    EXPECT_EQ(facts().technique + facts().top_corners + facts().tyres->temperature_word, "");
    EXPECT_FALSE(facts().fuel->laps);

    burns(3);
    // With no fuel reading there are no laps either, even though the burn is known.
    frame.fuel = {};
    EXPECT_FALSE(facts().fuel->litres || facts().fuel->laps) << "a share of the tank";
}

TEST_F(Live, every_figure_has_its_line) {
    game = names::GameKind::AC;
    burns(3);
    frame.brake_bias = 57.5;
    frame.tyre_core_temp = telemetry::Wheels{20, 20, 20, 20};
    // Against the window of 26 to 28 psi below, 25 and 29.5 are outside, hence "2 of 4". The mean
    // of 27.1 is inside, hence "optimal". The wear runs from 40 to 44, hence "4.0% imbalance".
    frame.tyre_pressure = telemetry::Wheels{25, 27, 27, 29.5};
    frame.tyre_wear = telemetry::Wheels{40, 42, 43, 44};
    // 1 s driven and 3 s to go make 25% of the race, and the 3 s are rounded up to one minute. A
    // safety car code without a name is told with its number.
    frame.session = {.track_temp = 31,
                     .wetness = 0.3F,
                     .time_remaining_ms = 3000,
                     .rain_in_30min = 3,
                     .safety_car_status = 7,
                     .session_elapsed_ms = 1000};
    snapshot.place = {.position = 5, .field = 20, .behind = driving::Neighbour{.gap = 1.26F}};
    // 6 L short at 3 L a lap are 2.0 laps, and saving 0.6 L a lap leaves a target of 2.40 L.
    snapshot.fuel = {"critical", 6, 0.6F, true, true};
    // The throttle counts are added up, 1 + 2 + 2 = 5, while the gear counts stay apart. A
    // potential of 0.5 s is called significant and one of 0.2 s moderate.
    snapshot.figures = {.dead_zone_m = 12,
                        .throttle = {{1, 2, 2}},
                        .coasting = {{3, 1.5}},
                        .gears = {{4, 5}},
                        .corrections_per_corner = 1.2F,
                        .worst_corners = {{{{3, 0.5F}}, {{7, 0.2F}}}},
                        .grip_used = 0.9F,
                        .tc_per_lap = 7,
                        .bottoming_per_lap = 2,
                        .tyre_spread = {{-6, -7}},
                        .pressure_windows = {{{26, 28}, {26, 28}}},
                        .tyre_stint = {{"soft", 9, 4}}};
    const SessionSummary all = facts();
    EXPECT_EQ(all.technique,
              "Trail braking: 12.0m dead zone avg; Throttle: hesitation (5 instances); Steering: 1.2 "
              "corrections per "
              "corner; Coasting: 1.50s total (3 instances); Gears: 4 low RPM, 5 late shifts");
    EXPECT_EQ(all.top_corners,
              "T3 (+0.500s potential, significant_time_loss), T7 (+0.200s potential, moderate_time_loss)");
    EXPECT_EQ(all.vehicle_dynamics,
              "Cornering grip: 90% of the driver's own best per corner; TC: 7.0 activations/lap; Suspension "
              "bottoming "
              "2.0 times/lap; Tire balance: L/R 6.0C spread, F/R -7.0C (positive = front hotter); Tire "
              "pressure window "
              "26.0 to 28.0 psi, 2 of 4 outside it; Brake bias: 57.5% front");
    // 30 L at 3 L a lap are 10 laps and would last to lap 24. The window opens three laps before
    // that, on lap 21.
    EXPECT_EQ(all.race_strategy,
              "Pit window: Pit window not yet open, 10 laps of fuel, window opens lap 21 (not open, optimal "
              "lap: 21); "
              "Tires: soft compound, stint lap 9, about 4 performance laps left; Fuel: Save mode, 3.00L/lap "
              "(target "
              "2.40), need to save; Short by 2.0 laps at this burn; Save 0.6L per lap; Weather: damp, track "
              "31C, rain prob 60%; Rain expected within 30 min; Position: P5/20, gap behind 1.3s; Minutes "
              "to go: 1; Race progress: 25%; "
              "Safety car: unknown(7)");
    EXPECT_EQ(all.tyres->temperature_word + " " + all.tyres->pressure_word + " " + all.tyres->wear_note,
              "cold optimal 4.0% imbalance");
}

TEST_F(Live, the_race_progresses_from_the_green_flag) {
    // At 200 s the green flag of 240 s is still to come, so progress stays at 0%. At 1140 s, 900 s
    // have been raced and 2700 s remain: 900 / 3600 = 25%.
    frame.session.time_remaining_ms = 2'700'000;
    snapshot.green_at_ms = 240'000;
    for (const auto& [elapsed_ms, progress] :
         {std::pair(200'000.F, "progress: 0%"), {1'140'000, "progress: 25%"}}) {
        frame.session.session_elapsed_ms = elapsed_ms;
        EXPECT_THAT(facts().race_strategy, HasSubstr(progress));
    }
}

TEST_F(Live, how_long_it_still_takes) {
    frame.session.session_type = telemetry::session_type::race;
    // Laps are rounded up, 24.3 to 25, since a lap once begun has to be finished.
    snapshot.laps_to_go = 24.3F;
    frame.session.time_remaining_ms = 2'700'000;
    EXPECT_THAT(facts().race_strategy, HasSubstr("Laps to go: 25; Minutes to go: 45"));
    // Once the race has a number of laps, the clock is no longer told as its end.
    frame.session.total_race_laps = 38;
    EXPECT_THAT(facts().race_strategy, Not(HasSubstr("Minutes"))) << "that is only the limit";
    // There is no tolerance in the rounding: 1.05 already makes 2, while exactly 1 stays 1.
    for (const auto& [to_go, told] : {std::pair(1.05F, 2), {1, 1}, {0.3F, 1}}) {
        snapshot.laps_to_go = to_go;
        EXPECT_EQ(facts().to_go.laps, told) << to_go;
    }
    // The new session also clears the 38 laps set above. 61 s are told as 2 minutes, and outside a
    // race the laps to go are not told, though the snapshot still has them.
    frame.session = {.session_type = telemetry::session_type::qualifying, .time_remaining_ms = 61'000};
    EXPECT_THAT(facts().race_strategy, AllOf(HasSubstr("Minutes to go: 2"), Not(HasSubstr("Laps to go"))));
    frame.session.time_remaining_ms = 0;
    EXPECT_THAT(facts().race_strategy, Not(HasSubstr("to go")));
}

TEST_F(Live, who_is_behind_when_the_next_one_is_in_the_pits) {
    frame.session.session_type = telemetry::session_type::race;
    // There is no direct neighbour behind here, so the gap to the next one behind that is used.
    snapshot.place = {.position = 2, .field = 18, .next_behind = driving::Neighbour{.id = 4, .gap = 6.5F}};
    EXPECT_EQ(facts().place.value().behind, 6.5F);
}

TEST_F(Live, the_pit_call_names_its_lap) {
    using enum PitCall::Kind;
    // The second value depends on the kind: laps left, seconds lost per lap or percent of brake
    // pad. Laps are rounded up, 3.2 to 4 and 1.5 to 2. Urgent calls name the present lap 14, as
    // with pads at 9%, and the others lap 16, as with pads at 12%.
    const std::pair<PitCall, const char*> cases[] = {
        {{window_open, 3.2F},
         "Pit window open, 4 laps of fuel, recommend pit lap 16 (open, optimal lap: 16)"},
        {{critical, 1.5F, 0, true},
         "Critical virtual energy, 2 laps remaining, pit immediately (open, optimal lap: 14)"},
        {{tyres, 0.42F, 9}, "Tire deg 0.4s/lap after 9 laps, consider pit lap 16 (not open"},
        {{brakes, 9.4F}, "Brake pads at 9%, recommend pit lap 14"},
        {{brakes, 12}, "Brake pads at 12%, recommend pit lap 16"},
        {{never}, "No stop needed, the fuel lasts to the end (not open)"},
    };
    for (const auto& [call, expected] : cases) {
        snapshot.figures.pit_call = call;
        EXPECT_THAT(facts().race_strategy, HasSubstr(expected));
    }
    // The finish outranks the call that the loop left behind. Both are reset afterwards so that
    // the fuel cases start clean.
    frame.outcome = telemetry::Outcome::finished;
    EXPECT_THAT(facts().race_strategy, HasSubstr("Race ending, no pit stop needed (not open)"));
    frame.outcome = telemetry::Outcome::open;
    snapshot.figures.pit_call = {};

    // At 1 L a lap the litres are the laps. Below 2 the advice is to pit at once. From 2 up to 4
    // it is the whole laps less one, so 3.9 gives 2, and at 4 the fuel is good.
    burns(1);
    for (const auto& [laps, advice] :
         {std::pair{1.99F, "Pit immediately"}, {2, "in 1 laps"}, {3.9F, "in 2 laps"}, {4, "good"}}) {
        frame.fuel = laps;
        EXPECT_THAT(facts().fuel->strategy, HasSubstr(advice));
    }
}

TEST_F(Live, the_next_stop_comes_first) {
    using Stop = driving::NextStop;
    using enum Stop::Kind;
    using enum Stop::Reason;
    burns(3);
    frame.session.session_type = telemetry::session_type::race;
    // 12 L last 4 laps, and the 6 laps to go take 18 L, which is where the 6 L short come from.
    frame.fuel = 12;
    snapshot.laps_to_go = 6;
    snapshot.fuel = {.litres_short = 6, .is_known = true};
    // A stop with a reason of its own, mandatory, end of stint or called in, is worded from the
    // stop, whatever the pit call says. A stop without one only supplies the lap, and the words
    // come from the call: critical names lap 15 as the latest, an open window recommends lap 16.
    // An empty stop means that none is needed, even with the window open.
    const std::tuple<Stop, PitCall, const char*> cases[] = {
        {{.kind = by_lap, .lap = 16, .latest = 16, .reason = mandatory},
         {PitCall::Kind::window_open, 4},
         "Mandatory stop still to make, on lap 16 at the latest (open, optimal lap: 16)"},
        {{.kind = by_lap, .lap = 16, .latest = 16, .reason = end_of_stint},
         {},
         "The longest stint allowed ends, pit on lap 16 at the latest (open"},
        {{.kind = last_chance, .lap = 14, .latest = 14, .reason = mandatory},
         {},
         "Last chance for the mandatory stop, pit this lap (open, optimal lap: 14)"},
        {{.kind = opens_later, .lap = 17, .latest = 19, .reason = mandatory},
         {},
         "Mandatory stop still to make, its window opens on lap 17 (not open"},
        {{.kind = missed}, {}, "The window of the mandatory stop has closed, and the stop was not made (not"},
        {{.kind = this_lap, .latest = 14, .called_in_for = "a puncture"},
         {PitCall::Kind::never},
         "Called in for a puncture, pit this lap (open, optimal lap: 14)"},
        {{.kind = by_lap, .lap = 15, .latest = 15},
         {PitCall::Kind::critical, 1.3F},
         "Critical fuel, 2 laps remaining, pit on lap 15 at the latest (open, optimal lap: 15)"},
        {{.kind = by_lap, .lap = 16, .latest = 16},
         {PitCall::Kind::window_open, 5},
         "Pit window open, 5 laps of fuel, recommend pit lap 16"},
        {{.kind = by_lap, .lap = 16, .latest = 16}, {PitCall::Kind::never}, "Pit window not yet open"},
        {{}, {PitCall::Kind::window_open, 5}, "No stop needed"},
    };
    for (const auto& [stop, call, told] : cases) {
        snapshot.next_stop = stop;
        snapshot.figures.pit_call = call;
        // The stop is also handed on unchanged, for answers that need its fields and not the
        // sentence.
        EXPECT_EQ(facts().stop, stop);
        EXPECT_THAT(facts().race_strategy, HasSubstr(told));
    }
    // The closed pit lane is told even though the last case above needs no stop.
    frame.session.pit_lane = telemetry::PitLaneRule::Closed;
    EXPECT_THAT(facts().race_strategy, HasSubstr("Pit lane closed"));
}

TEST_F(Live, in_the_pits_he_hears_which_tires_to_take) {
    const Texts texts(1);
    // Adds a rain sentence to the facts and asks about wets. Where there is no advice on a change
    // of tires, that sentence is the whole answer. An empty text would mean that the question was
    // not recognised.
    const auto answer = [&] {
        SessionSummary session = facts();
        session.rain = "It's raining.";
        return answer_on_topic({.kind = VoiceCommand::Kind::free_form, .words = "should i go to wets?"},
                               session, texts)
            .value_or("");
    };
    frame.session.session_type = telemetry::session_type::race;
    snapshot.fuel_stop.tyres = telemetry::Tyre::wet;
    // It is too late for a stop, so no change is advised although the plan names wets.
    snapshot.next_stop = driving::NextStop{driving::NextStop::Kind::too_late};
    EXPECT_EQ(answer(), "It's raining.") << "the last lap";
    // This stop would still rule out a change, so it is cleared before the car is put in the pits.
    snapshot.next_stop.reset();
    frame.is_in_pit = true;
    EXPECT_EQ(answer(), "It's wet, and you're on slicks. Change to wets.");
    snapshot.fuel_stop.tyres = telemetry::Tyre::unknown;
    EXPECT_EQ(answer(), "It's raining.");
    // In practice the advice comes without the car being in the pits.
    frame.is_in_pit = false;
    frame.session.session_type = telemetry::session_type::practice;
    snapshot.fuel_stop.tyres = telemetry::Tyre::dry;
    EXPECT_THAT(answer(), HasSubstr("Change to slicks"));
}

TEST_F(Live, laps_to_go_are_no_guess) {
    frame.session.session_type = telemetry::session_type::race;
    frame.session.time_remaining_ms = 2'700'000;
    snapshot.laps_to_go = 18;
    // A guessed end hides the laps but not the minutes, as the clock is known either way.
    snapshot.end_is_guessed = true;
    EXPECT_EQ(facts().to_go.laps, std::nullopt);
    EXPECT_EQ(facts().to_go.minutes, 45);
    snapshot.end_is_guessed = false;
    EXPECT_EQ(facts().to_go.laps, 18);
    // The clock at zero does not end the race for him. Only the outcome does.
    frame.session.time_remaining_ms = 0;
    EXPECT_FALSE(facts().to_go.is_over) << "he still has to reach the line";
    frame.outcome = telemetry::Outcome::finished;
    EXPECT_TRUE(facts().to_go.is_over);
}

TEST_F(Live, who_has_to_save_a_little_hears_it) {
    burns(3);
    frame.session.session_type = telemetry::session_type::race;
    // 8 laps at 3 L take 24 L, so 24.5 L would just do. The 0.7 L are still short of the plan, and
    // saving 0.09 L a lap is told as 0.1.
    frame.fuel = 24.5F;
    snapshot.laps_to_go = 8;
    snapshot.figures.pit_call = {PitCall::Kind::never};
    snapshot.fuel = {.litres_short = 0.7F, .save_per_lap = 0.09F, .is_known = true};
    EXPECT_EQ(facts().fuel->to_the_end, SessionSummary::Fuel::ToTheEnd::is_tight);
    EXPECT_THAT(facts().race_strategy, AllOf(HasSubstr("No stop needed if the driver saves fuel"),
                                             HasSubstr("Save 0.1L per lap"), Not(HasSubstr("can finish"))));
    // 0.04 L would be told as 0.0, so there is nothing worth asking for and the fuel counts as
    // lasting.
    snapshot.fuel.save_per_lap = 0.04F;
    EXPECT_EQ(facts().fuel->to_the_end, SessionSummary::Fuel::ToTheEnd::lasts);
    // A tank that really runs dry makes it tight again, however small the saving is.
    snapshot.fuel.runs_dry = true;
    EXPECT_EQ(facts().fuel->to_the_end, SessionSummary::Fuel::ToTheEnd::is_tight) << "a small car's";
}

TEST_F(Live, who_is_called_in_for_tires_fills_up_and_need_not_save) {
    burns(3);
    frame.session.session_type = telemetry::session_type::race;
    snapshot.laps_to_go = 12;
    snapshot.fuel = {"marginal", 7, 0.6F, false, true};
    // The amount is rounded up, 7.3 to 8, as rounding down would leave him short. Because he
    // refuels at this stop, the 0.6 L a lap are not asked of him.
    snapshot.fuel_stop = {.kind = driving::FuelStopPlan::Kind::stop, .litres_to_add = 7.3F};
    snapshot.next_stop = {.latest = 4, .called_in_for = "other tires"};
    EXPECT_EQ(facts().fuel->to_add, 8);
    EXPECT_THAT(facts().race_strategy, AllOf(HasSubstr("Add 8L at the stop"), Not(HasSubstr("Save"))));
    // A stop that adds nothing solves nothing, so the fuel is tight once more.
    snapshot.fuel_stop.litres_to_add = 0;
    EXPECT_EQ(facts().fuel->to_the_end, SessionSummary::Fuel::ToTheEnd::is_tight) << "a drive-through";
}

TEST_F(Live, who_stops_early_needs_more_energy) {
    burns(3);
    frame.session.session_type = telemetry::session_type::race;
    // Lap 7 is past the first possible lap 6, so he may come in now. That leaves more laps to
    // cover than stopping on lap 11, hence 55% and not 40%.
    frame.lap_number = 7;
    snapshot.laps_to_go = 14;
    snapshot.fuel = {"impossible", 9, 2, true, true};
    snapshot.fuel_stop = {.kind = driving::FuelStopPlan::Kind::stop,
                          .stop_lap = 11,
                          .first_lap = 6,
                          .energy_to_set = 0.4F,
                          .energy_this_lap = 0.55F};
    EXPECT_THAT(facts().race_strategy, HasSubstr("energy to 40% for the stop, or to 55% to pit this lap"));
    // If the first lap is 8, a stop on lap 7 would be too early, and no figure is given for it.
    snapshot.fuel_stop.first_lap = 8;
    EXPECT_FALSE(facts().fuel->energy_this_lap) << "he would have to stop once more";
}

TEST_F(Live, a_stop_for_fuel_has_its_amount) {
    burns(3);
    frame.session.session_type = telemetry::session_type::race;
    snapshot.laps_to_go = 25;
    snapshot.fuel = {"impossible", 48, 2, true, true};
    // 47.3 L become 48, which is a real refill and is not called a splash.
    snapshot.fuel_stop = {.kind = driving::FuelStopPlan::Kind::stop, .litres_to_add = 47.3F};
    EXPECT_EQ(facts().fuel->to_add, 48);
    EXPECT_THAT(facts().race_strategy, AllOf(HasSubstr("Add 48L at the stop"), Not(HasSubstr("Splash and"))));
    // 110 L do not fit on top of the 30 L in the tank now, but these will be mostly burnt by the
    // stop. So it is not yet a full tank of 120 L, while 118 L count as one.
    snapshot.fuel_stop.litres_to_add = 110;
    EXPECT_FALSE(facts().fuel->takes_full_tank) << "30 L are left now, and few at the stop";
    snapshot.fuel_stop.litres_to_add = 118;
    EXPECT_TRUE(facts().fuel->takes_full_tank);
}

TEST_F(Live, in_the_garage_before_the_start_he_can_still_fill_up) {
    burns(3);
    frame.session.session_type = telemetry::session_type::race;
    frame.session.session_phase = telemetry::session_phase::starting;
    frame.is_in_pit = true;
    snapshot.laps_to_go = 26;
    snapshot.fuel = {"impossible", 48, 2, true, true};
    snapshot.fuel_stop = {.kind = driving::FuelStopPlan::Kind::stop, .litres_to_add = 48};
    // Takes the way of a spoken question, from the free words through the facts to the answer.
    const auto answer = [&](const char* words) {
        return answer_on_topic({.kind = VoiceCommand::Kind::free_form, .words = words}, facts(), Texts(1))
            .value_or("");
    };
    // 26 laps at 3 L are 78 L. The answer names 82, so it holds a little more than the bare need.
    EXPECT_THAT(answer("How much fuel do I need for the race?"),
                testing::EndsWith("The race takes 82 liters. Fill up before the start."));
    EXPECT_THAT(answer("Do I have to stop?"), HasSubstr("Fill up before the start."));
    EXPECT_THAT(facts().race_strategy, AllOf(HasSubstr("fill up to"), Not(HasSubstr("Splash"))));
    // 60 laps would take 180 L, and the tank holds 120, so filling up before the start cannot
    // replace the stop.
    snapshot.laps_to_go = 60;
    EXPECT_FALSE(facts().fuel->to_start_with) << "that is more than the tank holds";
    snapshot.laps_to_go = 26;
    // Once the race is running the tank can no longer be filled for the start.
    frame.session.session_phase = telemetry::session_phase::running;
    EXPECT_FALSE(facts().fuel->to_start_with);
}

TEST_F(Live, who_stops_for_energy_adds_only_the_fuel_that_he_lacks) {
    burns(3);
    frame.session.session_type = telemetry::session_type::race;
    // 0.3 of the energy at 0.05 a lap lasts 6 laps, so 8 laps need a stop. The 30 L last 10 laps,
    // so no fuel is to be added, whatever the plan says.
    frame.session.ve_fraction = 0.3F;
    frame.session.ve_per_lap = 0.05F;
    snapshot.fuel = {.feasibility = "impossible", .is_known = true};
    snapshot.fuel_stop = {.kind = driving::FuelStopPlan::Kind::stop, .litres_to_add = 2};
    snapshot.laps_to_go = 8;
    EXPECT_EQ(facts().fuel->to_the_end, SessionSummary::Fuel::ToTheEnd::needs_stop);
    EXPECT_FALSE(facts().fuel->to_add);
    EXPECT_TRUE(facts().fuel->has_energy);
    // 20 laps take 60 L, twice what is in the tank, so now the 33 L are told.
    snapshot.laps_to_go = 20;
    snapshot.fuel_stop.litres_to_add = 33;
    EXPECT_EQ(facts().fuel->to_add, 33);
}

TEST_F(Live, one_line_says_what_another_does) {
    burns(3);
    // 5 L at 3 L a lap last 1.67 laps, enough for 1.5 laps to go but not for 1.9, which take 5.7
    // L.
    frame.fuel = 5;
    snapshot.laps_to_go = 1.5F;
    snapshot.figures.pit_call = {PitCall::Kind::never};
    EXPECT_EQ(facts().fuel->strategy, "") << "it lasts";
    snapshot.laps_to_go = 1.9F;
    snapshot.fuel = {"marginal", 1, 0.5F, false, true};
    EXPECT_THAT(facts().race_strategy, HasSubstr("No stop needed if the driver saves fuel"));
    // The line about the pit window already tells him to save, so the fuel strategy stays empty
    // instead of repeating it.
    EXPECT_EQ(facts().fuel->strategy, "");
    // Under "comfortable" the missing litre is no real shortage and must not be told as one.
    snapshot.fuel = {"comfortable", 1, 0.1F, false, true};
    EXPECT_THAT(facts().race_strategy, Not(HasSubstr("Short"))) << "part of the reserve";
}

TEST_F(Live, over_many_stops_those_are_counted_and_not_the_laps_without_fuel) {
    burns(3);
    // 320 laps at 3 L are 960 L. Less the 60 L in the tank, 900 L remain, which are ten fillings
    // of 90 L. "Short by 300 laps" would help nobody, so the stops are told instead.
    frame.fuel = 60;
    frame.fuel_capacity = 90;
    snapshot.laps_to_go = 320;
    snapshot.fuel = {"impossible", 900, 2.8F, true, true};
    EXPECT_THAT(facts().race_strategy, HasSubstr("Fuel stops to the end: 10 or more"));
    EXPECT_THAT(facts().race_strategy, Not(HasSubstr("Short by")));
}

TEST_F(Live, on_the_last_lap_nobody_is_called_in) {
    burns(3);
    frame.fuel = 5;
    // 5 L are more than the 2.7 L that 0.9 laps take, so even a critical call is dropped.
    snapshot.laps_to_go = 0.9F;
    snapshot.figures.pit_call = {PitCall::Kind::critical, 0.5F};
    EXPECT_THAT(facts().race_strategy, HasSubstr("Race ending, no pit stop needed"));
    // 1.5 L are now 1.2 L too few for 2.7 L, which is 0.4 laps. A stop would come too late, so
    // only saving is advised, with a target of 3.00 - 1.30 = 1.70 L.
    frame.fuel = 1.5F;
    snapshot.fuel = {"impossible", 1.2F, 1.3F, false, true};
    EXPECT_EQ(facts().race_strategy,
              "Pit window: Last lap, too late for a stop, only saving helps (not open); Fuel: Save mode, "
              "3.00L/lap (target 1.70), need to save; Short by 0.4 laps at this burn; Save 1.3L per lap");
    EXPECT_EQ(facts().fuel->strategy, "");
    // The outcome says finished, but 1.3 laps are still to be driven, so the critical call is
    // heard again.
    frame.outcome = telemetry::Outcome::finished;
    snapshot.laps_to_go = 1.3F;
    EXPECT_THAT(facts().race_strategy, HasSubstr("Critical fuel")) << "the time is up, and not his race";
}

TEST_F(Live, a_share_of_the_tank_is_told_in_laps) {
    frame.fuel = {};
    frame.share_of_tank = 0.6F;
    // The share falls from 0.6 to 0.5 between the start and the end of this lap, so a lap costs
    // 0.1 and the remaining 0.5 lasts 5 laps. The tracker needs both calls, in this order, to see
    // the difference.
    tracker.begin_lap(frame);
    frame.share_of_tank = 0.5F;
    frame.timestamp = 90;
    tracker.lap_done(frame, 90);
    EXPECT_NEAR(facts().fuel->laps.value(), 5, 0.01);
    // Litres are unknown, so no burn in litres is told.
    EXPECT_EQ(facts().race_strategy, "Pit window: Pit window not yet open (not open)");
}

TEST_F(Live, the_leader_may_be_far_ahead_but_on_his_lap) {
    frame.session.session_type = telemetry::session_type::race;
    snapshot.place = {.position = 9, .field = 20, .ahead = driving::Neighbour{.gap = 3.3F}};
    // One lap takes 100 s, which sets the limit: a leader 72.5 s ahead is on the same lap and gets
    // a gap, one 104 s ahead does not.
    snapshot.pace = 100;
    // Sets the leader's gap among the opponents, or leaves it unknown, and returns what the facts
    // make of it.
    const auto gap_with = [&](std::optional<float> leader) {
        snapshot.standings.opponents = {{.race_position = 8, .gap_to_player_seconds = 3.3F},
                                        {.race_position = 1, .gap_to_player_seconds = leader}};
        return facts().place->leader;
    };
    EXPECT_EQ(gap_with(72.5F), 72.5F);
    EXPECT_THAT(facts().race_strategy, HasSubstr("gap ahead 3.3s, gap to the leader 72.5s"));
    EXPECT_EQ(gap_with(104.0F), std::nullopt);
    EXPECT_EQ(gap_with({}), std::nullopt);
    // Where the standings have no gap for the leader, the one in the snapshot's place is used.
    snapshot.place.leader = driving::Neighbour{.gap = 41};
    EXPECT_EQ(gap_with({}), 41.0F);
}

TEST_F(Live, who_is_laps_down_has_gaps_and_is_told_who_laps_him) {
    frame.session.session_type = telemetry::session_type::race;
    frame.session.flag_status = telemetry::flag_status::blue;
    frame.lap_number = 8;
    // The player is at 8.5 laps and the leader at 10.49, which is 1.99 laps and so one full lap
    // down. On the track the leader is just 0.01 of a lap behind, 1 s at this pace, and is the one
    // about to lap him.
    frame.normalized_position = 0.5F;
    snapshot.pace = 100;
    snapshot.place = {.position = 9, .field = 9};
    snapshot.standings.player_position = 9;
    snapshot.standings.opponents = {
        {.lap_number = 10, .lap_distance = 0.49F, .race_position = 1, .gap_to_player_seconds = 170.0F},
        {.lap_number = 9, .lap_distance = 0.4F, .race_position = 8, .gap_to_player_seconds = 88.0F}};
    snapshot.standings.opponents[0].is_active = true;
    const SessionSummary::Place place = facts().place.value();
    // There is no neighbour in the snapshot's place, so this gap comes from the opponent in
    // position 8.
    EXPECT_EQ(place.ahead, 88.0F);
    EXPECT_EQ(place.leader_laps, 1);
    ASSERT_TRUE(place.lapped_by);
    EXPECT_NEAR(place.lapped_by->gap, 1, 0.01);
    EXPECT_TRUE(place.lapped_by->leads);
    // Without the blue flag nobody is named as lapping him, though the cars have not moved.
    frame.session.flag_status.reset();
    EXPECT_FALSE(facts().place->lapped_by);
}

TEST_F(Live, some_games_tell_his_place_and_no_gap) {
    frame.session.session_type = telemetry::session_type::race;
    snapshot.place = {.position = 9, .field = 20};
    // This tells a game without gaps from a car with nobody near. One gap in the standings, even
    // only to the car behind, is enough to clear it.
    EXPECT_TRUE(facts().place->has_no_gaps);
    snapshot.standings.gap_to_behind = 75;
    EXPECT_FALSE(facts().place->has_no_gaps);
}

TEST_F(Live, only_in_a_race_has_his_place_gaps) {
    snapshot.place = {.position = 3,
                      .field = 20,
                      .ahead = driving::Neighbour{.gap = 1.2F},
                      .behind = driving::Neighbour{.gap = 2.5F}};
    // In practice and qualifying the place is by lap time, so the position stays and the gap to
    // the car ahead is left out.
    for (const auto& [session, ahead] : {std::pair(telemetry::session_type::practice, std::optional<float>()),
                                         {telemetry::session_type::qualifying, {}},
                                         {telemetry::session_type::race, 1.2F}}) {
        frame.session.session_type = session;
        EXPECT_EQ(facts().place.value().position, 3);
        EXPECT_EQ(facts().place->ahead, ahead);
    }
    // Without a position there is no place at all, not an empty one.
    snapshot.place = {};
    EXPECT_FALSE(facts().place);
}

TEST_F(Live, an_empty_tank_is_told_and_none_is_not) {
    frame.fuel = 0;
    // Zero litres is a reading and must not be taken for a missing one. What makes it missing is a
    // tank that holds nothing.
    EXPECT_EQ(facts().fuel->litres, 0.0F);
    frame.fuel_capacity = 0;
    EXPECT_EQ(facts().fuel->litres, std::nullopt) << "an electric car";
}

}
