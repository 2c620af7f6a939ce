/*
 * Renders haptic output into a fake sound card and measures the samples. A test sets up outputs
 * with play, then pulls blocks of sound with listen, which can hand over a telemetry frame before
 * each block and moves the clock along with it. Time stands still otherwise, so durations can be
 * counted in blocks, 60 to the second. Most checks compare the loudest sample with an expected
 * level; changes of devices and wiring are also read from the log.
 */
#include "base/log.h"
#include "input/haptics/devices.h"
#include "voice/stand_ins.h"

#include <gmock/gmock.h>

namespace input {
namespace {

using namespace std::chrono_literals;
using settings::HapticOutputConfig;

struct Side : std::vector<int> {
    // Works in int, where negating the lowest 16-bit value cannot overflow. The list must not be
    // empty.
    [[nodiscard]] int loudest() const { return std::max(std::ranges::max(*this), -std::ranges::min(*this)); }
};

HapticOutputConfig output(const char* type, const char* channel = "both", const char* device = "Headset") {
    // The type doubles as the id, which is why a test can be started with "brake".
    return {.id = type, .output_type = type, .label = type, .device_name = device, .channel = channel};
}

struct Shakers : testing::Test {
    LogCapture log;
    ManualClock clock;
    voice::FakeAudio audio;
    settings::HapticConfig config;
    HapticDevices devices{audio, clock, config};

    // Left and right, while time passes as it would.
    std::array<Side, 2> listen(int blocks, const std::optional<HapticTelemetry>& frame = {}) {
        std::array<Side, 2> sides;
        while (blocks-- > 0) {
            // The frame is handed over before each block and so stays fresh. Without one, the
            // devices go on with the last frame they got, which grows older with the clock.
            if (frame) devices.take_frame(*frame);
            std::size_t side = 0;
            // Samples alternate between left and right, starting with left.
            for (const std::int16_t sample : audio.listen(haptic_block)) sides[side++ % 2].push_back(sample);
            // Sixty of these steps make one second.
            clock.advance(16'666'667ns);
        }
        return sides;
    }
    void play(std::vector<HapticOutputConfig> outputs) {
        config.enabled = true;
        config.outputs = std::move(outputs);
        devices.take_settings(config);
    }
};

TEST_F(Shakers, a_test_plays_one_output_for_three_seconds_while_haptics_are_off) {
    config = {.global_intensity = 0.5F, .outputs = {output("seat", "right"), output("brake", "left")}};
    config.outputs[1].intensity = 0.5F;
    HapticDevices started(audio, clock, config);
    // Nothing is opened while haptics are off; the device is needed only once the test starts.
    EXPECT_EQ(audio.opened, 0);
    started.test("brake");
    // 180 blocks are exactly the three seconds of the test. The last sample still sounds, and the
    // block after it is silent.
    const auto [left, right] = listen(180);
    EXPECT_THAT(std::span(left).first(3), testing::ElementsAre(0, 0, 1));
    for (const auto& [frame, sample] :
         {std::pair(100U, 2133), {200, 7185}, {400, 14236}, {800, -17240}, {1600, 10552}})
        EXPECT_NEAR(left[frame], sample, 10) << frame;
    EXPECT_NE(left.back(), 0);
    EXPECT_EQ(right.loudest(), 0);
    EXPECT_EQ(listen(1)[0].loudest(), 0);
}

TEST_F(Shakers, abs_pulses_and_fades_when_the_frames_stop) {
    play({output("brake", "Left")});
    const auto [left, right] = listen(60, HapticTelemetry{.abs_active = true});
    EXPECT_NEAR(left.loudest(), 30'840, 30);
    EXPECT_EQ(left, right) << "an unknown channel is both";
    // A pulse is itself a vibration that keeps crossing zero. A loud sample therefore starts a new
    // pulse only after more than 900 quiet ones, and the starting value of 1000 lets the first
    // pulse count. One second holds 15.
    int pulses = 0, since_loud = 1000;
    for (const int sample : left) {
        pulses += std::abs(sample) > 12'000 && since_loud > 900;
        since_loud = std::abs(sample) > 12'000 ? 0 : since_loud + 1;
    }
    EXPECT_EQ(pulses, 15);
    // Each block adds 16.7 ms to the age of the last frame, so in the 14th it is about 233 ms old
    // and still valid. The fade falls within the next 30 blocks, and after them there is silence.
    EXPECT_GT(listen(14)[0].loudest(), 30'000) << "a frame keeps for 250 ms";
    EXPECT_GT(listen(30)[0].loudest(), 0);
    EXPECT_EQ(listen(1)[0].loudest(), 0);
}

TEST_F(Shakers, outputs_add_up_to_full_scale_and_no_further) {
    // Brake and throttle meet on the left, where their sum hits the limit, while the right carries
    // the brake alone. "Seat" with a capital is no known type and is left out, hence 2 outputs.
    play({output("brake"), output("throttle", "left"), output("Seat")});
    const auto [left, right] = listen(60, HapticTelemetry{.tc_active = true, .abs_active = true});
    EXPECT_EQ(std::ranges::min(left), -32'767);
    EXPECT_LT(right.loudest(), 31'000);
    EXPECT_TRUE(log.has("[HAPTIC] Unknown output type: Seat"));
    EXPECT_TRUE(log.has("[HAPTIC] Configured 2 outputs on 1 devices"));
}

TEST_F(Shakers, no_intensity_of_the_settings_file_overdrives_them) {
    const HapticTelemetry abs{.abs_active = true};
    const auto loudness = [&](float all, float one, float gain) {
        HapticOutputConfig brake = output("brake");
        brake.intensity = one;
        brake.effect_overrides = {{"abs_pulse", gain}};
        config.global_intensity = all;
        play({brake});
        // The first second is thrown away because the strength glides to a new value. The 12
        // blocks measured after it last 0.2 s, enough for three pulses at 15 a second.
        listen(60, abs);
        return listen(12, abs)[0].loudest();
    };
    constexpr int settling = 50;
    // Half gain leaves headroom, so that an intensity of 70 taken at face value would show as a
    // louder sound. It must count as 1.
    const int full = loudness(1, 1, 0.5F);
    EXPECT_NEAR(loudness(70, 1, 0.5F), full, settling);
    EXPECT_NEAR(loudness(1, 70, 0.5F), full, settling);
    // NaN and negative values mean silence. A loudness is never negative, so a sum of 0 means both
    // are 0.
    EXPECT_EQ(loudness(NAN, 1, 1) + loudness(1, -1, 1), 0);
    // 0.1 times 5 is again 0.5, which matches only if the gain of 5 is not cut down.
    EXPECT_NEAR(loudness(0.1F, 1, 5), full, settling)
        << "a single effect may be stronger than the page makes it";
}

TEST_F(Shakers, continuous_effects_leave_room_and_give_way_to_a_hit) {
    auto seat = output("seat");
    seat.effect_overrides = {{"abs", 9}};
    play({seat});
    HapticTelemetry cornering{.last_impact_time = 1, .g_lat = 3};
    listen(60, cornering);
    // Comes to 14112, the ceiling for effects that go on all the time.
    constexpr double room = 0.9 * 0.49 * 32'000;
    EXPECT_NEAR(listen(6, cornering)[0].loudest(), room, 100);

    // The second output hears only the hit, so the difference is what is left of the cornering.
    auto hit_alone = output("seat", "right");
    // Silences the cornering on the right. Both sides carry the same hit, so subtracting them
    // sample by sample leaves the cornering.
    hit_alone.effect_overrides = {{"g_force", 0}};
    play({output("seat", "left"), hit_alone});
    listen(60, cornering);
    cornering.last_impact_magnitude = 3;
    // The first block after the hit is skipped to let the cornering sink. In the next one about
    // 5786 of the 14112 should be left.
    listen(1, cornering);
    auto [left, right] = listen(1, cornering);
    std::ranges::transform(left, right, left.begin(), std::minus());
    EXPECT_NEAR(left.loudest(), 0.41 * room, 0.03 * room);
}

TEST_F(Shakers, a_new_strength_changes_the_sound_in_place_and_new_wiring_rebuilds_it) {
    play({output("brake")});
    const HapticTelemetry abs{.abs_active = true};
    listen(30, abs);
    config.outputs[0].effect_overrides["abs_pulse"] = 1;
    devices.take_settings(config);
    // Four blocks, about 67 ms, are too short for the glide to finish. It ends at 15420, half the
    // 30840 that the default strength gives.
    EXPECT_GT(listen(4, abs)[0].loudest(), 20'000) << "it sinks to the new level";
    listen(60, abs);
    EXPECT_NEAR(listen(12, abs)[0].loudest(), 15'420, 30);
    config.outputs[0].enabled = false;
    devices.take_settings(config);
    EXPECT_EQ(listen(1, abs)[0].loudest(), 0);
    // Neither the new strength nor the switched-off output set the devices up again.
    EXPECT_EQ(log.count("Configured"), 1);

    play({});
    EXPECT_TRUE(log.has("[HAPTIC] Configured 0 outputs on 1 devices"));
    // Even with no outputs left, the device that is open stays open and is not opened a second
    // time.
    EXPECT_EQ(audio.opened, 1);
}

TEST_F(Shakers, a_lost_device_is_tried_every_ten_seconds_while_frames_come) {
    play({output("brake")});
    // Lost devices are looked after when a frame arrives, so moving the clock alone would do
    // nothing.
    const auto pass = [&](std::chrono::seconds time) {
        clock.advance(time);
        devices.take_frame({});
    };
    // With no devices listed, the first attempt to reopen has to fail.
    const auto listed = std::exchange(audio.listed, {});
    audio.newest()->alive = false;
    pass(1s);
    EXPECT_TRUE(log.has("[HAPTIC] Device 'Headset' stopped playing (stream lost), reopening"));
    EXPECT_TRUE(log.has("[HAPTIC] Device 'Headset' still unavailable: Device 'Headset' not found"));
    audio.listed = listed;
    // The failed attempt was 9 s ago, so nothing is tried yet although the device is back. One
    // second more makes it 10.
    pass(9s);
    EXPECT_EQ(audio.opened, 1);
    pass(1s);
    EXPECT_TRUE(log.has("[HAPTIC] Device 'Headset' reopened"));
    EXPECT_GT(listen(6, HapticTelemetry{.abs_active = true})[0].loudest(), 0);
}

TEST_F(Shakers, a_test_is_felt_after_the_sound_card_was_away) {
    play({output("brake")});
    audio.newest()->alive = false;
    // No frame is handed over here, so the test itself has to bring the device back.
    devices.test("brake");
    EXPECT_GT(listen(6)[0].loudest(), 0);
}

TEST_F(Shakers, one_that_cannot_be_opened_stops_no_other) {
    // An empty device name still finds a device to play on, unlike a name that is not listed.
    play({output("seat", "both", "Gone"), output("brake", "both", "")});
    EXPECT_TRUE(log.has("[HAPTIC] Failed to initialize device 'Gone': Device 'Gone' not found"));
    EXPECT_TRUE(log.has("[HAPTIC] Configured 1 outputs on 1 devices"));
    audio.works = false;
    play({output("seat", "both", "default")});
    EXPECT_TRUE(log.has("[HAPTIC] Failed to initialize device 'default': Default device: no sound card"));
}

TEST_F(Shakers, the_peaks_are_logged_after_thirty_seconds_of_driving) {
    play({output("brake"), output("throttle")});
    listen(100, HapticTelemetry{.speed = 5, .abs_active = true});
    // 1790 blocks are 29.8 s, just short of the thirty. The 100 blocks at speed 5 do not count as
    // driving, or the line would already be there. With 130 more it is 32 s, and the line appears
    // once.
    listen(1790, HapticTelemetry{.speed = 6});
    EXPECT_FALSE(log.has("peak"));
    listen(130, HapticTelemetry{.speed = 6});
    EXPECT_EQ(log.count("[HAPTIC] 'Headset' 30 s peak: brake=0.96 throttle=0.00"), 1);
}

}
}
