#include "performance/graphics/formats.h"
#include "performance/graphics/reader.h"

namespace performance {
namespace {

constexpr LogTarget log{"corvex_lumora_lib::performance::iracing_graphics"};

struct IracingRendererOptions {
    Unsigned resolution_width, resolution_height, screen_width, screen_height, window_width, window_height;
    Unsigned max_fps, desired_fps, max_cars;
    Flag fullscreen, borderless, vsync, limits_fps, fxaa, motion_blur, bloom, heat_haze, mirrors, fsr;
    Signed shadow_detail, shadow_resolution, shader_quality, object_detail, object_contact, particle_detail,
        texture_quality, anisotropic_filter, post_process, event_detail, crowd_detail, motion_blur_quality,
        mirror_detail, num_screens, video_memory, aa_samples;
    Real fsr_sharpness, draw_distance;
};
using O = IracingRendererOptions;

Flag parse_opposite(std::string_view text) {
    const Flag flag = parse_on_off(text);
    return flag ? Flag(!*flag) : std::nullopt;
}

constexpr std::array table{
    option<&O::resolution_width>("ResolutionWidth", "WindowResolutionWidth"),
    option<&O::resolution_height>("ResolutionHeight", "WindowResolutionHeight"),
    option<&O::screen_width>("fullScreenWidth"),
    option<&O::screen_height>("fullScreenHeight"),
    option<&O::window_width>("windowedWidth"),
    option<&O::window_height>("windowedHeight"),
    option<&O::fullscreen, parse_on_off>("FullScreen", "fullScreen"),
    option<&O::borderless, parse_on_off>("Border"),
    option<&O::borderless, parse_opposite>("border"),
    option<&O::vsync, parse_on_off>("VSync", "VerticalSync"),
    option<&O::max_fps>("MaxFPS", "FPSMax"),
    option<&O::desired_fps>("DesiredFPSLimit"),
    option<&O::limits_fps, parse_on_off>("LimitFrameRate"),
    option<&O::fxaa, parse_on_off>("FXAA", "FXAAEnabled"),
    option<&O::aa_samples>("AASamples"),
    option<&O::shadow_detail>("ShadowDetail", "Shadows"),
    option<&O::shadow_resolution>("ShadowResolution"),
    option<&O::shader_quality>("ShaderQuality"),
    option<&O::object_detail>("ObjectDetail", "ObjectsDetail"),
    option<&O::object_contact>("ObjectContact"),
    option<&O::particle_detail>("ParticleDetail", "Particles"),
    option<&O::texture_quality>("TextureQuality", "TextureDetail"),
    option<&O::anisotropic_filter>("AnisotropicFilter", "AnisotropicFiltering", "MaxAniso"),
    option<&O::post_process>("PostProcess", "PostProcessQuality"),
    option<&O::event_detail>("EventDetail", "WeekendDetail"),
    option<&O::crowd_detail>("CrowdDetail"),
    option<&O::motion_blur, parse_on_off>("MotionBlur"),
    option<&O::motion_blur, parse_not_zero>("MotionBlurStrength"),
    option<&O::motion_blur_quality>("MotionBlurQuality", "MotionBlurStrength"),
    option<&O::bloom, parse_on_off>("Bloom", "BloomEnabled"),
    option<&O::heat_haze, parse_on_off>("HeatHaze", "HeatHazeEnabled"),
    option<&O::mirrors, parse_on_off>("MirrorEnabled", "Mirrors"),
    option<&O::mirror_detail>("MirrorDetail"),
    option<&O::fsr, parse_on_off>("FSR", "FSREnabled"),
    option<&O::fsr, parse_not_zero>("ResolutionScaling"),
    option<&O::fsr_sharpness>("FSRSharpness"),
    option<&O::max_cars>("MaxCars", "MaxCarsToDraw"),
    option<&O::draw_distance>("DrawDistance"),
    option<&O::num_screens>("NumScreens", "NumberOfScreens", "NumMonitors"),
    option<&O::video_memory>("VideoMemory")};

GraphicsSettings settings_of(const O& o, const Path& file) {
    const bool fullscreen = o.fullscreen == true, fsr = o.fsr == true;
    const WindowMode window = o.borderless == true ? WindowMode::Borderless : WindowMode::Windowed;
    const QualityLevel mirrors =
        o.mirrors == false ? QualityLevel::Low : capped_level(o.mirror_detail, QualityLevel::Medium);
    return {.game = "iRacing",
            .source_file = file.string(),
            .resolution_x =
                o.resolution_width.value_or((fullscreen ? o.screen_width : o.window_width).value_or(1920)),
            .resolution_y =
                o.resolution_height.value_or((fullscreen ? o.screen_height : o.window_height).value_or(1080)),
            .fullscreen_mode = fullscreen ? WindowMode::Fullscreen : window,
            .vsync = o.vsync == true,
            .frame_limit = o.max_fps.value_or(o.limits_fps == true ? o.desired_fps.value_or(0) : 0),
            .is_triple_screen = o.num_screens >= 3,
            .shadows = capped_level(o.shadow_detail),
            .shadow_distance = size_level(o.shadow_resolution.value_or(2048)),
            .view_distance = capped_level(o.object_detail),
            .post_process = capped_level(o.post_process),
            .textures = capped_level(o.texture_quality),
            .effects = capped_level(o.particle_detail),
            .foliage = capped_level(o.event_detail),
            .materials = capped_level(o.shader_quality),
            .anti_aliasing =
                fsr ? AntiAliasingMode::Fsr : msaa_of(o.aa_samples).value_or(fxaa_if(o.fxaa == true)),
            .upscaler = fsr ? UpscalerMode::FsrBalanced : UpscalerMode::None,
            .upscaler_quality = fsr ? 1 : 0,
            .upscaler_sharpness = o.fsr_sharpness.value_or(0),
            .mirror_quality = mirrors,
            .mirror_resolution = mirrors,
            .max_visible_cars = o.max_cars.value_or(63),
            .car_lod = static_cast<std::uint32_t>(o.object_detail.value_or(2)),
            .motion_blur = o.motion_blur == true,
            .motion_blur_level = o.motion_blur_quality.value_or(0),
            .bloom_level = o.bloom == true ? 1.0F : 0.0F,
            .raw_settings = raw_settings({{"videoMemory", o.video_memory},
                                          {"drawDistance", o.draw_distance},
                                          {"crowdDetail", o.crowd_detail},
                                          {"eventDetail", o.event_detail},
                                          {"objectContact", o.object_contact},
                                          {"anisotropicFilter", o.anisotropic_filter},
                                          {"numScreens", o.num_screens},
                                          {"heatHaze", o.heat_haze}})};
}

}

Result<GraphicsSettings> read_iracing_graphics(const GameFiles& games) {
    const auto documents = documents_of(names::GameKind::IRacing, games);
    std::optional<Path> file;
    for (const char* name : {"rendererDX11Monitor.ini", "rendererDX11Oculus.ini", "rendererDX11OpenVR.ini"})
        if (!file) file = look_for(log, "iRacing config", documents, {"iRacing", name});
    if (!file)
        return config_not_found(
            "iRacing renderer INI not found. Please run iRacing once to generate graphics settings.");
    O options;
    for_each_ini_line(TRY(read_config(log, "iRacing renderer INI", *file)), [&](const IniLine& line) {
        // That section has the same keys once more
        if (line.section != "Replay Graphics") apply_option(table, options, line.key, line.value);
    });
    return settings_of(options, *file);
}

}
