#pragma once
#include "input/haptics/effects.h"
#include "settings/sections/haptic.h"

namespace input {

enum class HapticChannel : std::uint8_t { left, right, both };

// An output of the settings, with its words understood.
struct HapticOutputSpec {
    std::string id, label, device_name;
    HapticOutputType output_type = HapticOutputType::seat;
    HapticChannel channel = HapticChannel::both;
    float intensity = 0;
    bool enabled = true;
    std::map<HapticEffect, float> effect_overrides;

    [[nodiscard]] float gain(const EffectRow& row) const;
    // Then the one becomes the other while it plays.
    [[nodiscard]] bool is_wired_like(const HapticOutputSpec& other) const;
};

// The overall intensity, or that of an output. The settings file keeps what somebody has written there: a 70,
// meant as per cent, is full strength, and what is no number is none.
[[nodiscard]] float haptic_strength(float in_settings);

// Without those of an unknown type.
[[nodiscard]] std::vector<HapticOutputSpec> haptic_output_specs(const settings::HapticConfig& config);

}
