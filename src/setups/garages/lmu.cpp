// Le Mans Ultimate
#include "names/lmu_cars.h"
#include "platform/steam_libraries.h"
#include "setups/baselines/fill.h"
#include "setups/baselines/name_match.h"
#include "setups/baselines/read_table.h"
#include "setups/cars/brake_bias.h"
#include "setups/cars/brake_ducts.h"
#include "setups/formats/lmu_file.h"
#include "setups/garages/tools.h"
#include "setups/pipeline/chassis.h"

namespace setups::lmu {
namespace {

constexpr LogTarget log{"corvex_lumora_lib::setups::lmu_baseline_setups"};

// clang-format off
constexpr std::array<ClassWord, 14> classes{{
    {"hypercar"}, {"963", "hypercar"}, {"gr010", "hypercar"}, {"499p", "hypercar"}, {"9x8", "hypercar"},
    {"v_series", "hypercar"}, {"m_hybrid", "hypercar"}, {"a424", "hypercar"}, {"sc63", "hypercar"},
    {"genesis", "hypercar"}, {"gmr", "hypercar"}, {"lmp2"}, {"oreca", "lmp2"}, {"gt3", "lmgt3"}}};
// clang-format on

std::optional<fs::path> setups_dir(const fs::path& home) {
    const auto installed = platform::steam_game_folders(home, "Le Mans Ultimate");
    // With several installations the first one listed is used. With none there is no folder to
    // name.
    return installed.empty() ? std::nullopt
                             : folder_below(installed.front(), {"UserData", "player", "Settings"});
}

// A driver's file is optional, but one that is given has to read and to carry its raw header;
// otherwise the export fails with the file's path in the message. Without a file `own` stays empty
// and the text is composed from the setup and order.lmu.
Result<std::string> compose(const SetupFileOrder& order, const OwnFile& file) {
    std::optional<SectionedSetup> own;
    if (file) {
        auto read = read_lmu_template(*file);
        if (!read) return fail("LMU template {} could not be loaded: {}", file->string(), read.error().text);
        if (!read->raw_header)
            return fail("LMU template {} is missing an RF2-compatible header (VehicleClassSetting)",
                        file->string());
        setup_log.info("[SETUP] LMU export: seeded raw header from template {} ({} bytes)", file->string(),
                       read->raw_header->size());
        own = std::move(*read);
    }
    return lmu_setup_text(compose_lmu_setup(order.setup, order.variant, order.lmu, own));
}

Result<bool> is_of_car(const fs::path& file, const ExportPlace&, const LmuCar& lmu) {
    const SectionedSetup setup = TRY(read_lmu_template(file));
    // A file without the header cannot be said to be for another car, so it gives an error and not
    // false.
    if (!lmu_setup_has_vehicle_header(setup))
        return fail("{} has no header that names its car", file.string());
    return lmu_setup_is_of_car(setup, lmu);
}

// Starts from the general limits and replaces those of each setting that the game has told. The
// settings it left out keep the general ones.
CarSetupLimits limits_in_garage(const GarageValues& told) {
    CarSetupLimits limits = limits_of_any_car(names::GameKind::LMU);
    std::bitset<slot_count> fixed;
    bool is_any_open = false;
    // A setting with several places fills consecutive slots: with four places and a first slot of
    // 8, these are 8 to 11. Each place has its own garage key.
    for (const LmuSetting& setting : lmu_settings)
        for (std::size_t place = 0; place < setting.places; ++place) {
            const auto value = value_of(told, setting.garage_key_of(place));
            if (!value) continue;
            const Slot slot = setting.slot + place;
            limits.set_known(slot, {.min = value->min, .max = value->max, .implicit_zero_min = true});
            is_any_open |= !value->is_fixed;
            // One with two positions always counts as fixed, but a bar may have no more.
            fixed[static_cast<std::size_t>(slot)] = value->is_fixed && value->max - value->min > 1;
        }
    // All are in a session with a fixed setup, which says nothing of the car.
    if (is_any_open) limits.missing = fixed;
    return limits;
}

// Told values are enough, whatever the car is called. Without them the car has to belong to a
// known class, and then gets the general limits.
std::optional<CarSetupLimits> limits_of(std::string_view car, const GarageValues* told) {
    if (told) return limits_in_garage(*told);
    return names::lmu_car_class(car) ? std::optional(limits_of_any_car(names::GameKind::LMU)) : std::nullopt;
}

// Goes from the closest match to the loosest: the car's own baseline for this track and preset,
// then the fallback by class, then another car whose name points to the same class. Null means
// that none of them gave one.
const LmuBaselineSetup* baseline_of(const BaselineQuestion& asked) {
    const Baselines& baselines = asked.baselines;
    const std::string &name = asked.car.name, &model = asked.car.lmu.model;
    if (const auto* own = baselines.lmu.find(model, lmu_track_key(asked.track), preset_for(asked.wet)))
        return own;
    // The model is used only if it is a known one; otherwise the search goes by the car's name.
    if (const auto* near = lmu_class_fallback(baselines, names::lmu_car_model(model) ? model : name,
                                              asked.class_text, asked.wet))
        return near;
    const auto car_class = class_of(name, classes);
    for (const std::string& other : baselines.lmu.all(&BaselineKey::car))
        if (car_class && class_of(other, classes) == car_class) {
            log.info("[LMU_BASELINE] Falling back from {} to {} (same class: {})", name, other, *car_class);
            return lmu_class_fallback(baselines, other, {}, asked.wet);
        }
    return nullptr;
}

// The baseline is only a guess for the class, and each car has a scale of its own.
bool take_own_clicks(SetupValues& values, const KnownCar& car) {
    // Overwrites the baseline's clicks with the driver's own, and returns whether there was at
    // least one. The file comes before what the garage shows now, and a setting found in neither
    // keeps its baseline value.
    bool has_taken = false;
    for (const LmuSetting& setting : lmu_settings)
        for (std::size_t place = 0; place < setting.places && setting.section != "BODYAERO"; ++place) {
            const auto own = car.own_file.click(setting.section_of(place), setting.file_key);
            const auto shown = car.lmu.setting(setting.garage_key_of(place));
            if (!own && !shown) continue;
            const Slot slot = setting.slot + place;
            // Clicks from either source pass through lmu_export_click for this car before they are
            // stored.
            set_click_at(values, slot, lmu_export_click(car.lmu, slot, own ? *own : shown->current));
            has_taken = true;
        }
    return has_taken;
}

void trim_wing_for_le_mans(SetupValues& values, const KnownCar& car) {
    // A car without a range and a range without a minimum both end up as an empty `lowest`, and
    // the wing is then left alone.
    const auto lowest = car.range(Slot::rear_wing).value_or(ParamRange()).min;
    if (!lowest)
        return pipeline_log.info(
            "[SETUP] CVX-5607: no wing range for {}, Le Mans keeps baseline rear wing {}", car.name,
            values.rear_wing);
    // Logged before the assignment, as it names the baseline's wing, which the next step
    // overwrites.
    pipeline_log.info("[SETUP] CVX-5607: {} at Le Mans starts on its lowest rear wing {} (baseline {})",
                      car.name, *lowest, values.rear_wing);
    values.rear_wing = *lowest;
}

// The order matters. The baseline fills everything first, then the driver's clicks replace what
// they cover, and the wing for Le Mans comes last. Were take_own_clicks called earlier, the
// baseline would overwrite the driver's values.
bool start_from_baseline(const BaselineQuestion& asked, FoundBaseline& found) {
    const LmuBaselineSetup* baseline = baseline_of(asked);
    if (!baseline) return false;
    const auto wheels = [](const LmuBaselineWheelSettings& of) {
        return Clicks{of.front_left, of.front_right, of.rear_left, of.rear_right};
    };
    // One value per axle, the mean of left and right by whole-number division: 5 and 6 give 5. The
    // sum saturates, so that very large clicks cannot overflow.
    const auto axles = [](const LmuBaselineWheelSettings& of) {
        return by_axle(saturating_sum(of.front_left, of.front_right) / 2,
                       saturating_sum(of.rear_left, of.rear_right) / 2);
    };
    const LmuWheelPressures scales = per_wheel_setup_values(asked.car.lmu);
    // Each wheel has its own scale, so the same click can mean a different pressure on another
    // wheel.
    const auto psi = [&](std::size_t wheel, std::int32_t click) { return scales[wheel].psi(click); };
    fill_what_both_have(found.setup, *baseline, pressures_of(wheels(baseline->pressure), psi));
    SetupValues& values = found.setup.values;
    seed_lmu_brake_ducts(values, asked.car.lmu, asked.car.own_file);
    set_springs(values, axles(baseline->spring));
    set_ride_heights(values, axles(baseline->ride_height));
    values.camber = wheels(baseline->camber);
    // Toe is taken from the left wheels alone and used for the whole axle.
    values.toe = by_axle(baseline->toe.front_left, baseline->toe.rear_left);
    values.slow_bump = wheels(baseline->slow_bump);
    values.slow_rebound = wheels(baseline->slow_rebound);
    found.is_drivers = take_own_clicks(values, asked.car);
    // A rear wing in the driver's own file is his choice and is kept. Wet setups keep their wing
    // too. Only the file is asked here, not what the garage shows.
    const bool has_own_wing = asked.car.own_file.click("REARWING", "RWSetting").has_value();
    if (!asked.wet && is_le_mans_track(asked.track) && !has_own_wing)
        trim_wing_for_le_mans(values, asked.car);
    return true;
}

std::optional<float> bias_in_file(const ManagedSetup& setup, VariantKey variant, const LmuCar& car) {
    const SetupValues values = setup.values_in(variant);
    // No figure is given for values that were not filled or a bias that was not measured, rather
    // than one that rests on a guess.
    if (!values.filled || !values.bias_measured) return std::nullopt;
    // The fit can fail, or succeed without a scale; value_or folds both into one empty optional.
    const auto scale = fit_clicks_to_percent(car.bias_points).value_or(std::nullopt);
    // Rounds to a whole click of the fitted scale and back, since the file carries clicks.
    return scale ? std::optional(scale->percent(scale->click(values.brake_bias))) : std::nullopt;
}

// We count how far a duct is open, and the garage how much of it is blanked.
ValueDisplay display(std::string_view, std::string_view label, const StoredRange& range) {
    // A range that ends at 0 would make the scale below divide by zero, so such a duct gets the
    // default display.
    if (!label.starts_with("brake_duct_") || !range || !((*range)[1] > 0)) return {};
    // With a highest click of 5 the scale is -20: click 0 shows 100, click 3 shows 40 and click 5
    // shows 0.
    return {.unit = "blanking", .scale = -100 / (*range)[1], .offset = 100};
}

// One window serves all four wheels, so it runs from the lowest minimum to the highest maximum
// among them.
void move_window(PressureTargets& targets, std::string_view, const LmuCar& car) {
    const LmuWheelPressures wheels = per_wheel_setup_values(car);
    targets.min_cold_psi = std::ranges::min(lmu_min_wheel_psi(wheels));
    // Starts below any real pressure, so the first wheel always replaces it. A wheel without a
    // highest click counts as no_limit, which then leaves the whole window open at the top.
    targets.max_cold_psi = -no_limit;
    for (const LmuWheelPressure& wheel : wheels)
        targets.max_cold_psi =
            std::max(targets.max_cold_psi, wheel.max_click ? wheel.psi(*wheel.max_click) : no_limit);
}

}

constinit const Garage garage{
    .game = names::GameKind::LMU,
    .label = "LMU",
    .extension = "svm",
    .setups_dir = setups_dir,
    .folders = [](const ExportPlace& place) -> std::vector<std::string> {
        // A single folder, chosen by track alone, so the files of different cars lie together.
        // That is why is_of_car has to read the header inside each.
        return {resolve_lmu_track_folder(place.setups_dir, place.track)};
    },
    .compose = compose,
    .is_of_car = is_of_car,
    .uses_files_of_other_tracks = true,
    .read_own_file = read_lmu_template,
    .limits_of = limits_of,
    .read_baselines = [](std::string_view json,
                         Baselines& into) { return read_baseline_table<LmuBaselineSetup>(into.lmu, json); },
    .start_from_baseline = start_from_baseline,
    .bias_in_file = bias_in_file,
    .display = display,
    .move_window = move_window,
    .files_brake_ducts = true,
    .is_fastest_on_lowest_psi = true,
    .tells_clicks = true,
    .has_fixed_setups = true,
    .is_silent_before_race = true,
    .preload = {.most = 2},
};

}
