/*
 * Answers from the `haptic_effects` table, walking its rows in order.
 */
#include "input/haptics/effects.h"

namespace input {

std::optional<float> haptic_default_effect_gain(HapticOutputType type, HapticEffect effect) {
    for (const EffectRow& row : haptic_effects)
        if (row.played_on == type && row.effect() == effect) return row.default_gain;
    return std::nullopt;
}

std::vector<HapticEffectInfo> haptic_profile_entries(HapticOutputType type) {
    std::vector<HapticEffectInfo> entries;
    // The seat gets five entries, three of them always on; the brake gets two and neither is.
    // `max_intensity` keeps its default.
    for (const EffectRow& row : haptic_effects)
        if (row.played_on == type)
            entries.push_back({.effect = row.effect(),
                               .default_intensity = row.default_gain,
                               .always_on = row.kind == EffectRow::Kind::continuous});
    return entries;
}

}
