/*
 * Runs the overlay builder tick by tick and reads what viewers and windows would get from it. Most
 * tests write a situation into the frame or the driving state, call run(), where a tick lasts 33
 * ms, and compare one feed. The builder remembers much between ticks, such as trends, stops,
 * finishers and cars that left, so the number and order of runs are part of many cases. Feeds is
 * the common fixture, Result follows a race past its flag, and Gaps reads the distances between
 * cars.
 */
#include "base/log.h"
#include "driving/analyses/strategy/fuel_plan.h"
#include "driving/analyses/strategy/reach.h"
#include "driving/driving_snapshot.h"
#include "overlays/builder_bench.h"
#include "overlays/feeds/car.h"
#include "overlays/feeds/session.h"
#include "overlays/feeds/standings.h"
#include "simulator/floats.h"
#include "telemetry/frame/session_codes.h"

#include <fmt/format.h>
#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <ranges>
#include <set>
#include <stdexcept>

namespace overlays {
namespace {

using names::GameKind;
using telemetry::CarLocation;

struct Feeds : testing::Test, BuilderBench {
    // Sessions are races unless a test says otherwise, because places, gaps and stops are judged
    // by other rules in practice and qualifying.
    Feeds() { frame.session.session_type = telemetry::session_type::race; }
    std::vector<Car>& cars() { return frame.opponents.opponents; }
};

TEST_F(Feeds, every_overlay_reads_feeds_that_exist) {
    // A name without text passes as an unused slot. Any other must be found exactly once, so a
    // misspelt feed fails here just like one that is in the table twice.
    for (const Overlay& overlay : catalogue())
        for (const std::string_view name : overlay.feeds)
            EXPECT_TRUE(name.empty() || std::ranges::count(feed_table(), name, &Feed::name) == 1) << name;
}

TEST_F(Feeds, a_window_gets_only_its_own_at_their_pace) {
    visible.set({find_overlay("wheel_slip"), find_overlay("proximity_radar"), find_overlay("fuel")});
    frame.wheel_slip = telemetry::Wheels{};
    run(2);
    // After two ticks there is one message for each of the two fast windows and not two, as the
    // second tick had nothing new. The fuel comes later, at some tick up to the eighth. A feed
    // without data is sent as null, so that the window can clear itself.
    std::vector<std::string> all{R"(wheel_slip overlay-data-update {"wheel_slip":)"
                                     + to_json(telemetry::Wheels{}) + R"(,"slip_limit":1.0})",
                                 "proximity_radar proximity-radar-update null"};
    EXPECT_EQ(sent, all);
    run(6);
    all.emplace_back(R"(fuel overlay-data-update {"fuel":null})");
    EXPECT_EQ(sent, all);
    run(22);
    EXPECT_EQ(sent, all) << "nothing has changed";
    // This is tick 34, about 1.1 s after the start. Two messages have been repeated although their
    // content is the same, so a window can tell a quiet feed from a dead connection.
    run(4);
    EXPECT_EQ(sent.size(), 5U) << "a sign of life";
}

TEST_F(Feeds, what_throws_for_one_overlay_stops_no_other) {
    const LogCapture log;
    // The hook runs in both ticks and throws in both, yet the window and the stream get their data
    // and the log has one line.
    hooks.commentary = [](const Moment&, const Memory&) -> std::optional<std::set<std::int32_t>> {
        throw std::runtime_error("lost for words");
    };
    visible.set({find_overlay("wheel_slip")});
    frame.wheel_slip = telemetry::Wheels{};
    run(2);
    EXPECT_EQ(sent.size(), 1U);
    EXPECT_FALSE(streamed.empty());
    EXPECT_EQ(log.count("lost for words"), 1U) << "thirty times a second it is no news";
}

TEST_F(Feeds, a_window_hears_only_of_what_it_draws) {
    visible.set({find_overlay("standings"), find_overlay("input_trace")});
    frame.opponents.player_position = 30;
    // Cars in front have a positive gap and those behind a negative one, 1.01 s for each place.
    // The player has place 30 and is in no row of the list, so it holds 59 cars, and the builder
    // adds him as the sixtieth.
    for (std::int32_t place = 1; place <= 60; ++place)
        if (place != 30) add_car(place, place).gap_to_player_seconds = static_cast<float>(30 - place) * 1.01F;
    const auto heard = [&](const std::string& of) {
        // Looks from the end for the latest message with this beginning and returns the rest.
        // There has to be one, as the iterator is not checked.
        const auto last = std::ranges::find_if(sent | std::views::reverse,
                                               [&](const auto& text) { return text.starts_with(of); });
        return last->substr(of.size());
    };
    run(800);
    const auto rows = from_json<std::map<std::string, StandingsData>>(heard("standings overlay-data-update "))
                          ->at("standings")
                          .rows;
    // The window gets the driver in the middle, with three rows before and three behind him, which
    // are places 27 to 33.
    ASSERT_EQ(rows.size(), 7U);
    EXPECT_TRUE(rows[3].focused);
    EXPECT_EQ(rows[0].position, 27);
    EXPECT_EQ(feed<StandingsData>("standings")->rows.size(), 60U) << "the stream has all of them";

    const std::string before = heard("standings ");
    // Index 28 is place 29, right before the driver, and its gap moves by a hundredth only, from
    // 1.01 to 1.02 s. Index 50 is place 52, far outside the seven rows. Neither changes what is
    // drawn, so no new message may come, though the stream carries both.
    cars()[28].gap_to_player_seconds = 1.02F;
    cars()[50].gap_to_player_seconds = -50;
    run(8);
    EXPECT_EQ(heard("standings "), before) << "it would draw the same";

    EXPECT_GE(feed<InputTraceData>("input_trace")->end, 150U) << "a new one has less";
    for (int i = 1; i < 60; ++i) {
        frame.throttle = static_cast<float>(i) / 60;
        run(2);
        const InputTraceData all = *feed<InputTraceData>("input_trace");
        const auto latest = from_json<InputTraceData>(heard("input_trace input-trace-update ")).value();
        ASSERT_EQ(latest.end, all.end);
        // A message has either the newest 15 points or the whole trace of 150. Both are compared
        // from their ends, because the newest point is the last one, and end must agree so that a
        // window knows where the piece belongs.
        ASSERT_TRUE(latest.throttle.size() == 15 || latest.throttle.size() == 150);
        ASSERT_TRUE(std::equal(latest.throttle.rbegin(), latest.throttle.rend(), all.throttle.rbegin()));
    }
}

TEST_F(Feeds, a_window_hears_of_thousandths_where_they_decide) {
    visible.set({find_overlay("standings")});
    frame.session.session_type = telemetry::session_type::qualifying;
    frame.opponents.player_position = 2;
    // 100.042 s against 100.000 s makes 0.042 s. With gaps cut to tenths, as is enough in a race,
    // the window would show the two as equal.
    frame.opponents.player_best_lap_time_ms = 100'042;
    add_car(1, 1).best_lap_time_ms = 100'000;
    run(40);
    const std::string last = sent.back();
    const auto shown = from_json<std::map<std::string, StandingsData>>(last.substr(last.find('{')));
    EXPECT_TRUE(shown->at("standings").on_best_laps);
    EXPECT_FLOAT_EQ(shown->at("standings").rows.at(0).gap_to_player.value(), 0.042F);
}

TEST_F(Feeds, slip_is_none_at_walking_pace_and_goes_where_the_game_does_not_tell_it) {
    frame.wheel_slip = simulator::all_wheels(1.3F);
    // The same slip of 1.3 is cut to 1 at speed and becomes 0 at 4 km/h. That is not the same as
    // the end of the test, where the game tells no slip and the feed itself is missing.
    for (const auto& [speed, shown] : {std::pair(100.F, 1.F), {4.F, 0.F}}) {
        frame.speed = speed;
        run();
        EXPECT_EQ(feed<telemetry::Wheels>("wheel_slip")->front(), shown);
    }
    frame.wheel_slip = {};
    run();
    EXPECT_FALSE(feed<telemetry::Wheels>("wheel_slip"));
}

// Some games tell it as a share of what the tire bears, others as one of the road's speed.
TEST_F(Feeds, slip_of_a_wheel_that_spins_is_beyond_its_limit_whatever_the_games_scale) {
    // The slip is passed on as the game has it, and the limit carries the scale. To pass both
    // checks it has to lie between 0.9 and 1.06 for Assetto Corsa, and between 0.121 and 0.142 for
    // F1.
    constexpr float shown_as_lost = 0.85F;
    frame.speed = 100;
    for (const auto& [game, spins] : {std::pair(GameKind::AC, 0.9F), {GameKind::F1, 0.121F}}) {
        tick.game = game;
        frame.wheel_slip = simulator::all_wheels(spins);
        run();
        EXPECT_EQ(feed<telemetry::Wheels>("wheel_slip")->front(), spins);
        EXPECT_GT(spins / *feed<float>("slip_limit"), shown_as_lost);
        EXPECT_LT(spins / *feed<float>("slip_limit"), 1);
    }
}

TEST_F(Feeds, tell_the_speed_of_a_car_that_nobody_drives_only_to_viewers) {
    // The driver sits in the menu, so his own speedometer has nothing to show. A spectator's
    // picture does not depend on him.
    frame.game_session_status = telemetry::GameSessionStatus::MenuOrInactive;
    for (const bool is_stream : {false, true}) {
        tick.spectator = is_stream;
        run();
        EXPECT_EQ(feed<SpeedometerData>("speedometer").has_value(), is_stream);
    }
}

TEST_F(Feeds, the_car_in_the_picture_has_a_speed_before_it_has_a_place) {
    tick.spectator = true;
    frame.opponents.focused_car_id = 2;
    // The car in the picture has place 0, which is none yet. Its speed must be found by the id, as
    // a search through the places would miss it and end at car 1.
    add_car(1, 1).speed = 180;
    add_car(2, 0).speed = 240;
    run();
    EXPECT_EQ(feed<LiveTelemetryData>("live_telemetry")->speed, 240);
}

TEST(Balance, is_how_far_the_wheels_slide_and_not_what_the_pedals_do) {
    telemetry::TelemetryData frame;
    frame.speed = 200;
    // Fresh traces at each call, so only this one frame counts and no earlier balance is left in
    // them. None means that the game's data cannot tell the balance, which is not the same as 0, a
    // balanced car.
    const auto shown = [&] {
        Traces traces;
        traces.step(frame);
        return traces.tells_balance ? std::optional(traces.oversteer.balance.back()) : std::nullopt;
    };
    EXPECT_FALSE(shown()) << "iRacing";
    // The last two wheels slip by 0.03, but the car feels no sideways force, so it is the throttle
    // and not a slide. With a g_lat of -1.2 the same slip counts as 1.
    frame.wheel_slip = telemetry::Wheels{0, 0, 0.03F, 0.03F};
    EXPECT_EQ(shown(), 0) << "Assetto Corsa, full throttle on a straight";
    frame.g_lat = -1.2F;
    EXPECT_EQ(shown(), 1) << "Assetto Corsa";
    // Slip angles outrank the combined slip: these are all zero, so the car is balanced although
    // the other values have not changed.
    frame.slip_angle = telemetry::Wheels{};
    EXPECT_EQ(shown(), 0) << "Assetto Corsa Competizione, full throttle on a straight";
    frame.slip_angle = {};
    // With a slip ratio, but no angles, the slip is known to come from the pedals, and nothing is
    // left from which a slide could be read.
    frame.slip_ratio = telemetry::Wheels{0, 0, 0.03F, 0.03F};
    EXPECT_FALSE(shown()) << "RaceRoom";
    frame.slip_angle = telemetry::Wheels{};
    EXPECT_EQ(shown(), 0) << "F1, full throttle on a straight";
    // Now the first two wheels slide more, 0.09 against 0.02, and the sign turns round.
    frame.slip_angle = telemetry::Wheels{-0.09F, -0.09F, -0.02F, -0.02F};
    EXPECT_EQ(shown(), -1);
}

TEST_F(Feeds, a_lost_wing_is_as_bad_in_every_game) {
    // One game may tell a lost wing as 100 and another as 1. Both must end as 100 and the same
    // score of 28, so the scale may not slip through to the window.
    for (const float lost : {100.F, 1.F}) {
        frame.car_damage_front = frame.lost_part = lost;
        run();
        const DamageData shown = *feed<DamageData>("damage_indicator");
        EXPECT_EQ(std::pair(shown.front, std::lround(shown.score)), std::pair(100.F, 28L));
    }
}

TEST_F(Feeds, in_the_box_the_fuel_is_what_is_set_until_the_engine_runs) {
    // With the engine off the 40 litres do not count, and the window shows the 12.5 that are set
    // for the stop. Once it runs, the tank is told again, and 40 litres at 2.5 a lap are 16 laps.
    frame.fuel = 40;
    frame.mfd_fuel_to_add = 12.5;
    frame.is_in_pit = true;
    driving::FuelTracker fuel;
    fuel.set_baseline(2.5F);
    state.fuel.set(fuel);
    run();
    EXPECT_EQ(feed<FuelData>("fuel")->litres, 12.5);
    frame.is_engine_running = true;
    run();
    const FuelData shown = *feed<FuelData>("fuel");
    EXPECT_EQ(std::tuple(shown.litres, shown.laps_left, shown.source), std::tuple(40, 16, "baseline"));
}

TEST_F(Feeds, without_litres_the_share_of_the_tank_is_told_until_the_laps_are) {
    frame.share_of_tank = 0.9F;
    // Zero laps mean that the game has no estimate yet. Until then the share of the tank is all
    // there is to show, and with 12 laps it gives way to them.
    for (const float laps : {0.F, 12.F}) {
        frame.fuel_estimated_laps = laps;
        run();
        const FuelData shown = *feed<FuelData>("fuel");
        EXPECT_EQ(std::pair(shown.share.has_value(), shown.laps_left), std::pair(laps == 0, laps));
    }
}

TEST_F(Feeds, the_lap_behind_the_flag_is_none_of_the_race) {
    frame.opponents.player_position = 1;
    frame.session.total_race_laps = 5;
    // The game counts on to lap 6 after the flag of a race over 5 laps, and the bar has to stay at
    // 5.
    for (const int lap : {5, 6}) {
        frame.lap_number = lap;
        frame.signs.has_finished = lap > 5;
        run();
        EXPECT_EQ(feed<DriverBarData>("driver_bar")->lap_number, 5);
    }
}

TEST_F(Feeds, without_litres_the_laps_are_told_that_are_missing_to_the_flag) {
    frame.fuel_estimated_laps = 2.1F;
    const auto missing = [&](std::optional<float> laps_to_go) {
        state.driving.set({.laps_to_go = laps_to_go});
        run();
        // No figure and a figure of 0 are read alike here, as both mean that nothing is missing to
        // the flag.
        return feed<FuelData>("fuel")->laps_short.value_or(0);
    };
    frame.share_of_tank = 0.1F;
    // 3.6 laps to go less the 2.1 in the tank are 1.5. At the end the tank is told in litres, and
    // then the laps that are missing are not told in this field, although the estimate is still
    // there.
    EXPECT_NEAR(missing(3.6F), 1.5, 1e-5);
    EXPECT_EQ(missing(2.1F), 0);
    EXPECT_EQ(missing({}), 0) << "in practice";
    frame.share_of_tank.reset();
    frame.fuel = 5;
    EXPECT_EQ(missing(3.6F), 0);
}

TEST_F(Feeds, a_race_that_begins_on_the_baseline_tells_what_it_takes) {
    driving::FuelTracker tracker;
    tracker.set_baseline(3);
    state.fuel.set(tracker);
    state.driving.set({.pace = 100, .laps_to_go = 10});
    const auto needed = [&](float fuel) {
        frame.fuel = fuel;
        run();
        return feed<FuelData>("fuel")->needed.value_or(0);
    };
    // Ten laps at 3 litres take 30, and a reserve of 1.5 is added. With 20 litres on board he
    // cannot get home without a stop, and the figure becomes a larger one, 14.85 litres above the
    // bare need.
    EXPECT_NEAR(needed(40), 31.5, 0.01);
    EXPECT_NEAR(needed(20), 44.85, 0.01) << "he will stop, and had better fill up";
}

TEST_F(Feeds, fuel_monitor_and_pit_strategy_agree_on_whether_the_fuel_lasts) {
    constexpr float laps_to_go = 30;
    struct Case {
        float burn, laps_of_fuel;
        bool lasts;
    };
    // Both feeds must draw the same line, and it is no fixed share of a lap. At 3 litres a lap,
    // 30.6 laps of fuel are too little for 30 and 31.2 are enough. At 0.35 litres, 30.2 laps will
    // do. A monitor and a strategy with reserves of their own would contradict each other in
    // between.
    for (const auto& [burn, laps, lasts] : {Case{3, 32, true}, Case{3, 31.2F, true}, Case{3, 30.6F, false},
                                            Case{0.35F, 30.2F, true}, Case{0.35F, 29.2F, false}}) {
        driving::FuelTracker tracker;
        tracker.set_historical_consumption(burn, driving::FuelTracker::History::this_track);
        state.fuel.set(tracker);
        frame.fuel = laps * burn;
        const float needed = driving::fuel_to_the_end(laps_to_go, burn);
        const float missing = std::max(needed - laps * burn, 0.0F);
        // The results of the driving step are written by hand, with the need from the same
        // function that it is to agree with. The shortage is cut at zero before, so that too much
        // fuel does not become a negative one.
        state.driving.set({.pace = 100,
                           .laps_to_go = laps_to_go,
                           .fuel = {.litres_short = missing,
                                    .save_per_lap = missing / laps_to_go,
                                    .is_known = true,
                                    .runs_dry = laps < laps_to_go},
                           .fuel_stop = {.kind = driving::FuelStopPlan::Kind::no_stop, .needed = needed}});
        run();
        EXPECT_EQ(feed<PitStrategyData>("pit_strategy")->asks_to_save, !lasts) << laps;
        EXPECT_EQ(feed<FuelData>("fuel")->needed > frame.fuel.if_told()[0], !lasts) << laps;
    }
}

TEST_F(Feeds, count_the_tanks_or_loads_of_energy_that_are_missing_to_the_flag) {
    driving::FuelTracker tracker;
    tracker.set_baseline(3);
    state.fuel.set(tracker);
    state.driving.set({.pace = 100, .laps_to_go = 320});
    frame.fuel = 60;
    frame.fuel_capacity = 90;
    run();
    // 320 laps at 3 litres take 960, of which 60 are in the tank. The other 900 are ten tanks of
    // 90.
    EXPECT_NEAR(feed<FuelData>("fuel")->stints_short.value_or(0), 10, 0.01);
    frame.session.ve_fraction = 1;
    frame.session.ve_per_lap = 0.05F;
    // At 0.05 a lap the energy for 320 laps is 16 full loads. One is on board, so 15 are missing,
    // and these count because they are more than the ten tanks.
    run();
    EXPECT_NEAR(feed<FuelData>("fuel")->stints_short.value_or(0), 15, 0.01);
}

TEST_F(Feeds, know_whether_fuel_and_stint_last_to_the_flag) {
    driving::FuelTracker tracker;
    tracker.set_baseline(3);
    state.fuel.set(tracker);
    frame.fuel = 4.5F;
    frame.session.stint_time_remaining_ms = 120'000;
    struct Case {
        std::optional<float> laps_to_go;
        float energy_laps;
        bool fuel_lasts, stint_lasts;
    };
    // The 4.5 litres last 1.5 laps at 3 a lap, and the 120 s of the stint last 1.2 laps at a pace
    // of 100 s. So 1.3 laps can be done on the fuel but not in the stint, and 1.1 on both. With
    // energy for one lap the fuel's answer is no at 1.1. An unknown distance is never called
    // enough, while 0 laps are.
    for (const auto& [laps, energy, fuel_lasts, stint_lasts] : {Case{{}, 9, false, false},
                                                                {1.6F, 9, false, false},
                                                                {1.3F, 9, true, false},
                                                                {1.1F, 9, true, true},
                                                                {1.1F, 1, false, true},
                                                                {0.F, 9, true, true}}) {
        state.driving.set({.pace = 100, .laps_to_go = laps});
        frame.session.ve_fraction = energy / 10;
        frame.session.ve_per_lap = 0.1F;
        run();
        EXPECT_EQ(feed<FuelData>("fuel")->is_enough, fuel_lasts) << laps.value_or(-1);
        EXPECT_EQ(feed<StintData>("stint")->is_last, stint_lasts) << laps.value_or(-1);
    }
}

TEST_F(Feeds, go_on_while_the_driver_is_out_of_his_car) {
    driving::FuelTracker tracker;
    tracker.set_baseline(3);
    state.fuel.set(tracker);
    frame.opponents.player_position = 1;
    add_car(7, 2);
    // The driving step's snapshot keeps the standings from before the change below, with the
    // driver first. While he drives they win over the frame.
    state.driving.set({.at = clock.now(),
                       .standings = frame.opponents,
                       .pace = 100,
                       .laps_to_go = 20,
                       .fuel_stop = {.kind = driving::FuelStopPlan::Kind::stop, .needed = 60},
                       .steering = driving::SteeringFigures{.rate = 2}});
    frame.fuel = 40;
    frame.opponents.player_position = 2;
    cars()[0].race_position = 1;
    // On lap 16 of 20 there are five laps to go, counting the current one. They need 15 of the 40
    // litres, while the 20 laps in the old snapshot would need 60. The fuel can only be enough if
    // the feed counts from the frame once he is out.
    frame.opponents.player_lap = 16;
    frame.session.total_race_laps = 20;
    const auto has_plan = [&] { return feed<PitStrategyData>("pit_strategy").has_value(); };
    run();
    EXPECT_EQ(feed<StandingsData>("standings")->rows.at(0).id, own_car_id)
        << "the driving step puts it right";
    EXPECT_TRUE(has_plan());

    frame.game_session_status = telemetry::GameSessionStatus::MenuOrInactive;
    run();
    EXPECT_EQ(feed<StandingsData>("standings")->rows.at(0).id, 7);
    EXPECT_TRUE(feed<FuelData>("fuel")->is_enough) << "for the five laps that a team-mate has to go";
    EXPECT_FALSE(has_plan()) << "it was for his own stint";
    EXPECT_TRUE(feed<SteeringData>("steering_smoothness")) << "he may look at it now";
}

TEST_F(Feeds, after_the_flag_a_car_keeps_the_place_in_which_it_finished) {
    struct Moment {
        std::array<bool, 3> home;         // of cars 1 to 3
        std::array<std::int32_t, 3> now;  // their places, as the game tells them
    };
    const std::vector<Moment> one_after_the_other{{{false, false, false}, {1, 2, 3}},
                                                  {{true, false, false}, {1, 2, 3}},
                                                  {{true, true, false}, {1, 2, 3}},
                                                  {{true, true, true}, {1, 2, 3}},
                                                  {{true, true, true}, {3, 2, 1}}};  // on the way to the pits
    const std::vector<Moment> passed_on_the_last_lap{
        {{false, false, false}, {1, 2, 3}},
        {{false, true, false}, {1, 2, 3}},  // places of a lap ago
        {{true, true, false}, {1, 2, 3}},
        {{true, true, true}, {2, 1, 3}}};
    const auto places = [&](std::span<const Moment> race) {
        for (const Moment& moment : race) {
            // The field is built anew for each moment, so the order in which the cars came home
            // must be kept by the builder itself and not by the list.
            cars().clear();
            for (std::size_t i = 0; i < 3; ++i)
                add_car(static_cast<std::int32_t>(i) + 1, moment.now[i]).has_finished = moment.home[i];
            run();
        }
        std::vector<std::int32_t> ids;
        const StandingsData shown = *feed<StandingsData>("standings");
        for (const StandingsRow& row : shown.rows) ids.push_back(row.id);
        return ids;
    };
    // The second race has another session number. Without it the finishers of the first one would
    // still hold their places, and the order 2, 1, 3 could not come out.
    frame.signs.session = 1;
    EXPECT_EQ(places(one_after_the_other), (std::vector{1, 2, 3}));
    frame.signs.session = 2;
    // Car 2 is seen at home first, when the game still gives it the second place. The order of
    // finishing decides, and the game's places follow only in the last moment.
    EXPECT_EQ(places(passed_on_the_last_lap), (std::vector{2, 1, 3}));
}

// Plays the end of a race by hand: cars cross the line, leave and come back, and shown() writes
// the tower as the spectators see it.
struct Result : Feeds {
    // Two seconds apart, and nobody is home.
    void race(std::int32_t drivers) {
        for (std::int32_t id = 1; id <= drivers; ++id) {
            add_car(id, id).delta_to_leader_ms = 2000 * (id - 1);
            // Being on the way is told with false. The field is optional, and left empty it would
            // mean that the game does not say.
            cars().back().has_finished = false;
        }
        run();
    }
    // Who has left is in no list of the game any more, and the others move up.
    void leave(std::int32_t id) {
        std::erase_if(cars(), [&](const Car& car) { return car.id == id; });
        for (std::int32_t place = 0; Car & car : cars()) car.race_position = ++place;
        // The game now measures from the new first, so his gap is 0, but those of the others are
        // left as they were.
        cars().front().delta_to_leader_ms = 0;
    }
    void cross_line(std::int32_t id) { std::ranges::find(cars(), id, &Car::id)->has_finished = true; }
    // "name +gap", in the order of the tower
    std::vector<std::string> shown() {
        std::vector<std::string> rows;
        const TimingTowerData tower = *feed<TimingTowerData>("timing_tower");
        for (const TimingTowerEntry& row : tower.entries) {
            // Checked at each reading: the places run from 1 without a hole, also where a kept
            // finisher was put in, and nobody is marked as in the pits.
            EXPECT_EQ(row.position, std::ssize(rows) + 1);
            EXPECT_FALSE(row.pit) << row.name;
            rows.push_back(
                fmt::format("{} +{:.1f}", row.name, row.delta_to_leader_ms.value_or(-1000) / 1000.0));
        }
        return rows;
    }
};

TEST_F(Result, keeps_who_is_home_also_when_he_has_left) {
    race(4);
    cross_line(1);
    run(61);  // two seconds
    cross_line(2);
    run();
    leave(1);
    leave(2);
    run(60);
    // The finish of car 2 is seen 61 ticks after that of car 1, which is 2.013 s. The cars still
    // on their way have no gap, since the game's times now start from the third car, and the
    // winner's is not among them.
    EXPECT_EQ(shown(), (std::vector<std::string>{"Driver 1 +0.0", "Driver 2 +2.0", "Driver 3 +-1.0",
                                                 "Driver 4 +-1.0"}))
        << "the game counts from the third now";
    cross_line(3);
    run(30);
    cars()[0].pit_status = CarLocation::InPitBox;
    // The newcomer gets the id of the winner who has left. The two must remain two rows, so the
    // finisher has to be known by more than his id, and the last loop checks that the ids in the
    // tower are still unique.
    Car& newcomer = add_car(1, 3);
    newcomer.name = "Newcomer";
    newcomer.has_finished = false;
    run(30);
    cross_line(4);
    leave(3);
    run(200);
    // The gaps go on in the builder's own time: car 3 is seen 122 ticks after the winner, 4.026 s,
    // and car 4 after 182, 6.006 s. That car 3 was in its box when it left adds neither a stop nor
    // an incident.
    const std::vector<std::string> result{"Driver 1 +0.0", "Driver 2 +2.0", "Driver 3 +4.0", "Driver 4 +6.0",
                                          "Newcomer +-1.0"};
    EXPECT_EQ(shown(), result);
    EXPECT_TRUE(feed<PitTrackerData>("pit_tracker")->recent.empty());
    EXPECT_FALSE(feed<std::vector<RaceEvent>>("race_events")) << "who parks behind the flag is no incident";
    const TimingTowerData tower = *feed<TimingTowerData>("timing_tower");
    std::set<std::int32_t> ids;
    for (const TimingTowerEntry& row : tower.entries) EXPECT_TRUE(ids.insert(row.id).second) << row.name;
}

TEST_F(Result, has_a_winner_once_who_leaves_and_comes_back) {
    race(3);
    cross_line(1);
    run(100);
    leave(1);
    cross_line(2);
    run();
    // He has another id and is not marked as finished, but name and number are those of the
    // winner. So he gets no second row and does not lose his place. Car 2 came after 100 ticks,
    // 3.3 s, and car 3 after 102, which is 3.366 s.
    Car& back = add_car(9, 3);
    back.name = "Driver 1";
    back.car_number = "101";
    back.has_finished = false;
    run();
    cross_line(3);
    run();
    EXPECT_EQ(shown(), (std::vector<std::string>{"Driver 1 +0.0", "Driver 2 +3.3", "Driver 3 +3.4"}));
}

TEST_F(Result, has_the_games_gaps_when_somebody_has_paused_behind_the_winner) {
    race(2);
    cross_line(1);
    run(30);
    // The builder saw no tick for a minute, so its own time between the two finishes is over 62 s.
    // That says nothing about the race, and the 2 s that the game tells are taken.
    clock.advance(std::chrono::minutes(1));
    run(30);
    cross_line(2);
    run();
    EXPECT_EQ(shown(), (std::vector<std::string>{"Driver 1 +0.0", "Driver 2 +2.0"}));
}

TEST_F(Result, has_no_gap_of_who_passes_a_slow_car_behind_the_flag) {
    race(3);
    // The leader is a lap ahead of both others, and the gap looked at is the one between the
    // second and the third.
    for (Car& car : cars()) car.lap_number = car.id > 1 ? 10 : 11;
    const auto interval = [&] {
        return feed<TimingTowerData>("timing_tower")->entries.at(2).gap_ms.value_or(-1);
    };
    cross_line(1);
    run(60);
    cross_line(2);  // in the pit lane
    run(240);
    cross_line(3);
    // After the finish the game goes on measuring cars that roll about, and even gives a negative
    // gap. The 240 ticks between the two finishes, 7.92 s, must stand whatever it says.
    for (const std::int32_t by_game : {2200, 300, -2400}) {
        cars()[2].gap_to_front_ms = by_game;
        run(20);
        EXPECT_NEAR(interval(), 8000, 100) << by_game;
    }
}

TEST_F(Result, takes_a_team_mate_in_the_winners_car_for_no_other_finisher) {
    race(2);
    cross_line(1);
    run(100);
    // The car keeps its id and number, and only the name changes. It is still the finisher who was
    // seen, so the tower has neither a third row nor a new name for the winner.
    cars()[0].name = "Team-mate";
    cross_line(2);
    run();
    EXPECT_EQ(shown(), (std::vector<std::string>{"Driver 1 +0.0", "Driver 2 +3.3"}));
}

TEST_F(Result, counts_laps_down_also_where_the_winners_place_stays_empty) {
    for (const std::int32_t id : {1, 2, 3}) {
        Car& car = add_car(id, id);
        car.lap_number = id == 3 ? 9 : 10;
        car.has_finished = false;
    }
    run();
    cars()[0].lap_number = 11;
    cross_line(1);
    run(100);
    // The winner goes, and unlike in leave() the others keep their places 2 and 3, so the game has
    // nobody in the first. The builder puts him back and compares with the lap on which he
    // finished: car 2 is on lap 11 as he was, and car 3 on lap 10 is one down.
    cars().erase(cars().begin());
    for (Car& car : cars()) {
        ++car.lap_number;
        car.has_finished = true;
    }
    run();
    const TimingTowerData tower = *feed<TimingTowerData>("timing_tower");
    ASSERT_EQ(tower.entries.size(), 3U);
    EXPECT_EQ(tower.entries[1].laps_behind, 0);
    EXPECT_EQ(tower.entries[2].laps_behind, 1);
}

TEST_F(Result, has_whom_the_stewards_have_disqualified_last_also_when_he_has_left) {
    // The commentary hook names cars 1 and 3 as disqualified in each tick, so the remaining two
    // are the first and second of the race.
    hooks.commentary = [](const Moment&, const Memory&) { return std::set{1, 3}; };
    for (const std::int32_t id : {1, 2, 3, 4}) {
        add_car(id, id).delta_to_leader_ms = 2000 * (id - 1);
        cars().back().has_finished = false;
    }
    // Car 4 is 6 s behind car 1 and 2 s less behind car 2, who leads now. After the finish the
    // same 4.0 comes from 122 ticks between the two. Those who are out of it have no gap and keep
    // their order among themselves.
    const std::vector<std::string> result{"Driver 2 +0.0", "Driver 4 +4.0", "Driver 1 +-1.0",
                                          "Driver 3 +-1.0"};
    run(2);
    EXPECT_EQ(shown(), result);
    for (const std::int32_t id : {1, 2, 3, 4}) {
        cross_line(id);
        run(61);
        EXPECT_EQ(shown(), result) << id;
    }
    leave(1);
    run(30);
    EXPECT_EQ(shown(), result);
    const auto tower = *feed<TimingTowerData>("timing_tower");
    const auto marquee = *feed<MarqueeData>("broadcast_marquee");
    // Tower and marquee have to agree row by row, as both are in the picture together.
    for (const std::size_t row : {0U, 1U, 2U, 3U}) {
        EXPECT_EQ(tower.entries[row].is_disqualified, row > 1) << row;
        EXPECT_EQ(marquee.entries[row].is_disqualified, row > 1) << row;
        EXPECT_EQ(marquee.entries[row].name, tower.entries[row].name);
    }
}

TEST_F(Result, counts_passes_for_places_behind_a_winner_who_has_left) {
    race(4);
    cross_line(1);
    run(100);
    leave(1);
    // The event has the places that the game counts without the winner, 3 to 2. With his row kept
    // in the tower that is a pass from 4 to 3, and both feeds have to say so, or they would
    // contradict the leaderboard.
    telemetry::BroadcastEvent& pass = frame.broadcast_events.emplace_back();
    pass.event_type = telemetry::BroadcastEventType::Overtake;
    pass.car_index = 3;
    pass.places = {3, 2};  // by the game, which has moved them all up
    run();
    EXPECT_EQ(feed<std::vector<RaceEvent>>("race_events")->front().detail, "P4→P3");
    EXPECT_EQ(feed<std::vector<telemetry::BroadcastEvent>>("broadcast_events")->front().detail, "P4→P3");
}

TEST_F(Result, is_near_also_when_the_winner_is_disqualified) {
    hooks.commentary = [](const Moment&, const Memory&) { return std::set{1}; };
    for (const std::int32_t id : {1, 2}) add_car(id, id).has_finished = false;
    run(2);
    // The feed may still be missing at this point, which also counts as not over.
    EXPECT_FALSE(feed<RaceProgressData>("race_progress") && feed<RaceProgressData>("race_progress")->is_over);
    // The first car home ends the race although it is disqualified and stands last in the tower.
    cross_line(1);
    run();
    EXPECT_TRUE(feed<RaceProgressData>("race_progress")->is_over);
}

TEST_F(Result, of_a_race_that_nobody_has_seen_makes_no_winner) {
    // Car 2 is already home in the first frame, so nobody saw the finish and nobody knows who was
    // before it. The rows keep the places 2 and 3 instead of moving up or getting an invented
    // winner.
    add_car(2, 2).has_finished = true;  // the first has left
    add_car(3, 3).has_finished = false;
    run();
    cross_line(3);
    run();
    const StandingsData standings = *feed<StandingsData>("standings");
    EXPECT_EQ(standings.rows.at(0).position, 2);
    EXPECT_EQ(standings.rows.at(1).position, 3);
}

TEST(Fuel, a_race_by_time_needs_a_reserve_by_how_sure_the_source_is) {
    // 1800 s at 100 s a lap are 18 laps, or 45 litres at 2.5. The other 4.15 litres are the
    // reserve. A source called "none" gives no figure at all.
    EXPECT_NEAR(*driving::fuel_needed_for_race(2.5, "session", 1800, 100), 49.1465, 0.001);
    EXPECT_FALSE(driving::fuel_needed_for_race(2.5, "none", 1800, 100));
}

// What the windows say of the gaps between the driver (second) and cars 1 (first), 3 and 4
struct Gaps : Feeds {
    // As the driving step has it: on the road
    driving::DrivingSnapshot on_the_road(float to_leader) {
        driving::DrivingSnapshot driving{.at = clock.now(), .standings = frame.opponents};
        // 730 s fits to nothing else in these tests. If it turns up in a window, the gap was taken
        // from the driving step where it should not be.
        driving.standings.gap_to_leader = to_leader;
        driving.standings.gap_to_ahead = driving.standings.gap_to_behind = 730;
        for (Car& car : driving.standings.opponents) car.gap_to_player_seconds = 730;
        return driving;
    }
    // "to the leader, to the car in front", of each row
    std::vector<std::string> tower() {
        const auto shown = [](std::optional<std::int32_t> ms) { return ms ? std::to_string(*ms) : "-"; };
        std::vector<std::string> rows;
        const TimingTowerData shown_tower = *feed<TimingTowerData>("timing_tower");
        // Both gaps are written in milliseconds, with a dash for one that is not told, so a whole
        // tower can be compared at a glance.
        for (const TimingTowerEntry& row : shown_tower.entries)
            rows.push_back(shown(row.delta_to_leader_ms) + " " + shown(row.gap_ms));
        return rows;
    }
};

TEST_F(Gaps, are_those_of_the_best_laps_where_these_decide) {
    frame.opponents.player_position = 2;
    frame.opponents.player_best_lap_time_ms = 100'300;
    for (const auto& [place, best] : {std::pair(1, 100'000), {3, 101'800}, {4, 0}}) {
        Car& car = add_car(place, place);
        car.best_lap_time_ms = best ? std::optional(best) : std::nullopt;
        car.pit_status = CarLocation::InPitBox;
        car.lap_number = 11;
    }
    for (const std::uint8_t kind : {telemetry::session_type::practice, telemetry::session_type::qualifying}) {
        frame.session.session_type = kind;
        state.driving.set(on_the_road(730));
        // Forty ticks are more than the thirty after which a gap would have a trend. That the
        // trend is still empty is thus due to the kind of session.
        run(40);
        // The driver's 100.3 s are 0.3 s behind the best lap, and the third's 101.8 s are 1.8 s
        // behind it and 1.5 s behind the driver. Car 4 has no lap and so no gap. Pits and laps
        // play no part here, though the cars stand in their boxes.
        EXPECT_EQ(tower(), (std::vector<std::string>{"0 -", "300 300", "1800 1500", "- -"}));
        const StandingsData standings = *feed<StandingsData>("standings");
        EXPECT_FLOAT_EQ(standings.rows.at(0).gap_to_player.value(), 0.3F);
        EXPECT_FLOAT_EQ(standings.rows.at(2).gap_to_player.value(), -1.5F);
        EXPECT_FALSE(standings.rows.at(3).gap_to_player);
        const DriverBarData bar = *feed<DriverBarData>("driver_bar");
        EXPECT_FLOAT_EQ(bar.gap_ahead.value(), 0.3F);
        EXPECT_FLOAT_EQ(bar.gap_behind.value(), 1.5F);
        EXPECT_TRUE(bar.on_best_laps);
        const BattleBoxData box = *feed<BattleBoxData>("battle_box");
        EXPECT_FLOAT_EQ(box.ahead->gap, 0.3F);
        EXPECT_EQ(box.ahead->gap_trend + box.behind->gap_trend, "") << "nobody fights";
        EXPECT_FALSE(box.ahead->is_fight);
        EXPECT_EQ(feed<MarqueeData>("broadcast_marquee")->entries.at(2).gap, "+1.800");
    }
}

TEST_F(Gaps, of_the_driver_to_the_leader_are_the_games_like_all_others) {
    frame.opponents.player_position = 3;
    frame.opponents.gap_to_leader = 80;
    for (const auto& [place, behind] : {std::pair(1, 0), {2, 78'000}, {4, 83'000}})
        add_car(place, place).delta_to_leader_ms = behind;
    // Only the driver's own gap has two sources. The game's 80 s stand in one line with those of
    // the other cars, 2 s behind 78 and 3 s before 83, while 53 or 206 from the road would break
    // the order.
    for (const float on_road : {53.F, 206.F}) {
        state.driving.set(on_the_road(on_road));
        run();
        EXPECT_EQ(tower(), (std::vector<std::string>{"0 -", "78000 78000", "80000 2000", "83000 3000"}));
    }
}

TEST_F(Gaps, beside_the_driver_are_the_same_on_all_his_overlays) {
    frame.opponents.player_position = 2;
    frame.opponents.gap_to_leader = frame.opponents.gap_to_ahead = 3.4F;
    add_car(1, 1).delta_to_leader_ms = 0;
    add_car(3, 3).delta_to_leader_ms = 12'000;
    cars()[1].gap_to_front_ms = 8600;  // where he came through the pit lane
    cars()[0].gap_to_player_seconds = 6.4F;
    cars()[1].gap_to_player_seconds = -1.9F;
    run();
    // Next to the driver the gap measured from car to car comes first: 6.4 s to the front and 1.9
    // s to the back. The difference of the leader's gaps would be 12.0 less 3.4, or 8.6 s, which
    // is also what the game says for car 3. The gaps to the leader stay as they are told.
    EXPECT_EQ(tower(), (std::vector<std::string>{"0 -", "3400 6400", "12000 1900"}));
    frame.session.session_type = telemetry::session_type::race;
    frame.session.session_phase = telemetry::session_phase::formation_lap;
    run();
    EXPECT_FALSE(feed<DriverBarData>("driver_bar")->gap_ahead) << "nobody races yet";
}

TEST_F(Gaps, are_none_until_the_race_has_begun) {
    for (const auto& [place, behind] : {std::pair(1, 0), {2, 800}, {3, 1600}})
        add_car(place, place).delta_to_leader_ms = behind;
    frame.session.session_type = telemetry::session_type::race;
    frame.session.session_phase = telemetry::session_phase::formation_lap;
    // On the formation lap the times exist but mean nothing, as this one shows. All gaps are held
    // back, even those of the others that look sensible, and without gaps there is no fight to
    // compare.
    cars()[0].gap_to_player_seconds = -247.8F;  // he is in the other half of the lap
    run();
    EXPECT_EQ(tower(), (std::vector<std::string>{"- -", "- -", "- -"}));
    EXPECT_FALSE(feed<StandingsData>("standings")->rows[0].gap_to_player);
    EXPECT_FALSE(feed<DriverComparisonData>("driver_comparison")) << "nobody fights";
}

TEST_F(Gaps, to_the_leader_with_which_a_car_came_into_the_pits_are_old) {
    for (const auto& [place, behind] : {std::pair(1, 0), {2, 8'000}, {3, 400}, {4, 9'000}})
        add_car(place, place).delta_to_leader_ms = behind;
    cars()[2].pit_status = CarLocation::InPitBox;
    run();
    // Car 3 is third with 0.4 s to the leader while the second has 8 s, so its time must be from
    // before its stop. Its gap is dropped, and the one of car 4 to the front goes with it, because
    // there is nothing to subtract from.
    EXPECT_EQ(tower(), (std::vector<std::string>{"0 -", "8000 8000", "- -", "9000 -"}));
    cars()[2].pit_status = CarLocation::OnTrack;  // iRacing measures only at the line
    run();
    EXPECT_EQ(tower(), (std::vector<std::string>{"0 -", "8000 8000", "- -", "9000 -"}));
    cars()[2].delta_to_leader_ms = 7'900;  // he has just lost the place
    run();
    // A new time, 7.9 s, ends the doubt. It is still a little less than that of the car in front,
    // and is raised to 8 s, so the interval is 0 and not negative. Car 4 gets its interval back.
    EXPECT_EQ(tower(), (std::vector<std::string>{"0 -", "8000 8000", "8000 0", "9000 1000"}));
}

TEST_F(Gaps, go_on_from_the_leaders_lap_to_the_one_behind_where_the_time_has_whole_laps) {
    for (const auto& [place, behind] : {std::pair(1, 0), {2, 85'000}, {3, 105'000}}) {
        add_car(place, place).delta_to_leader_ms = behind;
        cars().back().laps_behind_leader = place == 3 ? 1 : 0;
    }
    run();
    // A lap takes 100 s, so 105 s for a car that is one lap down contain the lap, and 20 s to the
    // car in front are a true interval. With 90 s they cannot contain it, and 5 s would be wrong
    // by a lap. Then only the gap to the leader is told.
    EXPECT_EQ(tower(), (std::vector<std::string>{"0 -", "85000 85000", "105000 20000"}));
    cars()[2].delta_to_leader_ms = 90'000;
    run();
    EXPECT_EQ(tower(), (std::vector<std::string>{"0 -", "85000 85000", "90000 -"}));
}

TEST_F(Gaps, of_laps_are_told_once_they_are_whole) {
    add_car(1, 1).lap_number = 30;
    add_car(2, 2);
    add_car(3, 3);
    cars()[0].lap_distance = 0.5F;
    const auto laps = [&](double second, double third) {
        for (const auto& [index, behind] : {std::pair(1U, second), {2U, third}}) {
            // The leader is at 30.5 laps, and the others are placed by how many laps they are
            // behind him. The game's own count is cut to whole laps, so 1.2 becomes 1 and 19.1
            // becomes 19.
            const double done = 30.5 - behind;
            cars()[index].lap_number = static_cast<std::int32_t>(done);
            cars()[index].lap_distance = static_cast<float>(done - std::floor(done));
            cars()[index].delta_to_leader_ms = static_cast<std::int32_t>(behind * 100'000);
            cars()[index].laps_behind_leader = static_cast<std::int32_t>(behind);
        }
        run();
        return feed<TimingTowerData>("timing_tower")->entries.at(2).laps_to_front;
    };
    // The two are 1.2 laps apart, though the whole numbers 0 and 2 would say two. A single lap is
    // left to the time, and a number is given from two laps on.
    EXPECT_EQ(laps(0.9, 2.1), std::nullopt) << "the time says more";
    EXPECT_EQ(laps(0.9, 3.1), 2);
    EXPECT_EQ(laps(0.1, 2.2), 2);
    // 19.1 less 1.2 are 17.9, so 17 laps are full. Subtracting the cut numbers would give 18.
    EXPECT_EQ(laps(1.2, 19.1), 17);
    EXPECT_EQ(laps(18.9, 19.1), std::nullopt);
}

TEST_F(Gaps, and_laps_stay_as_they_were_at_the_finish) {
    // Places start at 1 and the list at 0. The four values are what the game would send for that
    // car in the next tick.
    const auto come_to = [&](std::int32_t place, std::int32_t lap, float lap_distance, std::int32_t behind) {
        Car& car = cars()[static_cast<std::size_t>(place) - 1];
        car.lap_number = lap;
        car.lap_distance = lap_distance;
        car.delta_to_leader_ms = behind;
    };
    const auto laps_down = [&] { return feed<TimingTowerData>("timing_tower")->entries.at(2).laps_behind; };
    for (const std::int32_t place : {1, 2, 3}) add_car(place, place);
    come_to(1, 11, 0.01F, 0);
    come_to(2, 10, 0.99F, 2000);
    come_to(3, 9, 0.6F, 190'000);
    cars()[0].has_finished = true;
    run();
    come_to(2, 11, 0, 2000);
    cars()[1].has_finished = true;
    run(100);
    EXPECT_EQ(laps_down(), 1);
    // From here on the game's figures are of cars that roll out. The second is suddenly 60 s
    // behind, and the leader is on lap 12, which would put the third two laps down instead of one.
    come_to(1, 12, 0.9F, 0);  // while the second rolls into the pits
    come_to(2, 11, 0.5F, 60'000);
    come_to(3, 10, 0, 250'000);
    cars()[2].has_finished = true;
    run(100);
    come_to(3, 10, 0.1F, 300'000);
    run();
    EXPECT_EQ(laps_down(), 1);
    // The gaps are those told when each car came home, 2 s and 250 s, and so is the lap that the
    // third was behind. The 300 s that followed are ignored, as is the better best lap that the
    // leader gets below.
    EXPECT_EQ(tower(), (std::vector<std::string>{"0 -", "2000 2000", "250000 248000"}));
    EXPECT_FALSE(feed<DriverComparisonData>("driver_comparison")) << "nobody fights any more";
    cars()[0].best_lap_time_ms = 90'000;
    run();
    EXPECT_EQ(feed<TimingTowerData>("timing_tower")->entries.at(0).best_lap, "1:40.000");
}

TEST_F(Gaps, of_the_driver_stay_too_while_he_rolls_out) {
    frame.opponents.player_position = 2;
    frame.opponents.gap_to_leader = 2.3F;
    frame.signs.has_finished = false;
    for (const auto& [place, behind] : {std::pair(1, 0), {3, 3'100}})
        add_car(place, place).delta_to_leader_ms = behind;
    for (Car& car : cars()) car.has_finished = false;
    run();
    for (Car& car : cars()) car.has_finished = true;
    frame.signs.has_finished = true;
    run(100);
    frame.opponents.player_position = 1;  // the winner has left
    std::erase_if(cars(), [](const Car& car) { return car.id == 1; });
    // The driving step now has him in the lead with 0 s to the first, and 730 s on either side.
    // None of that may reach his overlays.
    state.driving.set(on_the_road(0));
    run();
    const DriverBarData bar = *feed<DriverBarData>("driver_bar");
    EXPECT_EQ(bar.position, 2);
    EXPECT_FLOAT_EQ(bar.gap_ahead.value(), 2.3F);
    // 3.1 s of the third car less his own 2.3 s are 0.8 s. The winner's row is kept too, so he is
    // still second and has somebody ahead.
    EXPECT_FLOAT_EQ(bar.gap_behind.value(), 0.8F);
    const StandingsData standings = *feed<StandingsData>("standings");
    EXPECT_FLOAT_EQ(standings.rows.at(0).gap_to_player.value(), 2.3F);
    EXPECT_FLOAT_EQ(standings.rows.at(2).gap_to_player.value(), -0.8F);
}

TEST_F(Feeds, the_car_in_the_picture_is_itself_when_another_has_given_up) {
    tick.spectator = true;
    frame.opponents.player_position = 2;
    // The game still counts three cars but lists two, which could be read as if the driver's own
    // car were the missing one. In a spectator's picture it is the focused car, already in the
    // list under id 2, and must not be added once more.
    frame.opponents.total_cars = 3;
    frame.opponents.focused_car_id = 2;
    add_car(1, 1);
    frame.opponents.player_name = add_car(2, 2).name;
    run();
    const StandingsData shown = *feed<StandingsData>("standings");
    ASSERT_EQ(shown.rows.size(), 2U);
    EXPECT_EQ(shown.rows[1].id, 2);
    EXPECT_TRUE(shown.rows[1].focused);
}

TEST_F(Gaps, to_the_front_alone_add_up_as_far_as_they_are_told) {
    for (const auto& [place, to_front] : {std::pair(1, -1), {2, 1200}, {3, 800}, {4, -1}, {5, 500}})
        if (Car& car = add_car(place, place); to_front > 0) car.gap_to_front_ms = to_front;
    run();
    // 1.2 s and 0.8 s add up to 2.0 s for the third. The fourth has no gap, so the chain to the
    // leader is cut there, and the fifth keeps only the 0.5 s to the car in front.
    EXPECT_EQ(tower(), (std::vector<std::string>{"0 -", "1200 1200", "2000 800", "- -", "- 500"}));
    EXPECT_EQ(feed<MarqueeData>("broadcast_marquee")->entries.at(2).gap, "+2.000");
}

TEST_F(Gaps, that_matter_most_are_compared) {
    for (const std::int32_t place : {1, 2, 3, 4, 5, 6}) add_car(place, place);
    const auto shown = [&](std::initializer_list<std::int32_t> gaps, int ticks) {
        // The gaps are those of places 2 to 6, since the leader has nobody in front of him. The
        // result is the place of the car behind in the pair that is shown.
        std::size_t place = 1;
        for (const std::int32_t gap : gaps) cars()[place++].gap_to_front_ms = gap;
        run(ticks);
        return feed<DriverComparisonData>("driver_comparison")->back.position;
    };
    // 400 ticks are 13.2 s, long enough for another pair to be chosen. Thirty are one second, in
    // which the pair on the screen is held, even when a closer fight has begun.
    constexpr int a_while = 400;  // ticks
    EXPECT_EQ(shown({800, 9000, 9000, 9000, 100}, a_while), 2) << "nearer to the front";
    EXPECT_EQ(shown({1400, 9000, 100, 9000, 9000}, a_while), 4) << "wheel to wheel";
    EXPECT_EQ(shown({1800, 9000, 9000, 9000, 1100}, 30), 6) << "the others do not fight";
    EXPECT_EQ(shown({700, 9000, 9000, 9000, 1100}, 30), 6) << "who has just been shown stays for a while";
    EXPECT_EQ(shown({700, 9000, 9000, 9000, 1100}, a_while), 2);
    EXPECT_TRUE(feed<DriverComparisonData>("driver_comparison")->is_fight);
    EXPECT_EQ(shown({8000, 3000, 9000, 9000, 9000}, a_while), 3) << "the closest that there are";
    EXPECT_FALSE(feed<DriverComparisonData>("driver_comparison")->is_fight);
    // The first three are prototypes and the others GT3 cars. The tenth of a second between places
    // 3 and 4 is thus no fight for a place, and the pair with 2 s in one class is preferred.
    for (std::size_t car = 0; car < 6; ++car) cars()[car].car_class = car < 3 ? "LMP2" : "GT3";
    EXPECT_EQ(shown({2000, 9000, 100, 4000, 5000}, a_while), 2) << "the fourth is passed by a prototype";
}

TEST_F(Gaps, add_up_to_the_last_car_home_though_others_roll_past_each_other) {
    std::int32_t place = 0;
    for (const std::int32_t to_front : {0, 1200, 800, 500}) {
        ++place;
        Car& car = add_car(place, place);
        car.gap_to_front_ms = to_front;
        car.has_finished = place < 4;
    }
    run(100);
    // Two who are home roll past each other, and their gaps to the front become nonsense or
    // vanish. The kept 1.2 s and 0.8 s must still carry the sum when the fourth comes in with 0.5
    // s, which makes 2.5 s.
    cars()[1].gap_to_front_ms = 40'000;
    cars()[2].gap_to_front_ms.reset();
    cars()[3].has_finished = true;
    run(100);
    EXPECT_EQ(tower(), (std::vector<std::string>{"0 -", "1200 1200", "2000 800", "2500 500"}));
}

TEST_F(Gaps, do_not_grow_or_shrink_by_a_stop) {
    for (const std::int32_t place : {1, 2}) add_car(place, place).gap_to_front_ms = 800;
    cars()[0].last_lap_time_ms = 100'000;
    // 99.6 s against 100.0 s are a gain of 0.4 s. A lap of 114.5 s has a stop in it, and no gain
    // is told rather than a loss of 14.5 s.
    for (const auto& [last_lap, gain] : {std::pair(99'600, std::optional(400)), {114'500, std::nullopt}}) {
        cars()[1].last_lap_time_ms = last_lap;
        run();
        EXPECT_EQ(feed<DriverComparisonData>("driver_comparison")->gain_ms, gain) << last_lap;
    }
}

// Their times are as old as the last point where they were measured.
TEST_F(Gaps, of_two_who_fight_are_none_but_short) {
    const auto set = [&](std::int32_t id, std::int32_t behind_leader, float place) {
        cars()[static_cast<std::size_t>(id - 1)].delta_to_leader_ms = behind_leader;
        cars()[static_cast<std::size_t>(id - 1)].lap_distance = place;
    };
    for (const std::int32_t place : {1, 2, 3, 4, 5}) add_car(place, place);
    set(1, 0, 0.5F), set(2, 4000, 0.46F), set(3, 3900, 0.459F), set(4, 9000, 0.41F), set(5, 9900, 0.401F);
    run();
    // By its times the third would be 0.1 s ahead of the second. On the road it is a thousandth of
    // a lap behind, which at 100 s a lap is 0.1 s, and that is added to the 4 s of the car in
    // front.
    EXPECT_EQ(tower()[2], "4100 100");
    EXPECT_EQ(feed<DriverComparisonData>("driver_comparison")->back.position, 3);

    set(2, 0, 0.499F), set(3, 4000, 0.46F);
    run(400);
    // The game says 0 s for the second car, which cannot be. The road gives 0.001 of a lap again,
    // so 100 ms to the leader and to the front.
    EXPECT_EQ(tower()[1], "100 100") << "for the lead";
    EXPECT_EQ(feed<DriverComparisonData>("driver_comparison")->back.position, 2);

    cars()[1].speed = 0.0F;
    run(400);
    EXPECT_EQ(tower()[1], "- -") << "he stands, and is passed";
    // The second stands and its pair is gone. The next best is the fifth, 0.9 s behind the fourth,
    // as the third is seconds away.
    EXPECT_EQ(feed<DriverComparisonData>("driver_comparison")->back.position, 5);
    set(3, 8900, 0.46F), set(4, 8800, 0.3F);
    run();
    EXPECT_EQ(feed<DriverComparisonData>("driver_comparison")->back.position, 5)
        << "the fourth is just out of the pits, with an old time";
}

TEST_F(Gaps, of_nothing_were_not_measured_yet) {
    for (const int place : {1, 2, 3}) {
        Car& car = add_car(place, place);
        car.delta_to_leader_ms = car.gap_to_front_ms = 0;
        // All are within a few thousandths of a lap behind the line, so the road would give short
        // gaps as well. Zeros for all cars mean that nothing has been measured, and then none may
        // be made up.
        car.lap_distance = 0.01F - 0.001F * static_cast<float>(place);
    }
    run();
    EXPECT_EQ(tower(), (std::vector<std::string>{"0 -", "- -", "- -"}));
    EXPECT_FALSE(feed<DriverComparisonData>("driver_comparison"));
}

TEST_F(Gaps, stay_where_the_game_tells_only_the_drivers) {
    frame.opponents.player_position = 2;
    // There are no other cars in the list and no best laps to compare, so the gap that the game
    // tells for the driver is the only one there is, and is kept even in practice.
    frame.opponents.gap_to_ahead = 1.5F;
    frame.session.session_type = telemetry::session_type::practice;
    run();
    EXPECT_EQ(feed<DriverBarData>("driver_bar")->gap_ahead, 1.5F);
}

TEST_F(Feeds, the_driver_has_a_place_in_his_class_where_there_are_several) {
    telemetry::SessionOpponents& standings = frame.opponents;
    standings.player_position = 3;
    standings.player_class_position = 2;
    standings.player_car_class = "LMP2";
    // With one class in the field the place in it would only repeat the overall one, so neither
    // place nor class is told until car 1 becomes another class.
    for (const int place : {1, 2, 4}) add_car(place, place).car_class = "LMP2";
    const auto shown = [&] {
        run();
        const DriverBarData bar = *feed<DriverBarData>("driver_bar");
        return std::pair(bar.class_position.value_or(0), bar.car_class.value_or(""));
    };
    EXPECT_EQ(shown(), std::pair(0, std::string()));
    cars()[0].car_class = "Hyper";
    EXPECT_EQ(shown(), std::pair(2, std::string("LMP2")));
    for (Car& car : cars()) car.has_finished = true;
    frame.signs.has_finished = true;
    EXPECT_EQ(shown(), std::pair(2, std::string("LMP2")));
    run(100);
    // After the flag the game moves him up to first of his class because the winner is no longer
    // there. The place in which he finished is held, as it is for the overall order.
    standings.player_class_position = 1;
    EXPECT_EQ(shown(), std::pair(2, std::string("LMP2"))) << "he rolls out, and the winner has left";
}

TEST_F(Gaps, of_the_driver_are_those_to_his_own_class) {
    frame.opponents.player_position = 3;
    frame.opponents.player_class_position = 2;
    frame.opponents.player_car_class = "LMP2";
    frame.opponents.player_best_lap_time_ms = 100'300;
    struct Other {
        std::int32_t place, in_class;
        const char* car_class;
        float ahead_s;
    };
    for (const auto& [place, in_class, car_class, ahead_s] :
         {Other{1, 1, "LMP2", 2.5F}, {2, 1, "Hyper", 0.4F}, {4, 2, "Hyper", -0.1F}, {5, 3, "LMP2", -1.5F}}) {
        Car& car = add_car(place, place);
        car.car_class = car_class;
        car.class_position = in_class;
        car.gap_to_player_seconds = ahead_s;
        car.best_lap_time_ms = 100'000 + 100 * place;
    }
    const auto shown = [&] {
        run();
        const DriverBarData bar = *feed<DriverBarData>("driver_bar");
        return std::pair(bar.gap_ahead.value_or(0), bar.gap_behind.value_or(0));
    };
    // The car right in front, 0.4 s away, and the one right behind, 0.1 s, are of another class.
    // His rivals are places 1 and 5, at 2.5 s and 1.5 s.
    EXPECT_EQ(shown(), std::pair(2.5F, 1.5F));
    frame.session.session_type = telemetry::session_type::practice;
    // The best laps are 100.1 s for place 1 and 100.5 s for place 5, each 0.2 s from his own 100.3
    // s.
    EXPECT_EQ(shown(), std::pair(0.2F, 0.2F)) << "of the best laps";
    frame.session.session_type = telemetry::session_type::race;
    std::erase_if(cars(), [](const Car& car) { return car.id == 5; });
    EXPECT_EQ(shown(), std::pair(2.5F, 0.F)) << "he is the last one";
}

TEST_F(Feeds, energy_may_end_before_the_fuel) {
    frame.fuel = 40;
    frame.session.ve_fraction = 0.3F;
    frame.session.ve_per_lap = 0.04F;
    driving::FuelTracker fuel;
    fuel.set_baseline(2.5F);
    state.fuel.set(fuel);
    run();
    // The fuel would do for 16 laps, 40 litres at 2.5, but the energy only for 0.3 / 0.04 = 7.5.
    // The shorter one counts.
    EXPECT_NEAR(feed<FuelData>("fuel")->laps_left, 7.5, 0.001);
    state.driving.set({.fuel_stop = {.kind = driving::FuelStopPlan::Kind::stop,
                                     .stop_lap = frame.lap_number + 6,
                                     .energy_to_set = 0.2F}});
    run();
    EXPECT_EQ(feed<PitStrategyData>("pit_strategy")->energy_to_set, 0.2F);
    // The stop is six laps away, and these use 0.24. From 0.3 that leaves 0.06, less than the 0.2
    // that are planned, while 0.6 leaves 0.36.
    frame.session.ve_fraction = 0.6F;
    run();
    EXPECT_EQ(feed<PitStrategyData>("pit_strategy")->energy_to_set, std::nullopt) << "he has it on board";
}

TEST_F(Feeds, a_gap_has_a_trend_from_its_thirtieth_tick) {
    frame.opponents.player_position = 2;
    add_car(7, 1);
    for (int count = 1; count <= 30; ++count) {
        // The gap shrinks evenly by 3.3 ms a tick. Up to the 29th reading nothing is said, and
        // from the thirtieth, after almost a second, there are enough of them to call it closing.
        frame.opponents.gap_to_ahead = 2 - 0.0033F * static_cast<float>(count);
        run();
        EXPECT_EQ(feed<BattleBoxData>("battle_box")->ahead->gap_trend, count < 30 ? "stable" : "closing");
    }
}

TEST_F(Feeds, a_chase_of_tenths_a_lap_has_a_trend_from_the_third_lap) {
    struct Case {
        std::int32_t lap, last_lap_ms;  // of the one behind
        std::string trend;
    };
    // The car in front laps in 100 s. Three tenths faster is closing and four tenths slower is
    // extending, while one tenth is too little. A lap of 130 s is no racing lap and counts for
    // nothing, and neither does any lap before the third, even one that was a second faster.
    for (const Case& each : {Case{3, 99'700, "closing"},
                             {3, 99'900, "stable"},
                             {3, 100'400, "extending"},
                             {3, 130'000, "stable"},
                             {2, 99'000, "stable"}}) {
        frame.opponents = {};
        frame.opponents.player_position = 2;
        // The gap itself stays at 2 s through all 40 ticks, so a trend can only come from the lap
        // times.
        frame.opponents.gap_to_ahead = 2.0F;
        frame.lap_number = each.lap;
        frame.last_lap_time_ms = each.last_lap_ms;
        add_car(7, 1).lap_number = each.lap;
        run(40);
        EXPECT_EQ(feed<BattleBoxData>("battle_box")->ahead->gap_trend, each.trend) << each.last_lap_ms;
    }
}

TEST_F(Feeds, a_car_in_its_box_is_not_ahead_of_the_one_before_it) {
    // The third has 3 s to the leader where the second has 5 s, so its interval would be -2 s.
    // None is told instead.
    for (const auto& [place, behind] : {std::pair(1, 0), {2, 5000}, {3, 3000}})
        add_car(place, place).delta_to_leader_ms = behind;
    run();
    const auto rows = feed<TimingTowerData>("timing_tower")->entries;
    EXPECT_EQ(rows.at(1).gap_ms, 5000);
    EXPECT_EQ(rows.at(2).gap_ms, std::nullopt);
}

TEST_F(Feeds, an_event_that_stays_in_the_games_list_is_one_row) {
    frame.broadcast_events.push_back(
        {.event_type = telemetry::BroadcastEventType::Penalty, .time_ms = 3'725'000});
    // The game repeats the same event in each of the hundred ticks, and it has to be recognized.
    // 3725 s are one hour, two minutes and five seconds.
    run(100);
    const auto rows = *feed<std::vector<RaceEvent>>("race_events");
    ASSERT_EQ(rows.size(), 1U);
    EXPECT_EQ(rows[0].event_type, RaceEventKind::penalty);
    EXPECT_EQ(rows[0].priority + " " + rows[0].timestamp, "high 01:02:05");
}

TEST_F(Feeds, who_slows_down_for_the_pits_was_not_overtaken) {
    using enum telemetry::BroadcastEventType;
    const auto report = [&](telemetry::BroadcastEventType type, std::int32_t car, const char* driver,
                            std::optional<std::string> passed = {}) {
        frame.broadcast_events.push_back({.event_type = type,
                                          .time_ms = 1000 * car,
                                          .car_index = car,
                                          .driver_name = driver,
                                          .driver2_name = std::move(passed)});
        // Returns how many rows there are after the new event has had 20 ticks. Old events stay in
        // the frame, as a game's list would have them.
        run(20);
        return feed<std::vector<RaceEvent>>("race_events")->size();
    };
    std::int32_t id = 0;
    // Two drivers are called Bob, cars 2 and 6. The pass names only "Bob", so it takes more than
    // the name to know which of them was passed.
    for (const char* name : {"Ann", "Bob", "Cem", "Dan", "Eve", "Bob"}) {
        ++id;
        Car& car = add_car(id, id);
        car.name = name;
        car.car_number = fmt::to_string(id);
    }
    report(Overtake, 1, "Ann", "Bob");
    report(Overtake, 3, "Cem", "Dan");
    EXPECT_EQ(report(PitEntry, 6, "Bob"), 3U) << "it is the other one of that name";
    // Car 2 goes into the pits, and the count stays at 3: its pit entry is added and the pass on
    // it is taken back. The entry of car 6 left that pass alone. Of the two passes only the one by
    // Cem remains, as the oldest row.
    EXPECT_EQ(report(PitEntry, 2, "Bob"), 3U);
    const auto rows = *feed<std::vector<RaceEvent>>("race_events");
    EXPECT_EQ(rows[0].event_type, RaceEventKind::pit_entry);
    EXPECT_EQ(rows[2].driver1, "Cem");
}

TEST_F(Feeds, a_car_that_stands_on_the_track_is_told_once) {
    add_car(1, 1).speed = 0;
    add_car(2, 2).speed = 0;
    cars()[1].pit_status = CarLocation::InPitBox;
    // Neither car has moved since it was first seen, so 6.6 s of standing still say nothing.
    run(200);  // on the grid
    cars()[0].speed = cars()[1].speed = 100;
    run();
    cars()[0].speed = cars()[1].speed = 0;
    // 150 ticks are 4.95 s, too short to be called stopped. With 200 more it is 11.55 s and car 1
    // is reported, but car 2 is not, as it stands in its box.
    run(150);
    EXPECT_FALSE(feed<std::vector<RaceEvent>>("race_events"));
    run(200);
    const auto rows = *feed<std::vector<RaceEvent>>("race_events");
    ASSERT_EQ(rows.size(), 1U);
    EXPECT_EQ(rows[0].driver1, "Driver 1");
    EXPECT_EQ(rows[0].timestamp, "") << "the game has told no time";
    frame.session.session_type = telemetry::session_type::race;
    // The race is over for the leader and not for all, so a car on the track is still worth a mark
    // in the tower.
    frame.session.session_phase = telemetry::session_phase::over;  // the others still come home
    run();
    EXPECT_TRUE(feed<TimingTowerData>("timing_tower")->entries[0].stopped);
}

TEST_F(Feeds, the_cameras_hear_of_a_stopped_car_whose_crash_the_game_has_not_told) {
    using telemetry::BroadcastEventType;
    for (const std::int32_t id : {1, 2}) add_car(id, id).speed = 100;
    frame.session.session_elapsed_ms = 60'000;
    run();
    // The game tells the accident of car 1 and nothing of car 2, and both stand from now on. The
    // feed has to add an accident for car 2, and must not add a second one for car 1.
    frame.broadcast_events = {
        {.event_type = BroadcastEventType::Accident, .time_ms = 55'000, .car_index = 1}};
    cars()[0].speed = cars()[1].speed = 0;
    run(350);
    const auto events = *feed<std::vector<telemetry::BroadcastEvent>>("broadcast_events");
    std::vector<std::int32_t> crashed;
    for (const telemetry::BroadcastEvent& event : events)
        if (event.event_type == BroadcastEventType::Accident) crashed.push_back(event.car_index);
    EXPECT_EQ(crashed, (std::vector{1, 2}));
}

TEST_F(Feeds, a_stint_begins_with_fresh_tires_where_the_game_tells_no_pits) {
    using Laps = std::optional<std::int32_t>;  // none: nobody has seen its begin
    // The wear grows from 4 to 5, which does not tell when the stint began, so the laps stay
    // unknown. The drop to 0 on lap 5 can only be a new set, and from there it counts 0 and then
    // 1.
    for (const auto& [lap, wear, laps] :
         {std::tuple(3, 4.F, Laps()), {4, 5.F, Laps()}, {5, 0.F, Laps(0)}, {6, 1.F, Laps(1)}}) {
        frame.lap_number = lap;
        frame.tyre_wear = telemetry::Wheels{wear, wear, wear, wear};
        run(10);
        EXPECT_EQ(feed<StintData>("stint")->laps, laps);
    }
}

TEST_F(Feeds, a_blue_flag_needs_two_ticks_in_a_row) {
    add_car(1, 1).lap_number = 6;
    add_car(2, 2).lap_number = 5;
    cars()[1].lap_distance = 0.5F;
    // Car 1 is a full lap ahead and comes up behind car 2. At 0.49 it is 0.01 of a lap away and
    // close, at 0.48 it is not. The single close tick in the third round raises no flag, because
    // the round before broke the row.
    for (const auto& [close, flag] : {std::pair(true, false), {false, false}, {true, false}, {true, true}}) {
        cars()[0].lap_distance = close ? 0.49F : 0.48F;
        run();
        EXPECT_EQ(feed<TimingTowerData>("timing_tower")->entries.at(1).blue_flag, flag);
    }
}

TEST_F(Feeds, the_safety_car_reports_who_was_too_fast_for_long_enough) {
    safety_car.lock()->start_vsc({60, 5, 1000}, 0);
    add_car(12, 1);
    // 70 for 20 ticks lasts only 660 ms, and 65.9 for 40 ticks brings no report either. Each round
    // ends with a tick at 60, which closes what was going on. The check at the top of a round is
    // for the ones before it.
    for (const auto& [speed, ticks] : {std::pair(70.F, 20), {65.9F, 40}, {70.F, 40}}) {
        EXPECT_TRUE(events.empty());
        cars()[0].speed = speed;
        run(ticks);
        cars()[0].speed = 60;
        run();
    }
    ASSERT_EQ(events.size(), 1U);
    const auto told = from_json<VscViolation>(events[0]).value();
    // The car with id 12 has the number 112 and was 10 above the 60 given at the start. Forty
    // ticks have 39 steps between them, and 39 times 33 ms are 1287 ms.
    EXPECT_EQ(std::tuple(told.car_number, told.speed_over_kmh, told.time_over_ms),
              std::tuple("112", 10, 1287U));
}

TEST_F(Feeds, nobody_is_too_fast_while_he_may_still_slow_down) {
    const auto now = clock.wall_now().time_since_epoch();
    safety_car.lock()->start_vsc({}, std::chrono::duration_cast<std::chrono::milliseconds>(now).count());
    add_car(12, 1);
    // Counts what is on the list after so many more ticks. A violation gets there when the car has
    // slowed down again, so one that goes on is not seen yet.
    const auto violations_after = [&](int ticks) {
        run(ticks);
        return safety_car.lock()->status().violations.size();
    };
    cars()[0].speed = 200;
    EXPECT_EQ(violations_after(300), 0U);  // 9.9 s
    cars()[0].speed = 50;
    EXPECT_EQ(violations_after(10), 0U);
    // By now more than ten seconds have passed since the start, 310 ticks of 33 ms, and the same
    // speed that was let pass before is measured. The tick at 50 ends it and puts it on the list.
    cars()[0].speed = 200;
    EXPECT_EQ(violations_after(40), 0U);
    cars()[0].speed = 50;
    EXPECT_EQ(violations_after(1), 1U);
}

TEST_F(Feeds, the_safety_car_measures_nobody_while_the_game_is_away) {
    safety_car.lock()->start_vsc({}, 0);
    add_car(12, 1).speed = 90;
    run(60);
    // No tick comes for 25 s. Only the 60 ticks before may count, just under 2 s. With the pause
    // the car would have been too fast for about 27 s.
    clock.advance(std::chrono::seconds(25));
    run();
    cars()[0].speed = 40;
    run();
    const auto violations = safety_car.lock()->status().violations;
    ASSERT_EQ(violations.size(), 1U);
    EXPECT_LT(violations[0].time_over_ms, 2000U);
}

TEST_F(Feeds, another_session_stops_the_safety_car_and_names_who_was_still_too_fast) {
    int stopped = 0;
    hooks.safety_car_stopped = [&] { ++stopped; };
    safety_car.lock()->start_vsc({}, 0);
    add_car(12, 1).speed = 90;
    frame.signs.session = 1;
    run(40);
    EXPECT_EQ(stopped, 0);
    // The session ends while the car still does 90. Its violation must be closed and named before
    // the list is left behind, otherwise it would be lost, as the car never slowed down.
    frame.signs.session = 2;
    run(2);
    EXPECT_EQ(stopped, 1);
    EXPECT_EQ(safety_car.lock()->status().violations.at(0).driver_name, "Driver 12");
    // The first start comes in the new session and finds an empty list. The one after it is in the
    // same session and still finds the violation that stop_vsc closed in between, so a restart
    // alone does not clear the list.
    for (const std::size_t listed : {0U, 1U}) {
        safety_car.lock()->start_vsc({}, 0);
        EXPECT_EQ(safety_car.lock()->status().violations.size(), listed) << "only those of this session";
        run(40);
        safety_car.lock()->stop_vsc(INT32_MAX);
    }
}

TEST_F(Feeds, a_safety_car_of_the_last_run_holds_for_its_session_alone) {
    const auto now_ms =
        std::chrono::duration_cast<std::chrono::milliseconds>(clock.wall_now().time_since_epoch()).count();
    frame.session.session_elapsed_ms = 600'000.0F;
    // The safety car began five minutes ago and the session is ten minutes old, so the one lies
    // within the other and goes on.
    safety_car.lock()->resume_vsc({.active = true, .started_at_ms = now_ms - 300'000});
    run(2);
    EXPECT_TRUE(safety_car.lock()->status().active);
}

TEST_F(Feeds, a_safety_car_of_the_last_run_ends_when_another_session_has_begun) {
    const auto now_ms =
        std::chrono::duration_cast<std::chrono::milliseconds>(clock.wall_now().time_since_epoch()).count();
    frame.session.session_elapsed_ms = 600'000.0F;
    // Fifteen minutes ago is before this session began, which is only ten minutes old. The safety
    // car was for another one and is ended within two ticks.
    safety_car.lock()->resume_vsc({.active = true, .started_at_ms = now_ms - 900'000});
    run(2);
    EXPECT_FALSE(safety_car.lock()->status().active);
}

TEST_F(Feeds, a_race_by_time_progresses_where_the_game_tells_its_clock) {
    frame.session.time_remaining_ms = 1'800'000;
    // Ten minutes are done and thirty are left, so it is 10 of 40, or a quarter. Without the
    // elapsed time the total is not known, and no fraction is told.
    for (const auto& [elapsed_ms, fraction] :
         {std::pair(std::optional(600'000.0F), std::optional(0.25F)), {std::nullopt, std::nullopt}}) {
        frame.session.session_elapsed_ms = elapsed_ms;
        run();
        EXPECT_EQ(feed<RaceProgressData>("race_progress")->fraction, fraction);
    }
}

TEST_F(Feeds, a_game_that_has_closed_has_no_weather) {
    // A rain of 0 with nothing else beside it cannot be told from a frame that was never filled,
    // so it counts as no weather. A rain of 2 alone is enough to have some.
    frame.session.rain_intensity = 0;  // which is all that it leaves behind
    run();
    EXPECT_FALSE(feed<WeatherData>("weather_conditions"));
    frame.session.rain_intensity = 2;
    run();
    EXPECT_TRUE(feed<WeatherData>("weather_conditions"));
}

TEST_F(Feeds, the_way_to_the_start_is_not_part_of_the_race) {
    frame.session.time_remaining_ms = 900'000;
    for (const auto& [phase, elapsed_ms] : {std::pair(telemetry::session_phase::starting, 300'000.0F),
                                            {telemetry::session_phase::running, 400'000.0F}}) {
        frame.session.session_phase = phase;
        frame.session.session_elapsed_ms = elapsed_ms;
        run();
    }
    // The race went green at 300 s. Since then 100 s have passed and 900 are left, a tenth of
    // 1000. Counted from the session's start it would be 400 of 1300.
    EXPECT_EQ(feed<RaceProgressData>("race_progress")->fraction, 0.1F);
}

TEST_F(Feeds, the_radar_goes_by_the_way_that_the_car_drives_and_the_games_axes) {
    // Two cars stand in the same near spot, one that is not active and one in its box. Neither may
    // be shown, so the first car in the list has to be car 1.
    Car& gone = add_car(2, 2);
    gone.world_position = {1, 0, 12};
    gone.is_active = false;
    Car& parked = add_car(3, 3);
    parked.world_position = {1, 0, 12};
    parked.pit_status = CarLocation::InPitBox;
    add_car(1, 1).world_position = {3, 0, 12};
    // The driver moves from z = 8 to 10, and that gives his heading without any angle from the
    // game. Car 1 is at z = 12, so 2 m ahead. Its x of 3 is to the right in Le Mans Ultimate and
    // to the left in Assetto Corsa Competizione, whose axis runs the other way.
    for (const auto& [game, right] : {std::pair(GameKind::LMU, 3.F), {GameKind::ACC, -3.F}}) {
        tick.game = game;
        for (const float z : {8.F, 10.F}) {
            frame.player_world_position = {0, 0, z};
            run();
        }
        const RadarCar car = feed<ProximityRadarData>("proximity_radar")->cars.at(0);
        EXPECT_EQ(std::pair(car.right_m, car.ahead_m), std::pair(right, 2.F));
    }
}

TEST_F(Feeds, nobody_gains_or_loses_on_a_lap_in_the_pits) {
    frame.delta_to_best_ms = 55'000;
    for (const bool is_in : {false, true}) {
        frame.is_in_pit = frame.is_in_pit_lane = is_in;
        // The game still tells a delta of 55 s in the pits, which is the time of the stop and no
        // driving. It is hidden there, and shown when the car is on the track.
        run();
        EXPECT_EQ(feed<LiveDeltaData>("delta").has_value(), !is_in);
    }
}

// A race's may count from the green light, long before the line, and one out of the garage from there.
TEST_F(Feeds, a_lap_that_does_not_begin_at_the_line_is_compared_with_none) {
    std::vector<coaching::ReferenceTrace::Sample> lap;
    // A lap of 5000 m at an even 180 km/h, which is 50 m/s, so any distance is easily turned into
    // the time of the best lap: 1000 m are 20 s.
    for (float metres = 0; metres < 5000; metres += 10) lap.push_back({.distance = metres, .speed = 180});
    driving::LiveTrack track = *state.live_track.get();
    track.references.trace =
        std::make_shared<const coaching::ReferenceTrace>(*coaching::ReferenceTrace::of_samples(lap, 5000, 1));
    state.live_track.set(track);
    frame.distance = 1000;
    frame.current_lap_time_ms = 38'000;
    // On the first lap of a race the clock does not start at the line, so its 38 s cannot be
    // compared with the 20 s of the trace. The second lap can. The pages ask delta_ms and must get
    // the same answer.
    for (const int number : {1, 2}) {
        frame.lap_number = number;
        run();
        EXPECT_EQ(feed<LiveDeltaData>("delta").has_value(), number > 1);
        EXPECT_EQ(builder.delta_ms().has_value(), number > 1) << "for the pages";
    }
    frame.session.session_type = telemetry::session_type::practice;
    for (const auto phase : {telemetry::LapPhase::OutLap, telemetry::LapPhase::HotLap}) {
        tick.phase = phase;
        run();
        EXPECT_EQ(feed<LiveDeltaData>("delta").has_value(), phase == telemetry::LapPhase::HotLap);
    }
    frame.delta_to_best_ms = 0;
    run();
    EXPECT_TRUE(feed<LiveDeltaData>("delta"))
        << "the game has no lap of this session, but he has one of another";

    frame.speed = 180;  // 50 m/s, as on the best lap
    // The clock starts again when the car still has metres to go, and shows 2.0 s as the distance
    // returns to 0. At 1000 m it has 22 s. Less those 2 s it is 20 s, just as on the best lap, so
    // the delta is near 0 and not two seconds.
    for (const auto& [distance, ms] : {std::pair(4980.F, 1'500), {0.F, 2'000}, {1000.F, 22'000}}) {
        frame.distance = distance;
        frame.current_lap_time_ms = ms;
        run();
    }
    EXPECT_NEAR(feed<LiveDeltaData>("delta")->delta_ms, 0, 20)
        << "its clock began anew before the distance did";
}

TEST_F(Feeds, a_brake_point_holds_for_who_is_as_fast_as_on_his_best_lap) {
    std::vector<coaching::ReferenceTrace::Sample> lap;
    for (float metres = 0; metres < 5000; metres += 10) lap.push_back({.distance = metres, .speed = 240});
    driving::LiveTrack track = *state.live_track.get();
    track.references.trace =
        std::make_shared<const coaching::ReferenceTrace>(*coaching::ReferenceTrace::of_samples(lap, 5000, 1));
    track.references.brake_points.points = {{.distance = 125}, {.distance = 900}};
    state.live_track.set(track);
    frame.distance = 25;
    // At 230 he is about as fast as the 240 of his best lap, and the point at 125 m is 100 m away.
    // At 120 he need not brake there, so it is passed over for the one at 900 m.
    for (const auto& [speed, ahead] : {std::pair(230.F, 100.F), {120.F, 875.F}}) {
        frame.speed = speed;
        run();
        EXPECT_EQ(feed<BrakePointData>("brake_point_marker")->distance_m, ahead) << speed;
    }
    frame.distance = 4800;
    run();
    // The remaining 200 m of the lap and the first 125 m of the next are 325 m. The 5000 m come
    // from the reference trace, as the frame has no length.
    EXPECT_EQ(feed<BrakePointData>("brake_point_marker")->distance_m, 325) << "Forza tells no lap's length";
}

TEST_F(Feeds, an_apex_has_no_figures_of_another_car) {
    driving::LiveTrack track = *state.live_track.get();
    track.corners = std::make_shared<const driving::CornerList>(driving::CornerList{
        "spa",
        {{.corner_name = "La Source", .distance_apex = 300, .typical_apex_speed = 62, .gear_at_apex = 2}}});
    const auto shown = [&] {
        state.live_track.set(track);
        run();
        const CornerApproachData next = *feed<CornerApproachData>("corner_approach");
        return std::tuple(next.name, next.apex_speed.value_or(0), next.gear.value_or(0));
    };
    // Until he has driven a lap, the speed and gear that are typical for the corner may come from
    // another car, so only the name is told.
    EXPECT_EQ(shown(), std::tuple("La Source", 0, 0)) << "he has no lap yet";
    // The list of gears is empty and still does its work: it is there, and that alone says that
    // the figures are his own.
    track.references.gears =
        std::make_shared<const driving::LapGears>(std::span<const telemetry::TelemetryData>());
    EXPECT_EQ(shown(), std::tuple("La Source", 62, 2));
}

TEST_F(Feeds, the_delta_says_in_which_piece_of_the_lap_the_time_went) {
    for (const auto& [fraction, ms] : {std::pair(0.01F, 100), {0.1F, 400}, {0.15F, 300}}) {
        frame.normalized_position = fraction;
        frame.delta_to_best_ms = ms;
        run();
    }
    // Each point is the change within its piece of the lap and not the delta itself. From 100 to
    // 400 ms he lost 0.3 s, and from 400 to 300 ms he won 0.1 s back. Three readings therefore
    // give two points.
    const auto points = feed<LiveDeltaData>("delta")->points;
    ASSERT_EQ(points.size(), 2U);
    EXPECT_NEAR(points[0].y, 0.3, 1e-5);
    EXPECT_NEAR(points[1].y, -0.1, 1e-5);
}

TEST_F(Feeds, a_stop_is_timed_from_pit_entry_to_the_track) {
    add_car(1, 1);
    // The car is first seen in its box, so nobody knows when it came in, and leaving it makes no
    // stop. The second visit begins in the pit lane and is complete: 100 ticks of 33 ms are 3.3 s.
    for (const CarLocation place :
         {CarLocation::InPitBox, CarLocation::OnTrack, CarLocation::InPitLane, CarLocation::OnTrack}) {
        cars()[0].pit_status = place;
        run(100);
    }
    const auto stops = feed<PitTrackerData>("pit_tracker")->recent;
    ASSERT_EQ(stops.size(), 1U);
    EXPECT_NEAR(*stops[0].lane_ms, 3300, 1);
}

TEST_F(Feeds, a_flashback_out_of_the_pits_takes_the_stop_back) {
    add_car(1, 1);
    // Four laps are driven, and the loop leaves the counter at 5, the lap on which he goes into
    // the pits.
    for (frame.lap_number = 1; frame.lap_number < 5; ++frame.lap_number) run(10);
    for (const bool in_pits : {true, false}) {
        frame.is_in_pit = frame.is_in_pit_lane = in_pits;
        cars()[0].pit_status = in_pits ? CarLocation::InPitBox : CarLocation::OnTrack;
        frame.current_lap_time_ms = in_pits ? 80'000 : 75'000;
        // The counter goes up only in the second round, and the lap time falls from 80 s to 75 s
        // with it. The stint had begun anew with 0 laps. After the flashback it has its 4 laps
        // back, and the stop is gone from the tracker too.
        frame.signs.times_gone_back += !in_pits;
        run(10);
        EXPECT_EQ(feed<StintData>("stint")->laps, in_pits ? 0 : 4);
    }
    EXPECT_TRUE(feed<PitTrackerData>("pit_tracker")->recent.empty());
}

TEST_F(Feeds, the_last_lap_is_known_where_one_follows_when_the_time_is_up) {
    Car& leader = add_car(1, 1);
    frame.session.session_type = telemetry::session_type::race;
    frame.session.laps_after_zero = 1;
    const auto to_begin = [&](float left_ms, std::int32_t lap) {
        frame.session.time_remaining_ms = left_ms;
        leader.lap_number = lap;
        run();
        return feed<RaceProgressData>("race_progress")->laps_to_begin;
    };
    // The time was already up in the first tick, so the lap on which that happened was not seen.
    // It takes a tick with time left to know it: zero is then reached on lap 7, one more lap
    // begins, and on lap 8 there is none to come.
    EXPECT_FALSE(to_begin(0, 7)) << "he may be on any of them";
    EXPECT_TRUE(to_begin(10'000, 7));
    EXPECT_EQ(to_begin(0, 7), 1);
    EXPECT_EQ(to_begin(0, 8), 0);
}

TEST_F(Feeds, two_of_one_name_are_told_apart_by_their_numbers) {
    // Ids 1 and 2 share a name and have the numbers 101 and 102. Where a name is unique, like the
    // third, no number is added.
    for (const std::int32_t id : {1, 2, 3}) add_car(id, id).name = id == 3 ? "Bea" : "Ann";
    frame.broadcast_events = {{.event_type = telemetry::BroadcastEventType::Overtake,
                               .time_ms = 1000,
                               .car_index = 1,
                               .driver_name = "Ann",
                               .driver2_name = "Ann"}};
    for (const CarLocation place : {CarLocation::OnTrack, CarLocation::InPitLane, CarLocation::OnTrack}) {
        // All three go into the pit lane and out in the same ticks, so the stops can only be told
        // apart by the car. They are listed with the last one first.
        for (Car& car : cars()) car.pit_status = place;
        run();
    }
    const RaceEvent pass = feed<std::vector<RaceEvent>>("race_events")->front();
    EXPECT_EQ(*pass.driver1 + " passed " + *pass.driver2, "Ann #101 passed Ann #102");
    const PitTrackerData pits = *feed<PitTrackerData>("pit_tracker");
    std::vector<std::string> stops;
    for (const PitStopRow& stop : pits.recent) stops.push_back(stop.name);
    EXPECT_EQ(stops, (std::vector<std::string>{"Bea", "Ann #102", "Ann #101"}));
}

TEST_F(Feeds, the_race_is_over_when_the_winner_is_home) {
    add_car(1, 1).last_lap_time_ms = 100'000;
    // With laps of 100 s, 250 s leave time to begin two more after this one, and 50 s leave time
    // for none.
    for (const auto& [left_ms, laps] : {std::pair(250'000.F, 2), {50'000.F, 0}}) {
        frame.session.time_remaining_ms = left_ms;
        run();
        EXPECT_EQ(feed<RaceProgressData>("race_progress")->laps_to_begin, laps);
    }
    frame.session.time_remaining_ms.reset();  // as ACC does when it is up
    frame.session.session_phase = telemetry::session_phase::over;
    run();
    // The time is no longer told, but the phase says that it is up. No further lap begins, and yet
    // the race goes on until the leader has crossed the line.
    EXPECT_EQ(feed<RaceProgressData>("race_progress")->laps_to_begin, 0);
    EXPECT_FALSE(feed<RaceProgressData>("race_progress")->is_over);
    cars()[0].has_finished = true;
    run();
    EXPECT_TRUE(feed<RaceProgressData>("race_progress")->is_over);
    // A program that is started behind the flag has seen nobody finish.
    cars()[0].has_finished.reset();
    frame.session.session_phase = telemetry::session_phase::after_session;
    run();
    EXPECT_TRUE(feed<RaceProgressData>("race_progress")->is_over);
}

TEST_F(Feeds, who_has_given_up_stays_in_the_leaderboard) {
    for (const std::int32_t id : {1, 2, 3}) add_car(id, id);
    run();
    cars().erase(cars().begin() + 1);
    // The game closes the hole at once and makes car 3 the second. For the first second nobody is
    // missed, since a car may drop out of the list and return. About ten seconds later he is
    // listed at the end, as out.
    cars()[1].race_position = 2;
    const auto shown = [&] {
        std::vector<std::string> rows;
        const auto tower = *feed<TimingTowerData>("timing_tower");
        for (const TimingTowerEntry& row : tower.entries)
            rows.push_back(fmt::format("{} {}{}", row.position, row.name, row.is_out ? " out" : ""));
        return rows;
    };
    run(30);
    EXPECT_EQ(shown().size(), 2U) << "he may come back";
    run(300);
    const std::vector<std::string> after = shown();
    ASSERT_EQ(after.size(), 3U);
    EXPECT_TRUE(after[2].starts_with("3 ") && after[2].ends_with(" out")) << after[2];
    const TimingTowerEntry gone = feed<TimingTowerData>("timing_tower")->entries[2];
    // He returns under a new id, and name and number tell that it is he. His row as out must go
    // then, or the tower would have four.
    Car& back = add_car(9, 3);
    back.name = gone.name;
    back.car_number = gone.car_number;
    run();
    EXPECT_EQ(shown().size(), 3U) << "he has rejoined";
}

TEST_F(Feeds, a_car_is_told_as_stopped_until_it_drives_on) {
    frame.session.session_type = telemetry::session_type::race;
    frame.session.session_phase = telemetry::session_phase::running;
    for (const std::int32_t id : {1, 2}) add_car(id, id);
    const auto told = [&](float speed, int ticks) {
        // The event is looked for at the front, where the newest is. It comes while the car stands
        // and is taken back when it drives on, so the list does not keep a car as stopped that is
        // racing again.
        cars()[0].speed = speed;
        run(ticks);
        const auto events = feed<std::vector<RaceEvent>>("race_events");
        return events && events->front().event_type == RaceEventKind::stopped;
    };
    EXPECT_FALSE(told(150, 30));
    EXPECT_TRUE(told(0, 600));
    EXPECT_FALSE(told(150, 30));
}

// The first has broken down before, and the last does not get going again.
TEST_F(Feeds, who_stands_behind_a_red_flag_has_not_broken_down) {
    frame.session.session_type = telemetry::session_type::race;
    frame.session.session_phase = telemetry::session_phase::running;
    for (std::int32_t id = 1; id <= 9; ++id) add_car(id, id);
    const auto stopped = [&](float speed, int ticks) {
        // Car 1 never moves. Car 9 moves with the others until it has once stood, and from then on
        // it stays at 0, because its own last speed is asked before the new one is set.
        for (Car& car : cars()) car.speed = car.id == 1 || (car.id == 9 && cars()[8].speed == 0) ? 0 : speed;
        run(ticks);
        const auto tower = *feed<TimingTowerData>("timing_tower");
        std::vector<std::int32_t> ids;
        for (const TimingTowerEntry& entry : tower.entries)
            if (entry.stopped) ids.push_back(entry.id);
        return ids;
    };
    run(30);
    EXPECT_EQ(stopped(150, 600), std::vector{1});
    // Three cars stand and the rest creep at 45, and then all stand. So many at once are taken for
    // a stopped race, and car 1 remains the only one that is marked, as it had broken down before.
    for (Car& car : cars()) car.speed = car.id < 4 ? 0 : 45;
    run(300);  // they come to rest one after the other
    EXPECT_EQ(stopped(0, 600), std::vector{1});
    EXPECT_EQ(feed<std::vector<RaceEvent>>("race_events")->size(), 1U);
    // When the others drive off at 150, car 9 is left behind. Only now does its standing mean
    // something, and it gets the second event.
    EXPECT_EQ(stopped(150, 600), (std::vector{1, 9}));
    EXPECT_EQ(feed<std::vector<RaceEvent>>("race_events")->size(), 2U);
}

TEST_F(Feeds, the_leaderboard_marks_whom_the_stewards_have_disqualified) {
    hooks.commentary = [](const Moment&, const Memory&) { return std::set{2}; };
    for (const std::int32_t id : {1, 2, 3}) add_car(id, id);
    run(2);
    const auto tower = *feed<TimingTowerData>("timing_tower");
    for (const TimingTowerEntry& row : tower.entries) EXPECT_EQ(row.is_disqualified, row.id == 2) << row.id;
}

TEST_F(Feeds, passes_are_for_the_places_that_the_disqualified_leave) {
    hooks.commentary = [](const Moment&, const Memory&) { return std::set{1}; };
    for (const std::int32_t id : {1, 2, 3}) add_car(id, id);
    run(2);
    const auto pass = [&](std::int32_t by, std::int32_t of, std::int32_t to) {
        // The game counts the disqualified car as well, so a pass into place 2 is told as 3 to 2.
        // The places are written into the event as the game would do it.
        telemetry::BroadcastEvent& event = frame.broadcast_events.emplace_back();
        event.event_type = telemetry::BroadcastEventType::Overtake;
        event.car_index = by;
        event.driver2_name = "Driver " + std::to_string(of);
        event.places = {to + 1, to};
    };
    pass(3, 2, 2);
    pass(3, 1, 1);
    run();
    const auto events = *feed<std::vector<RaceEvent>>("race_events");
    // The pass on car 2 becomes P2→P1, one place better, because car 1 is out of the order. The
    // pass on car 1 itself was for no place and gives no event.
    ASSERT_EQ(events.size(), 1U) << "nobody races against him";
    EXPECT_EQ(events[0].detail, "P2→P1");
}

TEST_F(Feeds, who_stands_on_the_track_fights_nobody_and_is_out_once_he_is_gone) {
    tick.spectator = true;
    frame.session.session_type = telemetry::session_type::race;
    frame.session.session_phase = telemetry::session_phase::running;
    frame.opponents.focused_car_id = 2;
    for (const std::int32_t id : {1, 2, 3, 4}) {
        Car& car = add_car(id, id);
        car.speed = 150;
        car.delta_to_leader_ms = (id - 1) * 300;
    }
    run();
    EXPECT_TRUE(feed<BattleBoxData>("battle_box")->behind);
    cars()[1].speed = 0;
    run();
    const auto gaps = [&] {
        std::vector<bool> told;
        const auto tower = *feed<TimingTowerData>("timing_tower");
        for (const TimingTowerEntry& row : tower.entries) told.push_back(row.gap_ms.has_value());
        return told;
    };
    // Car 2 has no gap since it stands, and car 3 none since the car in front of it stands. The
    // fourth has one to the third, as both are driving. The first never has any.
    EXPECT_EQ(gaps(), (std::vector{false, false, false, true}));
    EXPECT_FALSE(feed<BattleBoxData>("battle_box")->ahead || feed<BattleBoxData>("battle_box")->behind);
    frame.opponents.focused_car_id = 3;
    // The focus is now on the third. Car 2 stands before it and the leader is in his box, so there
    // is nobody on the track ahead whom it could fight.
    cars()[0].speed = 0;
    cars()[0].pit_status = telemetry::CarLocation::InPitBox;
    run();
    EXPECT_FALSE(feed<BattleBoxData>("battle_box")->ahead) << "while the leader changes tires";
    // A car that stood on the track before it vanished is listed as out in the very next tick. One
    // that was driving gets some seconds in which it may come back.
    cars().erase(cars().begin() + 1);
    run();
    const auto rows = feed<TimingTowerData>("timing_tower")->entries;
    ASSERT_EQ(rows.size(), 4U);
    EXPECT_TRUE(rows[3].is_out && rows[3].name == "Driver 2");
}

// As in Assetto Corsa Competizione, until its broadcast speaks
TEST_F(Feeds, nobody_is_out_who_was_listed_before_the_game_told_that_the_race_waits) {
    frame.opponents.player_position = 1;
    frame.opponents.player_name = "Elif Eriksen";
    frame.session.session_phase = telemetry::session_phase::running;
    run();
    // The running phase came first and was wrong, and within it the driver was listed alone. What
    // was remembered then must not turn into a row of a car that has retired, neither for him nor
    // for car 2, when the grid fills and empties again.
    frame.session.session_phase = telemetry::session_phase::formation_lap;
    add_car(2, 2);
    run(400);
    EXPECT_EQ(feed<TimingTowerData>("timing_tower")->entries.size(), 2U);
    cars().clear();
    run(400);
    EXPECT_EQ(feed<TimingTowerData>("timing_tower")->entries.size(), 1U)
        << "who leaves the grid is not listed";
}

TEST_F(Feeds, who_comes_back_with_the_id_of_another_is_still_himself) {
    for (const std::int32_t id : {1, 2, 3}) add_car(id, id);
    run();
    cars().resize(1);
    // Both cars have been away for 13 s and are listed as out by now.
    run(400);
    // Car 3 returns with the id that car 2 had. Name and number decide, so the row of Driver 3 is
    // the one that comes alive, and Driver 2 stays out.
    Car& back = add_car(2, 2);
    back.name = "Driver 3";
    back.car_number = "103";
    run();
    const auto rows = feed<TimingTowerData>("timing_tower")->entries;
    ASSERT_EQ(rows.size(), 3U);
    EXPECT_TRUE(rows[2].is_out && rows[2].name != rows[1].name) << rows[2].name;
}

TEST_F(Feeds, nobody_is_expected_in_the_pits_on_the_last_two_laps) {
    add_car(1, 1).best_lap_time_ms = 100'000;
    frame.session.session_elapsed_ms = 700'000;
    frame.session.pit_window_start_seconds = 600;
    frame.session.pit_window_end_seconds = 1200;
    const auto expected = [&] {
        run();
        return feed<PitTrackerData>("pit_tracker")->predicted.size();
    };
    // At 100 s a lap, 250 s are more than two laps and a stop still makes sense. With 150 s or 50
    // s it does not, though the window is open at 700 s and would be until 1200.
    for (const auto& [left_ms, cars_expected] : {std::pair(250'000.F, 1U), {150'000.F, 0U}, {50'000.F, 0U}}) {
        frame.session.time_remaining_ms = left_ms;
        EXPECT_EQ(expected(), cars_expected);
    }
    frame.session.time_remaining_ms.reset();
    frame.session.total_race_laps = 5;
    // The same rule for a race by laps: on lap 3 of 5 two more follow, while laps 4 and 5 are the
    // last two.
    for (const auto& [lap, cars_expected] : {std::pair(3, 1U), {4, 0U}, {5, 0U}}) {
        cars()[0].lap_number = lap;
        EXPECT_EQ(expected(), cars_expected);
    }
}

TEST_F(Feeds, who_has_stopped_before_the_pit_window_is_expected_in_it) {
    frame.session.pit_window_start_seconds = 600;
    frame.session.pit_window_end_seconds = 1200;
    frame.session.time_remaining_ms = 1'000'000.F;
    add_car(1, 1);
    const auto expected_after_stop_at = [&](float second) {
        frame.session.session_elapsed_ms = second * 1000;
        for (const CarLocation place : {CarLocation::OnTrack, CarLocation::InPitLane, CarLocation::OnTrack}) {
            cars()[0].pit_status = place;
            run();
        }
        // The look is always taken inside the window, at 700 s or later. Only the time of the stop
        // itself differs: the one at 100 s does not fulfil the duty, and the one at 800 s does.
        frame.session.session_elapsed_ms = std::max(second * 1000, 700'000.F);
        run();
        return feed<PitTrackerData>("pit_tracker")->predicted.size();
    };
    EXPECT_EQ(expected_after_stop_at(100), 1U);
    EXPECT_EQ(expected_after_stop_at(800), 0U);
}

TEST_F(Feeds, a_stint_has_a_usual_length_once_a_quarter_of_the_field_has_stopped) {
    for (const std::int32_t id : {1, 2, 3, 4, 5, 6, 7, 8}) add_car(id, id).pit_status = CarLocation::OnTrack;
    run();
    const auto expected_after_stop_of = [&](std::size_t car) {
        for (const CarLocation place : {CarLocation::InPitLane, CarLocation::OnTrack}) {
            cars()[car].pit_status = place;
            run();
        }
        return feed<PitTrackerData>("pit_tracker")->predicted.size();
    };
    for (Car& car : cars()) car.lap_number = 1;
    // One of eight has stopped, on the first lap, and that tells nothing of how long a stint
    // lasts.
    EXPECT_EQ(expected_after_stop_of(7), 0U) << "his nose is repaired";
    for (Car& car : cars()) car.lap_number = 9;
    // With the second of eight cars a quarter has stopped. All are on lap 9 and due, apart from
    // the one that has just been in, and car 8 is due again too, since its stop was on lap 1.
    EXPECT_EQ(expected_after_stop_of(0), 7U);
}

TEST_F(Feeds, outside_races_who_has_no_place_yet_comes_behind_the_others) {
    // Three cars have neither a place nor a lap, and one of them has no name, so it is an empty
    // slot and is listed nowhere.
    for (const std::int32_t id : {1, 2, 3}) add_car(id, 0).best_lap_time_ms.reset();
    add_car(4, 1);
    cars()[2].name = "";  // nobody has joined yet
    frame.opponents.player_name = "Ann Lee";
    frame.opponents.focused_car_id = 2;
    const auto listed = [&](std::uint8_t kind, bool is_stream) {
        frame.session.session_type = kind;
        tick.spectator = is_stream;
        run();
        std::string rows;
        const TimingTowerData tower = *feed<TimingTowerData>("timing_tower");
        for (const TimingTowerEntry& row : tower.entries)
            rows += fmt::format("P{} {}{}\n", row.position, row.name, row.focused ? " *" : "");
        return rows;
    };
    using namespace telemetry::session_type;
    EXPECT_EQ(listed(qualifying, true), "P1 Driver 4\nP2 Driver 1\nP3 Driver 2 *\n");
    // Now it is the driver's own screen. He is put in before those without a place and gets the
    // mark, not the car that a camera would follow.
    EXPECT_EQ(listed(practice, false), "P1 Driver 4\nP2 Ann Lee *\nP3 Driver 1\nP4 Driver 2\n");
    EXPECT_EQ(listed(race, true), "P1 Driver 4\n") << "there he is out of it";
}

TEST_F(Feeds, nobody_makes_a_stop_in_practice) {
    frame.session.session_type = telemetry::session_type::practice;
    add_car(1, 1);
    // The visit to the box would be a stop in a race. In practice it is part of the work and may
    // not fill the list.
    for (const CarLocation place : {CarLocation::OnTrack, CarLocation::InPitBox, CarLocation::OnTrack}) {
        cars()[0].pit_status = place;
        run(100);
    }
    EXPECT_TRUE(feed<PitTrackerData>("pit_tracker")->recent.empty());
}

TEST_F(Feeds, the_pit_window_counts_from_the_green_flag) {
    add_car(1, 1);
    frame.session.pit_window_start_seconds = 600;
    frame.session.pit_window_end_seconds = 1200;
    const auto open_at = [&](std::uint8_t phase, float seconds) {
        frame.session.session_phase = phase;
        frame.session.session_elapsed_ms = seconds * 1000;
        run();
        return feed<PitTrackerData>("pit_tracker")->window_open;
    };
    // The formation lap lasts until 240 s, and the window of 600 s counts from there, so it opens
    // at 840 s. After the clock has gone back to 10 s the 240 no longer hold, and it opens at 600
    // s.
    EXPECT_EQ(open_at(telemetry::session_phase::formation_lap, 240), false);
    EXPECT_EQ(open_at(telemetry::session_phase::running, 839), false);
    EXPECT_EQ(open_at(telemetry::session_phase::running, 841), true);
    EXPECT_EQ(open_at(telemetry::session_phase::running, 10), false) << "the clock has begun anew";
    EXPECT_EQ(open_at(telemetry::session_phase::running, 601), true);
}

TEST_F(Feeds, a_corners_score_calls_it_as_the_driver_does) {
    texts.set_language("es");
    run();
    state.corner_score.set(driving::CornerScore{.corner_number = 4, .corner_name = "Raidillon Exit"});
    run();
    // Only the word for the part of the corner is translated, and the name of the corner stays.
    // With numbers the same score is called by its number, in the language that is set.
    EXPECT_EQ(feed<CornerScoreData>("corner_score")->corner_name, "Raidillon salida");
    auto settings = *tick.settings;
    settings.coaching.corner_naming = settings::CornerNaming::numbers;
    // The settings are shared and const, so a changed copy takes their place.
    tick.settings = std::make_shared<const settings::Config>(settings);
    run();
    EXPECT_EQ(feed<CornerScoreData>("corner_score")->corner_name, "Curva 4");
}

TEST_F(Feeds, a_line_stays_five_seconds_after_it_was_said) {
    line.emplace().text = "Brake later";
    run();
    line.reset();
    // 150 ticks are 4.95 s, and the line still stands although it is no longer the current one.
    // Two more make 5.016 s, and it is gone.
    run(150);
    EXPECT_EQ(feed<CoachingMessageData>("coaching")->text, "Brake later");
    run(2);
    EXPECT_FALSE(feed<CoachingMessageData>("coaching"));
}

TEST_F(Feeds, a_wild_field_is_cleaned) {
    for (int id = 1; id <= 200; ++id) add_car(id, id + 1);
    cars()[0].name = std::string(500, 'x');
    // A car without a place, one with the id of another, and one that is another's double by name
    // and number are dropped. The double is found although its name has other capitals and blanks.
    cars()[1].race_position = 0;
    cars()[2].id = 1;
    cars()[4].name = " driver   4";
    cars()[4].car_number = cars()[3].car_number;
    cars()[5].name = cars()[6].name;  // two of one name, each with his own number
    frame.opponents.player_name = "Driver 6";
    frame.opponents.player_position = 10;
    // These are no numbers at all, and the feeds must still come out as JSON that can be read
    // back.
    frame.speed = frame.g_lat = frame.throttle = NAN;
    run();
    const TimingTowerData tower = *feed<TimingTowerData>("timing_tower");
    EXPECT_EQ(tower.entries.size(), 40U);
    // 200 cars less the three that were dropped, and the driver himself, make 198. The roster has
    // them all, while the tower stops at 40 rows and cuts a name of 500 letters to 64.
    EXPECT_EQ(tower.roster->size(), 198U);
    EXPECT_EQ(tower.entries[0].name.size(), 64U);
    EXPECT_EQ(std::ranges::find(tower.entries, true, &TimingTowerEntry::focused)->position, 10);
}

}
}
