#include "setups/formats/acc_file.h"

#include "base/record/json.h"
#include "base/text.h"
#include "names/acc_car_models.h"
#include "setups/cars/acc_catalogue.h"
#include "setups/cars/brake_bias.h"
#include "setups/formats/indented_json.h"
#include "setups/log_target.h"

namespace setups {
namespace {

// The game counts from the 2 litres that a tank always holds.
std::int32_t fuel_click(std::int32_t litres) { return std::max(saturating_difference(litres, 2), 1); }

// Pad 1 is the fastest; pad 2 lasts, and works when it is cold.
std::pair<std::int32_t, std::int32_t> brake_pads(const ManagedSetup& setup, VariantKey key) {
    constexpr float endurance_s = 7200;
    const auto [front, rear] = std::pair(setup.values.front_brake_pads, setup.values.rear_brake_pads);
    const auto car_class = names::acc_car_class(setup.car);
    if (car_class != "GT3" && car_class != "GT4") return {front, rear};
    const auto length = setup.variant(key).race_length_s;
    const bool is_long =
        key.session == SessionKind::race && length && std::isfinite(*length) && *length >= endurance_s;
    const std::int32_t pad = car_class == "GT4" || key.wet || is_long ? 1 : 0;
    setup_log.info("[SETUP] CVX-5949: {} '{}' brake pads index {} (Pad {}), baseline {}/{}, race length {}",
                   setup.car, *car_class, pad, pad + 1, front, rear,
                   length ? fmt::format("{}s", saturated<std::int32_t>(*length)) : "unknown");
    return {pad, pad};
}

void set_strategy(BasicSetup& basic, const ManagedSetup& setup, VariantKey key,
                  const std::optional<AccStintContext>& plan) {
    const auto [front_pads, rear_pads] = brake_pads(setup, key);
    const AccStintContext stints = plan.value_or(
        AccStintContext{.stints = 0, .start_fuel_l = saturated<std::int32_t>(setup.variant(key).fuel_l)});
    basic.strategy = {.fuel = fuel_click(stints.start_fuel_l),
                      .pit_stops = std::max(stints.stints, 1) - 1,
                      .tyre_set = saturating_sum(setup.tyre_set, 0),
                      .front_brake_pad_compound = front_pads,
                      .rear_brake_pad_compound = rear_pads,
                      .fuel_per_lap = basic.strategy.fuel_per_lap};
    for (std::int32_t stint = 0; stint < stints.stints; ++stint)
        basic.strategy.pit_strategy.push_back({.fuel_to_add = std::max(stints.fuel_to_add_l, 0),
                                               .tyres = basic.tyres,
                                               .tyre_set = saturating_sum(setup.tyre_set, stint + 1),
                                               .front_brake_pad_compound = front_pads,
                                               .rear_brake_pad_compound = rear_pads});
}

void set_basic(BasicSetup& basic, const ManagedSetup& setup, VariantKey key) {
    const SetupValues values = setup.values_in(key);
    basic.tyres.tyre_compound = key.wet ? 1 : 0;
    std::ranges::transform(setup.variant(key).tyre_pressures_psi, basic.tyres.tyre_pressure.begin(),
                           [&](float psi) { return catalogue_clicks_from_pressure(setup.car, psi); });
    basic.alignment.camber = values.camber;
    basic.alignment.toe = values.toe;
    basic.alignment.caster_lf = values.caster_lf;
    basic.alignment.caster_rf = values.caster_rf;
    basic.alignment.steer_ratio = values.steer_ratio;
    basic.electronics.tc1 = values.tc;
    basic.electronics.tc2 = values.tc2;
    basic.electronics.abs = values.abs;
    basic.electronics.ecu_map = values.engine_map;
}

void set_advanced(AdvancedSetup& advanced, const ManagedSetup& setup, VariantKey key) {
    const SetupValues values = setup.values_in(key);
    advanced.mechanical_balance = {.arb_front = values.front_arb,
                                   .arb_rear = values.rear_arb,
                                   .wheel_rate = values.wheel_rate,
                                   .bump_stop_rate_up = values.bump_stop_rate,
                                   .bump_stop_rate_dn = values.bump_stop_rate_down,
                                   .bump_stop_window = values.bump_stop_range_mm,
                                   .brake_torque = std::clamp(values.brake_pressure, 80, 100) - 80,
                                   .brake_bias = acc_bias_click(setup.car, values.brake_bias)};
    advanced.dampers = {values.slow_bump, values.fast_bump, values.slow_rebound, values.fast_rebound};
    advanced.drivetrain.preload = values.diff_preload;

    const AccCar* car = acc_car_catalogue(setup.car);
    AeroBalance& aero = advanced.aero_balance;
    const std::array as_they_are{aero.ride_height[1], aero.ride_height[3]};
    const auto hidden = car ? car->hidden_ride_heights.value_or(as_they_are) : as_they_are;
    aero.ride_height = {values.ride_height_wheel[0], hidden[0], values.ride_height_wheel[2], hidden[1]};
    aero.splitter = values.front_wing;
    aero.rear_wing =
        car ? clamp_lever_to_range(values.rear_wing, car->limits[Slot::rear_wing], Counting::clicks)
            : values.rear_wing;
    aero.brake_duct = {values.brake_duct_front, values.brake_duct_rear};
}

AccSetup new_file(const SetupValues& values) {
    AccSetup file;
    file.basic_setup.alignment.static_camber = by_axle(-3.5, -3.0);
    file.advanced_setup.aero_balance.ride_height = values.ride_height_wheel;
    return file;
}

}

Result<AccSetup> acc_setup_from_json(std::string_view text) {
    // Our own tables may give a record as a list of its values; the game reads no such file.
    if (trim(text).starts_with('[')) return fail("invalid type: sequence, expected an object");
    return from_json<AccSetup>(text);
}

std::string acc_setup_to_json(const AccSetup& setup) {
    return indented_json(records::type_of<AccSetup>, &setup);
}

AccSetup compose_acc_setup(const ManagedSetup& setup, VariantKey variant,
                           const std::optional<AccSetup>& own_file,
                           const std::optional<AccStintContext>& stints) {
    AccSetup file = own_file ? *own_file : new_file(setup.values);
    file.car_name = setup.car;  // drivers copy files from one car's folder into another's
    set_basic(file.basic_setup, setup, variant);
    set_strategy(file.basic_setup, setup, variant, stints);
    set_advanced(file.advanced_setup, setup, variant);
    return file;
}

}
