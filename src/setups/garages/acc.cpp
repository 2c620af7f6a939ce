// Assetto Corsa Competizione
#include "names/track_keys.h"
#include "setups/baselines/acc_baseline.h"
#include "setups/baselines/fill.h"
#include "setups/baselines/read_table.h"
#include "setups/cars/acc_catalogue.h"
#include "setups/cars/brake_bias.h"
#include "setups/formats/acc_file.h"
#include "setups/garages/tools.h"

namespace setups::acc {
namespace {

// Without a file `own` stays empty and the setup is composed from ours alone. A file that does not
// read ends the export with an error, so the driver's other settings are not silently dropped.
Result<std::string> compose(const SetupFileOrder& order, const OwnFile& file) {
    std::optional<AccSetup> own;
    if (file) {
        auto read = read_acc_template(*file);
        if (!read) return fail("Failed to load template: {}", read.error().text);
        own = std::move(*read);
    }
    return acc_setup_to_json(compose_acc_setup(order.setup, order.variant, own, order.stints));
}

// One car has two ids.
Result<bool> is_of_car(const fs::path& file, const ExportPlace& place, const LmuCar&) {
    // TRY hands a read error to the caller, so a file that does not read is told apart from one
    // for another car.
    const std::string named = TRY(read_acc_template(file)).car_name;
    const AccCar *theirs = acc_car_catalogue(named), *ours = acc_car_catalogue(place.car);
    // Both ids of a car lead to the same catalogue entry, so comparing the pointers is enough.
    // `ours` must not be null, or two different cars that the catalogue lacks would count as one.
    // Such cars still match by the same name.
    return named == place.car || (ours && ours == theirs);
}

// A car outside the catalogue has no limits at all; there is no general set to fall back on.
std::optional<CarSetupLimits> limits_of(std::string_view car, const GarageValues*) {
    const AccCar* known = acc_car_catalogue(car);
    return known ? std::optional(known->limits) : std::nullopt;
}

// Turns a bundled record into the form that the setup files use. The braces fill the members by
// position, so a change of their order in AccSetup or its parts has to be followed here.
AccSetup acc_setup_from_baseline(const BundledSetupValue& value) {
    const BundledBasicSetup& basic = value.basic_setup;
    const BundledAdvancedSetup& advanced = value.advanced_setup;
    AccSetup setup{
        value.car_name,
        {basic.tyres, basic.alignment, basic.electronics, basic.strategy},
        {advanced.mechanical_balance, advanced.dampers, advanced.aero_balance, advanced.drivetrain},
        value.track_bop_type};
    // The stops are copied separately, from `stops` into `pit_strategy`. assign replaces what is
    // there, so a record without stops leaves the list empty.
    setup.basic_setup.strategy.pit_strategy.assign(basic.strategy.stops.begin(), basic.strategy.stops.end());
    return setup;
}

// Copies the stored clicks as they are, with the brake torque as the one value that is converted.
void fill_chassis(SetupValues& values, const AdvancedSetup& advanced) {
    const MechanicalBalance& mechanics = advanced.mechanical_balance;
    values.front_arb = mechanics.arb_front;
    values.rear_arb = mechanics.arb_rear;
    set_springs(values, mechanics.wheel_rate);
    values.bump_stop_rate = mechanics.bump_stop_rate_up;
    values.bump_stop_rate_down = mechanics.bump_stop_rate_dn;
    values.bump_stop_range_mm = mechanics.bump_stop_window;
    // A click above 80 %, or the percent itself
    const std::int32_t torque = mechanics.brake_torque;
    // Up to 20 it is read as clicks: 0 gives 80, 15 gives 95 and 20 gives 100. Above that it is
    // read as percent, so 90 stays 90. The clamp catches the rest: 50 becomes 80, and 120 becomes
    // 100.
    values.brake_pressure = std::clamp(torque <= 20 ? 80 + torque : torque, 80, 100);
    values.slow_bump = advanced.dampers.bump_slow;
    values.fast_bump = advanced.dampers.bump_fast;
    values.slow_rebound = advanced.dampers.rebound_slow;
    values.fast_rebound = advanced.dampers.rebound_fast;
    const AeroBalance& aero = advanced.aero_balance;
    set_ride_heights(values, aero.ride_height);
    values.rear_wing = aero.rear_wing;
    values.front_wing = aero.splitter;
    values.brake_duct_front = aero.brake_duct[0];
    values.brake_duct_rear = aero.brake_duct[1];
    values.diff_preload = advanced.drivetrain.preload;
}

// The track is brought to its canonical key before the search. On a miss the function returns
// before it writes anything to `found`. Otherwise the shared values are filled first, then those
// that the variants hold themselves.
bool start_from_baseline(const BaselineQuestion& asked, FoundBaseline& found) {
    const AccSetup* baseline = baseline_preset_with_fallback(
        asked.baselines, asked.car.name, names::canonical_track_key(asked.track), preset_for(asked.wet));
    if (!baseline) return false;
    ManagedSetup& setup = found.setup;
    SetupValues& values = setup.values;
    const BasicSetup& basic = baseline->basic_setup;
    fill_chassis(values, baseline->advanced_setup);
    values.camber = basic.alignment.camber;
    values.toe = basic.alignment.toe;
    values.caster_lf = basic.alignment.caster_lf;
    values.caster_rf = basic.alignment.caster_rf;
    values.steer_ratio = basic.alignment.steer_ratio;
    values.front_brake_pads = basic.strategy.front_brake_pad_compound;
    values.rear_brake_pads = basic.strategy.rear_brake_pad_compound;
    values.engine_map = basic.electronics.ecu_map;
    values.tc2 = basic.electronics.tc2;
    // The variants carry their own tc2, so writing it to the shared values alone would leave
    // theirs unchanged.
    for (SetupVariant& variant : setup.variants) variant.tc2 = values.tc2;
    setup.set_tc(basic.electronics.tc1);
    setup.set_abs(basic.electronics.abs);

    // Bias, pressures and fuel go into the dry practice variant even when a wet preset was asked
    // for.
    SetupVariant& practice = setup.variant(practice_dry);
    // The baseline stores a click on the car's own scale. It is converted to percent once, and the
    // same figure goes to the shared values and to the variant.
    practice.brake_bias = values.brake_bias =
        acc_bias_scale(setup.car).percent(baseline->advanced_setup.mechanical_balance.brake_bias);
    // The wheel's index goes unused, since one conversion by car holds for all four wheels.
    practice.tyre_pressures_psi = pressures_of(basic.tyres.tyre_pressure, [&](int, std::int32_t click) {
        return catalogue_pressure_from_clicks(setup.car, click);
    });
    practice.fuel_l = static_cast<float>(basic.strategy.fuel);
    return true;
}

std::optional<float> bias_in_file(const ManagedSetup& setup, VariantKey variant, const LmuCar&) {
    const BiasScale scale = acc_bias_scale(setup.car);
    // The file can hold whole clicks only. Going from percent to click and back gives the bias
    // that the car will really have, which can differ slightly from the one in the setup.
    return scale.percent(scale.click(setup.values_in(variant).brake_bias));
}

ValueDisplay display(std::string_view car, std::string_view label, const StoredRange&) {
    const AccCar* known = acc_car_catalogue(car);
    // A value without a scale in the catalogue falls back to the default display, as does one of
    // an unknown car.
    const auto scaled = [](std::string_view unit, const std::optional<ShownScale>& scale) {
        return scale ? ValueDisplay{unit, scale->per_click, scale->base} : ValueDisplay();
    };
    if (known && label == "diff_preload") return scaled("nm", known->display.diff_preload);
    if (known && label == "ride_height_front") return scaled("mm", known->display.ride_height_front);
    if (known && label == "ride_height_rear") return scaled("mm", known->display.ride_height_rear);
    return {};
}

}

constinit const Garage garage{
    .game = names::GameKind::ACC,
    .label = "ACC",
    .extension = "json",
    .setups_dir =
        [](const fs::path& home) {
            return below_documents(home, names::GameKind::ACC, {"Assetto Corsa Competizione", "Setups"});
        },
    .folders = car_and_track,
    .compose = compose,
    .is_of_car = is_of_car,
    .limits_of = limits_of,
    .read_baselines =
        [](std::string_view json, Baselines& into) {
            // Each record is parsed as a BundledSetupValue and passed through
            // acc_setup_from_baseline, so start_from_baseline finds AccSetup values.
            return read_baseline_table<BundledSetupValue>(into.acc, json, acc_setup_from_baseline);
        },
    .start_from_baseline = start_from_baseline,
    .bias_in_file = bias_in_file,
    .display = display,
    .move_dry_window =
        [](PressureTargets& targets, std::string_view car) {
            // Shifts the lower bound by how far this car's minimum lies from the usual one: 0.5
            // psi below it moves the bound down by 0.5. As it adds, a second call on the same
            // targets would shift them twice. The upper bound stays.
            targets.min_cold_psi += catalogue_min_pressure(car) - usual_min_pressure;
        },
    .counting = Counting::clicks,
    .files_brake_ducts = true,
    .files_bump_stops = true,
    .has_tyre_sets = true,
    .shows_file = ShowsFile::by_cold_pressures,
    .learns_pressures = true,
    .has_usual_tyres = true,
    .knows_ranges = true,
    .files_pit_strategy = true,
    .is_open_on_grid = true,
    .had_early_names = true,
};

}
