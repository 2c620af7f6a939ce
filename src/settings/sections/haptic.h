#pragma once
#include "base/record/describe.h"

#include <map>
#include <string>
#include <vector>

namespace settings {

// An audio device, or one channel of it, that shakes the seat or a pedal.
struct HapticOutputConfig {
    std::string id;
    std::string output_type;  // "seat", "brake", "throttle"
    std::string label;
    std::string device_name;
    std::string channel = "both";  // or "left", "right"
    float intensity = 0.7F;
    bool enabled = true;
    std::map<std::string, float> effect_overrides;  // gains in place of the default ones, by effect
};
constexpr auto description(Of<HapticOutputConfig>) {
    using C = HapticOutputConfig;
    return record("HapticOutputConfig", field<&C::id>(required), field<&C::output_type>(required),
                  field<&C::label>(required), field<&C::device_name>(required), field<&C::channel>(),
                  field<&C::intensity>(), field<&C::enabled>(), field<&C::effect_overrides>());
}

struct HapticConfig {
    bool enabled = false;
    float global_intensity = 0.7F;
    std::vector<HapticOutputConfig> outputs;
};
constexpr auto description(Of<HapticConfig>) {
    using C = HapticConfig;
    return record("HapticConfig", field<&C::enabled>(), field<&C::global_intensity>(), field<&C::outputs>());
}

}
