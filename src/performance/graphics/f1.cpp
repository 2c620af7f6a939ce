#include "performance/graphics/formats.h"
#include "performance/graphics/reader.h"
#include "platform/read_text.h"
#include "platform/simulator_folders.h"

namespace performance {
namespace {

constexpr LogTarget log{"corvex_lumora_lib::performance::f1_graphics"};

struct Options {
    Unsigned width, height, frame_limit;
    Flag fullscreen, vsync, limits_frames, taa;
    Signed dlss, fsr, xess;  // 0 off, then from the finest preset on
    Real sharpening;
};

Signed parse_preset(std::string_view text) {
    constexpr std::int32_t balanced = 2;
    if (const Signed number = parse_number<std::int32_t>(text)) return number;
    const Flag is_on = parse_true_false(text);
    return is_on ? Signed(*is_on ? balanced : 0) : std::nullopt;
}

// "element.attribute"
constexpr std::array table{
    option<&Options::width>("resolution.width"),
    option<&Options::height>("resolution.height"),
    option<&Options::fullscreen, parse_true_false>("directx.fullScreen", "directx.fullscreen"),
    option<&Options::vsync, parse_true_false>("directx.vSync", "directx.vsync", "resolution.vsync"),
    option<&Options::frame_limit>("directx.frameLimit", "directx.framelimit",
                                  "resolution.frameRateLimiterValue"),
    option<&Options::limits_frames, parse_true_false>("resolution.frameRateLimiterEnabled"),
    option<&Options::taa, parse_true_false>("graphicsSettings.taa", "antialiasing.taa"),
    option<&Options::dlss>("graphicsSettings.dlss"),
    option<&Options::dlss, parse_preset>("antialiasing.dlss"),
    option<&Options::fsr>("graphicsSettings.fsr3", "graphicsSettings.fsr"),
    option<&Options::fsr, parse_preset>("antialiasing.fsr3"),
    option<&Options::xess>("graphicsSettings.xess"),
    option<&Options::xess, parse_preset>("antialiasing.xess"),
    option<&Options::sharpening>("graphicsSettings.casSharpening", "graphicsSettings.cassharpening")};

// A number beyond the presets is the balanced one.
Upscaling preset(std::int32_t number, std::initializer_list<UpscalerMode> presets) {
    return {presets.begin()[number <= std::ssize(presets) ? number - 1 : 1], number};
}

std::pair<Upscaling, AntiAliasingMode> smoothing_of(const Options& o) {
    using enum UpscalerMode;
    using enum AntiAliasingMode;
    if (o.dlss > 0)
        return {preset(*o.dlss, {DlssQuality, DlssBalanced, DlssPerformance, DlssUltraPerformance}), Dlss};
    if (o.fsr > 0) return {preset(*o.fsr, {FsrQuality, FsrBalanced, FsrPerformance}), Fsr};
    if (o.xess > 0)
        return {preset(*o.xess, {XessQuality, XessBalanced, XessPerformance, XessUltraPerformance}), Taa};
    return {{}, o.taa == false ? Off : Taa};
}

GraphicsSettings settings_of(const Options& o, const Path& file) {
    const auto [upscaling, anti_aliasing] = smoothing_of(o);
    return {.game = "F1",
            .source_file = file.string(),
            .resolution_x = o.width.value_or(1920),
            .resolution_y = o.height.value_or(1080),
            .fullscreen_mode = o.fullscreen == false ? WindowMode::Borderless : WindowMode::Fullscreen,
            .vsync = o.vsync == true,
            .frame_limit = o.limits_frames == false ? 0 : o.frame_limit.value_or(0),
            .anti_aliasing = anti_aliasing,
            .temporal_aa = o.taa != false,
            .upscaler = upscaling.mode,
            .upscaler_quality = upscaling.quality,
            .upscaler_sharpness = o.sharpening.value_or(0),
            .car_lod = 50,
            .raw_settings = raw_settings(
                {{"dlss", o.dlss}, {"fsr3", o.fsr}, {"xess", o.xess}, {"casSharpening", o.sharpening}})};
}

}

Result<GraphicsSettings> read_f1_graphics(const GameFiles& games) {
    std::optional<Path> file;
    for (const char* game : {"F1 25", "F1 24"})
        if (!file)
            file = platform::find_in_any_documents(
                games.home, {"My Games", game, "hardwaresettings", "hardware_settings_config.xml"});
    if (!file)
        return config_not_found("F1 hardware_settings_config.xml not found in Documents/My Games/F1 2x/");
    auto text = platform::read_utf8_text(*file);
    if (!text)
        return config_not_found("Failed to read F1 config at {}: {}", file->string(), text.error().text);
    log.info("[PERFORMANCE] Parsing F1 hardware_settings_config.xml, length: {} bytes", text->size());
    Options options;
    const auto read = for_each_xml_element(std::move(*text), [&](const XmlElement& element) {
        const std::string_view name = element.name == "graphicssettings" ? "graphicsSettings" : element.name;
        for (const auto& [attribute, value] : element.attributes)
            apply_option(table, options, fmt::format("{}.{}", name, attribute), value);
    });
    if (!read) return parse_error("XML parse error: {}", read.error().text);
    return settings_of(options, *file);
}

}
