/*
 * Puts a driver who still owes a stop into races built by hand and checks which lines the undercut
 * and safety car analyses offer. StopOwed sets up the race and SafetyCarPeriod adds the safety car
 * on top; both exist without the test framework, whose base class is abstract, so that table tests
 * can make a fresh race for a row, change it and ask. Their drive() applies the new situation and
 * returns the keys of the lines. Within one race the calls build on each other, as an analysis
 * remembers what it has told. A last test steps PitVisits alone.
 */
#include "driving/analyses/incidents/safety_car.h"
#include "driving/analyses/radio/radio_calls.h"
#include "driving/analyses/rivals/undercut.h"
#include "driving/driving_snapshot.h"
#include "driving/in_a_race.h"

#include <algorithm>

using namespace driving;
using Keys = std::vector<std::string>;
using telemetry::CarLocation;

namespace {

// A stop is owed, nobody knows yet who goes first.
struct StopOwed : InARace {
    Undercut analysis;

    StopOwed() {
        frame.lap_number = 14;
        frame.session.missing_mandatory_pits = 1;
        // Fresh tyres win 1.2 * 3 = 3.6 seconds in all; the case without these figures expects no
        // undercut.
        references.fresh_tyres = database::FreshTyreGain{.seconds_per_lap = 1.2F, .laps = 3};
        for (const std::int32_t position : {1, 2, 3, 4, 6})
            tick.standings.opponents.push_back({.id = 100 + position,
                                                .lap_number = 14,
                                                .is_active = true,
                                                .race_position = position,
                                                .pit_status = CarLocation::OnTrack,
                                                .pit_stops = 0});
        // P1 has stopped, P2 to P4 have not. That one stop opens the talk of undercuts, and it
        // leaves the three cars ahead that the safety car lines count.
        car(1).pit_stops = 1;
        tick.place = {.position = 5, .field = 20};
        stops_by(18);
    }
    void stops_by(std::int32_t lap) {
        DrivingSnapshot last;
        last.next_stop = {.latest = lap};
        coaching_state.driving.set(last);
    }
    // The window is compared with laps driven, not with the lap number. On lap 14 he has driven
    // 13.5: opens_on(15) starts it at 14, which is still to come, and opens_on(14) at 13, which is
    // past. Set lap_number before the call.
    void opens_on(std::int32_t lap) {
        tick.laps_driven = static_cast<float>(frame.lap_number) - 0.5F;
        frame.session.pit_window_start_lap = lap - 1;
        frame.session.pit_window_end_lap = lap + 5;
    }
    telemetry::OpponentData& car(std::int32_t position) {
        return *std::ranges::find(tick.standings.opponents, 100 + position, &telemetry::OpponentData::id);
    }
    Keys drive(float gap) {
        tick.place.ahead = Neighbour{104, gap};
        return InARace::drive(analysis, Undercut::matters(tick));
    }
    // An offered line counts as told only once it is taken from the queue, so before this call the
    // analysis offers it again. at(0) throws when nothing waits.
    void is_heard() { take(lines.waiting().at(0), analysis); }
};

struct WhenToStop : testing::Test, StopOwed {};

TEST_F(WhenToStop, before_the_car_ahead) {
    EXPECT_EQ(drive(3.1F), Keys{}) << "too far";
    EXPECT_EQ(drive(1.8F), Keys{"undercut.undercut_opportunity"});
    EXPECT_EQ(text(), "Undercut on P4, 1.8 seconds ahead. Stopping now could pay off.");
    wait(1);
    EXPECT_EQ(drive(1.8F), Keys{"undercut.undercut_opportunity"}) << "the queue had no room for it";
    is_heard();
    wait(61);
    // Told at 1.8, the gap has moved by 0.7 seconds here and by 1.1 in the next check; only the
    // larger move is worth telling again.
    EXPECT_EQ(drive(2.5F), Keys{}) << "as before";
    EXPECT_EQ(drive(2.9F), Keys{"undercut.undercut_opportunity"});
}

TEST_F(WhenToStop, not_when_it_makes_no_sense) {
    // Captureless lambdas turn into plain function pointers, so a row can hold its change. Without
    // a change the undercut at 1.8 seconds is offered, as the test above shows, and each row takes
    // away one condition for it.
    const struct {
        const char* why;
        void (*change)(StopOwed&);
    } cases[] = {
        {"early", [](StopOwed& race) { race.frame.lap_number = 2; }},
        {"a fresh stint", [](StopOwed& race) { race.tick.own_pits.last_stop_lap = 13; }},
        {"nearly over", [](StopOwed& race) { race.tick.laps_to_go = 4; }},
        {"a sprint", [](StopOwed& race) { race.frame.session.time_remaining_ms = 60'000; }},
        {"no stops", [](StopOwed& race) { race.frame.session.missing_mandatory_pits = 0; }},
        {"no figures", [](StopOwed& race) { race.references.fresh_tyres.reset(); }},
        {"nobody stops yet", [](StopOwed& race) { race.car(1).pit_stops = 0; }},
        {"it was first seen in mid-race", [](StopOwed& race) { race.car(4).pit_stops.reset(); }},
        {"it has stopped", [](StopOwed& race) { race.car(4).pit_stops = 1; }},
        {"it rains", [](StopOwed& race) { race.frame.session.rain_intensity = 4; }},
        {"it would not count yet", [](StopOwed& race) { race.opens_on(15); }},
    };
    for (const auto& [why, change] : cases) {
        StopOwed race;
        change(race);
        const Keys heard = race.drive(1.8F);
        EXPECT_EQ(std::ranges::count(heard, "undercut.undercut_opportunity"), 0) << why;
    }
}

TEST_F(WhenToStop, after_a_car_that_comes_in) {
    // With P4 10 seconds away no undercut gets in the way. The line speaks of P3, so the car that
    // pits need not be the one directly ahead.
    car(3).pit_status = CarLocation::InPitLane;
    car(3).pit_stops = 1;
    EXPECT_EQ(drive(10), Keys{"undercut.overcut_opportunity"});
    EXPECT_EQ(text(), "P3 has pitted. Push until your own stop.");
    EXPECT_EQ(drive(10), Keys{"undercut.overcut_opportunity"}) << "the queue had no room for it";
    is_heard();
    wait(61);
    EXPECT_EQ(drive(10), Keys{}) << "once a car";
    car(4).pit_stops = 1;
    EXPECT_EQ(drive(3), Keys{}) << "on fresh tires it drives away, however long he stays out";
}

TEST_F(WhenToStop, nobody_pushes_who_has_to_save_or_comes_in) {
    const struct {
        const char* why;
        void (*change)(StopOwed&);
    } cases[] = {
        {"he comes in on this lap", [](StopOwed& race) { race.stops_by(14); }},
        {"his fuel ends",
         [](StopOwed& race) {
             // 4.5 / 3 = 1.5 laps of fuel, while his stop may wait until lap 18: he cannot stay
             // out and push.
             race.frame.fuel = 4.5F;
             race.tick.fuel_per_lap = 3;
         }},
        {"he saves fuel", [](StopOwed& race) { race.tick.saves_fuel = true; }},
        {"he has been told to save", [](StopOwed& race) { race.tick.asked_to_save = true; }},
        {"neither stop would count yet", [](StopOwed& race) { race.opens_on(15); }},
        {"a penalty", [](StopOwed& race) { race.frame.penalty = telemetry::Penalty::to_serve; }},
        {"a safety car",
         [](StopOwed& race) { race.frame.session.safety_car_status = telemetry::safety_car::full; }},
    };
    for (const auto& [why, change] : cases) {
        StopOwed race;
        race.car(3).pit_status = CarLocation::InPitLane;
        race.car(3).pit_stops = 1;
        change(race);
        EXPECT_EQ(race.drive(10), Keys{}) << why;
    }
}

struct SafetyCarPeriod : StopOwed {
    // Hides the Undercut of the base, so hear(analysis) here asks the safety car.
    SafetyCar analysis;

    // Time passes before the status changes. When the safety car does not matter to this tick the
    // analysis is not asked at all, and the answer is empty as well.
    Keys drive(std::uint8_t status, double seconds = 1) {
        wait(seconds);
        frame.session.safety_car_status = status;
        return SafetyCar::matters(tick) ? hear(analysis) : Keys{};
    }
    // Only they ask for a stop.
    void wears_out_tyres() {
        // Clears the mandatory stop, or that would ask for the pits as well. A case that wants
        // both has to set it again after this call; the same goes for has_fuel_for().
        frame.session.missing_mandatory_pits = 0;
        frame.tyre_wear = telemetry::Wheels{75, 75, 75, 75};
        tick.laps_driven = 13;
    }
    // Less than he has to go
    void has_fuel_for(float laps) {
        frame.session.missing_mandatory_pits = 0;
        config.levels["6"].enabled = true;  // FuelStrategy tells him what to save
        frame.fuel_capacity = 100;
        tick.fuel_per_lap = 3;
        frame.fuel = 3 * laps;
    }
};

struct BehindSafetyCar : testing::Test, SafetyCarPeriod {};

TEST_F(BehindSafetyCar, the_pit_lane_opens) {
    using telemetry::safety_car::full;
    frame.session.pit_lane = telemetry::PitLaneRule::Closed;
    EXPECT_EQ(drive(full), Keys{"safetycar.deploy_stay_out"});
    EXPECT_EQ(drive(full, 150), Keys{});
    // Publishes into an empty snapshot, so a stop in it can come only from this analysis in its
    // present state.
    const auto is_called_in = [&] {
        DrivingSnapshot shown;
        analysis.publish(tick, shown);
        return shown.fuel_stop.kind == FuelStopPlan::Kind::stop;
    };
    EXPECT_FALSE(is_called_in());
    frame.session.pit_lane = telemetry::PitLaneRule::Open;
    EXPECT_EQ(drive(full), Keys{"safetycar.pits_open"});
    EXPECT_TRUE(is_called_in()) << "who asks hears the same";
    EXPECT_EQ(text(), "Pit lane is open. Box now. Free stop! 3 cars ahead haven't pitted yet.");
    EXPECT_EQ(drive(full), Keys{});
}

TEST_F(BehindSafetyCar, who_needs_no_stop_hears_of_none) {
    using namespace telemetry::safety_car;
    frame.session.missing_mandatory_pits = 0;
    EXPECT_EQ(drive(virtual_car), Keys{"safetycar.vsc_deployed"});
    EXPECT_EQ(radio_calls.next(), nullptr);
    drive(none);
    frame.session.pit_lane = telemetry::PitLaneRule::Closed;
    EXPECT_EQ(drive(full), Keys{"safetycar.deploy_stay_out"});
    EXPECT_EQ(text(), "Safety car. No stop. Keep your place.");
    frame.session.pit_lane = telemetry::PitLaneRule::Open;
    car(3).pit_status = CarLocation::InPitLane;
    // 31 seconds is long enough for a reminder in the test of a whole period; here four such waits
    // bring none, even with a rival in the pits.
    for (int i = 0; i < 4; ++i) EXPECT_EQ(drive(full, 31), Keys{});
}

TEST_F(BehindSafetyCar, who_comes_in_against_its_advice_is_not_praised) {
    using telemetry::safety_car::full;
    frame.session.pit_lane = telemetry::PitLaneRule::Closed;
    EXPECT_EQ(drive(full), Keys{"safetycar.deploy_stay_out"});
    tick.in_pits = true;
    frame.session.pit_lane = telemetry::PitLaneRule::Open;
    EXPECT_EQ(drive(full, 31), Keys{}) << "it was closed when he came in";
}

TEST_F(BehindSafetyCar, a_whole_period) {
    using namespace telemetry::safety_car;
    EXPECT_EQ(drive(formation_or_start), Keys{}) << "the formation lap";
    EXPECT_EQ(drive(virtual_car), Keys{"safetycar.vsc_deployed"});
    EXPECT_EQ(drive(full), Keys{"safetycar.full_pit_now"});
    EXPECT_EQ(text(), "Full safety car. Box now. Free stop! 3 cars ahead haven't pitted yet.");
    EXPECT_EQ(drive(full, 20), Keys{});
    // 20 + 11 = 31 seconds after the call to box the reminder is due; at 20 it was not.
    EXPECT_EQ(drive(full, 11), Keys{"safetycar.pit_reminder"});
    car(3).pit_status = CarLocation::InPitBox;
    EXPECT_EQ(drive(full, 30), Keys{"safetycar.competitor_pit"});
    tick.in_pits = true;
    EXPECT_EQ(drive(full, 30), Keys{"safetycar.pit_confirm"});
    tick.in_pits = false;
    tick.own_pits.stops = 1;
    frame.lap_number += 3;
    EXPECT_EQ(drive(full, 31), Keys{}) << "nothing shows how long it will last";
    frame.session.pit_lane = telemetry::PitLaneRule::Open;
    EXPECT_EQ(drive(full, 300), Keys{});
    // An open lane that loses its status is the sign of the last lap. Without a status from the
    // start, as above, nothing can be told of the end, and an open lane alone says nothing either.
    frame.session.pit_lane.reset();
    EXPECT_EQ(drive(full, 31), Keys{"safetycar.prepare_restart"});
    EXPECT_EQ(drive(full, 300), Keys{});
    EXPECT_EQ(drive(none), Keys{"safetycar.green_flag_laps"});
    EXPECT_EQ(radio_calls.next()->values[0].value, "Safety car. We are looking at a stop.");
    EXPECT_EQ(drive(none, 100), Keys{});
}

TEST_F(BehindSafetyCar, a_flashback_neither_ends_a_period_nor_begins_one) {
    using namespace telemetry::safety_car;
    const auto go_back_to = [&](std::uint8_t status) {
        const std::uint8_t before = frame.session.safety_car_status.value();
        frame_tick.events.flashback = true;
        // On the tick of the jump the old status still stands. The new one comes half a second
        // later and must pass for neither a start nor an end.
        EXPECT_EQ(drive(before), Keys{}) << "the game has yet to tell";
        frame_tick.events.flashback = false;
        EXPECT_EQ(drive(status, 0.5), Keys{});
        EXPECT_EQ(drive(status), Keys{});
    };
    EXPECT_EQ(drive(full), Keys{"safetycar.deploy_pit_now"});
    go_back_to(none);
    EXPECT_EQ(drive(full), Keys{"safetycar.deploy_pit_now"}) << "this time it stays";
    EXPECT_EQ(drive(none), Keys{"safetycar.green_flag"});
    go_back_to(full);
    EXPECT_EQ(drive(none), Keys{"safetycar.green_flag"});
}

TEST_F(BehindSafetyCar, nobody_is_called_in_on_its_last_lap) {
    using telemetry::safety_car::full;
    frame.session.pit_lane = telemetry::PitLaneRule::Open;
    EXPECT_EQ(drive(full), Keys{"safetycar.deploy_pit_now"});
    frame.session.pit_lane.reset();
    car(3).pit_status = CarLocation::InPitLane;
    EXPECT_EQ(drive(full, 31), Keys{"safetycar.prepare_restart"});
    EXPECT_EQ(drive(full, 31), Keys{});
}

TEST_F(BehindSafetyCar, who_is_on_his_way_into_the_pits_is_not_called_back) {
    using telemetry::safety_car::full;
    frame.session.pit_lane = telemetry::PitLaneRule::Open;
    EXPECT_EQ(drive(full), Keys{"safetycar.deploy_pit_now"});
    frame.session.pit_lane.reset();
    // Near the end of the lap he may be turning in, so the call to stay waits. At 0.0 on the next
    // lap he has passed the pits, and it comes.
    frame.normalized_position = 0.95F;
    EXPECT_EQ(drive(full, 100), Keys{});
    ++frame.lap_number;
    frame.normalized_position = 0.0F;
    EXPECT_EQ(drive(full, 1), Keys{"safetycar.prepare_restart"}) << "he has stayed out";
}

TEST_F(BehindSafetyCar, a_race_that_ends_behind_it_has_no_green_flag) {
    drive(telemetry::safety_car::full);
    frame.lap_number += 3;
    frame.session.session_phase = telemetry::session_phase::over;
    EXPECT_EQ(drive(telemetry::safety_car::none), Keys{});
    EXPECT_EQ(radio_calls.next(), nullptr);
}

TEST_F(BehindSafetyCar, nobody_is_told_to_push_in_his_box) {
    tick.in_pits = true;
    EXPECT_EQ(drive(telemetry::safety_car::full), Keys{});
    frame.lap_number += 3;
    EXPECT_EQ(drive(telemetry::safety_car::none), Keys{"safetycar.green_flag_in_pits"});
    EXPECT_EQ(radio_calls.next(), nullptr);
}

TEST_F(BehindSafetyCar, only_cars_of_the_own_class_are_ahead) {
    for (auto& other : tick.standings.opponents) other.car_class = "Hyper";
    // Cars 2 and 3 become first and second of the driver's class and he is third. P1 and P4 belong
    // to the other class and drop out of the count, which falls from three to two.
    for (const std::int32_t place : {1, 2}) {
        car(place + 1).car_class = "LMGT3";
        car(place + 1).class_position = place;
    }
    tick.place = {.position = 3, .field = 10, .car_class = "LMGT3"};
    EXPECT_EQ(drive(telemetry::safety_car::full), Keys{"safetycar.deploy_pit_now"});
    EXPECT_EQ(text(), "Safety car. Box now. Free stop! 2 cars ahead haven't pitted yet.");
    car(3).pit_status = CarLocation::InPitLane;
    EXPECT_EQ(drive(telemetry::safety_car::full, 31), Keys{"safetycar.competitor_pit"});
    EXPECT_EQ(line().values, (NamedValues{{"p", "2"}}));
}

TEST_F(BehindSafetyCar, what_to_do) {
    // A row starts from the plain race, where the owed stop makes him box, and alters only what
    // its function does. An empty key means no line.
    const struct {
        const char* expected;
        void (*change)(SafetyCarPeriod&);
    } cases[] = {
        {"safetycar.deploy_pit_now", [](SafetyCarPeriod&) {}},
        {"safetycar.deploy_stay_out",
         [](SafetyCarPeriod& race) { race.frame.session.missing_mandatory_pits = 0; }},
        {"safetycar.deploy_stay_out", [](SafetyCarPeriod& race) { race.opens_on(15); }},
        {"safetycar.deploy_pit_now", [](SafetyCarPeriod& race) { race.opens_on(14); }},
        {"safetycar.deploy_stay_out",  // he gets new ones there
         [](SafetyCarPeriod& race) {
             race.wears_out_tyres();
             race.frame.session.missing_mandatory_pits = 1;
             race.opens_on(15);
         }},
        {"safetycar.deploy_pit_now",  // he has to come in before it opens
         [](SafetyCarPeriod& race) {
             // 4 laps of fuel from 13.5 driven last until 17.5, and the window opens at 19, so
             // waiting for it is impossible.
             race.has_fuel_for(4);
             race.frame.session.missing_mandatory_pits = 1;
             race.opens_on(20);
         }},
        {"safetycar.deploy_pit_now",  // he has to come in twice
         [](SafetyCarPeriod& race) {
             // A full tank lasts 100 / 3 = 33.3 laps, and 10 + 33.3 = 43.3 fall short of 50. A
             // second stop is due anyway, so one before the window costs nothing extra.
             race.tick.laps_to_go = 50;
             race.has_fuel_for(10);
             race.frame.session.missing_mandatory_pits = 1;
             race.opens_on(20);
         }},
        {"safetycar.deploy_pit_now", [](SafetyCarPeriod& race) { race.wears_out_tyres(); }},
        {"safetycar.deploy_stay_out",
         [](SafetyCarPeriod& race) { race.frame.session.pit_lane = telemetry::PitLaneRule::Closed; }},
        {"safetycar.deploy_stay_out",
         [](SafetyCarPeriod& race) {
             race.has_fuel_for(2);
             race.frame.session.pit_lane = telemetry::PitLaneRule::Closed;
         }},
        {"safetycar.deploy_pit_now",  // he would stop on the road
         [](SafetyCarPeriod& race) {
             // Less than a lap of fuel overrules the closed lane; with 2 laps, in the row above,
             // he can wait for it to open.
             race.has_fuel_for(0.8F);
             race.frame.session.pit_lane = telemetry::PitLaneRule::Closed;
         }},
        {"safetycar.deploy_stay_out",
         [](SafetyCarPeriod& race) {
             race.wears_out_tyres();
             race.tick.laps_to_go = 1.5F;
         }},
        {"safetycar.deploy_stay_out",
         [](SafetyCarPeriod& race) {
             // Worn tyres alone bring him in while rivals have yet to stop; once they all have, he
             // stays out.
             race.wears_out_tyres();
             for (auto& other : race.tick.standings.opponents) other.pit_stops = 1;
         }},
        // The rules ask for the stop, however late it is and whoever has made his.
        {"safetycar.deploy_pit_now",
         [](SafetyCarPeriod& race) {
             race.tick.laps_to_go = 1.5F;
             for (auto& other : race.tick.standings.opponents) other.pit_stops = 1;
         }},
        {"safetycar.deploy_stay_out", [](SafetyCarPeriod& race) { race.tick.laps_to_go = 0.8F; }},
        {"safetycar.deploy_stay_out",  // who saves a little gets home
         [](SafetyCarPeriod& race) {
             // 0.1 of 2.8 laps is missing, under 4 percent, which saving can cover. In the next
             // row half the fuel is missing, 1.4 laps, and it cannot.
             race.tick.laps_to_go = 2.8F;
             race.has_fuel_for(2.7F);
         }},
        {"safetycar.deploy_pit_now",
         [](SafetyCarPeriod& race) {
             race.tick.laps_to_go = 2.8F;
             race.has_fuel_for(1.4F);
         }},
        {"safetycar.deploy_pit_now",  // nobody tells him what to save
         [](SafetyCarPeriod& race) {
             race.tick.laps_to_go = 2.8F;
             race.has_fuel_for(2.7F);
             race.config.levels["6"].categories["level6_fuel_strategy"] = false;
         }},
        {"safetycar.deploy_stay_out",  // a penalty cannot be served there
         [](SafetyCarPeriod& race) {
             race.frame.session.missing_mandatory_pits = 0;
             race.frame.penalty = telemetry::Penalty::to_serve;
         }},
        {"safetycar.deploy_pit_now",
         [](SafetyCarPeriod& race) {
             race.frame.session.missing_mandatory_pits = 0;
             race.frame.tyre_pressure = telemetry::Wheels{27, 27, 4, 27};
         }},
        {"safetycar.deploy_pit_now",
         [](SafetyCarPeriod& race) {
             race.frame.session.missing_mandatory_pits = 0;
             race.frame.repairs = telemetry::Repairs::required;
         }},
        {"", [](SafetyCarPeriod& race) { race.tick.in_pits = true; }},
    };
    for (const auto& [expected, change] : cases) {
        SafetyCarPeriod race;
        change(race);
        EXPECT_EQ(race.drive(telemetry::safety_car::full), *expected ? Keys{expected} : Keys{});
    }
}

TEST_F(BehindSafetyCar, who_refuels_does_not_stop_once_more_for_it) {
    const struct {
        // A stop now fills 21 laps. With 32 to go and 15 in the tank, 15 + 21 = 36 means that one
        // later stop is enough, while 21 from now would need another. With 8, 8 + 21 = 29 does not
        // reach the end, so two are due either way and the free one is taken.
        const char* why;
        float laps_to_go, fuel_laps;
        bool stops;
        void (*change)(SafetyCarPeriod&) = [](SafetyCarPeriod&) {};
    } cases[] = {
        {"a full tank does not reach the end, and one stop would do later", 32, 15, false},
        {"it does", 20, 4, true},
        {"he stops twice either way", 32, 8, true},
        {"he has to stop in a moment", 22, 2, true},
        {"the rules ask for it", 32, 15, true,
         [](SafetyCarPeriod& race) { race.frame.session.missing_mandatory_pits = 1; }},
        {"nobody knows the tank", 32, 15, true, [](SafetyCarPeriod& race) { race.frame.fuel_capacity = {}; }},
        {"his energy ends before the fuel", 20, 12, false,
         [](SafetyCarPeriod& race) {
             // 0.6 / 0.06 = 10 laps of energy against 12 of fuel. A full charge lasts 16.7 laps
             // and does not reach 20, though a full tank would.
             race.frame.session.ve_fraction = 0.6F;
             race.frame.session.ve_per_lap = 0.06F;
         }},
    };
    for (const auto& [why, laps_to_go, fuel_laps, stops, change] : cases) {
        SCOPED_TRACE(why);
        SafetyCarPeriod race;
        race.has_fuel_for(fuel_laps);
        // Has to come after has_fuel_for(), which sets the capacity to 100.
        race.frame.fuel_capacity = 63;  // 21 laps
        race.tick.laps_to_go = laps_to_go;
        change(race);
        // Closed first, so that the first line is out of the way and the opening of the lane alone
        // decides the answer.
        race.frame.session.pit_lane = telemetry::PitLaneRule::Closed;
        race.drive(telemetry::safety_car::full);
        race.frame.session.pit_lane = telemetry::PitLaneRule::Open;
        EXPECT_EQ(race.drive(telemetry::safety_car::full), stops ? Keys{"safetycar.pits_open"} : Keys{});
    }
}

TEST(PitVisits, counts_stops_and_finds_the_entry) {
    PitVisits pits;
    telemetry::TelemetryData frame{.distance = 4000, .lap_number = 1, .is_in_pit = true};
    const auto drive = [&](float speed, bool lane, bool box) {
        frame.speed = speed;
        frame.is_in_pit_lane = lane;
        frame.is_in_pit = box;
        pits.step(frame);
    };
    drive(0, true, true);
    // The session starts in the box, and leaving it is not a stop.
    drive(60, true, false);
    EXPECT_EQ(pits.stops, 0) << "the driver has only just come";
    EXPECT_FALSE(pits.entry);
    drive(200, false, false);
    frame.lap_number = 9;
    drive(60, true, false);
    // The entry stays where the lane began, 4000, and not where the box is, 4300. The second look
    // at the box adds no second stop.
    frame.distance = 4300;
    drive(0, true, true);
    drive(0, true, true);
    EXPECT_EQ(pits.stops, 1);
    EXPECT_EQ(pits.last_stop_lap, 9);
    EXPECT_EQ(pits.entry, 4000);
}

}
