#pragma once
#include "base/record/describe.h"
#include "telemetry/packet_monitor.h"

// What the pages are told of the machine, a simulator's graphics and what could be better.
namespace performance {

// ---- the machine ------------------------------------------------------------------------------------------

enum class GpuVendor : std::uint8_t { Nvidia, Amd, Intel, Unknown };
constexpr auto description(Of<GpuVendor>) {
    return enumeration("GpuVendor", "Nvidia", "Amd", "Intel", "Unknown");
}

enum class HardwareTier : std::uint8_t { Low, Mid, High, Ultra };
constexpr auto description(Of<HardwareTier>) {
    return enumeration("HardwareTier", "Low", "Mid", "High", "Ultra");
}

struct HardwareInfo {
    std::string gpu_name;
    std::uint32_t gpu_vram_mb = 0;  // 0: unknown
    GpuVendor gpu_vendor = GpuVendor::Unknown;
    std::string cpu_name;
    std::uint32_t cpu_cores = 0, ram_gb = 0;
    HardwareTier tier = HardwareTier::Low;  // by the adapter's name alone
};
constexpr auto description(Of<HardwareInfo>) {
    using H = HardwareInfo;
    return record("HardwareInfo", field<&H::gpu_name>(), field<&H::gpu_vram_mb>(), field<&H::gpu_vendor>(),
                  field<&H::cpu_name>(), field<&H::cpu_cores>(), field<&H::ram_gb>(), field<&H::tier>());
}

// ---- a simulator's graphics -------------------------------------------------------------------------------

enum class QualityLevel : std::uint8_t { Low, Medium, High, Epic };
constexpr auto description(Of<QualityLevel>) {
    return enumeration("QualityLevel", "Low", "Medium", "High", "Epic");
}

enum class WindowMode : std::uint8_t { Windowed, Borderless, Fullscreen };
constexpr auto description(Of<WindowMode>) {
    return enumeration("WindowMode", "Windowed", "Borderless", "Fullscreen");
}

enum class AntiAliasingMode : std::uint8_t { Off, Fxaa, Taa, Msaa2x, Msaa4x, Msaa8x, Dlss, Fsr };
constexpr auto description(Of<AntiAliasingMode>) {
    return enumeration("AntiAliasingMode", "Off", "Fxaa", "Taa", "Msaa2x", "Msaa4x", "Msaa8x", "Dlss", "Fsr");
}

enum class UpscalerMode : std::uint8_t {
    None,
    DlssQuality,
    DlssBalanced,
    DlssPerformance,
    DlssUltraPerformance,
    FsrQuality,
    FsrBalanced,
    FsrPerformance,
    XessQuality,
    XessBalanced,
    XessPerformance,
    XessUltraPerformance
};
constexpr auto description(Of<UpscalerMode>) {
    return enumeration("UpscalerMode", "None", "DlssQuality", "DlssBalanced", "DlssPerformance",
                       "DlssUltraPerformance", "FsrQuality", "FsrBalanced", "FsrPerformance", "XessQuality",
                       "XessBalanced", "XessPerformance", "XessUltraPerformance");
}

using RawSettings = std::map<std::string, JsonText>;

// The initialisers are what a reader leaves where its game has no such setting.
struct GraphicsSettings {
    std::string game;
    std::optional<std::string> source_file;
    std::uint32_t resolution_x = 1920, resolution_y = 1080;
    WindowMode fullscreen_mode = WindowMode::Borderless;
    bool vsync = false;
    std::uint32_t frame_limit = 0;  // 0: none
    bool is_triple_screen = false;
    std::uint32_t render_scale = 100;  // percent
    float pixel_density = 1;
    std::optional<std::int32_t> preset_level;
    QualityLevel shadows = QualityLevel::Medium, shadow_distance = QualityLevel::Medium;
    bool contact_shadows = false;
    QualityLevel view_distance = QualityLevel::Medium, post_process = QualityLevel::Medium,
                 textures = QualityLevel::Medium, effects = QualityLevel::Medium,
                 foliage = QualityLevel::Medium, materials = QualityLevel::Medium;
    AntiAliasingMode anti_aliasing = AntiAliasingMode::Off;
    bool temporal_aa = false;
    UpscalerMode upscaler = UpscalerMode::None;
    std::int32_t upscaler_quality = 0;  // the game's own number
    float upscaler_sharpness = 0;
    QualityLevel mirror_quality = QualityLevel::Medium;
    std::uint32_t mirror_fps_cap = 0, mirror_distance = 0;  // 0: unknown
    QualityLevel mirror_resolution = QualityLevel::Medium;
    std::uint32_t max_visible_cars = 20, car_lod = 0;
    bool motion_blur = false;
    std::int32_t motion_blur_level = 0, volumetric_fog = 0;
    float bloom_level = 0;
    RawSettings raw_settings;  // more of the game's options, as they were read
};
constexpr auto description(Of<GraphicsSettings>) {
    using G = GraphicsSettings;
    return record("GraphicsSettings", field<&G::game>(), field<&G::source_file>(), field<&G::resolution_x>(),
                  field<&G::resolution_y>(), field<&G::fullscreen_mode>(), field<&G::vsync>(),
                  field<&G::frame_limit>(), field<&G::is_triple_screen>(), field<&G::render_scale>(),
                  field<&G::pixel_density>(), field<&G::preset_level>(), field<&G::shadows>(),
                  field<&G::shadow_distance>(), field<&G::contact_shadows>(), field<&G::view_distance>(),
                  field<&G::post_process>(), field<&G::textures>(), field<&G::effects>(),
                  field<&G::foliage>(), field<&G::materials>(), field<&G::anti_aliasing>(),
                  field<&G::temporal_aa>(), field<&G::upscaler>(), field<&G::upscaler_quality>(),
                  field<&G::upscaler_sharpness>(), field<&G::mirror_quality>(), field<&G::mirror_fps_cap>(),
                  field<&G::mirror_distance>(), field<&G::mirror_resolution>(), field<&G::max_visible_cars>(),
                  field<&G::car_lod>(), field<&G::motion_blur>(), field<&G::motion_blur_level>(),
                  field<&G::volumetric_fog>(), field<&G::bloom_level>(), field<&G::raw_settings>());
}

// ---- advice -----------------------------------------------------------------------------------------------

enum class IssueSeverity : std::uint8_t { Low, Medium, High, Critical };
constexpr auto description(Of<IssueSeverity>) {
    return enumeration("PerformanceIssueSeverity", "Low", "Medium", "High", "Critical");
}

enum class IssueCategory : std::uint8_t {
    HighResolution,
    LowRenderScale,
    MirrorsHigh,
    ReflectionsHigh,
    ShadowsHigh,
    VisibleCarsHigh,
    PacketJitter,
    FrequentDrops,
    CornerDrops,
    WeatherDrops,
    SettingsAboveTier,
    VramPressure,
    NoUpscaler
};
constexpr auto description(Of<IssueCategory>) {
    return enumeration("PerformanceIssueCategory", "HighResolution", "LowRenderScale", "MirrorsHigh",
                       "ReflectionsHigh", "ShadowsHigh", "VisibleCarsHigh", "PacketJitter", "FrequentDrops",
                       "CornerDrops", "WeatherDrops", "SettingsAboveTier", "VramPressure", "NoUpscaler");
}

struct PerformanceIssue {
    std::string id;
    IssueSeverity severity = IssueSeverity::Low;
    IssueCategory category = IssueCategory::HighResolution;
    std::string title, description;
    std::optional<float> track_position;
    std::optional<std::string> suggested_fix;
};
constexpr auto description(Of<PerformanceIssue>) {
    using I = PerformanceIssue;
    return record("PerformanceIssue", field<&I::id>(), field<&I::severity>(), field<&I::category>(),
                  field<&I::title>(), field<&I::description>(), field<&I::track_position>(),
                  field<&I::suggested_fix>());
}

enum class QualityImpact : std::uint8_t { Minimal, Noticeable, Significant };
constexpr auto description(Of<QualityImpact>) {
    return enumeration("QualityImpact", "Minimal", "Noticeable", "Significant");
}

struct PerformanceRecommendation {
    std::uint8_t priority = 0;  // the smallest first
    std::string category, title, description;
    std::string setting_name;  // as Assetto Corsa Competizione calls it, whatever the game
    std::string current_value, recommended_value;
    std::optional<std::uint32_t> estimated_fps_gain;
    QualityImpact quality_impact = QualityImpact::Minimal;
    std::uint8_t confidence = 0;  // percent
};
constexpr auto description(Of<PerformanceRecommendation>) {
    using R = PerformanceRecommendation;
    return record("PerformanceRecommendation", field<&R::priority>(), field<&R::category>(),
                  field<&R::title>(), field<&R::description>(), field<&R::setting_name>(),
                  field<&R::current_value>(), field<&R::recommended_value>(), field<&R::estimated_fps_gain>(),
                  field<&R::quality_impact>(), field<&R::confidence>());
}

struct PerformanceAnalysis {
    HardwareInfo hardware;
    std::optional<GraphicsSettings> settings;
    telemetry::PerformanceSnapshot performance;
    std::vector<PerformanceRecommendation> recommendations;
    std::vector<PerformanceIssue> issues;
};
constexpr auto description(Of<PerformanceAnalysis>) {
    using A = PerformanceAnalysis;
    return record("PerformanceAnalysis", field<&A::hardware>(), field<&A::settings>(),
                  field<&A::performance>(), field<&A::recommendations>(), field<&A::issues>());
}

}
