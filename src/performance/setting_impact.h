#pragma once
#include "performance/records.h"

namespace performance {

// What it brings to lower a setting, in frames a second.
struct SettingImpact {
    std::string_view key, display_name;
    std::uint32_t one_step, from_epic;  // the latter by more than one step
    float triple_factor;
    std::uint8_t triple_rank;  // on three screens the smallest is lowered first
    QualityImpact impact;
    std::optional<QualityLevel> (*level)(const GraphicsSettings&);  // none: it is not set in levels
};

// What brings most stands first.
[[nodiscard]] std::vector<SettingImpact> settings_to_lower(bool triple);

// 0 for an unknown key, and for steps that bring nothing to speak of.
[[nodiscard]] std::uint32_t estimate_setting_fps_gain(std::string_view key, QualityLevel current,
                                                      QualityLevel target, bool triple);

struct UpscalerSupport {
    bool dlss = false, fsr = false;
};
// By GraphicsSettings::game
[[nodiscard]] UpscalerSupport game_upscaler_support(std::string_view game);

}
