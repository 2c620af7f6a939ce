#include "driving/analyses/strategy/decide_stop.h"

#include "driving/driving_snapshot.h"
#include "driving/tick_maker.h"
#include "telemetry/frame/session_codes.h"

using namespace driving;

namespace {

struct NextStops : testing::Test, TickMaker {
    using Told = std::pair<NextStop::Kind, std::int32_t>;
    const telemetry::SessionContext race{.session_type = telemetry::session_type::race,
                                         .session_phase = telemetry::session_phase::running};

    NextStops() {
        frame.lap_number = 14;
        frame.normalized_position = 0.0F;
        frame.session = race;
        tick.race = true;
        tick.laps_driven = 13;
        tick.pace = 100;
        tick.laps_to_go = 25;
    }
    [[nodiscard]] std::optional<Told> decide(const FuelStopPlan& plan) const {
        const auto stop = decide_stop(tick, plan);
        return stop ? std::optional(Told(stop->kind, stop->lap)) : std::nullopt;
    }
};

TEST_F(NextStops, are_the_first_that_fuel_or_rules_ask_for) {
    using enum NextStop::Kind;
    using Plan = FuelStopPlan;
    const auto owes = [&](std::int32_t from, std::int32_t until) {
        telemetry::SessionContext session = race;
        session.pit_window_start_lap = from;
        session.pit_window_end_lap = until;
        session.missing_mandatory_pits = 1;
        return session;
    };
    telemetry::SessionContext by_time = race;
    by_time.pit_window_start_seconds = 1800;
    by_time.pit_window_end_seconds = 2700;
    by_time.session_elapsed_ms = 1'350'000;
    telemetry::SessionContext stint = race;
    stint.mandatory_pit_done = true;
    stint.stint_time_remaining_ms = 150'000;
    stint.time_remaining_ms = 2'500'000;
    telemetry::SessionContext closed = race;
    closed.pit_lane = telemetry::PitLaneRule::Closed;
    const Plan none, stays{.kind = Plan::Kind::no_stop, .stop_lap = 40},
        on_lap_20{.kind = Plan::Kind::stop, .stop_lap = 20}, now{.kind = Plan::Kind::stop, .stop_lap = 14},
        flat{.kind = Plan::Kind::stop, .stop_lap = 14, .called_in_for = "a puncture"};
    const std::tuple<const char*, telemetry::SessionContext, Plan, std::optional<Told>> cases[] = {
        {"nothing is reckoned yet", race, none, {}},
        {"the fuel lasts", race, stays, Told(not_for_fuel, 0)},
        {"for fuel", race, on_lap_20, Told(by_lap, 20)},
        {"the last lap with fuel", race, now, Told(this_lap, 14)},
        {"the window closes first", owes(9, 18), on_lap_20, Told(by_lap, 17)},
        {"the fuel ends first", owes(9, 30), on_lap_20, Told(by_lap, 20)},
        {"the window closes", owes(9, 15), stays, Told(last_chance, 14)},
        {"it is not open", owes(16, 30), on_lap_20, Told(opens_later, 17)},
        {"... and will not be in time", owes(22, 30), on_lap_20, Told(by_lap, 20)},
        {"... and he has a puncture", owes(13, 30), flat, Told(this_lap, 14)},
        {"450 s of 100 a lap", by_time, stays, Told(opens_later, 18)},
        {"he has made it, and his stint ends", stint, stays, Told(this_lap, 14)},
        {"he has missed it", owes(3, 9), stays, Told(missed, 0)},
        {"... and his fuel ends", owes(3, 9), on_lap_20, Told(by_lap, 20)},
        {"nobody may come in", closed, now, Told(lane_closed, 15)},
    };
    for (const auto& [what, session, plan, expected] : cases) {
        frame.session = session;
        EXPECT_EQ(decide(plan), expected) << what;
    }
    frame.session = race;
    tick.laps_to_go = 0.8F;
    EXPECT_EQ(decide(flat), Told(too_late, 0));
    tick.in_pits = true;
    EXPECT_EQ(decide(flat), std::nullopt);
    tick.in_pits = tick.race = false;
    EXPECT_EQ(decide(on_lap_20), std::nullopt);
}

}
