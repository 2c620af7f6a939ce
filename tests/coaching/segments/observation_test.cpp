/*
 * Checks what is read out of the raw samples of one pass: pedal points, gears, upshifts and places
 * on the line. Each test bends an even, made-up pass through the function given to seen, which
 * samples it and hands it to segment_window_build. Samples are removed by moving them far before
 * the start, which leaves a gap in time as a lost frame would.
 */
#include "coaching/segments/observation.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <functional>

namespace coaching {
namespace {

const Segment corner{"Turn 1", 0, 100, 200, 300, 1};

// One pass at 50 m/s, a sample every metre; `change` says what is special about it.
SegmentObservation seen(const std::function<void(TelemetryPoint&)>& change) {
    std::vector<TelemetryPoint> points;
    for (int metres = -30; metres <= 330; ++metres) {
        // 180 km/h are 50 m/s, so a metre takes 0.02 s and the limits in seconds below can be read
        // as metres: a quarter of a second is 12.5 m.
        TelemetryPoint point{.time_s = metres / 50.0,
                             .distance_m = static_cast<double>(metres),
                             .speed_kmh = 180,
                             .throttle = 1,
                             .rpm = 7000,
                             .gear = 3,
                             .position = std::array{1.F, 2.F, 3.F}};
        change(point);
        // Drops what was moved to -1000; the other samples keep their times.
        if (point.distance_m >= -30) points.push_back(point);
    }
    return segment_window_build(points, corner, 0, 6);
}
auto between(double from_m, double to_m, auto&& change) {
    return [=](TelemetryPoint& point) {
        if (point.distance_m >= from_m && point.distance_m < to_m) change(point);
    };
}
auto nothing_between(double from_m, double to_m) {
    return between(from_m, to_m, [](TelemetryPoint& point) { point.distance_m = -1000; });
}

TEST(Observation, knows_where_the_pedals_moved) {
    const SegmentObservation pass = seen([](TelemetryPoint& point) {
        const double metres = point.distance_m;
        point.throttle = metres < 80 || metres >= 230 || (metres >= 90 && metres < 95) ? 1 : 0.1F;
        point.brake = metres < 100 ? 0 : metres < 120 ? 0.1F : metres < 150 ? 0.9F : metres < 180 ? 0.3F : 0;
        point.speed_kmh = metres < 210 ? 180 - static_cast<float>(metres) / 2 : 75;
    });
    // Pedal points lie halfway between the last sample before and the first one after, here 119
    // and 120. The light 0.1 from 100 on is not yet braking.
    EXPECT_EQ(pass.brake_onset.value().distance_m, 119.5);
    EXPECT_EQ(pass.max_brake.value().distance_m, 149) << "the last of equal ones";
    EXPECT_EQ(pass.brake_release.value().distance_m, 179.5);
    EXPECT_EQ(pass.throttle_pickup.value().distance_m, 229.5) << "not the stab before the brake";
    EXPECT_EQ(pass.min_speed.value().distance_m, 210) << "the first of equal ones";
    EXPECT_EQ(pass.matched_min_throttle.value().distance_m, 80);
}

TEST(Observation, a_blip_for_a_gear_down_is_no_pickup) {
    const auto pass_with = [](double from_m, double to_m) {
        return seen([=](TelemetryPoint& point) {
            const double metres = point.distance_m;
            point.brake = metres >= 120 && metres < 150 ? 0.9F : metres >= 150 && metres < 180 ? 0.5F : 0;
            point.throttle = metres < 110 || metres >= 220 || (metres >= from_m && metres < to_m) ? 1 : 0;
        });
    };
    EXPECT_EQ(pass_with(160, 165).throttle_pickup.value().distance_m, 219.5) << "the game's";
    EXPECT_EQ(pass_with(155, 175).throttle_pickup.value().distance_m, 219.5) << "with the heel";
    EXPECT_EQ(pass_with(190, 195).throttle_pickup.value().distance_m, 219.5) << "off the brake";
    // This one also starts on the brake, but lasts 30 m and goes on after the release at 180. The
    // others end with the brake or are too short.
    EXPECT_EQ(pass_with(170, 200).throttle_pickup.value().distance_m, 169.5) << "he only overlaps the pedals";
}

// Some keep more throttle through the corner than others, no foot is still, and no two passes are alike.
TEST(Observation, throttle_that_balances_the_car_is_no_pickup) {
    const auto pickup_m = [](float balance, float tremble, double opens_at_m) {
        return seen([=](TelemetryPoint& point) {
                   const double metres = point.distance_m;
                   const float foot = balance + tremble * static_cast<float>(std::sin(metres / 4));
                   // The pedal opens fully within 30 m, but never falls below the foot's balance,
                   // which he holds from 165 on. The pickup must therefore move by 20 m with the
                   // opening and not stick to where the balance began.
                   const auto push = static_cast<float>((metres - opens_at_m) / 30);
                   point.brake = metres >= 110 && metres < 160 ? 0.9F : 0;
                   point.throttle = metres < 110 ? 1 : metres < 165 ? 0 : std::clamp(push, foot, 1.F);
               })
            .throttle_pickup.value()
            .distance_m;
    };
    const double usual_m = pickup_m(0, 0, 220);
    for (const auto& [balance, tremble] : {std::pair(0.1F, 0.F), {0.25F, 0.F}, {0.35F, 0.F}, {0.22F, 0.1F}}) {
        EXPECT_NEAR(pickup_m(balance, tremble, 220), usual_m, 8) << balance;
        EXPECT_NEAR(pickup_m(balance, tremble, 240), usual_m + 20, 8) << balance;
    }
}

TEST(Observation, a_late_frame_moves_no_braking_point) {
    const auto pass_without = [](double from_m, double to_m) {
        return seen([=](TelemetryPoint& point) {
            const double metres = point.distance_m;
            point.brake = metres >= 120 && metres < 180 ? 0.9F : 0;
            if (metres >= from_m && metres < to_m) point.distance_m = -1000;
        });
    };
    // The samples left are 114 and 122, and their middle is 118. Without 115 to 137 the gap is 24
    // m, too wide to place the onset in it.
    EXPECT_EQ(pass_without(115, 122).brake_onset.value().distance_m, 118);
    EXPECT_FALSE(pass_without(115, 138).brake_onset) << "half a second";
    EXPECT_TRUE(pass_without(130, 150).brake_onset);
}

TEST(Observation, a_lap_with_few_samples_brakes_no_later) {
    constexpr int every_m = 6;
    double sum_m = 0;
    for (int first = 0; first < every_m; ++first)
        sum_m += seen([=](TelemetryPoint& point) {
                     const auto metres = static_cast<int>(point.distance_m);
                     point.brake = metres >= 120 && metres < 180 ? 0.9F : 0;
                     // Adding 30 keeps the remainder from being negative. The six offsets give
                     // middles from 117 to 122, which average 119.5 as with full sampling; taking
                     // the first braked sample instead would give 122.5.
                     if ((metres + 30) % every_m != first) point.distance_m = -1000;
                 })
                     .brake_onset.value()
                     .distance_m;
    EXPECT_DOUBLE_EQ(sum_m / every_m, 119.5);
}

TEST(Observation, one_impossible_pedal_spoils_the_extremes) {
    const SegmentObservation pass =
        seen(between(250, 251, [](TelemetryPoint& point) { point.throttle = 1.02F; }));
    // The brake was never out of range, yet its extreme is given up along with the throttle's.
    EXPECT_FALSE(pass.matched_min_throttle || pass.matched_max_brake);
}

TEST(Observation, the_gear_at_the_apex_is_that_of_most_of_the_time) {
    const auto fourth_from = [](double metres) {
        return seen(between(metres, 400, [](TelemetryPoint& point) { point.gear = 4; })).apex_gear;
    };
    EXPECT_EQ(fourth_from(202), 3);
    // A change right at the apex leaves neither gear with most of the time, so none is named.
    EXPECT_EQ(fourth_from(200), std::nullopt);
    EXPECT_EQ(fourth_from(198), 4);
    // The apex lies in a hole of 16 m, which is too much; the 11 m of the next case are bridged.
    EXPECT_EQ(seen(nothing_between(190, 205)).apex_gear, std::nullopt);
    EXPECT_EQ(seen(nothing_between(196, 206)).apex_gear, 3);
}

TEST(Observation, an_upshift_goes_up_by_one_within_a_quarter_of_a_second) {
    const auto shifts = [](std::int32_t gear, double neutral_m) {
        return seen([=](TelemetryPoint& point) {
                   if (point.distance_m >= 250) point.gear = point.distance_m < 250 + neutral_m ? 0 : gear;
               })
            .upshifts.size();
    };
    EXPECT_EQ(shifts(4, 0), 1U);
    // The last third gear is at 249 and the first fourth at 261, which is 0.24 s; with 13 m of
    // neutral it is 0.28 s.
    EXPECT_EQ(shifts(4, 11), 1U);
    EXPECT_EQ(shifts(4, 13), 0U);
    EXPECT_EQ(shifts(5, 0), 0U);
}

TEST(Observation, a_place_on_the_line_needs_a_sample_near_it) {
    // The nearest sample is 14 m from the place at 200 here, and 16 m in the next case.
    EXPECT_TRUE(seen(nothing_between(186, 214)).line_points[1]);
    EXPECT_FALSE(seen(nothing_between(184, 216)).line_points[1]);
}

}
}
