/*
 * Defines the effects and the one table that ties each to its synth, its output and its default
 * gain. Lookups and the list for the page both come from that table, so a change to a row reaches
 * them together. An effect is not stored in its row but derived from the synth there.
 */
#pragma once
#include "base/record/describe.h"
#include "input/haptics/synths.h"

// Which effects there are, and where each is felt.
namespace input {

enum class HapticOutputType : std::uint8_t { seat, brake, throttle };
constexpr auto description(Of<HapticOutputType>) {
    return enumeration("HapticOutputType", "seat", "brake", "throttle");
}

// The order must be that of the alternatives in `HapticSynth`, because `effect()` casts the index
// of one to the other.
enum class HapticEffect : std::uint8_t {
    engine_rpm,
    abs_pulse,
    wheel_lock,
    wheel_spin,
    gear_shift,
    curb_rumble,
    road_texture,
    collision,
    g_force
};
// The record name differs from that of the type, and the strings stand in the order of the
// enumerators.
constexpr auto description(Of<HapticEffect>) {
    return enumeration("HapticEffectKind", "engine_rpm", "abs_pulse", "wheel_lock", "wheel_spin",
                       "gear_shift", "curb_rumble", "road_texture", "collision", "g_force");
}

// The highest default gains in the table reach this already.
inline constexpr float max_effect_gain = 2;

// The table has as many rows as there are synths, so a new synth needs a row of its own.
struct EffectRow {
    enum class Kind : std::uint8_t { event, continuous };  // the second gives way to the first

    HapticSynth synth;  // as it starts
    HapticOutputType played_on;
    float default_gain;
    Kind kind;

    // A synth at index 2, for example, gives `wheel_lock`.
    [[nodiscard]] constexpr HapticEffect effect() const { return static_cast<HapticEffect>(synth.index()); }
};

// In the order in which an output plays them, and the page lists them.
inline constexpr std::array<EffectRow, std::variant_size_v<HapticSynth>> haptic_effects{
    {{GForce(), HapticOutputType::seat, 1.4F, EffectRow::Kind::continuous},
     {CurbRumble(), HapticOutputType::seat, 2, EffectRow::Kind::event},
     {RoadTexture(), HapticOutputType::seat, 1, EffectRow::Kind::continuous},
     {Collision(), HapticOutputType::seat, 2, EffectRow::Kind::event},
     {EngineRpm(), HapticOutputType::seat, 0.8F, EffectRow::Kind::continuous},
     {AbsPulse(), HapticOutputType::brake, 2, EffectRow::Kind::event},
     {WheelLock(), HapticOutputType::brake, 2, EffectRow::Kind::event},
     {WheelSpin(), HapticOutputType::throttle, 2, EffectRow::Kind::event},
     {GearShift(), HapticOutputType::throttle, 2, EffectRow::Kind::event}}};

// None when the effect is not played there.
[[nodiscard]] std::optional<float> haptic_default_effect_gain(HapticOutputType type, HapticEffect effect);

// What is told about one effect on one output. The maximum is the same for all, while the default
// comes from the row.
struct HapticEffectInfo {
    HapticEffect effect = HapticEffect::engine_rpm;
    float default_intensity = 0, max_intensity = max_effect_gain;
    bool always_on = false;
};
constexpr auto description(Of<HapticEffectInfo>) {
    using I = HapticEffectInfo;
    return record("HapticEffectInfo", field<&I::effect>(), field<&I::default_intensity>(),
                  field<&I::max_intensity>(), field<&I::always_on>());
}
[[nodiscard]] std::vector<HapticEffectInfo> haptic_profile_entries(HapticOutputType type);

}
