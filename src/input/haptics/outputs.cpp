/*
 * Carries out the changes to the haptic settings that a user can ask for: switching, adding,
 * editing and removing outputs, and tuning their effects. The changes pass through edit, which
 * refuses when the engine has ended, applies a callback to the settings and reports a failed save.
 * The engine isn't called for them; it learns of them through its settings subscription. Only test
 * sends it a message directly.
 */
#include "input/haptics/outputs.h"

#include "base/row_for.h"
#include "input/haptics/engine.h"
#include "input/haptics/log.h"

#include <algorithm>
#include <cmath>

namespace input {
namespace {

using settings::HapticConfig;
using settings::HapticOutputConfig;

constexpr std::array first_labels{"Seat", "Brake Pedal", "Throttle Pedal"};  // by HapticOutputType

Result<HapticOutputType> type_named(std::string_view name) {
    const auto type = named<HapticOutputType>(name);
    if (!type) return fail("cmd.haptic_unknown_output_type");
    return *type;
}

}

Result<std::vector<HapticEffectInfo>> get_haptic_profile(std::string_view output_type) {
    return type_named(output_type).map(haptic_profile_entries);
}

Result<> HapticOutputs::set_enabled(bool enabled) {
    return edit([&](HapticConfig& haptic) { haptic.enabled = enabled; });
}

Result<> HapticOutputs::set_global_intensity(float intensity) {
    return edit([&](HapticConfig& haptic) { haptic.global_intensity = std::clamp(intensity, 0.F, 1.F); });
}

// Only the type is checked. Device and channel are stored as given, and intensity and enabled keep
// the defaults of HapticOutputConfig.
Result<HapticOutputConfig> HapticOutputs::add(const std::string& output_type, const std::string& device_name,
                                              const std::string& channel) {
    const HapticOutputType type = TRY(type_named(output_type));
    const std::chrono::nanoseconds now = clock_.wall_now().time_since_epoch();
    // Helps to keep ids apart when two threads add an output at the same clock reading. The id is
    // the type, the nanoseconds and this number from 0 to 999; a clock before the epoch counts as
    // 0.
    const std::size_t thread = std::hash<std::thread::id>()(std::this_thread::get_id()) % 1000;
    const HapticOutputConfig output{
        .id = fmt::format("{}_{}_{}", output_type, std::max<std::int64_t>(now.count(), 0), thread),
        .output_type = output_type,
        .label = row_for(first_labels, type),
        .device_name = device_name,
        .channel = channel};
    TRY(edit([&](HapticConfig& haptic) { haptic.outputs.push_back(output); }));
    return output;
}

Result<> HapticOutputs::update(const HapticOutputChange& change) {
    return edit_output(change.id, [&](HapticOutputConfig& output) {
        // A field that is absent from the change keeps its present value.
        output.device_name = change.device_name.value_or(output.device_name);
        output.channel = change.channel.value_or(output.channel);
        output.label = change.label.value_or(output.label);
        output.enabled = change.enabled.value_or(output.enabled);
        if (change.intensity) output.intensity = std::clamp(*change.intensity, 0.F, 1.F);
    });
}

// An id that no output has is no error here, unlike in update: nothing is erased and the call
// succeeds if the settings can be saved.
Result<> HapticOutputs::remove(std::string_view id) {
    return edit([&](HapticConfig& haptic) {
        std::erase_if(haptic.outputs, [&](const HapticOutputConfig& output) { return output.id == id; });
    });
}

// Checks in turn that the effect is known, the output exists, its type is known and the type plays
// this effect. Nothing is written unless all four hold.
Result<> HapticOutputs::set_effect_intensity(std::string_view id, const std::string& effect,
                                             std::optional<float> gain) {
    const auto known = named<HapticEffect>(effect);
    if (!known) return fail("Unknown effect: {}", effect);
    const std::string output_type = TRY(find(id)).output_type;
    const auto type = named<HapticOutputType>(output_type);
    if (!type) return fail("Unknown output type: {}", output_type);
    const auto usual = haptic_default_effect_gain(*type, *known);
    if (!usual) return fail("{} is not played on {}", effect, output_type);

    const float chosen = std::clamp(gain.value_or(*usual), 0.F, max_effect_gain);
    return edit_output(id, [&](HapticOutputConfig& output) {
        // An override is stored only where it differs noticeably from the default. With a default
        // of 0.60, a choice of 0.604 erases the override, and 0.65 is stored.
        if (std::abs(chosen - *usual) > 0.005F)
            output.effect_overrides[effect] = chosen;
        else
            output.effect_overrides.erase(effect);
    });
}

Result<> HapticOutputs::reset_effect_intensities(std::string_view id) {
    return edit_output(id, [](HapticOutputConfig& output) { output.effect_overrides.clear(); });
}

Result<> HapticOutputs::test(const std::string& id) const {
    TRY(engine_.check_running());
    TRY(find(id));  // or it would silence all the others for nothing
    engine_.test(id);
    return {};
}

// The engine is checked before the settings are touched, so a refused change leaves them as they
// were. A save error is logged and also returned to the caller.
Result<> HapticOutputs::edit(const std::function<void(HapticConfig&)>& change) {
    TRY(engine_.check_running());
    const auto saved = settings_.change([&](settings::Config& config) { change(config.haptic); });
    if (!saved) haptic_commands_log.info("[HAPTIC] Failed to save config: {}", saved.error().text);
    return saved;
}

Result<> HapticOutputs::edit_output(std::string_view id,
                                    const std::function<void(HapticOutputConfig&)>& change) {
    // The callback can't report a missing output, so an unknown id has to be refused before the
    // edit.
    TRY(find(id));
    return edit([&](HapticConfig& haptic) {
        for (HapticOutputConfig& output : haptic.outputs)
            if (output.id == id) change(output);
    });
}

// Returns a copy, since the settings snapshot is held only for the length of this call. Of several
// outputs with the same id it gives the first.
Result<HapticOutputConfig> HapticOutputs::find(std::string_view id) const {
    const auto config = settings_.get();
    const auto output = std::ranges::find(config->haptic.outputs, id, &HapticOutputConfig::id);
    if (output == config->haptic.outputs.end()) return fail("cmd.haptic_output_not_found");
    return *output;
}

}
