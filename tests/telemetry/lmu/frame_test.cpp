/*
 * Checks how the raw bytes of the two shared memory blocks become a TelemetryData frame. A test
 * writes values at byte offsets, then frame() publishes both blocks, copies them through Blocks,
 * builds a Scene with road positions and converts it. Written values stay in the blocks, so later
 * calls in a test build on earlier ones. The brake thermometer and the throttle cut remember what
 * they have seen, so their tests skip frame() and pass the copied row straight to one lasting
 * object.
 */
#include "telemetry/lmu/frame.h"

#include "simulator/published_block.h"
#include "telemetry/lmu/driving_signals.h"
#include "telemetry/told.h"

#include <gtest/gtest.h>

#include <cmath>
#include <limits>

using namespace telemetry;
using namespace telemetry::lmu;

namespace {

using Number = Field<double>;
using Byte = Field<std::uint8_t>;
using Three = Field<std::array<double, 3>>;

// Blocks as the game leaves them in memory, written by byte: one car, the player's.
struct LmuFrame : testing::Test {
    std::string folder = testing::TempDir() + "blocks";
    simulator::PublishedBlock telemetry{folder, "$rFactor2SMMP_Telemetry$", 241'680};
    simulator::PublishedBlock scoring{folder, "$rFactor2SMMP_Scoring$", 75'312};
    // Start of the car's row in the telemetry block and in the scoring block. Offsets in the tests
    // are added to these.
    static constexpr std::size_t car = 16, standing = 560;
    // Wheels follow one another every 260 bytes, so wheel(1) is 16 + 848 + 260 = 1124.
    static constexpr std::size_t wheel(std::size_t index) { return car + 848 + 260 * index; }

    LiveValues live;

    LmuFrame() {
        telemetry.set(Field<std::int32_t>{12}, 1);
        scoring.set(Field<std::int32_t>{116}, 1);
        scoring.set(Byte{standing + 196}, 1);
    }
    [[nodiscard]] TelemetryData frame() {
        telemetry.publish();
        scoring.publish();
        // Opened anew on each call, so nothing but the blocks' contents and live carries over
        // between frames.
        Blocks blocks(folder);
        blocks.motion.copy_frame();
        blocks.scoring.copy_frame();
        const Scene scene = *Scene::of(blocks, {});
        RoadPositions road;
        road.step(scene);
        return car_frame(scene, road, live);
    }
};

TEST_F(LmuFrame, tells_a_request_from_the_lane_and_the_box) {
    // State 1 is the mere request and counts as neither lane nor box. States 2 to 4 are in the
    // lane, and of these 3 is the box.
    for (std::uint8_t state = 0; state <= 4; ++state) {
        scoring.set(Byte{standing + 457}, state);
        scoring.set(Byte{standing + 198}, state >= 2);
        EXPECT_EQ(frame().is_in_pit_lane, state >= 2);
        EXPECT_EQ(frame().is_in_pit, state == 3);
    }
    // The state is still 4 from the loop, which alone is not the box, so this byte by itself must
    // be enough.
    scoring.set(Byte{standing + 507}, 1);
    EXPECT_TRUE(frame().is_in_pit);
}

TEST_F(LmuFrame, has_no_number_that_a_float_cannot_hold) {
    // A float ends near 3.4e38. The value becomes 0 and not infinity.
    scoring.set(Number{standing + 104}, 1e300);
    EXPECT_EQ(frame().distance, 0);
}

TEST_F(LmuFrame, is_converted_exactly) {
    // The length of (3, 0, -4) is 5 m/s, which is 18 km/h.
    telemetry.set(Three{car + 184}, {3, 0, -4});
    // Divided by 9.81 this is 1 g sideways and 0.5 g lengthwise, where the sign is turned round.
    // local_acceleration keeps the raw values.
    telemetry.set(Three{car + 208}, {9.81, 0, -4.905});
    telemetry.set(Field<std::array<std::array<double, 3>, 3>>{car + 232},
                  {{{0, 0, -1}, {0, 1, 0}, {1, 0, 0}}});
    telemetry.set(Number{car + 436}, 0.5);
    // This is the rear share, so the front has 56 percent.
    telemetry.set(Number{car + 664}, 0.44);
    telemetry.set(Number{car + 672}, 180'000);
    // A 2 counts as full damage and a 1 as half, so the total is 0.5 + 0.5 + 1 + 1 = 3.
    telemetry.set(Field<std::array<std::uint8_t, 8>>{car + 544}, {1, 0, 1, 0, 0, 0, 2, 2});
    telemetry.set(Number{car + 12}, 100);
    // The lap began at 40.5 s and it is now 100 s, which makes 59,500 ms.
    telemetry.set(Number{car + 24}, 40.5);
    scoring.set(Number{80}, 100);
    scoring.set(Number{standing + 104}, 1750);
    scoring.set(Number{100}, 7000);
    // The high bit is ignored, and the 2 that remains is index 1.
    scoring.set(Field<std::int8_t>{standing + 102}, static_cast<std::int8_t>(0x82));
    scoring.set(Field<std::int8_t>{standing + 103}, -1);
    // More than a byte holds, so it stops at 255.
    scoring.set(Field<std::int16_t>{standing + 194}, 300);
    scoring.set(Number{standing + 112}, -10.5);
    TelemetryData read = frame();
    EXPECT_EQ(read.speed, 18);
    EXPECT_EQ(read.g_lat, 1);
    EXPECT_EQ(read.g_lon, 0.5F);
    EXPECT_EQ(read.local_acceleration, (Vec3{9.81F, 0, -4.905F}));
    EXPECT_NEAR(*read.player_heading, std::acos(0), 1e-6);
    EXPECT_EQ(read.steer_angle, 112.5F);
    EXPECT_EQ(told(read.brake_bias), 56);
    EXPECT_FLOAT_EQ(told(read.turbo_pressure), 1.8F);
    EXPECT_EQ(read.car_damage_front, 1);
    EXPECT_EQ(read.car_damage_left, 0.5F);
    EXPECT_EQ(read.car_damage_right, 1);
    EXPECT_EQ(read.damage_total, 3);
    EXPECT_EQ(read.current_lap_time_ms, 59'500);
    EXPECT_EQ(read.normalized_position, 0.25F);
    EXPECT_EQ(read.sector_index, 1);
    EXPECT_EQ(read.finish_status, 0);
    EXPECT_EQ(read.penalty_type, 255);
    EXPECT_TRUE(read.is_off_track);
    EXPECT_EQ(read.lap_number, 1);

    // With a range of 540 degrees, half of the 270 to one side is 135. Without a range 450 is
    // assumed, which gave 112.5 above.
    telemetry.set(Field<float>{car + 692}, 540);
    // A track without length must leave the position untold instead of dividing by zero.
    scoring.set(Number{100}, 0);
    read = frame();
    EXPECT_EQ(read.steer_angle, 135);
    EXPECT_FALSE(read.normalized_position);
}

TEST_F(LmuFrame, knows_the_wheels) {
    constexpr double nan = std::numeric_limits<double>::quiet_NaN();
    telemetry.set(Number{car + 200}, -50);
    for (std::size_t i = 0; i < 4; ++i) {
        // The reading that is not a number is left out: the mean of 300 and 302 K is 301 K, or
        // 27.85 degrees Celsius.
        telemetry.set(Three{wheel(i) + 128}, {300, nan, 302});
        // The first two are kelvin and become 80 and 90, while 100 is taken as Celsius already.
        // Left wheels come out in reverse order, so that both sides are listed the same way
        // relative to the car.
        telemetry.set(Three{wheel(i) + 212}, {353.15, 363.15, 100});
        telemetry.set(Number{wheel(i) + 120}, 180);
    }
    // Slip is this speed over that of the car, -10 / 50 = -0.2. The NaN on the next wheel gives 0,
    // and so does a car as slow as 2.9 m/s, where the ratio would mean little.
    telemetry.set(Number{wheel(1) + 56}, -10);
    telemetry.set(Number{wheel(2) + 56}, nan);
    for (std::size_t i = 0; i < 4; ++i) telemetry.set(Number{wheel(i) + 152}, 0.93);
    telemetry.set(Byte{wheel(3) + 178}, 1);
    scoring.set(Number{248}, 25);
    scoring.set(Number{240}, 20);
    TelemetryData read = frame();
    EXPECT_FLOAT_EQ(told(read.tyre_surface_temp)[0], 27.85F);
    EXPECT_EQ(told(read.tyre_inner_temp)[0], (Vec3{100, 90, 80}));
    EXPECT_EQ(told(read.tyre_inner_temp)[1], (Vec3{80, 90, 100}));
    EXPECT_EQ(told(read.cold_tyre_pressure), (Wheels{25.1F, 25.1F, 24.8F, 24.8F}));
    EXPECT_EQ(told(read.slip_ratio), (Wheels{0, -0.2F, 0, 0}));
    EXPECT_NEAR(told(read.tyre_wear)[0], 7, 1e-4);
    EXPECT_EQ(read.suspension_damage, (Wheels{0, 0, 0, 1}));
    EXPECT_EQ(read.car_damage_suspension, 1);

    telemetry.set(Number{car + 200}, -2.9);
    EXPECT_EQ(told(frame().slip_ratio), (Wheels{}));
}

TEST_F(LmuFrame, counts_the_lap_that_is_driven_from_the_line_on) {
    // The two blocks may disagree for a moment. The higher count wins and one is added, so 1 and 0
    // already give lap 2.
    for (const auto& [in_motion, completed, lap] : {std::array{0, 0, 1}, {1, 0, 2}, {1, 1, 2}, {0, 1, 2}}) {
        telemetry.set(Field<std::int32_t>{car + 20}, in_motion);
        scoring.set(Field<std::int16_t>{standing + 100}, static_cast<std::int16_t>(completed));
        EXPECT_EQ(frame().lap_number, lap);
    }
}

TEST_F(LmuFrame, has_no_battery_without_a_motor) {
    enum : std::uint8_t { none, idle, drives };
    telemetry.set(Number{car + 696}, -0.3);  // to the best lap
    EXPECT_FALSE(frame().ers_store_energy.is_told());
    // A charge alone is not enough: with motor none it stays untold.
    telemetry.set(Number{car + 704}, 0.95);
    for (const auto motor : {none, idle, drives}) {
        telemetry.set(Byte{car + 744}, motor);
        EXPECT_EQ(frame().ers_store_energy.is(0.95F), motor != none);
        EXPECT_EQ(frame().p2p_active, motor == drives);
    }
}

TEST_F(LmuFrame, takes_hot_brakes_for_kelvin_until_it_has_seen_cold_ones) {
    BrakeThermometer thermometer;
    const auto shown = [&](double temperature) {
        telemetry.set(Number{wheel(0) + 24}, temperature);
        telemetry.publish();
        Blocks blocks(folder);
        blocks.motion.copy();
        return thermometer.celsius_of(blocks.motion.fields().row(motion::cars, 0))[0];
    };
    EXPECT_FLOAT_EQ(shown(673.15), 400);
    // A 0 is no proof of Celsius, so the next 673.15 is still read as kelvin. The 60 is proof, and
    // from then on values pass unchanged.
    EXPECT_FLOAT_EQ(shown(0), 0);
    EXPECT_FLOAT_EQ(shown(673.15), 400);
    EXPECT_FLOAT_EQ(shown(60), 60);
    EXPECT_FLOAT_EQ(shown(673.15), 673.15F);
}

TEST_F(LmuFrame, survives_anything_in_memory) {
    for (const int filling : {-1, std::numeric_limits<int>::min(), 0x7FF0'0000}) {
        // Both loops start behind the car counts at 12 and 116, so one car remains and its values
        // are what goes wild. As doubles, -1 and 0x7FF00000 repeated are NaN.
        for (std::size_t at = car; at < car + 1888; at += 4) telemetry.set(Field<std::int32_t>{at}, filling);
        for (std::size_t at = 120; at < standing + 584; at += 4)
            scoring.set(Field<std::int32_t>{at}, filling);
        EXPECT_TRUE(std::isfinite(frame().speed));
    }
}

TEST_F(LmuFrame, throttle_cut_is_what_traction_control_takes_but_for_gear_changes) {
    ThrottleCut cut;
    ManualClock clock;
    const auto step = [&](int gear, std::chrono::milliseconds later, int limiter = 0) {
        clock.advance(later);
        telemetry.set(Field<std::int32_t>{car + 352}, gear);
        telemetry.set(Number{car + 388}, 1);
        telemetry.set(Number{car + 420}, 0.7);
        telemetry.set(Byte{car + 604}, static_cast<std::uint8_t>(limiter));
        telemetry.publish();
        Blocks blocks(folder);
        blocks.motion.copy();
        return cut.step(blocks.motion.fields().row(motion::cars, 0), clock.now());
    };
    using std::chrono::milliseconds;
    // The pedal asks for 1 and 0.7 arrives, so 0.3 is cut. The change to fourth gear then hides
    // the cut up to and including 150 ms, and 1 ms later it shows again.
    EXPECT_FLOAT_EQ(step(3, milliseconds(0)), 0.3F);
    EXPECT_EQ(step(4, milliseconds(33)), 0);
    EXPECT_EQ(step(4, milliseconds(150)), 0);
    EXPECT_FLOAT_EQ(step(4, milliseconds(1)), 0.3F);
    // With the limiter on, the cut is not put down to traction control.
    EXPECT_EQ(step(4, milliseconds(33), 1), 0);
}

}
