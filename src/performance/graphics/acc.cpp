#include "base/record/json_tree.h"
#include "base/text.h"
#include "performance/graphics/reader.h"
#include "performance/paths.h"
#include "platform/read_text.h"

namespace performance {
namespace {

constexpr LogTarget log{"corvex_lumora_lib::performance::acc_graphics"};

// ---- the file ---------------------------------------------------------------------------------------------

struct Key {
    std::string_view key, also_read_as = {};
    bool required = false;
};
constexpr auto keys = std::to_array<Key>({{"resolution"},
                                          {"useFullscreen"},
                                          {"useTripleScreen"},
                                          {"frameLimit"},
                                          {"fpsCapUi"},
                                          {"resolutionQuality"},
                                          {"pixelDensity"},
                                          {"gfxPreset"},
                                          {"shadowQuality"},
                                          {"shadowDistanceQuality"},
                                          {"contactShadows"},
                                          {"viewDistanceQuality"},
                                          {"postProcessQuality"},
                                          {"textureQuality"},
                                          {"effectsQuality"},
                                          {"foliageQuality"},
                                          {"foliageLodQuality"},
                                          {"materialsQuality"},
                                          {"antiAliasingQuality"},
                                          {"isAaTemporal", "isAATemporal"},
                                          {"aaCustom"},
                                          {"taaGen5"},
                                          {"temporalUpsampling"},
                                          {"dLSSEnable"},
                                          {"dLSSQuality"},
                                          {"dLSSSharpness"},
                                          {"aMDFSREnable"},
                                          {"aMDFSRQuality"},
                                          {"aMDFSRSharpness"},
                                          {"mirrorQualityLevel"},
                                          {"mirrorFramerateCap"},
                                          {"mirrorDistance"},
                                          {"mirrorsResolution"},
                                          {"maxCarsVisible"},
                                          {"carLODSet"},
                                          {"hLODEnabled"},
                                          {"isMBlurEnabled"},
                                          {"motionBlurLevel"},
                                          {"volumetricFog"},
                                          {"bloomLevel"},
                                          {"bloomQuality"}});

// One that is not in the table does not compile.
struct KnownKey {
    consteval KnownKey(const char* key) {  // NOLINT(google-explicit-constructor): stands in for its text
        while (keys.at(index).key != key) ++index;
    }
    std::size_t index = 0;
};

// The game writes the same option now as a number, now as a flag or a text: each is judged when it is asked
// for.
struct AccGraphicOptions {
    std::array<JsonText, keys.size()> values;

    [[nodiscard]] Json operator[](KnownKey key) const {
        return parse_json(values[key.index].text).value_or(nullptr);
    }
};
constexpr auto description(Of<AccGraphicOptions>) {
    return record_of_rows<&AccGraphicOptions::values>("AccGraphicOptions", keys);
}

struct AccMenuSettings {
    std::optional<AccGraphicOptions> menu, custom;
};
constexpr auto description(Of<AccMenuSettings>) {
    return record("AccMenuSettings", field<&AccMenuSettings::menu>("graphicOptions"),
                  field<&AccMenuSettings::custom>("customGraphicOptions"));
}

struct AccResolution {
    Signed x, y;
};
constexpr auto description(Of<AccResolution>) {
    return record("AccResolution", field<&AccResolution::x>(), field<&AccResolution::y>());
}

std::optional<std::int64_t> json_whole(const Json& value) {
    if (value.is_boolean()) return value.get<bool>();
    return value.is_number_integer() ? number_from<std::int64_t>(value.dump()) : std::nullopt;
}

Signed read_lenient_u32(const Json& value) {
    const auto whole =
        value.is_string() ? parse_number<std::int64_t>(value.get<std::string>()) : json_whole(value);
    return whole ? Signed(static_cast<std::int32_t>(*whole)) : std::nullopt;
}

Flag read_lenient_flag(const Json& value) {
    if (value.is_string()) return parse_true_false(trim(value.get_ref<const std::string&>()));
    const auto whole = json_whole(value);
    return whole ? Flag(*whole != 0) : std::nullopt;
}

Real read_lenient_real(const Json& value) {
    if (value.is_boolean()) return value.get<bool>() ? 1.0F : 0.0F;
    if (value.is_string()) return parse_number<float>(trim(value.get_ref<const std::string&>()));
    return value.is_number() ? parse_number<float>(value.dump()) : std::nullopt;
}

Result<std::optional<AccResolution>> read_resolution(const AccGraphicOptions& options) {
    const Json value = options["resolution"];
    if (value.is_array()) return fail("invalid type: sequence, expected struct AccResolution");
    return from_json_tree<std::optional<AccResolution>>(value);
}

// What is in effect: key by key, the first of the two sets that has it.
struct Options {
    AccGraphicOptions first, second;
    AccResolution resolution;

    template <class T>
    [[nodiscard]] T get(KnownKey key, T (*read)(const Json&)) const {
        const T value = read(first[key]);
        return value ? value : read(second[key]);
    }
    [[nodiscard]] Signed whole(KnownKey key) const { return get(key, read_lenient_u32); }
    [[nodiscard]] Flag flag(KnownKey key) const { return get(key, read_lenient_flag); }
    [[nodiscard]] Real real(KnownKey key) const { return get(key, read_lenient_real); }
    [[nodiscard]] std::uint32_t count(KnownKey key, std::int32_t unset) const {
        return static_cast<std::uint32_t>(whole(key).value_or(unset));
    }
    [[nodiscard]] QualityLevel level(KnownKey key) const {
        const std::int32_t number = whole(key).value_or(2);
        return number >= 0 && number <= 3 ? static_cast<QualityLevel>(number) : QualityLevel::Medium;
    }
};

// The game keeps the driver's own set while one of its presets is in use.
Result<Options> options_in(const AccMenuSettings& file) {
    constexpr std::int32_t custom_preset = 4;
    Options options{file.menu.value_or(AccGraphicOptions()), file.custom.value_or(AccGraphicOptions())};
    if (options.whole("gfxPreset").value_or(custom_preset) == custom_preset)
        std::swap(options.first, options.second);
    const auto first = TRY(read_resolution(options.first)), second = TRY(read_resolution(options.second));
    options.resolution = first.value_or(second.value_or(AccResolution()));
    return options;
}

// ---- the record -------------------------------------------------------------------------------------------

AntiAliasingMode anti_aliasing(const Options& o) {
    const std::int32_t quality = o.whole("antiAliasingQuality").value_or(2);
    const bool is_simple = o.flag("isAaTemporal") == false && (quality == 0 || quality == 1);
    return is_simple ? fxaa_if(quality == 1) : AntiAliasingMode::Taa;
}

UpscalerMode upscaler(const Options& o) {
    using enum UpscalerMode;
    constexpr std::array dlss{DlssPerformance, DlssBalanced, DlssQuality, DlssUltraPerformance};
    constexpr std::array fsr{FsrQuality, FsrBalanced, FsrPerformance};
    const auto preset = [](const auto& presets, std::uint32_t number) {
        return presets[number < presets.size() ? number : 1];
    };
    if (o.flag("dLSSEnable") == true) return preset(dlss, o.count("dLSSQuality", 1));
    return o.flag("aMDFSREnable") == true ? preset(fsr, o.count("aMDFSRQuality", 2)) : None;
}

GraphicsSettings settings_of(const Options& o, const Path& file) {
    return {
        .game = "ACC",
        .source_file = file.string(),
        .resolution_x = static_cast<std::uint32_t>(o.resolution.x.value_or(1920)),
        .resolution_y = static_cast<std::uint32_t>(o.resolution.y.value_or(1080)),
        .fullscreen_mode = o.flag("useFullscreen") == true ? WindowMode::Fullscreen : WindowMode::Borderless,
        .frame_limit = o.count("frameLimit", 0),
        .is_triple_screen = o.flag("useTripleScreen") == true,
        .render_scale = o.count("resolutionQuality", 100),
        .pixel_density = o.real("pixelDensity").value_or(1),
        .preset_level = o.whole("gfxPreset"),
        .shadows = o.level("shadowQuality"),
        .shadow_distance = o.level("shadowDistanceQuality"),
        .contact_shadows = o.count("contactShadows", 0) != 0,
        .view_distance = o.level("viewDistanceQuality"),
        .post_process = o.level("postProcessQuality"),
        .textures = o.level("textureQuality"),
        .effects = o.level("effectsQuality"),
        .foliage = o.level("foliageQuality"),
        .materials = o.level("materialsQuality"),
        .anti_aliasing = anti_aliasing(o),
        .temporal_aa = o.flag("isAaTemporal") != false,
        .upscaler = upscaler(o),
        .upscaler_quality = o.whole("dLSSQuality").value_or(o.whole("aMDFSRQuality").value_or(0)),
        .upscaler_sharpness = o.real("dLSSSharpness").value_or(o.real("aMDFSRSharpness").value_or(0)),
        .mirror_quality = o.level("mirrorQualityLevel"),
        .mirror_fps_cap = o.count("mirrorFramerateCap", 30),
        .mirror_distance = o.count("mirrorDistance", 300),
        .mirror_resolution = o.level("mirrorsResolution"),
        .max_visible_cars = o.count("maxCarsVisible", 20),
        .car_lod = o.count("carLODSet", 50),
        .motion_blur = o.count("isMBlurEnabled", 0) != 0,
        .motion_blur_level = o.whole("motionBlurLevel").value_or(0),
        .volumetric_fog = o.whole("volumetricFog").value_or(0),
        .bloom_level = o.real("bloomLevel").value_or(0.5F),
        .raw_settings = raw_settings({{"gfxPreset", o.whole("gfxPreset")}})};
}

}

std::optional<Path> find_acc_menu_settings(const GameFiles& games) {
    const auto documents = documents_of(names::GameKind::ACC, games);
    log.info("[PERFORMANCE] Documents folder: {}", documents ? in_quotes(*documents) : "not found");
    return look_for(log, "ACC config", documents,
                    {"Assetto Corsa Competizione", "Config", "menuSettings.json"});
}

Result<GraphicsSettings> parse_acc_menu_settings(const Path& file) {
    const auto text = platform::read_acc_json_text(file);
    if (!text) return config_not_found("{}: {}", file.string(), text.error().text);
    log.info("[PERFORMANCE] Parsing ACC config, JSON length: {} bytes", text->size());
    const auto menu = from_json<AccMenuSettings>(*text);
    const auto options = menu.and_then(options_in);
    if (!options) {
        log.info("[PERFORMANCE] JSON parse error: {}", options.error().text);
        log.info("[PERFORMANCE] First 500 chars of JSON: {}", first_characters(*text, 500));
        return parse_error("{}", options.error().text);
    }
    log.info("[PERFORMANCE] Parsed AccMenuSettings: graphicOptions={}, customGraphicOptions={}",
             menu->menu.has_value(), menu->custom.has_value());
    if (!menu->menu && !menu->custom) return parse_error("No graphics options found");
    return settings_of(*options, file);
}

Result<GraphicsSettings> read_acc_graphics_settings(const GameFiles& games) {
    if (const auto file = find_acc_menu_settings(games)) return parse_acc_menu_settings(*file);
    if (!games.is_acc_installed()) return config_not_found("ACC menuSettings.json not found");
    return config_not_found(
        "ACC is installed but settings not found. Please run ACC once to generate graphics settings.");
}

}
