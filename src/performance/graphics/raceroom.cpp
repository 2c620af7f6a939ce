#include "performance/graphics/formats.h"
#include "performance/graphics/reader.h"
#include "platform/read_text.h"

namespace performance {
namespace {

using enum QualityLevel;

constexpr LogTarget log{"corvex_lumora_lib::performance::raceroom_graphics"};

struct Options {
    Unsigned width, height;
    Signed refresh_rate, window_mode, shadows, anti_aliasing, mirrors, visible_cars, track_detail,
        car_textures, track_textures, motion_blur, particles, car_reflections;
    Flag triple_screen, shadow_splits, contact_shadows, car_shadows, fxaa, bloom, depth_of_field,
        dynamic_reflections, specular, light_shafts, lens_effects, animations, tyre_marks, vsync;
    std::optional<double> sharpening;
};

constexpr std::array table{
    option<&Options::width>("screenWidth"),
    option<&Options::height>("screenHeight"),
    option<&Options::refresh_rate>("screenRefreshRate"),
    option<&Options::window_mode>("windowMode"),
    option<&Options::triple_screen, parse_true_false>("tripleScreen"),
    option<&Options::shadows>("shadowQuality", "shadows"),
    option<&Options::shadow_splits, parse_true_false>("allowShadowSplits", "shadowSplit"),
    option<&Options::contact_shadows, parse_true_false>("contactShadows"),
    option<&Options::car_shadows, parse_true_false>("carShadows"),
    option<&Options::anti_aliasing>("antiAliasing", "msaa", "antiAliasingLevel"),
    option<&Options::fxaa, parse_true_false>("fxaa"),
    option<&Options::mirrors>("mirrorQuality", "rearViewMirrorQuality"),
    option<&Options::visible_cars>("visibleCars", "maxVisibleCars"),
    option<&Options::track_detail>("trackLevelOfDetail", "trackLod"),
    option<&Options::car_textures>("carTextureQuality"),
    option<&Options::track_textures>("trackTextureQuality"),
    option<&Options::motion_blur>("motionBlurQuality", "motionBlur"),
    option<&Options::bloom, parse_true_false>("bloom"),
    option<&Options::particles>("particleDetail"),
    option<&Options::depth_of_field, parse_true_false>("depthOfField"),
    option<&Options::sharpening>("sharpening", "sharpeningIntensity"),
    option<&Options::car_reflections>("carReflectionQuality"),
    option<&Options::dynamic_reflections, parse_true_false>("dynamicReflections"),
    option<&Options::specular, parse_true_false>("specular"),
    option<&Options::light_shafts, parse_true_false>("lightshafts", "lightShafts"),
    option<&Options::lens_effects, parse_true_false>("lensEffects"),
    option<&Options::animations, parse_true_false>("animations"),
    option<&Options::tyre_marks, parse_true_false>("tireMarks"),
    option<&Options::vsync, parse_true_false>("vsync", "vSync")};

GraphicsSettings settings_of(const Options& o, const Path& file) {
    const QualityLevel shadows = o.shadows >= 0 ? level_up_to(*o.shadows, {1, 2, 3}) : Medium;
    const QualityLevel mirrors = o.mirrors >= 0 ? std::min(capped_level(o.mirrors), High) : Medium;
    const std::int32_t samples = std::min(o.anti_aliasing.value_or(0), 8);
    return {.game = "RaceRoom",
            .source_file = file.string(),
            .resolution_x = o.width.value_or(1920),
            .resolution_y = o.height.value_or(1080),
            .fullscreen_mode = numbered_window_mode(o.window_mode),
            .vsync = o.vsync == true,
            .is_triple_screen = o.triple_screen == true,
            .shadows = shadows,
            .shadow_distance = shadows,
            .contact_shadows = o.contact_shadows == true,
            .view_distance = capped_level(o.track_detail),
            .textures = capped_level(std::max(o.car_textures.value_or(2), o.track_textures.value_or(2))),
            .effects = capped_level(o.particles, Medium),
            .foliage = capped_level(o.track_detail),
            .materials = capped_level(o.car_textures),
            .anti_aliasing = msaa_of(samples).value_or(fxaa_if(o.fxaa == true)),
            .mirror_quality = mirrors,
            .mirror_resolution = mirrors,
            .max_visible_cars = static_cast<std::uint32_t>(o.visible_cars.value_or(20)),
            .motion_blur = o.motion_blur > 0,
            .motion_blur_level = o.motion_blur.value_or(0),
            .bloom_level = o.bloom == true ? 1.0F : 0.0F,
            .raw_settings = raw_settings({{"carReflectionQuality", o.car_reflections},
                                          {"particleDetail", o.particles},
                                          {"screenRefreshRate", o.refresh_rate},
                                          {"sharpening", o.sharpening},
                                          {"dynamicReflections", o.dynamic_reflections},
                                          {"allowShadowSplits", o.shadow_splits},
                                          {"carShadows", o.car_shadows},
                                          {"lightshafts", o.light_shafts},
                                          {"lensEffects", o.lens_effects},
                                          {"specular", o.specular},
                                          {"tireMarks", o.tyre_marks},
                                          {"animations", o.animations},
                                          {"depthOfField", o.depth_of_field}})};
}

}

Result<GraphicsSettings> read_raceroom_graphics(const GameFiles& games) {
    const auto file =
        look_for(log, "RaceRoom graphics config", documents_of(names::GameKind::RaceRoom, games),
                 {"My Games", "SimBin", "RaceRoom Racing Experience", "UserData", "graphics_options.xml"});
    if (!file) return config_not_found("RaceRoom graphics_options.xml not found");
    auto text = platform::read_utf8_text(*file);
    if (!text) {
        log.info("[PERFORMANCE] Failed to read RaceRoom graphics config: {}", text.error().text);
        return config_not_found("{}: {}", file->string(), text.error().text);
    }
    log.info("[PERFORMANCE] Parsing RaceRoom graphics config, XML length: {} bytes", text->size());
    Options options;
    const auto read = for_each_xml_element(std::move(*text), [&](const XmlElement& element) {
        if (!element.text.empty()) apply_option(table, options, element.name, element.text);
    });
    if (read) return settings_of(options, *file);
    log.info("[PERFORMANCE] XML parse error at position {}: {}", read.error().position, read.error().text);
    return parse_error("RaceRoom XML parse error: {}", read.error().text);
}

}
