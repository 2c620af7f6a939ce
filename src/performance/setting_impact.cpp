#include "performance/setting_impact.h"

#include "base/numbers.h"

#include <algorithm>

namespace performance {
namespace {

using enum QualityImpact;
using G = GraphicsSettings;

template <QualityLevel G::*setting>
std::optional<QualityLevel> level(const G& settings) {
    return settings.*setting;
}
std::optional<QualityLevel> no_level(const G&) { return std::nullopt; }
std::optional<QualityLevel> car_detail(const G& settings) {
    if (settings.game == "AC_EVO") return std::nullopt;  // its log does not tell it
    return static_cast<QualityLevel>(std::min(settings.car_lod / 34, 3U));
}

constexpr std::array<SettingImpact, 14> impacts{{
    {"mirrorQualityLevel", "Mirror Quality", 8, 15, 3.0F, 1, Minimal, level<&G::mirror_quality>},
    {"mirrorsResolution", "Mirror Resolution", 5, 10, 3.0F, 2, Minimal, level<&G::mirror_resolution>},
    {"mirrorDistance", "Mirror Distance", 3, 6, 2.0F, 3, Minimal, no_level},
    {"maxCarsVisible", "Visible Cars", 5, 10, 1.5F, 4, Minimal, no_level},
    {"shadowQuality", "Shadow Quality", 6, 12, 1.5F, 5, Noticeable, level<&G::shadows>},
    {"shadowDistanceQuality", "Shadow Distance", 3, 6, 1.3F, 6, Noticeable, level<&G::shadow_distance>},
    {"postProcessQuality", "Post Processing", 4, 8, 1.2F, 7, Noticeable, level<&G::post_process>},
    {"effectsQuality", "Effects Quality", 3, 6, 1.2F, 8, Minimal, level<&G::effects>},
    {"volumetricFog", "Volumetric Fog", 3, 5, 1.5F, 9, Noticeable, no_level},
    {"foliageQuality", "Foliage Quality", 2, 5, 1.2F, 10, Minimal, level<&G::foliage>},
    {"carLODSet", "Car Detail (LOD)", 3, 8, 1.3F, 11, Minimal, car_detail},
    {"viewDistanceQuality", "View Distance", 2, 5, 1.1F, 12, Noticeable, level<&G::view_distance>},
    {"materialsQuality", "Materials Quality", 2, 4, 1.1F, 13, Noticeable, level<&G::materials>},
    {"textureQuality", "Texture Quality", 1, 3, 1.0F, 20, Significant, level<&G::textures>},
}};

}

std::vector<SettingImpact> settings_to_lower(bool triple) {
    std::vector rows(impacts.begin(), impacts.end());
    if (triple)
        std::ranges::stable_sort(rows, {}, &SettingImpact::triple_rank);
    else
        std::ranges::stable_sort(rows, std::greater(), &SettingImpact::one_step);
    return rows;
}

std::uint32_t estimate_setting_fps_gain(std::string_view key, QualityLevel current, QualityLevel target,
                                        bool triple) {
    using enum QualityLevel;
    const auto row = std::ranges::find(impacts, key, &SettingImpact::key);
    if (row == impacts.end() || (current != Epic && target != Medium)) return 0;
    const std::uint32_t gain = current == Epic && target != High ? row->from_epic : row->one_step;
    return triple ? saturated<std::uint32_t>(static_cast<float>(gain) * row->triple_factor) : gain;
}

UpscalerSupport game_upscaler_support(std::string_view game) {
    const bool has_both = game == "ACC" || game == "AC_EVO" || game == "F1";
    return {.dlss = has_both, .fsr = has_both || game == "iRacing" || game == "LMU"};
}

}
