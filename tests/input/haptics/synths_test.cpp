#include "input/haptics/synths.h"

#include "input/haptics/effects.h"
#include "input/haptics/wave_tables.h"
#include "telemetry/frame/telemetry_data.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>

namespace input {
namespace {

std::vector<float> play(HapticSynth& synth, const HapticTelemetry& frame, std::size_t blocks,
                        float gain = 1) {
    std::vector<float> sound(blocks * 800);
    for (std::size_t i = 0; i < blocks; ++i)
        std::visit([&](auto& s) { s.render(frame, std::span(sound).subspan(i * 800, 800), gain); }, synth);
    return sound;
}
float loudest(const std::vector<float>& sound) {
    return std::max(std::ranges::max(sound), -std::ranges::min(sound));
}
int cycles(const std::vector<float>& sound) {
    int rises = 0;
    for (std::size_t i = 1; i < sound.size(); ++i) rises += sound[i - 1] < 0 && sound[i] >= 0;
    return rises;
}

TEST(WaveTables, they_wrap_and_blend) {
    for (const float phase : {0.25F, 1.25F, -0.25F}) EXPECT_FLOAT_EQ(sine_table_lookup(phase), 1);
    EXPECT_NEAR(sine_table_lookup(2047.5F / 2048), -0.001534, 1e-6);
    EXPECT_NEAR(noise_table_lookup(0), -0.16663, 1e-5);
    EXPECT_NEAR(noise_table_lookup(1.5F / 4096), (0.92118 - 0.92549) / 2, 1e-5);
}

TEST(Synths, each_stands_under_its_own_name) {
    const auto name = [](const HapticSynth& synth) { return name_of(EffectRow{synth}.effect()); };
    const std::vector<std::pair<HapticSynth, std::string_view>> all{
        {EngineRpm(), "engine_rpm"},     {AbsPulse(), "abs_pulse"},   {WheelLock(), "wheel_lock"},
        {WheelSpin(), "wheel_spin"},     {GearShift(), "gear_shift"}, {CurbRumble(), "curb_rumble"},
        {RoadTexture(), "road_texture"}, {Collision(), "collision"},  {GForce(), "g_force"}};
    for (const auto& [synth, expected] : all) EXPECT_EQ(name(synth), expected);
}

TEST(Synths, how_strong_and_how_fast_they_settle) {
    struct Case {
        HapticSynth synth;
        HapticTelemetry frame;
        float level;
        int hz;  // 0: no tone
    } cases[]{{EngineRpm(), {.rpms = 800, .speed = 5}, 0.3F, 20},
              {EngineRpm(), {.rpms = 8000, .speed = 5}, 1, 80},
              {EngineRpm(), {.rpms = 5500, .max_rpms = 10'000, .speed = 5}, 0.5F, 50},
              {EngineRpm(), {.rpms = 8000, .speed = 4}, 0, 0},
              {AbsPulse(), {.abs_active = true}, 1, 0},
              {WheelLock(), {.slip_ratio = {0, -0.3F}, .brake = 0.5F}, 0.75F, 39},
              {WheelLock(), {.slip_ratio = {0, -0.3F}, .brake = 0.1F}, 0, 0},
              {WheelLock(), {.slip_ratio = {0.5F, -0.19F}, .brake = 1}, 0, 0},
              {WheelSpin(), {.tc_active = true}, 1, 40},
              {WheelSpin(), {.slip_ratio = {0, 0, 0.125F}, .throttle = 0.6F}, 0.75F, 40},
              {WheelSpin(), {.slip_ratio = {0, 0, 0.5F}, .throttle = 0.5F}, 0, 0},
              {RoadTexture(), {.speed = 110}, 0.5F, 0},
              {RoadTexture(), {.speed = 300}, 1, 0},
              {RoadTexture(), {.speed = 19}, 0, 0},
              {GForce(), {.g_lat = -0.6F, .g_lon = 0.8F}, 0.5F, 30},
              {GForce(), {.g_lat = 0.19F}, 0, 0}};
    for (Case& each : cases) {
        SCOPED_TRACE(&each - cases);
        play(each.synth, each.frame, 180);
        const auto second = play(each.synth, each.frame, 60);
        EXPECT_LE(loudest(second), each.level + 0.001F);
        EXPECT_GE(loudest(second), 0.88F * each.level);
        EXPECT_NEAR(each.hz == 0 ? 0 : cycles(second), each.hz, 1);
        play(each.synth, {}, 45);
        EXPECT_EQ(loudest(play(each.synth, {}, 1)), 0) << "has faded out";
    }
}

TEST(Synths, a_shift_between_forward_gears_is_one_thump) {
    HapticSynth shift = GearShift();
    const auto feel = [&](int gear, std::size_t blocks) {
        return loudest(play(shift, {.gear = gear}, blocks));
    };
    for (const int gear : {-1, 1}) EXPECT_EQ(feel(gear, 1), 0) << gear;
    for (const int gear : {2, 3}) {
        EXPECT_NEAR(feel(gear, 9), 1, 0.02) << gear;
        EXPECT_EQ(feel(gear, 1), 0) << gear;
        EXPECT_EQ(feel(0, 2), 0) << "neutral, on the way to the next";
    }
    EXPECT_NEAR(feel(4, 9), 1, 0.02);
    EXPECT_EQ(feel(0, 100), 0);
    EXPECT_EQ(feel(1, 9), 0) << "from a standstill";
}

TEST(Synths, quick_shifts_do_not_click) {
    HapticSynth shift = GearShift();
    std::vector<float> all;
    for (int gear = 2; gear < 8; ++gear)  // after 50, 67 ... 117 ms
        std::ranges::copy(play(shift, {.gear = gear}, static_cast<std::size_t>(gear + 1)),
                          std::back_inserter(all));
    float steepest = 0;
    for (std::size_t i = 1; i < all.size(); ++i) steepest = std::max(steepest, std::abs(all[i] - all[i - 1]));
    EXPECT_LT(steepest, 0.01F) << "40 Hz at full strength rise by 0.005";
}

TEST(Synths, a_kerb_is_a_sudden_twist) {
    for (const float scale : {1.F, 0.001F}) {
        HapticSynth kerb = CurbRumble();
        const auto feel = [&](float a, float b, float c, float d, std::size_t blocks = 6) {
            return loudest(
                play(kerb, {.suspension_travel = {a * scale, b * scale, c * scale, d * scale}}, blocks));
        };
        EXPECT_EQ(feel(60, 30, 30, 30), 0) << "how the car stands";
        EXPECT_EQ(feel(90, 60, 10, 10), 0) << "braking";
        EXPECT_GT(feel(90, 30, 30, 30), 0.5F);
        feel(90, 30, 30, 30, 120);
        EXPECT_EQ(feel(90, 30, 30, 30), 0) << "it has become the usual";
        feel(0, 0, 0, 0);
        EXPECT_EQ(feel(30, 60, 30, 30), 0) << "after a gap";
    }
}

TEST(Synths, a_hit_is_a_new_report_and_none_follows_within_half_a_second) {
    HapticSynth collision = Collision();
    const auto feel = [&](double time, float magnitude, std::size_t blocks) {
        return loudest(
            play(collision, {.last_impact_time = time, .last_impact_magnitude = magnitude}, blocks));
    };
    EXPECT_EQ(feel(3, 2, 2), 0) << "may be an old one";
    EXPECT_EQ(feel(3.5, 0.5F, 2), 0) << "too light";
    EXPECT_NEAR(feel(4, 1.5F, 29), 0.5 * 0.733, 0.005);
    EXPECT_EQ(feel(5, 2, 30), 0);
    EXPECT_GT(feel(0, 9, 9), 0.7F) << "strength without a time";
}

TEST(HapticTelemetry, no_number_from_a_game_spoils_an_effect) {
    for (const float bad : {NAN, INFINITY, -3e38F}) {
        telemetry::TelemetryData frame;
        frame.slip_ratio = frame.suspension_travel = {bad, -bad, bad, bad};
        frame.speed = frame.rpms = frame.max_rpms = frame.g_lat = frame.last_impact_magnitude = bad;
        frame.last_impact_time = bad;
        frame.brake = frame.throttle = 1;
        for (EffectRow row : haptic_effects)
            for (const HapticTelemetry& each : {haptic_telemetry(frame), HapticTelemetry()})
                EXPECT_TRUE(std::ranges::all_of(play(row.synth, each, 2), [](float x) {
                    return std::isfinite(x);
                })) << name_of(row.effect());
    }
}

}
}
