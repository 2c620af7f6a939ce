#include "setups/evidence/collector.h"
#include "setups/evidence/electronics.h"
#include "simulator/floats.h"

#include <gmock/gmock.h>

namespace setups::evidence {
namespace {

using enum Event;

class Detectors : public testing::Test {
protected:
    Detectors() {
        frame.speed = 180;
        frame.gear = 6;
        frame.lap_number = 2;
        frame.is_valid_lap = true;
        frame.suspension_travel.fill(40);
    }

    void ticks(int count) {
        for (; count > 0; --count) collector.see(frame, names::GameKind::ACC, now += 0.033);
    }
    // Two metres a tick, on a lap of 5000. The lap number comes `late` ticks after the line.
    void straight(float from, int metres, int gaining_for, int late = 0) {
        frame.distance = from;
        frame.throttle = 1;
        frame.brake = 0;
        for (int driven = 0, since_line = -1; driven <= metres; driven += 2) {
            frame.g_lon = driven < gaining_for ? 0.2F : 0;
            ticks(1);
            frame.distance += 2;
            if (frame.distance >= 5000 || since_line >= 0) ++since_line;
            if (since_line == 0) frame.distance = 0;
            if (since_line == late) ++frame.lap_number;
        }
        frame.brake = 1;
        ticks(1);
    }
    void stop_in_box() {
        frame.is_in_pit = true;
        ticks(30);
        frame.is_in_pit = false;
    }
    void lap_with_front_resting_at(float mm) {
        frame.speed = 220;
        ++frame.lap_number;
        ticks(300);
        frame.suspension_travel[0] = mm;
        ticks(10);
        frame.suspension_travel[0] = 40;
    }
    [[nodiscard]] std::uint32_t count(Event event) const { return collector.stint().events[event]; }

    telemetry::TelemetryData frame;
    Collector collector;
    const DragLimit& straights = collector.stint().straights;
    double now = 0;
    LogCapture log;
};

TEST_F(Detectors, measure_what_is_left_of_a_straight_at_terminal_speed) {
    straight(100, 190, 0);
    EXPECT_EQ(straights.runs(), 0);
    straight(1000, 600, 350);
    EXPECT_NEAR(straights.wasted_m(), 250, 5);
    straight(4600, 600, 350, 3);
    EXPECT_EQ(straights.runs(), 2);
    EXPECT_NEAR(straights.wasted_m(), 250, 5);
    EXPECT_EQ(straights.terminal_kmh(), 180);
    straight(1000, 600, 600);
    EXPECT_NEAR(straights.wasted_m(), 167, 5);
    EXPECT_NEAR(straights.terminal_m(), 250, 5);

    straight(4550, 600, 350, 1000);
    EXPECT_EQ(straights.runs(), 3) << "the distance dropped without a new lap";
}

TEST_F(Detectors, count_cuts_half_a_second_apart_once) {
    for (const auto& [pause, counted] : {std::pair{0, 1}, {15, 1}, {32, 2}}) {
        frame.tc_in_action = false;
        ticks(pause);
        frame.tc_in_action = true;
        ticks(3);
        EXPECT_EQ(count(tc_activation), counted);
    }
}

TEST_F(Detectors, count_how_often_he_brakes_hard) {
    for (const auto& [brake, counted] : {std::pair{0.7F, 0}, {0.8F, 1}, {0.7F, 1}, {1.0F, 1}, {0.0F, 1}}) {
        frame.brake = brake;
        ticks(10);
        EXPECT_EQ(count(hard_braking), counted);
    }
    ticks(10);
    frame.brake = 1;
    ticks(1);
    EXPECT_EQ(count(hard_braking), 2);
}

TEST_F(Detectors, count_slides_beyond_what_is_usual_by_speed) {
    for (int tick = 0; tick < 3000; ++tick) {
        frame.wheel_slip = by_axle(1.0F, 1 + 0.01F * static_cast<float>(tick % 100));
        ticks(1);
    }
    EXPECT_NEAR(collector.slip_threshold().value(), 0.97, 0.03);
    const auto slide = [&](float speed, int pause) {
        frame.speed = speed;
        frame.wheel_slip = by_axle(3.0F, 1.0F);
        ticks(4);
        frame.wheel_slip = by_axle(1.0F, 1.0F);
        ticks(pause);
    };
    slide(80, 15);  // brakes in a straight line
    frame.g_lat = -1;
    slide(80, 14);
    slide(80, 15);
    slide(120, 15);
    frame.abs_in_action = true;
    slide(170, 15);
    EXPECT_THAT((std::array{count(understeer), count(slow_understeer), count(mid_understeer),
                            count(fast_understeer), count(unaided_understeer), count(unaided_slow_understeer),
                            count(unaided_fast_understeer)}),
                testing::ElementsAre(3, 1, 1, 1, 2, 1, 0));
}

TEST_F(Detectors, one_frame_above_the_limit_is_no_bottoming) {
    frame.max_suspension_travel = simulator::all_wheels(100);
    const auto travel = [&](std::initializer_list<float> frames) {
        for (const float mm : frames) frame.suspension_travel[3] = mm, ticks(1);
        return count(rear_bottoming);
    };
    EXPECT_EQ(travel({95, 40, NAN, 95, 40}), 0);
    EXPECT_EQ(travel({95, 95, 86, 95, 95}), 1);
    EXPECT_EQ(travel({80, 95, 95}), 2);
    EXPECT_EQ(count(front_bottoming), 0);
}

TEST_F(Detectors, a_stop_in_the_box_empties_the_counters_once) {
    frame.brake = 1;
    frame.slip_ratio = telemetry::Wheels{0, -0.2F};
    ticks(5);
    EXPECT_EQ(collector.finish_lap().events[front_lockup], 1);
    EXPECT_EQ(collector.finish_lap().events[front_lockup], 0);
    stop_in_box();
    EXPECT_EQ(collector.stint().events, EventCounts{});
    EXPECT_EQ(collector.finish_lap().events, EventCounts{});
    EXPECT_EQ(log.count("Pit stop detected"), 1);
}

TEST_F(Detectors, the_limit_is_the_cap_else_the_window_else_the_full_travel) {
    const auto limit = [&] { return ticks(1), collector.bottoming_limits()[0]; };
    EXPECT_EQ(limit(), std::nullopt);
    frame.max_suspension_travel = simulator::all_wheels(100);
    EXPECT_EQ(limit(), 90);
    collector.bump_stops.offer({{5, 5, 5, 5}, by_axle(20.0F, 30.0F), true}, "car");
    frame.is_in_pit_lane = true;
    ticks(10);
    frame.is_in_pit_lane = false;
    EXPECT_EQ(limit(), 60);
    for (const float mm : {55.0F, 55.1F, 70.0F, 55.2F, 50.0F, 0.0F}) lap_with_front_resting_at(mm);
    EXPECT_NEAR(*limit(), 54.1, 1e-3);
    EXPECT_FALSE(collector.bump_stops.refused(front_axle));

    collector.bump_stops.offer({{7, 7, 5, 5}, by_axle(22.0F, 30.0F), true}, "car");
    stop_in_box();
    for (int lap = 0; lap < 6; ++lap) lap_with_front_resting_at(55);
    EXPECT_TRUE(collector.bump_stops.refused(front_axle));
    EXPECT_FALSE(collector.bump_stops.refused(rear_axle));
    EXPECT_EQ(limit(), 62);
}

TEST_F(Detectors, measure_how_the_car_moves_and_the_driver_works) {
    frame.brake = frame.throttle = 0.5F;
    for (int tick = 0; tick < 300; ++tick) {
        frame.suspension_travel = tick % 2 == 0 ? by_axle(60.0F, 40.0F) : by_axle(40.0F, 60.0F);
        frame.steer_angle = tick / 30 % 2 == 0 ? 20 : 25;
        frame.g_lat = -frame.steer_angle / 20;
        ticks(1);
    }
    const Transients lap = collector.finish_lap().transients;
    EXPECT_NEAR(*lap.weight_transfer_variation, 0.1, 1e-4);
    EXPECT_NEAR(*lap.steering_correlation, 1, 1e-4);
    EXPECT_NEAR(*lap.steering_smoothness, 8 * 60 / 9.9, 1);
    EXPECT_NEAR(lap.overlap_time, 9.9, 0.1);
    EXPECT_NEAR(lap.oscillation_mm_s2[front_axle], 40 / (0.033 * 0.033), 1);
    EXPECT_EQ(collector.transients().weight_transfer_variation, lap.weight_transfer_variation);
}

TEST_F(Detectors, what_a_game_does_not_tell_shows_no_fault) {
    // iRacing: the levels of both aids, but only of ABS when it works
    frame.tc_level = frame.abs_level = 4;
    frame.abs_in_action = false;
    ticks(1);
    EXPECT_EQ(std::pair(collector.stint().tc_level, collector.stint().abs_level), std::pair(0, 4));

    // ACC: no greatest travel, so the stop that the car rests on is all that is known
    for (int lap = 0; lap < 6; ++lap) lap_with_front_resting_at(55);
    EXPECT_NEAR(collector.bottoming_limits()[0].value(), 54, 1e-3);
    EXPECT_GT(count(front_bottoming), 0);

    // F1: how far the springs move from where they rest, not how much weight they bear
    frame.travel_from_rest = true;
    Collector in_f1;
    for (int tick = 0; tick < 300; ++tick) {
        frame.suspension_travel = tick % 2 == 0 ? by_axle(6.0F, -4.0F) : by_axle(-4.0F, 6.0F);
        in_f1.see(frame, names::GameKind::F1, now += 0.033);
    }
    EXPECT_EQ(in_f1.transients().weight_transfer_variation, std::nullopt);
    EXPECT_GT(in_f1.transients().oscillation_samples, 0U);
}

TEST_F(Detectors, a_level_counts_when_it_was_held_for_two_seconds) {
    ElectronicsCapture capture;
    frame.abs_level = 3;
    const auto saved = [&](int tc, double at) {
        return frame.tc_level = tc, capture.step(frame, at).has_value();
    };
    EXPECT_FALSE(saved(4, 10) || saved(4, 11.9) || saved(5, 12) || saved(5, 13.9));
    EXPECT_TRUE(saved(5, 14));
    EXPECT_FALSE(saved(5, 20) || saved(13, 21) || saved(13, 30));
    frame.tyre_compound_name = "Wet";
    EXPECT_FALSE(saved(8, 31) || saved(8, 40)) << "those are the other weather's";
}

TEST_F(Detectors, a_bias_counts_when_it_was_driven_for_five_minutes_and_not_for_hot_brakes) {
    BiasCapture capture;
    frame.tc_level = frame.abs_level = 0;  // a car without these aids has a bias, too
    double at = 0;
    const auto drive = [&](float bias, int seconds) {
        frame.brake_bias = bias;
        std::optional<float> saved;
        for (int tick = 0; tick < seconds * 2; ++tick)
            if (const auto taken = capture.step(frame, at += 0.5)) saved = taken;
        return saved;
    };
    EXPECT_EQ(drive(74, 310), 74.0F);
    EXPECT_EQ(drive(70, 200), std::nullopt) << "a short trial";
    EXPECT_EQ(drive(74, 310), std::nullopt) << "that is known";
    capture.brakes_run_hot();
    EXPECT_EQ(drive(72, 900), std::nullopt) << "until the ducts are open";
    capture.new_session();
    EXPECT_EQ(drive(73, 310), 73.0F);
    frame.tyre_compound_name = "Wet";
    EXPECT_EQ(drive(71, 310), std::nullopt) << "on a dry road it says nothing of either weather";
}

}
}
