#include "base/text.h"
#include "performance/graphics/formats.h"
#include "performance/graphics/reader.h"
#include "performance/installs.h"

#include <cmath>

namespace performance {
namespace {

using enum QualityLevel;

constexpr LogTarget log{"corvex_lumora_lib::performance::ac_graphics"};

struct Options {
    Flag fullscreen, vsync, post_processing, fxaa, fine_mirror;
    Unsigned width, height, frame_limit;
    Signed motion_blur, anisotropic, aa_samples, aa_quality, shadow_map_size, world_detail;
    Signed cubemap_faces, cubemap_resolution;
    Real mirror_size;  // a share of the screen, or pixels
    std::optional<std::string> camera_mode;
};

Unsigned parse_frame_time(std::string_view text) {
    const Real ms = parse_number<float>(text);
    if (!ms) return std::nullopt;
    return *ms > 0 ? saturated<std::uint32_t>(std::round(1000 / *ms)) : 0;
}
std::string parse_text(std::string_view text) { return std::string(text); }

// "section.key", in lower case
constexpr std::array table{
    option<&Options::fullscreen, parse_on_off>("video.fullscreen"),
    option<&Options::width>("video.width"),
    option<&Options::height>("video.height"),
    option<&Options::vsync, parse_on_off>("video.vsync"),
    option<&Options::frame_limit>("video.fpsrenderinglimit", "video.fpscaplimit"),
    option<&Options::frame_limit, parse_frame_time>("video.fps_cap_ms"),
    option<&Options::motion_blur>("effects.motionblur", "effects.motion_blur"),
    option<&Options::post_processing, parse_on_off>("effects.postprocess", "post_process.enabled"),
    option<&Options::anisotropic>("quality.anisotropic", "video.anisotropic"),
    option<&Options::aa_samples>("quality.aasamples", "video.aasamples"),
    option<&Options::aa_quality>("quality.aaquality", "video.aaquality"),
    option<&Options::shadow_map_size>("quality.shadowmapsize", "video.shadow_map_size"),
    option<&Options::fxaa, parse_on_off>("quality.fxaa", "post_process.fxaa"),
    option<&Options::world_detail>("quality.worlddetail", "assettocorsa.world_detail"),
    option<&Options::mirror_size>("mirror.size"),
    option<&Options::fine_mirror, parse_on_off>("mirror.highquality", "mirror.hq"),
    option<&Options::cubemap_faces>("cubemap.facesperframe", "cubemap.faces_per_frame"),
    option<&Options::cubemap_resolution>("cubemap.resolution", "cubemap.size"),
    option<&Options::camera_mode, parse_text>("assetto_corsa.cameramode", "camera.mode")};

struct Mirror {
    QualityLevel quality, resolution;
    std::uint32_t distance;
};

Mirror mirror_of(const Options& o) {
    const float size = o.mirror_size.value_or(0.4F);
    const bool is_fine = o.fine_mirror == true;
    if (size > 1) {
        const QualityLevel level = size_level(saturated<std::int32_t>(size));
        return {is_fine ? Epic : level, level, 0};
    }
    const QualityLevel level = size <= 0.3F ? Low : size <= 0.5F ? Medium : High;
    return {is_fine && size > 0 ? Epic : level, is_fine ? High : Medium,
            saturated<std::uint32_t>(size * 1000)};
}

GraphicsSettings settings_of(const Options& o, const Path& file) {
    const QualityLevel shadows = size_level(o.shadow_map_size.value_or(2048));
    const QualityLevel filtering = level_up_to(o.anisotropic.value_or(4), {1, 4, 8});
    const Mirror mirror = mirror_of(o);
    return {.game = "AC",
            .source_file = file.string(),
            .resolution_x = o.width.value_or(1920),
            .resolution_y = o.height.value_or(1080),
            .fullscreen_mode = o.fullscreen == true ? WindowMode::Fullscreen : WindowMode::Windowed,
            .vsync = o.vsync == true,
            .frame_limit = o.frame_limit.value_or(0),
            .is_triple_screen = equal_ignoring_ascii_case(o.camera_mode.value_or(""), "TRIPLE"),
            .shadows = shadows,
            .shadow_distance = shadows,
            .view_distance = capped_level(o.world_detail),
            .post_process = o.post_processing == false ? Low : High,
            .textures = filtering,
            .effects = level_up_to(o.cubemap_faces.value_or(1), {0, 1, 3}),
            .foliage = capped_level(o.world_detail),
            .materials = filtering,
            .anti_aliasing = msaa_of(o.aa_samples).value_or(fxaa_if(o.fxaa == true)),
            .mirror_quality = mirror.quality,
            .mirror_distance = mirror.distance,
            .mirror_resolution = mirror.resolution,
            .max_visible_cars = 24,
            .car_lod = 50,
            .motion_blur = o.motion_blur > 0,
            .motion_blur_level = o.motion_blur.value_or(0),
            .raw_settings = raw_settings({{"anisotropic", o.anisotropic},
                                          {"cubemapFacesPerFrame", o.cubemap_faces},
                                          {"cubemapResolution", o.cubemap_resolution},
                                          {"aaQuality", o.aa_quality},
                                          {"cameraMode", o.camera_mode}})};
}

}

Result<GraphicsSettings> read_ac_graphics(const GameFiles& games) {
    const auto file = look_for(log, "AC video.ini", documents_of(names::GameKind::AC, games),
                               {"Assetto Corsa", "cfg", "video.ini"});
    if (!file && !find_ac_install(games.home)) return config_not_found("AC video.ini not found");
    if (!file)
        return config_not_found(
            "AC is installed but video.ini not found. Please run AC once to generate graphics settings.");
    Options options;
    for_each_ini_line(TRY(read_config(log, "AC video.ini", *file)), [&](const IniLine& line) {
        apply_option(table, options, lower_ascii(fmt::format("{}.{}", line.section, line.key)), line.value);
    });
    return settings_of(options, *file);
}

}
