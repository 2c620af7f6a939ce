/*
 * Converts between the physical values of an Assetto Corsa EVO record and the clicks of a
 * `ManagedSetup`. `fill_setup_from_record` reads a record into clicks, rounding on the way.
 * `compose_ac_evo_setup` goes back without that loss: it reads the baseline into a reference
 * setup, and `Changes` alters in a copy of the baseline only what differs between the two. What
 * belongs to a variant, such as pressures and fuel, is then written outright.
 */
#include "setups/formats/ac_evo_file.h"

#include "setups/log_target.h"

namespace setups {
namespace {

// Ties a damper's clicks to its physical value and its limits. Reading and writing both loop over
// the same table, so they cannot pair them differently.
struct Damper {
    Clicks SetupValues::*clicks;
    float AcEvoDampers::*value;
    std::vector<FieldLimits> RawCarLimits::*limits;
};
constexpr std::array dampers{
    Damper{&SetupValues::slow_bump, &AcEvoDampers::slow_bump, &RawCarLimits::slow_bump},
    Damper{&SetupValues::fast_bump, &AcEvoDampers::fast_bump, &RawCarLimits::fast_bump},
    Damper{&SetupValues::slow_rebound, &AcEvoDampers::slow_rebound, &RawCarLimits::slow_rebound},
    Damper{&SetupValues::fast_rebound, &AcEvoDampers::fast_rebound, &RawCarLimits::fast_rebound}};

// Camber is kept in tenths and toe in hundredths: -3.42 becomes -34, and 0.123 becomes 12. The
// bump stop range is multiplied by 1000 to give millimetres, so 0.015 becomes 15. Rates and
// dampers go through the limits of their wheel instead.
void fill_wheel(SetupValues& values, std::size_t i, const AcEvoSetup& record, const RawCarLimits& limits) {
    const AcEvoSuspension& suspension = record.suspensions[i];
    values.camber[i] = rounded(10 * record.alignments[i].camber);
    values.toe[i] = rounded(100 * record.alignments[i].toe);
    values.wheel_rate[i] = ac_value_to_click(limits.wheel_rate, i, suspension.wheel_rate);
    values.bump_stop_rate[i] = ac_value_to_click(limits.bump_stop_rate_up, i, suspension.bump_stop_up_rate);
    values.bump_stop_range_mm[i] = rounded(1000 * suspension.bump_stop_up_range);
    for (const Damper& damper : dampers)
        (values.*damper.clicks)[i] =
            ac_value_to_click(limits.*damper.limits, i, record.dampers[i].*damper.value);
}

void fill_chassis(SetupValues& values, const AcEvoSetup& record, const RawCarLimits& limits) {
    const AcEvoMechanicalBalance& balance = record.mechanical_balance;
    // The wheels come first, because the axle springs below are copied from wheels 0 and 2.
    for (std::size_t wheel = 0; wheel < 4; ++wheel) fill_wheel(values, wheel, record, limits);
    values.front_spring = values.wheel_rate[0];
    values.rear_spring = values.wheel_rate[2];
    values.rear_wing = rounded(record.aero.rear_wing_angle);
    values.front_wing = rounded(record.aero.front_wing_angle);
    values.front_ride_height = rounded(record.aero.front_target_height);
    values.rear_ride_height = rounded(record.aero.rear_target_height);
    values.ride_height_wheel = by_axle(values.front_ride_height, values.rear_ride_height);
    // A caster for which the limits give no click is read as 0.
    values.caster_lf = ac_param_value_to_click(limits.caster, 0, record.alignments[0].caster).value_or(0);
    values.caster_rf = ac_param_value_to_click(limits.caster, 1, record.alignments[1].caster).value_or(0);
    values.steer_ratio = rounded(balance.steer_ratio);
    // With fewer than two bars in the record both settings stay as they were.
    if (balance.arbs.size() >= 2) {
        values.front_arb = ac_value_to_click(limits.arbs, 0, balance.arbs[0]);
        values.rear_arb = ac_value_to_click(limits.arbs, 1, balance.arbs[1]);
    }
    values.brake_bias = balance.front_brake_bias;
    values.brake_pressure = rounded(balance.brake_torque_multiplier);
    values.diff_preload = rounded(balance.diff_preload);
}

// Carries over to the record what `wanted` differs from `base`, the clicks of that same record.
struct Changes {
    // Holds references only, so the setups, the limits and the record must outlive it. That is
    // also why const methods can write to `record`.
    const std::string& car;
    const SetupValues &wanted, &base;
    const RawCarLimits& limits;
    AcEvoSetup& record;

    // Saturates, so that settings at opposite ends of the integer range do not overflow.
    static float difference(std::int32_t to, std::int32_t from) {
        return static_cast<float>(saturating_difference(to, from));
    }

    // At most ten steps either way: from 50 to 64 is 14, which is logged and written as 10. For
    // camber, in tenths, that is one whole unit.
    [[nodiscard]] float limited(std::string_view field, std::int32_t to, std::int32_t from) const {
        const std::int32_t whole = saturating_difference(to, from), written = std::clamp(whole, -10, 10);
        if (written != whole)
            setup_log.info("[SETUP] CVX-6076: {} {} delta {} is past the export ceiling, written as {}", car,
                           field, whole, written);
        return static_cast<float>(written);
    }

    // Overwrites rather than shifts. A value of 12.4 is read as 12: if 12 is still wanted, 12.4
    // stays; if 13 is wanted, 13.0 is written and the fraction is gone.
    void take(float& value, std::int32_t SetupValues::*setting) const {
        if (wanted.*setting != base.*setting) value = static_cast<float>(wanted.*setting);
    }

    // A click is converted only where it differs, so a value lying between two clicks survives as
    // long as nobody moves it.
    void take(float& value, Clicks SetupValues::*setting, EvoSetting steps, std::size_t i) const {
        if ((wanted.*setting)[i] != (base.*setting)[i])
            value = ac_click_to_value(steps, i, (wanted.*setting)[i], value);
    }

    // Camber and toe are shifted and keep their fraction: -3.42 is read as -34, and when -36 is
    // wanted, -0.2 is added, giving -3.62. Only camber has the ceiling of `limited`. Rates, range
    // and dampers are replaced.
    void wheel(std::size_t i) const {
        AcEvoSuspension& suspension = record.suspensions[i];
        record.alignments[i].camber += limited("camber", wanted.camber[i], base.camber[i]) / 10;
        record.alignments[i].toe += difference(wanted.toe[i], base.toe[i]) / 100;
        take(suspension.wheel_rate, &SetupValues::wheel_rate, limits.wheel_rate, i);
        take(suspension.bump_stop_up_rate, &SetupValues::bump_stop_rate, limits.bump_stop_rate_up, i);
        if (wanted.bump_stop_range_mm[i] != base.bump_stop_range_mm[i])
            suspension.bump_stop_up_range = static_cast<float>(wanted.bump_stop_range_mm[i]) / 1000;
        for (const Damper& damper : dampers)
            take(record.dampers[i].*damper.value, damper.clicks, limits.*damper.limits, i);
    }

    // The height is read from the target heights but changed through the collars. Both wheels of
    // the axle move alike: from 50 to 52 adds 2 to each, and a difference between left and right
    // remains. `left` is 0 in front and 2 at the rear; if the list is too short for both wheels,
    // neither is moved.
    void ride_height(std::size_t left, std::string_view field, std::int32_t SetupValues::*setting) const {
        std::vector<float>& collars = record.aero.collar_positions_mm;
        if (collars.size() < left + 2) return;
        const float by = limited(field, wanted.*setting, base.*setting);
        collars[left] += by;
        collars[left + 1] += by;
    }

    // Both clicks are turned into values and their difference is added, which keeps what the
    // baseline has beyond its click. If either has no value, the caster stays.
    void caster(std::size_t i, std::int32_t SetupValues::*setting) const {
        const auto to = ac_param_click_to_value(limits.caster, i, wanted.*setting);
        const auto from = ac_param_click_to_value(limits.caster, i, base.*setting);
        if (to && from) record.alignments[i].caster += *to - *from;
    }

    // An axle for which the record has no bar is passed over.
    void bar(std::size_t axle, std::int32_t SetupValues::*setting) const {
        std::vector<float>& bars = record.mechanical_balance.arbs;
        if (axle < bars.size() && wanted.*setting != base.*setting)
            bars[axle] = ac_click_to_value(limits.arbs, axle, wanted.*setting, bars[axle]);
    }

    // To be called once for a record: shifts are added to what stands there, so a second call
    // would add them again. The wings are shifted without a ceiling: 7.4 is read as 7, and a
    // wanted 9 gives 9.4.
    void all() const {
        AcEvoMechanicalBalance& balance = record.mechanical_balance;
        record.aero.rear_wing_angle += difference(wanted.rear_wing, base.rear_wing);
        record.aero.front_wing_angle += difference(wanted.front_wing, base.front_wing);
        ride_height(0, "ride_height_front", &SetupValues::front_ride_height);
        ride_height(2, "ride_height_rear", &SetupValues::rear_ride_height);
        for (std::size_t i = 0; i < 4; ++i) wheel(i);
        caster(0, &SetupValues::caster_lf);
        caster(1, &SetupValues::caster_rf);
        bar(0, &SetupValues::front_arb);
        bar(1, &SetupValues::rear_arb);
        take(balance.steer_ratio, &SetupValues::steer_ratio);
        take(balance.brake_torque_multiplier, &SetupValues::brake_pressure);
        take(balance.diff_preload, &SetupValues::diff_preload);
        take(record.electronics.engine_map, &SetupValues::engine_map);
    }
};

}

// The chassis has to be filled first, as the brake bias of the practice variant is copied from it.
// Pressures, fuel and brake bias are taken unrounded.
void fill_setup_from_record(ManagedSetup& setup, const AcEvoSetup& record, const RawCarLimits& limits) {
    fill_chassis(setup.values, record, limits);
    setup.set_tc(rounded(record.electronics.tc1));
    setup.set_abs(rounded(record.electronics.abs));
    setup.values.tc2 = rounded(record.electronics.tc2);
    setup.values.engine_map = rounded(record.electronics.engine_map);
    SetupVariant& practice = setup.variant(practice_dry);
    practice.brake_bias = setup.values.brake_bias;
    std::ranges::transform(record.alignments, practice.tyre_pressures_psi.begin(), &AcEvoAlignment::pressure);
    practice.fuel_l = record.fuel;
    setup.values.filled = true;
}

AcEvoSetup compose_ac_evo_setup(const ManagedSetup& setup, VariantKey variant, const AcEvoSetup& baseline,
                                const RawCarLimits& limits) {
    // Filled by the same function, with the same rounding and limits, as the baseline of a setup.
    // An untouched setting therefore shows no difference.
    ManagedSetup reference = build_setup_variant_set(setup.car, setup.track);
    fill_setup_from_record(reference, baseline, limits);
    // Starting from a copy keeps what has no counterpart in the setup, such as `diff_power` or
    // `esc`.
    AcEvoSetup record = baseline;
    Changes{setup.car, setup.values, reference.values, limits, record}.all();

    // From here on values are written as they are, not as differences, since they can vary from
    // one variant to the next.
    const SetupValues driven = setup.values_in(variant);
    record.electronics.tc1 = static_cast<float>(driven.tc);
    record.electronics.tc2 = static_cast<float>(driven.tc2);
    record.electronics.abs = static_cast<float>(driven.abs);
    record.mechanical_balance.front_brake_bias = driven.brake_bias;
    for (std::size_t i = 0; i < 4; ++i)
        record.alignments[i].pressure = setup.variant(variant).tyre_pressures_psi[i];
    record.fuel = setup.variant(variant).fuel_l;
    return record;
}

}
