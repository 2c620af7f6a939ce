#include "performance/graphics/formats.h"
#include "performance/graphics/reader.h"
#include "platform/find_path.h"

namespace performance {
namespace {

constexpr LogTarget log{"corvex_lumora_lib::performance::ams2_graphics"};

struct Options {
    std::optional<std::int64_t> width, height, refresh_rate, fullscreen, vsync, anti_alias, msaa,
        post_process, shadows, mirrors, car_detail, track_detail, env_map, textures, anisotropic, motion_blur,
        grass, particles, sharpening, frames_ahead, detailed_grass, visible_cars;
};

constexpr std::array table{option<&Options::width>("Resolution X"),
                           option<&Options::height>("Resolution Y"),
                           option<&Options::refresh_rate>("Refresh Rate"),
                           option<&Options::fullscreen>("Full Screen"),
                           option<&Options::vsync>("VSync"),
                           option<&Options::anti_alias>("Anti Alias"),
                           option<&Options::msaa>("MSAA"),
                           option<&Options::post_process>("Post Process"),
                           option<&Options::shadows>("Shadow Detail"),
                           option<&Options::mirrors>("Mirror Detail"),
                           option<&Options::car_detail>("Car Detail"),
                           option<&Options::track_detail>("Track Detail"),
                           option<&Options::env_map>("EnvMap Detail"),
                           option<&Options::textures>("Texture Resolution"),
                           option<&Options::anisotropic>("Anisotropic"),
                           option<&Options::motion_blur>("Motion Blur"),
                           option<&Options::grass>("Grass"),
                           option<&Options::particles>("Particle Level"),
                           option<&Options::sharpening>("Sharpening"),
                           option<&Options::frames_ahead>("Render Frames Ahead"),
                           option<&Options::detailed_grass>("Detailed Grass"),
                           option<&Options::visible_cars>("V Cars")};

// <prop name="MSAA" int="4"/>
void apply_property(Options& options, const XmlElement& element) {
    if (element.name != "prop") return;
    std::string_view name, number;
    for (const auto& [attribute, value] : element.attributes) {
        if (attribute == "name") name = value;
        if (attribute == "int") number = value;
    }
    apply_option(table, options, name, number);
}

GraphicsSettings settings_of(const Options& o, const Path& file) {
    const bool is_temporal = o.anti_alias >= 3;
    const auto motion_blur = static_cast<std::int32_t>(o.motion_blur.value_or(0));
    return {.game = "AMS2",
            .source_file = file.string(),
            .resolution_x = static_cast<std::uint32_t>(o.width.value_or(1920)),
            .resolution_y = static_cast<std::uint32_t>(o.height.value_or(1080)),
            .fullscreen_mode = numbered_window_mode(o.fullscreen),
            .vsync = o.vsync.value_or(0) != 0,
            .shadows = clamped_level(o.shadows),
            .shadow_distance = clamped_level(o.shadows),
            .view_distance = clamped_level(o.track_detail),
            .post_process = clamped_level(o.post_process),
            .textures = clamped_level(o.textures),
            .effects = clamped_level(o.particles),
            .foliage = clamped_level(o.grass, QualityLevel::Medium),
            .materials = clamped_level(o.env_map),
            .anti_aliasing =
                msaa_of(o.msaa).value_or(is_temporal ? AntiAliasingMode::Taa : fxaa_if(o.anti_alias >= 1)),
            .temporal_aa = is_temporal,
            .mirror_quality = clamped_level(o.mirrors),
            .mirror_resolution = clamped_level(o.mirrors),
            .max_visible_cars = static_cast<std::uint32_t>(o.visible_cars.value_or(20)),
            .car_lod = static_cast<std::uint32_t>(o.car_detail.value_or(2)),
            .motion_blur = motion_blur > 0,
            .motion_blur_level = motion_blur,
            .raw_settings = raw_settings({{"anisotropic", o.anisotropic},
                                          {"grass", o.grass},
                                          {"detailedGrass", o.detailed_grass},
                                          {"particleLevel", o.particles},
                                          {"sharpening", o.sharpening},
                                          {"renderFramesAhead", o.frames_ahead},
                                          {"envMapDetail", o.env_map},
                                          {"refreshRate", o.refresh_rate}})};
}

}

Result<GraphicsSettings> read_ams2_graphics(const GameFiles& games) {
    constexpr std::string_view folder = "Automobilista 2";
    const auto documents = documents_of(names::GameKind::AMS2, games);
    auto file = look_for(log, "AMS2 graphicsconfigdx11.xml", documents, {folder, "graphicsconfigdx11.xml"});
    for (const char* for_headset : {"graphicsconfigoculusdx11.xml", "graphicsconfigopenvrdx11.xml"})
        if (documents && !file) file = platform::find_path(*documents, {folder, for_headset});
    if (!file)
        return config_not_found(
            "AMS2 graphics config not found. Expected at Documents/Automobilista 2/graphicsconfigdx11.xml");
    Options options;
    const auto read =
        for_each_xml_element(TRY(read_config(log, "AMS2 graphics config", *file)),
                             [&](const XmlElement& element) { apply_property(options, element); });
    if (!read)
        return parse_error("AMS2 XML parse error at position {}: {}", read.error().position,
                           read.error().text);
    return settings_of(options, *file);
}

}
