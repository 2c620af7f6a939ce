/*
 * Makes the sound of each haptic effect from telemetry. A render call handles one block: it
 * derives a strength from the frame, then adds samples to what the block already holds. Lasting
 * effects go through sustain, which moves a Loudness towards a target, and single events go
 * through thump, which plays off a Burst. Phases, pitches and bursts persist between calls, so
 * blocks join without a break.
 */
#include "input/haptics/synths.h"

#include "input/haptics/wave_tables.h"

#include <algorithm>
#include <cmath>
#include <numbers>

namespace input {
namespace {

// Returns the position before the step, then drops whole cycles: 0.75 plus 0.5 leaves 0.25.
// Without that the float would grow and lose the precision of small steps.
float advance(float& cycles, float step) {
    const float before = cycles;
    cycles += step;
    cycles -= std::trunc(cycles);
    return before;
}

float target_of(float gain, float strength) { return gain < silence ? 0 : gain * strength; }

template <class Wave>
void sustain(std::span<float> block, Loudness& loudness, float target, Wave wave) {
    // A silent effect doesn't call its wave, so its phase stands still until it sounds again.
    if (loudness.stays_silent(target)) return;
    for (float& sample : block) sample += wave() * loudness.towards(target);
}

// `envelope` gets how much of the burst is over, 0 to 1.
template <class Envelope>
void thump(std::span<float> block, Burst& burst, float hz, float gain, Envelope envelope) {
    // The burst isn't used up here, as remaining counts only samples that were played.
    if (gain < silence) return;
    for (float& sample : block.first(std::min(block.size(), static_cast<std::size_t>(burst.remaining))))
        sample +=
            burst.phase.sine(hz) * envelope(1 - static_cast<float>(burst.remaining--) / Burst::length) * gain;
}

}

// Each call moves on by one sample, so a Phase must be asked once per sample; twice would double
// the pitch.
float Phase::sine(float hz) { return sine_table_lookup(advance(cycles, hz / haptic_rate)); }

float Phase::noise(float values_a_second) {
    return noise_table_lookup(advance(cycles, values_a_second / (haptic_rate * noise_table_size)));
}

void EngineRpm::render(const HapticTelemetry& frame, std::span<float> block, float gain) {
    float target = 0;
    if (frame.speed >= 5 && gain >= silence && frame.rpms >= 100) {
        // Without a believable maximum, 8000 is assumed. At 4400 of 8000, idle is 800 and revs are
        // 3600 / 7200 = 0.5, which aims at 50 Hz.
        const float limit = frame.max_rpms > 1000 ? frame.max_rpms : 8000, idle = 0.1F * limit;
        const float revs = std::clamp((frame.rpms - idle) / (limit - idle), 0.F, 1.F);
        // Each block closes 5 % of the gap, so the pitch glides. Outside this branch it stays put,
        // and the sound fades at its last pitch.
        hz += (20 + 60 * revs - hz) * 0.05F;
        target = gain * std::max(revs, 0.3F);
    }
    sustain(block, loudness, target, [&] { return phase.sine(hz); });
}

void AbsPulse::render(const HapticTelemetry& frame, std::span<float> block, float gain) {
    sustain(block, loudness, target_of(gain, frame.abs_active ? 1 : 0), [&] {
        // Runs from 0 to 1 fifteen times a second. Squaring it lowers the middle, 0.5 to 0.25,
        // which sharpens the pulses.
        const float swell = 0.5F + 0.5F * pulse.sine(15);
        return carrier.sine(40) * swell * swell;
    });
}

void WheelLock::render(const HapticTelemetry& frame, std::span<float> block, float gain) {
    // Locking shows as negative slip, so the lowest of the four counts: -0.3 gives lock 0.3 and,
    // with enough brake, strength 0.75.
    const float lock = std::max(-std::ranges::min(frame.slip_ratio), 0.F);
    const float target =
        target_of(gain, lock >= 0.2F && frame.brake >= 0.2F ? std::min(lock / 0.4F, 1.F) : 0);
    if (!loudness.stays_silent(target)) hz += (35 + 15 * lock - hz) * 0.05F;
    sustain(block, loudness, target, [&] { return phase.sine(hz); });
}

void WheelSpin::render(const HapticTelemetry& frame, std::span<float> block, float gain) {
    const float spin = std::ranges::max(frame.slip_ratio);
    // Slip of 0.125 gives 0.75, and full strength is reached at about 0.167. Active traction
    // control plays at full strength whatever the slip.
    const float by_slip = spin > 0.12F && frame.throttle > 0.5F ? std::min(6 * spin, 1.F) : 0;
    sustain(block, loudness, target_of(gain, frame.tc_active ? 1 : by_slip), [&] {
        return (0.8F * tone.sine(40) + 0.2F * noise.noise(70)) * (0.75F + 0.25F * wobble.sine(8));
    });
}

void GearShift::render(const HapticTelemetry& frame, std::span<float> block, float gain) {
    constexpr float longest_shift = 0.5F;  // many cars show neutral between two gears
    neutral_for = frame.gear == 0 ? neutral_for + static_cast<float>(block.size()) / haptic_rate : 0;
    // A short neutral leaves last_gear alone, so 3, 0, 4 counts as a change from 3 to 4. After a
    // longer one last_gear is 0, and engaging a gear makes no thump.
    if (frame.gear != 0 || neutral_for > longest_shift) {
        const std::int32_t from = std::exchange(last_gear, frame.gear);
        // A change within the thump of the last one swells it again from where it is: a new one would click.
        if (from > 0 && frame.gear > 0 && frame.gear != from)
            burst.remaining = std::max(burst.remaining, Burst::length - burst.remaining);
    }
    // The envelope is the same on both sides of its middle. That is why remaining can be mirrored
    // above, say from a quarter to three quarters of the length, without a jump in loudness.
    thump(block, burst, 40, gain, [](float over) { return std::sin(std::numbers::pi_v<float> * over); });
}

void CurbRumble::render(const HapticTelemetry& frame, std::span<float> block, float gain) {
    const auto& travel = frame.suspension_travel;
    const float largest = std::max(std::ranges::max(travel), -std::ranges::min(travel));
    float strength = 0;
    if (largest < 0.0001F) {
        usual_twist.reset();
    } else {
        // Travel shared by all wheels cancels out, as does travel shared by wheels 0 and 1 or by 0
        // and 2. One wheel moving alone remains.
        const float twist = travel[0] - travel[1] - travel[2] + travel[3];
        // The first reading serves as its own usual value, so it gives no jolt.
        const float usual = usual_twist.value_or(twist), jolt = std::abs(twist - usual);
        const float seconds = static_cast<float>(block.size()) / haptic_rate;
        // The share depends on the block's duration, about 3.3 % for 16.7 ms, so a lasting twist
        // soon becomes the usual one.
        usual_twist = usual + (1 - std::exp(-2 * seconds)) * (twist - usual);
        const float threshold = largest < 1 ? 0.008F : 8;  // metres or millimetres
        // In millimetres a jolt of 12 gives the root of 12 / 24, about 0.71. Just over the
        // threshold it is already 0.58.
        if (jolt > threshold) strength = std::sqrt(std::min(jolt / (3 * threshold), 1.F));
    }
    sustain(block, loudness, target_of(gain, strength), [&] { return noise.noise(80); });
}

void RoadTexture::render(const HapticTelemetry& frame, std::span<float> block, float gain) {
    // Silent up to speed 20, half strength at 110, full from 200.
    sustain(block, loudness, target_of(gain, std::clamp((frame.speed - 20) / 180, 0.F, 1.F)),
            [&] { return noise.noise(80); });
}

void Collision::render(const HapticTelemetry& frame, std::span<float> block, float gain) {
    const float magnitude = frame.last_impact_magnitude;
    if (frame.last_impact_time != 0 || magnitude != 0) {
        const auto before = std::exchange(last_impact, std::pair(frame.last_impact_time, magnitude));
        // The first impact seen is only remembered, as it may be an old one. One that comes during
        // the cooldown is remembered too, so it isn't played late.
        if (before && before != last_impact && magnitude > 0.5F && cooldown == 0) {
            burst = {Burst::length};
            // Half a second, counted in samples and paid off block by block below.
            cooldown = haptic_rate / 2;
        }
    }
    cooldown = std::max(cooldown - static_cast<int>(block.size()), 0);
    thump(block, burst, 25, gain,
          [&](float over) { return std::exp(-5 * over) * std::min(magnitude / 3, 1.F); });
}

void GForce::render(const HapticTelemetry& frame, std::span<float> block, float gain) {
    lateral += (std::abs(frame.g_lat) - lateral) * 0.15F;
    longitudinal += (std::abs(frame.g_lon) - longitudinal) * 0.15F;
    const float g = std::hypot(lateral, longitudinal);
    // Nothing below 0.2 g, half strength at 1 g and full from 2 g, after both axes have been
    // smoothed by 15 % a block.
    sustain(block, loudness, target_of(gain, g >= 0.2F ? std::min(0.5F * g, 1.F) : 0),
            [&] { return phase.sine(30); });
}

}
