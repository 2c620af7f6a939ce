/*
 * Turns the outputs of the haptic settings into specs for the mixer, with names resolved to enums
 * and intensities brought into range. An output of unknown type is logged and dropped, while
 * unknown channels and effects are tolerated.
 */
#include "input/haptics/output_spec.h"

#include "input/haptics/log.h"

#include <cmath>

namespace input {
namespace {

// Any other word, an empty one included, means both sides.
HapticChannel channel_named(std::string_view name) {
    return name == "left"    ? HapticChannel::left
           : name == "right" ? HapticChannel::right
                             : HapticChannel::both;
}

std::optional<HapticOutputSpec> haptic_output_spec_from_config(const settings::HapticOutputConfig& output) {
    const auto type = named<HapticOutputType>(output.output_type);
    if (!type) {
        haptic_commands_log.info("[HAPTIC] Unknown output type: {}", output.output_type);
        return std::nullopt;
    }
    HapticOutputSpec spec{.id = output.id,
                          .label = output.label,
                          .device_name = output.device_name,
                          .output_type = *type,
                          .channel = channel_named(output.channel),
                          .intensity = haptic_strength(output.intensity),
                          .enabled = output.enabled};
    for (const auto& [name, gain] : output.effect_overrides)
        if (const auto effect = named<HapticEffect>(name)) spec.effect_overrides[*effect] = gain;
    return spec;
}

}

// fmax and fmin return the other operand when one is NaN, so NaN becomes 0 in the inner call. With
// the two swapped it would become 1.
float haptic_strength(float in_settings) { return std::fmin(std::fmax(in_settings, 0.F), 1.F); }

float HapticOutputSpec::gain(const EffectRow& row) const {
    const auto chosen = effect_overrides.find(row.effect());
    return chosen == effect_overrides.end() ? row.default_gain : chosen->second;
}

// Label, intensity, enabled and overrides are left out, as they can change under running synths.
// The output type can't: it decides which effects an output has.
bool HapticOutputSpec::is_wired_like(const HapticOutputSpec& other) const {
    return id == other.id && device_name == other.device_name && output_type == other.output_type
           && channel == other.channel;
}

std::vector<HapticOutputSpec> haptic_output_specs(const settings::HapticConfig& config) {
    std::vector<HapticOutputSpec> specs;
    // The order of the settings is kept, which HapticMixer::adjust needs for its pairing.
    for (const auto& output : config.outputs)
        if (auto spec = haptic_output_spec_from_config(output)) specs.push_back(std::move(*spec));
    return specs;
}

}
