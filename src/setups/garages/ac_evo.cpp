// Assetto Corsa EVO
#include "base/reports.h"
#include "setups/baselines/fill.h"
#include "setups/baselines/name_match.h"
#include "setups/baselines/read_table.h"
#include "setups/cars/ac_evo_limits.h"
#include "setups/formats/ac_evo_file.h"
#include "setups/formats/carsetup.h"
#include "setups/garages/tools.h"

#include <fmt/ranges.h>

namespace setups::ac_evo {
namespace {

// The saved-games folder that the platform reports wins. Only without it is one built as "Saved
// Games" below the profile folder, and either way the setups lie in "ACE/Car Setups" beneath it.
std::optional<fs::path> setups_dir(const fs::path& home) {
    using enum platform::KnownFolder;
    const auto saved = platform::simulator_folder(home, names::GameKind::ACEvo, saved_games);
    const auto profile_folder = platform::simulator_folder(home, names::GameKind::ACEvo, profile);
    return folder_below(saved ? saved : folder_below(profile_folder, {"Saved Games"}), {"ACE", "Car Setups"});
}

// The unnamed second argument means that a file of the driver's plays no part here, which fits the
// null is_of_car in the table below. order.evo_baseline is dereferenced without a test, so the
// caller must have set it.
Result<std::string> compose(const SetupFileOrder& order, const OwnFile&) {
    const RawCarLimits& limits = evo_setup_limits_table().of(order.setup.car);
    return encode_evo_carsetup(compose_ac_evo_setup(order.setup, order.variant, *order.evo_baseline, limits));
}

// General limits come first and the car's own table is laid over them, so the order of these steps
// matters. What the game has told is ignored. move_window below dereferences the result untested
// and passes nullptr for the told values.
std::optional<CarSetupLimits> limits_of(std::string_view car, const GarageValues*) {
    CarSetupLimits limits = limits_of_any_car(names::GameKind::ACEvo);
    limits.zero_toe = Clicks{};
    return without_missing(with_evo_limits(std::move(limits), evo_setup_limits_table().of(car)), car);
}

void report_unknown_car(const BaselineQuestion& asked, const EvoBaselineSearch& search) {
    const std::string& car = asked.car.name;
    const std::set<std::string> known = asked.baselines.ac_evo.all(&BaselineKey::car);
    if (known.empty()) return;  // there are none for any car
    const auto is_known = [&](const std::string& id) { return known.contains(id); };
    // A tried id that has baselines means that the car was recognised and only its track or preset
    // had none, which is no unknown car. first_time comes last, so it is asked only about cars
    // that would be reported. Its key is trimmed and in lower case, so spellings that differ in
    // case or outer spaces share one report.
    if (std::ranges::any_of(search.tried_cars, is_known) || !first_time("evo baseline " + lower(trim(car))))
        return;
    // Makes one quoted string of a whole list: the ids a and b come out as "a, b", not as an
    // array.
    const auto listed = [](const auto& names) { return json_quoted(fmt::to_string(fmt::join(names, ", "))); };
    file_report(Report{Report::Level::warning, fmt::format("AC Evo: no baseline car match for '{}'", car)}
                    .tag("game", "ac_evo")
                    .tag("car_display", car)
                    .extra("car_raw", json_quoted(car))
                    .extra("track_raw", json_quoted(asked.track))
                    .extra("tried_cars", listed(search.tried_cars))
                    .extra("tried_tracks", listed(search.tried_tracks)));
}

bool start_from_baseline(const BaselineQuestion& asked, FoundBaseline& found) {
    const std::string& car = asked.car.name;
    const BaselinePreset preset = preset_for(asked.wet);
    const EvoBaselineSearch search = find_ac_evo_baseline(asked.baselines, car, asked.track, preset);
    // On a miss `found` stays as it was. The log line is written each time, while the report goes
    // out once per car.
    if (!search.found) {
        pipeline_log.info(
            "[SETUP] AC Evo baseline miss: car_raw={} tried_cars={} track_raw={} tried_tracks={} preset={} — "
            "no "
            "baseline applied (car id or track key doesn't match the kspkg-derived DB)",
            car, search.tried_cars, asked.track, search.tried_tracks, name_of(preset));
        report_unknown_car(asked, search);
        return false;
    }
    pipeline_log.info(
        "[SETUP] AC Evo baseline matched: car_raw={} car_key={} track_raw={} track_key={} preset={}", car,
        search.car_key, asked.track, search.track_key, name_of(preset));
    // The limits are those of the car that was asked for, not of search.car_key, under which the
    // record was found.
    fill_setup_from_record(found.setup, *search.found, evo_setup_limits_table().of(car));
    return true;
}

ValueDisplay display(std::string_view car, std::string_view label, const StoredRange&) {
    if (label == "diff_preload") return {"nm"};
    if (label == "rear_wing" || label == "splitter") return {"deg"};
    if (label.starts_with("ride_height_")) return {"mm"};
    if (label.starts_with("camber_")) return tenths_of_a_degree;
    // A stored toe of 12 is shown as 0.12 deg.
    if (label.starts_with("toe_")) return {.unit = "deg", .scale = 0.01F, .decimals = 2};
    // Without the car's table these are no clicks, but the values of its file.
    const RawCarLimits& limits = evo_setup_limits_table().of(car);
    // Only whether a click exists counts; its number is dropped. `rear` is the index of the first
    // rear entry: 1 where there is one per axle, as for the bars, and 2 where there is one per
    // wheel. So "arb_rear" looks at entry 1, "bump_slow_rear" at entry 2, and front labels at
    // entry 0.
    const auto in_clicks_if_known = [&](EvoSetting setting, std::size_t rear) {
        return ac_param_value_to_click(setting, label.ends_with("_rear") ? rear : 0, 0) ? ValueDisplay()
                                                                                        : without_unit;
    };
    if (label.starts_with("arb_")) return in_clicks_if_known(limits.arbs, 1);
    if (label.starts_with("wheel_rate_")) return in_clicks_if_known(limits.wheel_rate, 2);
    if (label.starts_with("bump_slow_")) return in_clicks_if_known(limits.slow_bump, 2);
    if (label.starts_with("bump_fast_")) return in_clicks_if_known(limits.fast_bump, 2);
    return {};
}

}

constinit const Garage garage{
    .game = names::GameKind::ACEvo,
    .label = "AC Evo",
    .extension = "carsetup",
    .setups_dir = setups_dir,
    .folders = car_and_track,
    .compose = compose,
    .limits_of = limits_of,
    .read_baselines = [](std::string_view json,
                         Baselines& into) { return read_baseline_table<AcEvoSetup>(into.ac_evo, json); },
    .start_from_baseline = start_from_baseline,
    .may_lack_baseline = true,
    .bias_in_file = [](const ManagedSetup& setup, VariantKey variant,
                       const LmuCar&) { return std::optional(setup.values_in(variant).brake_bias); },
    .display = display,
    .move_window = [](PressureTargets& targets, std::string_view car,
                      const LmuCar&) { take_window(targets, *limits_of(car, nullptr)); },
    .knows_ranges = true,
    .changes_baseline = true,
    .stands_at_rest = false,
    .preload = {.step = 10, .most = 20, .band = 20},  // it counts Nm
    .snapshots_hold_since = 1'786'555'318,
};

}
