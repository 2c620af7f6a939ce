#include "driving/analyses/car/grip_use.h"
#include "driving/analyses/car/suspension.h"
#include "driving/analyses/car/traction_control.h"
#include "driving/analyses/car/tyre_balance.h"
#include "driving/analyses/strategy/pit_window.h"
#include "driving/analyses/technique/coasting.h"
#include "driving/analyses/technique/trail_braking.h"
#include "driving/corners/corner_scores.h"
#include "driving/driving_snapshot.h"
#include "driving/in_a_race.h"

using namespace driving;

namespace {

struct Figures : testing::Test, InARace {
    names::CornerDefinition corner{.corner_number = 4, .corner_name = "Pouhon"};
    CornerPass pass{.corner = corner, .lap_valid = true};

    SessionFigures of(const auto& analysis) {
        DrivingSnapshot snapshot;
        analysis.publish(tick, snapshot);
        return snapshot.figures;
    }
};

TEST_F(Figures, the_dead_zone_is_the_mean_of_those_that_were_too_long) {
    TrailBraking analysis;
    EXPECT_FALSE(of(analysis).dead_zone_m);
    for (const double gap : {0.5, 0.1, 1.0}) {
        for (const auto& [after, brake, steer] :
             {std::tuple{5.0, 1.F, 0.F}, {0.1, 0.F, 0.F}, {gap, 0.F, 20.F}}) {
            wait(after);
            frame.brake = brake;
            frame.steer_angle = steer;
            ask(analysis);
        }
    }
    EXPECT_NEAR(*of(analysis).dead_zone_m, 37.5, 0.01) << "at 50 m/s";
}

TEST_F(Figures, a_coast_counts_though_it_cost_no_speed) {
    Coasting analysis;
    for (const double seconds : {0.4, 0.2, 0.8}) {
        frame.throttle = 0;
        ask(analysis);
        wait(seconds);
        frame.throttle = 1;
        ask(analysis);
    }
    EXPECT_EQ(of(analysis).coasting->count, 2);
    EXPECT_FLOAT_EQ(of(analysis).coasting->seconds, 1.2F);
}

TEST_F(Figures, grip_is_a_share_of_the_best_before) {
    GripUse analysis;
    tick.in_corner = &corner;
    tick.corner = &pass;
    const auto after = [&](float g) {
        wait(90);
        frame.g_lat = g;
        for (int tenth = 0; tenth < 4; ++tenth, wait(0.1)) analysis.observe(tick);
        ask(analysis);
        return of(analysis).grip_used;
    };
    EXPECT_EQ(after(2), std::nullopt);
    EXPECT_EQ(after(1), 0.5F);
    EXPECT_EQ(after(3), 0.75F);
}

TEST_F(Figures, aids_and_stops_count_each_time_that_they_begin) {
    TractionControl aids;
    Suspension suspension;
    tick.in_corner = &corner;
    frame.max_suspension_travel = telemetry::Wheels{100, 100, 100, 100};
    for (const std::string_view lap : {"_xx_x_", "_xxxx_"}) {
        for (const char moment : lap) {
            const float at_work = moment == 'x' ? 1 : 0;
            frame.tc = at_work;
            frame.suspension_travel = {0, 0, 95 * at_work, 95 * at_work};
            aids.observe(tick);
            suspension.observe(tick);
        }
        aids.lap_done(tick);
        suspension.lap_done(tick);
    }
    EXPECT_EQ(of(aids).tc_per_lap, 1.5F);
    EXPECT_FALSE(of(aids).abs_per_lap) << "not told";
    EXPECT_EQ(of(suspension).bottoming_per_lap, 1.5F);
}

TEST_F(Figures, the_tyres_spread_is_taken_once_a_lap_also_while_the_coach_keeps_quiet) {
    TyreBalance analysis;
    frame.tyre_core_temp = telemetry::Wheels{80, 80, 88, 88};
    for (int i = 0; i < 10; ++i, wait(10)) ask(analysis);
    frame.tyre_core_temp = telemetry::Wheels{80, 80, 92, 92};
    for (int i = 0; i < 10; ++i, wait(10)) ask(analysis);
    ++frame.lap_number;
    ask(analysis);
    EXPECT_NEAR(*of(analysis).tyre_spread->front_hotter, -10, 0.01);
    EXPECT_EQ(of(analysis).tyre_spread->left_hotter, 0);
}

TEST_F(Figures, a_pit_call_stands_after_it_has_been_told) {
    using enum PitCall::Kind;
    PitWindow analysis;
    tick.fuel_per_lap = 3;
    tick.laps_to_go = 30;
    for (const auto& [litres, kind] :
         {std::pair{40.F, not_yet}, {19.F, not_yet}, {18.F, window_open}, {5.F, critical}}) {
        wait(100);
        frame.fuel = litres;
        hear(analysis);
        EXPECT_EQ(of(analysis).pit_call.kind, kind) << litres;
    }
    frame.fuel = 75;
    tick.laps_to_go = 17;
    EXPECT_EQ(of(analysis).pit_call.kind, never);
    frame.session = {.session_type = telemetry::session_type::race, .missing_mandatory_pits = 1};
    EXPECT_EQ(of(analysis).pit_call.kind, not_yet) << "the rules want one";
}

}
