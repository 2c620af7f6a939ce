#include "setups/pipeline/live_values.h"

#include "setups/log_target.h"
#include "setups/or_zero.h"
#include "telemetry/frame/telemetry_data.h"

namespace setups {
namespace {

std::vector<VariantKey> of_the_same_kind(VariantKey key) {
    if (key.session == SessionKind::practice) return {key};
    return {key, {key.session, !key.wet}};
}

}

LiveCar live_car(const telemetry::TelemetryData& frame) {
    const bool in_pits = frame.is_in_pit_lane || frame.is_in_pit;
    return {.tyres = fitted_tyre_kind(frame),
            .levels = {or_zero(frame.tc_level.if_told()), or_zero(frame.tc2_level.if_told()),
                       or_zero(frame.abs_level.if_told()), or_zero(frame.engine_map.if_told())},
            .brake_bias = or_zero(frame.brake_bias.if_told()),
            .in_pits = in_pits,
            .is_parked = frame.is_in_pit && frame.speed < 1,  // not in a queue in the pit lane
            .is_on_grid = frame.session.is_race() && !in_pits && frame.speed < 1 && frame.lap_number <= 1
                          && frame.current_lap_time_ms <= 0,
            .is_driving = !in_pits && frame.speed > 5};
}

void set_brake_bias(ManagedSetup& setup, VariantKey key, float percent) {
    for (const VariantKey each : of_the_same_kind(key)) setup.variant(each).brake_bias = percent;
}

void dial_in(ManagedSetup& setup, VariantKey key, const AppliedChange& change) {
    if (change.parameter == SetupParameter::BrakeBias) return set_brake_bias(setup, key, change.after);
    const auto level = change.parameter == SetupParameter::TcLevel ? &SetupVariant::tc : &SetupVariant::abs;
    for (const VariantKey each : of_the_same_kind(key)) setup.variant(each).*level = rounded(change.after);
}

bool apply_value_to_variants(ManagedSetup& setup, VariantKey key, float measured_bias) {
    if (!is_brake_bias(measured_bias)) return false;
    setup.values.bias_measured = true;
    const auto has_it = [&](VariantKey each) {
        return std::abs(setup.values_in(each).brake_bias - measured_bias) <= 0.1F;
    };
    if (std::ranges::all_of(of_the_same_kind(key), has_it)) return false;
    pipeline_log.info("[SETUP] CVX-4186: brake bias {:.1f} -> {:.1f} (measured, before apply)",
                      setup.values_in(key).brake_bias, measured_bias);
    set_brake_bias(setup, key, measured_bias);
    return true;
}

void apply_electronics_values(ManagedSetup& setup, VariantKey key, const AidLevels& measured) {
    const auto take = [&](std::string_view name, std::int32_t level, auto common, auto own) {
        if (const std::int32_t stored = setup.values_in(key).*common; stored != level)
            pipeline_log.info("[SETUP] CVX-4192: {} level {} -> {} (measured, before apply)", name, stored,
                              level);
        for (const VariantKey each : of_the_same_kind(key))
            if (setup.values_in(each).*common != level) setup.variant(each).*own = level;
    };
    const bool has_tc = is_valid_electronics_level(measured.tc),
               has_abs = is_valid_electronics_level(measured.abs);
    if (has_tc) take("TC", measured.tc, &SetupValues::tc, &SetupVariant::tc);
    if (has_abs) take("ABS", measured.abs, &SetupValues::abs, &SetupVariant::abs);
    // Of these two 0 is a level like any other, once the game has loaded.
    if (!has_tc || !has_abs) return;
    if (measured.tc2 == 0 || is_valid_electronics_level(measured.tc2))
        take("TC2", measured.tc2, &SetupValues::tc2, &SetupVariant::tc2);
    if (measured.engine_map == 0 || is_valid_electronics_level(measured.engine_map))
        take("engine map", measured.engine_map, &SetupValues::engine_map, &SetupVariant::engine_map);
}

void apply_live_electronics_to_variant(ManagedSetup& setup, VariantKey key, const LiveCar& live) {
    if (!tyres_suit(live.tyres, key.wet))
        return pipeline_log.info(
            "[SETUP] CVX-6033: '{}' keeps its own TC, ABS and bias (the tyres on the car are the other "
            "weather's)",
            key.text());
    apply_value_to_variants(setup, key, live.brake_bias);
    apply_electronics_values(setup, key, live.levels);
}

void apply_electronics_preference(ManagedSetup& setup, VariantKey key, const AidLevels& levels) {
    const SetupValues old = setup.values_in(key);
    if (AidLevels{old.tc, old.tc2, old.abs, old.engine_map} != levels)
        pipeline_log.info(
            "[SETUP] CVX-2137: Applied electronics preference TC:{}->{} TC2:{}->{} ABS:{}->{} ECU:{}->{} for "
            "{}/{} ({})",
            old.tc, levels.tc, old.tc2, levels.tc2, old.abs, levels.abs, old.engine_map, levels.engine_map,
            setup.car, setup.track, key.weather());
    for (const VariantKey each : variant_keys) {
        if (each.wet != key.wet) continue;
        SetupVariant& variant = setup.variant(each);
        variant.tc = levels.tc;
        variant.tc2 = levels.tc2;
        variant.abs = levels.abs;
        variant.engine_map = levels.engine_map;
    }
}

}
