#pragma once
#include "input/haptics/effects.h"
#include "settings/settings_store.h"

namespace input {

class HapticEngine;

struct HapticOutputChange {
    std::string id;
    std::optional<std::string> device_name, channel, label;
    std::optional<float> intensity;
    std::optional<bool> enabled;
};
constexpr auto description(Of<HapticOutputChange>) {
    using C = HapticOutputChange;
    return record("HapticOutputChange", field<&C::id>(), field<&C::device_name>("deviceName"),
                  field<&C::channel>(), field<&C::label>(), field<&C::intensity>(), field<&C::enabled>());
}

[[nodiscard]] Result<std::vector<HapticEffectInfo>> get_haptic_profile(std::string_view output_type);

// What the pages change of the haptics. All of it writes the settings, which the engine follows, and is
// refused when the engine has ended. An id addresses every output that has it.
class HapticOutputs {
public:
    HapticOutputs(settings::SettingsStore& settings, const HapticEngine& engine, const Clock& clock)
        : settings_(settings), engine_(engine), clock_(clock) {}

    Result<> set_enabled(bool enabled);
    Result<> set_global_intensity(float intensity);

    Result<settings::HapticOutputConfig> add(const std::string& output_type, const std::string& device_name,
                                             const std::string& channel);
    Result<> update(const HapticOutputChange& change);
    Result<> remove(std::string_view id);
    // None: back to the default.
    Result<> set_effect_intensity(std::string_view id, const std::string& effect, std::optional<float> gain);
    Result<> reset_effect_intensities(std::string_view id);

    Result<> test(const std::string& id) const;

private:
    Result<> edit(const std::function<void(settings::HapticConfig&)>& change);
    Result<> edit_output(std::string_view id,
                         const std::function<void(settings::HapticOutputConfig&)>& change);
    [[nodiscard]] Result<settings::HapticOutputConfig> find(std::string_view id) const;

    settings::SettingsStore& settings_;
    const HapticEngine& engine_;
    const Clock& clock_;
};

}
