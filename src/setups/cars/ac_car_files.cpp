/*
 * Reads the ini files of an installed car into ranges, ideal and static pressures, and answers
 * questions about them. The text is put in capitals and freed of remarks, then parsed into
 * sections; each section with a sound MIN and MAX becomes a range in the units of a setup file.
 * Lookups put their name in capitals too, so letter case does not matter on either side. The
 * pressure window is then derived from the ideal pressures and the four tyre pressure ranges.
 * Whatever is missing or malformed ends as an empty optional or a null pointer, not as an error.
 */
#include "setups/cars/ac_car_files.h"

#include "base/text.h"
#include "platform/find_path.h"
#include "platform/read_file.h"
#include "platform/steam_libraries.h"
#include "setups/formats/sectioned_setup.h"
#include "setups/log_target.h"

#include <fmt/ranges.h>

namespace setups {
namespace {

// Changes a to z only and leaves other bytes alone, so UTF-8 text stays intact and the result does
// not depend on the locale.
std::string upper_ascii(std::string_view text) {
    std::string upper(text);
    for (char& c : upper)
        if (c >= 'a' && c <= 'z') c = static_cast<char>(c - 'a' + 'A');
    return upper;
}

// Modders write these by hand: in any code page and letter case, with remarks behind sections and values.
SectionedSetup parse_by_hand(std::string_view ini) {
    const std::string text = upper_ascii(repair_utf8(ini));
    std::string plain;
    // Cuts at whichever remark sign comes first. A sign that is absent gives npos, the largest
    // number, so the other one wins, and with neither the whole line stays. "MIN=10 ; soft // old"
    // becomes "MIN=10 ".
    for (const std::string_view line : split(text, '\n'))
        plain.append(line.substr(0, std::min(line.find(';'), line.find("//")))).append("\n");
    // Text that does not parse counts as a file without sections, so each later lookup falls back
    // to its own default.
    return parse_setup_sections(plain).value_or(SectionedSetup());
}

// Infinity and NaN are refused here, so the comparisons and divisions of the callers work on
// finite numbers.
std::optional<float> number(const SectionedSetup& ini, std::string_view section, std::string_view key) {
    const auto value = number_from<float>(ini.text(section, key).value_or(""));
    return value && std::isfinite(*value) ? value : std::nullopt;
}

std::optional<AcSetupRange> range_in(const SectionedSetup& ini, std::string_view section) {
    const auto min = number(ini, section, "MIN"), max = number(ini, section, "MAX");
    const float step = number(ini, section, "STEP").value_or(1);
    // A step of zero or less would break the division in snapped(). Equal MIN and MAX pass: such a
    // range has one position.
    if (!min || !max || *min > *max || step <= 0) return std::nullopt;
    AcSetupRange range{.default_value = number(ini, section, "DEFAULT"),
                       .min = *min,
                       .max = *max,
                       .step = step,
                       .show_clicks = number(ini, section, "SHOW_CLICKS").value_or(0) != 0};
    // The file of the car has degrees, a setup has tenths. MIN=-4, MAX=0, STEP=0.1 becomes -40 to
    // 0 in steps of 1.
    if (!section.starts_with("CAMBER_")) return range;
    const auto tenths = [](float degrees) { return std::round(degrees * 10); };
    if (range.default_value) range.default_value = tenths(*range.default_value);
    range.min = tenths(range.min);
    range.max = tenths(range.max);
    // A step below one degree is converted, but not to less than one tenth: 0.02 would round to 0.
    // A step of 1 or more is kept as it stands and so counts as tenths already.
    if (step < 1) range.step = std::max(tenths(step), 1.0F);  // no car moves it by whole degrees
    return range;
}

std::optional<AcPressureWindow> window_of(const AcCarData& data) {
    const auto front = data.ideal_pressure[front_axle];
    if (!front || *front <= 0) return std::nullopt;
    // A rear pressure that is absent or not positive takes the value of the front.
    const float rear = data.ideal_pressure[rear_axle].value_or(0);
    // Starts as wide as possible; each wheel then narrows it to what all four allow. With 15 to 35
    // in front and 18 to 40 at the rear, 18 to 35 remains. One wheel without a range, or with one
    // in clicks, voids the whole window.
    AcPressureWindow window{{*front, rear > 0 ? rear : *front}, 0, std::numeric_limits<float>::max()};
    for (std::size_t wheel = 0; wheel < 4; ++wheel) {
        const AcSetupRange* range = data.range(ac_wheel_section("PRESSURE", wheel));
        if (!range || range->show_clicks) return std::nullopt;
        window.min_cold_psi = std::max(window.min_cold_psi, range->min);
        window.max_cold_psi = std::min(window.max_cold_psi, range->max);
    }
    return window.min_cold_psi < window.max_cold_psi ? std::optional(window) : std::nullopt;
}

}

float AcSetupRange::snapped(float value) const {
    // Counts the whole steps that fit. The small addition keeps a quotient such as 2.9999 from
    // losing its last step. From 10 to 20 in steps of 3 there are 3, so a value of 25 ends at 19,
    // not at 20.
    const float last = std::floor((max - min) / step + 0.001F);
    return min + std::clamp(std::round((value - min) / step), 0.0F, last) * step;
}

std::optional<float> AcSetupRange::usable_default() const {
    return !show_clicks && default_value && *default_value >= min && *default_value <= max ? default_value
                                                                                           : std::nullopt;
}

// The pointer leads into `ranges` and is good only as long as this AcCarData lives unchanged.
const AcSetupRange* AcCarData::range(std::string_view name) const {
    const auto found = ranges.find(upper_ascii(name));
    return found == ranges.end() ? nullptr : &found->second;
}

// `wheel` must be 0 to 3, in the order left front, right front, left rear, right rear; it is not
// checked.
std::string ac_wheel_section(std::string_view name, std::size_t wheel) {
    constexpr PerWheel<std::string_view> wheels{"_LF", "_RF", "_LR", "_RR"};
    return std::string(name).append(wheels[wheel]);
}

std::optional<AcCarData> parse_ac_car_data(std::string_view setup_ini, std::string_view tyres_ini,
                                           std::string_view brakes_ini) {
    const SectionedSetup tyres = parse_by_hand(tyres_ini), brakes = parse_by_hand(brakes_ini);
    AcCarData data{
        .ideal_pressure = {number(tyres, "FRONT", "PRESSURE_IDEAL"), number(tyres, "REAR", "PRESSURE_IDEAL")},
        .static_pressure = {number(tyres, "FRONT", "PRESSURE_STATIC"),
                            number(tyres, "REAR", "PRESSURE_STATIC")},
        .has_bias_in_cockpit = number(brakes, "DATA", "COCKPIT_ADJUSTABLE").value_or(0) != 0};
    const SectionedSetup ini = parse_by_hand(setup_ini);
    for (const auto& [name, keys] : ini.sections)
        if (const auto range = range_in(ini, name); range && !name.empty()) data.ranges.emplace(name, *range);
    // Without one usable range there is nothing to adjust, so the pressures read above are dropped
    // as well.
    return data.ranges.empty() ? std::nullopt : std::optional(std::move(data));
}

std::optional<AcCarData> read_ac_car_data(const std::filesystem::path& home, std::string_view car) {
    // The first game folder that has the car decides, even if its files yield no ranges; later
    // folders are not tried.
    for (const auto& game : platform::steam_game_folders(home, "assettocorsa")) {
        const auto folder = platform::find_path(game, {"content", "cars", car});
        if (!folder) continue;
        const auto text = [&](std::string_view name) {
            const auto file = platform::find_path(*folder, {"data", name});
            // A file that is absent or cannot be read becomes empty text, so missing tyre or brake
            // data does not cost the ranges of setup.ini.
            return file ? platform::read_file(*file).value_or("") : "";
        };
        return parse_ac_car_data(text("setup.ini"), text("tyres.ini"), text("brakes.ini"));
    }
    return std::nullopt;
}

// Without a default we do not know where the car stands. Pressures and fuel need none: we have our own.
bool ac_param_is_adjustable(const AcCarData& car, std::string_view name) {
    const std::string section = upper_ascii(name);
    const AcSetupRange* range = car.range(section);
    return range && !range->show_clicks
           && (range->usable_default() || section.starts_with("PRESSURE_") || section == "FUEL");
}

std::optional<AcPressureWindow> ac_pressure_window(std::string_view car, const AcCarData& data) {
    const auto window = window_of(data);
    if (window)
        setup_log.info(
            "[SETUP] CVX-5037: pressure window for {} from its car data: ideal {:.1f} psi hot, cold "
            "{:.1f}-{:.1f} psi",
            car, fmt::join(window->ideal_hot_psi, "/"), window->min_cold_psi, window->max_cold_psi);
    else
        setup_log.info(
            "[SETUP] CVX-5037: no usable pressure window in the car data for {}; keeping the default target",
            car);
    return window;
}

}
