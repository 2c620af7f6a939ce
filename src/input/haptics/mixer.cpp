/*
 * Produces the sample stream of one device, a block at a time. fill hands out samples and calls
 * refill when a block is used up; refill picks test, live or empty telemetry, and mix renders each
 * output into signal_ and adds it to the left and right sides. The stream's thread does all this,
 * while the engine's thread replaces or adjusts the outputs, so both reach them through the lock
 * on outputs_.
 */
#include "input/haptics/mixer.h"

#include "base/numbers.h"

#include <fmt/core.h>

#include <algorithm>
#include <cmath>

namespace input {
namespace {

using namespace std::chrono_literals;

constexpr auto telemetry_keeps = 250ms;
constexpr int blocks_between_peaks = 1800;

// Everything at once, and a gear change twice a second.
HapticTelemetry test_snapshot(std::chrono::nanoseconds left) {
    // The gear follows the half seconds left: 2.7 s holds five whole ones, which is odd, so gear
    // 4; 2.4 s holds four, so gear 3.
    return {.slip_ratio = {-0.2F, -0.15F, 0.1F, 0.1F},
            .suspension_travel = {50, 45, 40, 42},
            .last_impact_time = 0.5,
            .rpms = 7500,
            .max_rpms = 8000,
            .gear = 3 + static_cast<std::int32_t>(left / 500ms % 2),
            .brake = 1,
            .throttle = 1,
            .speed = 200,
            .g_lat = 2,
            .g_lon = -1.5F,
            .last_impact_magnitude = 5,
            .tc_active = true,
            .abs_active = true};
}

float loudest(std::span<const float> block) {
    float peak = 0;
    for (const float sample : block) peak = std::max(peak, std::abs(sample));
    return peak;
}

// Down at once, up by a fifth of the way.
float follow(float now, float target) { return target < now ? target : now + 0.2F * (target - now); }

std::int16_t to_sample(float value) {
    // Full strength, 1.0, becomes 32000. Outputs that share a side are summed and can pass that,
    // so the clamp bounds them.
    return saturated<std::int16_t>(std::clamp(value * 32000, -32767.F, 32767.F));
}

}

void HapticMixer::fill(std::span<std::int16_t> samples) {
    for (std::int16_t& sample : samples) {
        // next_sample_ counts left and right samples together, so 1600 means a block of 800 frames
        // is used up. It starts at that value, which makes the first call refill.
        if (next_sample_ == 2 * haptic_block) refill();
        sample = to_sample((next_sample_ % 2 == 0 ? left_ : right_)[next_sample_ / 2]);
        ++next_sample_;
    }
}

void HapticMixer::refill() {
    left_ = right_ = {};
    next_sample_ = 0;
    // The copy is made under the lock, which is released at the end of this line; the engine
    // needn't wait for the mixing.
    const HapticShared shared = *shared_.lock();
    const Instant now = clock_.now();
    if (shared.test_ends && now < *shared.test_ends)
        return mix(test_snapshot(*shared.test_ends - now), shared.global_intensity, true);
    if (!shared.enabled) return;
    const bool fresh = shared.last_telemetry && now - *shared.last_telemetry < telemetry_keeps;
    // Stale telemetry is still mixed, as zeros, so that the synths go on running with nothing to
    // play instead of being cut off.
    mix(fresh ? shared.snapshot : HapticTelemetry(), shared.global_intensity, false);
}

void HapticMixer::mix(const HapticTelemetry& frame, float global_intensity, bool testing) {
    const auto outputs = outputs_.lock();
    for (Output& output : outputs->all) {
        const HapticOutputSpec& spec = output.spec;
        if (testing && !output.tested) continue;
        // render divides by the product of both intensities, so this check has to come before it.
        if (global_intensity < silence || !spec.enabled || spec.intensity < silence) continue;
        render(output, frame, spec.intensity * global_intensity);
        route(spec.channel);
        output.peak = testing ? 0 : std::max(output.peak, loudest(signal_));
    }
    // The count goes up only in blocks with speed above 5, and these needn't follow one another:
    // 1800 blocks of 16.7 ms make 30 s of driving.
    if (testing || frame.speed <= 5 || ++outputs->blocks_driven < blocks_between_peaks) return;
    outputs->blocks_driven = 0;
    outputs->has_peaks = true;
    for (Output& output : outputs->all) output.last_peak = std::exchange(output.peak, 0);
}

// The continuous effects give way to an event, and never fill the whole range.
void HapticMixer::render(Output& output, const HapticTelemetry& frame, float intensity) {
    signal_ = continuous_ = {};
    for (EffectRow& effect : output.effects) {
        const float gain = output.spec.gain(effect) * intensity;
        Block& block = effect.kind == EffectRow::Kind::continuous ? continuous_ : signal_;
        if (gain > silence) std::visit([&](auto& synth) { synth.render(frame, block, gain); }, effect.synth);
    }
    const float room = 0.9F * intensity, peak = loudest(continuous_);
    // At intensity 0.5, an event peaking at 0.25 gives 1 - 0.6 * 0.5 = 0.7, reached within this
    // block. When the event is over, the next block climbs to 0.7 + 0.2 * 0.3 = 0.76.
    const float duck = follow(output.duck, 1 - 0.6F * std::min(loudest(signal_) / intensity, 1.F));
    // With room 0.45 and a continuous peak of 0.9, the limit is 0.5. A silent block takes the
    // other branch, so nothing is divided by zero.
    const float limit = follow(output.limit, room < peak ? room / peak : 1);
    for (std::size_t k = 0; k < haptic_block; ++k) {
        // Both factors slide from the last block's values to the new ones, because a step at the
        // block's edge would be heard as a click. The old values must therefore stay in output
        // until the loop is done.
        const float along = static_cast<float>(k) / haptic_block;
        signal_[k] += (output.limit + along * (limit - output.limit))
                      * (output.duck + along * (duck - output.duck)) * continuous_[k];
    }
    output.duck = duck;
    output.limit = limit;
}

void HapticMixer::route(HapticChannel channel) {
    const auto add_to = [&](Block& side) {
        std::ranges::transform(side, signal_, side.begin(), std::plus());
    };
    if (channel != HapticChannel::right) add_to(left_);
    if (channel != HapticChannel::left) add_to(right_);
}

// Here and below nothing is allocated or freed while the stream may be waiting for the lock.
void HapticMixer::rebuild(std::vector<HapticOutputSpec> specs) {
    std::vector<Output> outputs;
    for (HapticOutputSpec& spec : specs) {
        Output& output = outputs.emplace_back(Output{.spec = std::move(spec)});
        for (const EffectRow& row : haptic_effects)
            if (row.played_on == output.spec.output_type) output.effects.push_back(row);
    }
    // The new outputs start with fresh synths and no test mark. The old ones leave by the swap and
    // are freed after the lock is released.
    outputs_.lock()->all.swap(outputs);
}

void HapticMixer::adjust(std::vector<HapticOutputSpec> specs) {
    const auto outputs = outputs_.lock();
    // Specs are paired by position, so they must come in the order of the present outputs.
    // Swapping leaves the old strings in specs, which outlives the lock.
    for (std::size_t i = 0; i < std::min(specs.size(), outputs->all.size()); ++i)
        std::swap(outputs->all[i].spec, specs[i]);
}

void HapticMixer::choose_for_test(std::string_view id) {
    const auto outputs = outputs_.lock();
    for (Output& output : outputs->all) output.tested = output.spec.id == id;
}

std::optional<std::string> HapticMixer::take_peaks() {
    if (!std::exchange(outputs_.lock()->has_peaks, false)) return std::nullopt;
    std::string text;
    for (std::size_t i = 0;; ++i) {
        auto outputs = outputs_.lock();
        if (i == outputs->all.size()) return text;
        const std::string_view label = outputs->all[i].spec.label;  // only this thread changes it
        const float peak = outputs->all[i].last_peak;
        // Released before formatting, which may allocate.
        outputs.unlock();
        text += fmt::format("{}{}={:.2f}", i == 0 ? "" : " ", label, peak);
    }
}

}
