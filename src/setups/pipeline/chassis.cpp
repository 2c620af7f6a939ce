/*
 * Ties the garage's slots to their fields in the working values and in the recorded snapshot. Two
 * tables hold the pairs, one for settings of the whole car and one for those of each wheel, and
 * `visit` finds the row that a slot belongs to. Reading, writing, naming and recording all go
 * through these tables, so they cannot disagree on which field a slot means.
 */
#include "setups/pipeline/chassis.h"

#include <fmt/core.h>

namespace setups {
namespace {

using V = SetupValues;
using S = SetupSnapshot;

struct OfTheCar {
    std::string_view name;
    Slot slot;
    std::int32_t V::*value;
    // A plain number, so a snapshot has a value for it in any case, unlike the settings of the
    // wheels.
    std::int32_t S::*recorded;
};
// The names end up in `slot_name`, so renaming one changes that text for its callers.
constexpr std::array<OfTheCar, 7> of_the_car{{
    {"rear_wing", Slot::rear_wing, &V::rear_wing, &S::rear_wing},
    {"splitter", Slot::front_splitter, &V::front_wing, &S::splitter},
    {"arb_front", Slot::arb_front, &V::front_arb, &S::arb_front},
    {"arb_rear", Slot::arb_rear, &V::rear_arb, &S::arb_rear},
    {"brake_duct_front", Slot::brake_duct_front, &V::brake_duct_front, &S::brake_duct_front},
    {"brake_duct_rear", Slot::brake_duct_rear, &V::brake_duct_rear, &S::brake_duct_rear},
    {"diff_preload", Slot::diff_preload, &V::diff_preload, &S::diff_preload},
}};

struct OfEachWheel {
    std::string_view name;
    // The first of four slots in a row, one for each wheel.
    Slot slot;
    Clicks V::*value;
    std::optional<database::Quad> S::*recorded;
};
constexpr std::array<OfEachWheel, 10> of_each_wheel{{
    {"camber", Slot::camber, &V::camber, &S::camber},
    {"toe", Slot::toe, &V::toe, &S::toe},
    {"wheel_rate", Slot::wheel_rate, &V::wheel_rate, &S::wheel_rate},
    {"ride_height", Slot::ride_height, &V::ride_height_wheel, &S::ride_height},
    {"bump_slow", Slot::bump_slow, &V::slow_bump, &S::bump_slow},
    {"rebound_slow", Slot::rebound_slow, &V::slow_rebound, &S::rebound_slow},
    {"bump_fast", Slot::bump_fast, &V::fast_bump, &S::bump_fast},
    {"rebound_fast", Slot::rebound_fast, &V::fast_rebound, &S::rebound_fast},
    {"bump_stop_rate", Slot::bump_stop_rate, &V::bump_stop_rate, &S::bump_stop_rate},
    {"bump_stop_window", Slot::bump_stop_window, &V::bump_stop_range_mm, &S::bump_stop_range},
}};

// With the setting of the car, or with that of the wheels and which of them.
template <class OfCar, class OfWheel>
decltype(auto) visit(Slot slot, OfCar of_car, OfWheel of_wheel) {
    // The wheels are tried first: `camber + 2` falls into the camber row as wheel 2. The two
    // callbacks must return the same type, since `visit` has a single one.
    for (const OfEachWheel& setting : of_each_wheel)
        if (slot >= setting.slot && slot < setting.slot + 4)
            return of_wheel(setting, SlotRun{slot}.wheel_of(setting.slot));
    const auto found = std::ranges::find(of_the_car, slot, &OfTheCar::slot);
    // For a slot without a row the index is 7, one past the end, and `at` throws
    // `std::out_of_range` instead of reading beyond the table.
    return of_car(of_the_car.at(static_cast<std::size_t>(found - of_the_car.begin())));
}

}

SlotRun slots_of(SetupParameter parameter) {
    using enum SetupParameter;
    const Slot slot = lever(parameter).range;
    // A toe lever is named after one wheel but turns both of its axle: `ToeFL` and `ToeFR` give
    // the front pair, later ones the pair that starts at wheel 2.
    if (parameter >= ToeFL) return {parameter <= ToeFR ? Slot::toe : Slot::toe + 2, 2};
    // The levers from `WheelRateFront` to `RearBumpFastDamper` move two neighbouring slots, the
    // others one. Both comparisons rest on the order of the enum.
    return {slot, parameter >= WheelRateFront && parameter <= RearBumpFastDamper ? 2U : 1U};
}

std::int32_t click_at(const SetupValues& values, Slot slot) {
    return visit(
        slot, [&](const OfTheCar& setting) { return values.*setting.value; },
        [&](const OfEachWheel& setting, std::size_t wheel) { return (values.*setting.value)[wheel]; });
}

void set_click_at(SetupValues& values, Slot slot, std::int32_t click) {
    visit(
        slot, [&](const OfTheCar& setting) { values.*setting.value = click; },
        [&](const OfEachWheel& setting, std::size_t wheel) { (values.*setting.value)[wheel] = click; });
    // Some simulators have these once for an axle.
    if (slot == Slot::wheel_rate) values.front_spring = click;
    // The value of the axle follows its left wheel, 0 or 2; writing the right wheel alone leaves
    // it as it was.
    if (slot == Slot::wheel_rate + 2) values.rear_spring = click;
    if (slot == Slot::ride_height) values.front_ride_height = click;
    if (slot == Slot::ride_height + 2) values.rear_ride_height = click;
}

// Needs at least one slot, or it would divide by zero; `slots_of` gives one or two. Clicks of 5
// and 6 give 5.5.
float mean_click(const SetupValues& values, SlotRun slots) {
    float sum = 0;
    for (std::size_t i = 0; i < slots.count; ++i)
        sum += static_cast<float>(click_at(values, slots.first + i));
    return sum / static_cast<float>(slots.count);
}

// Empty when the snapshot did not record that setting of the wheels.
std::optional<std::int32_t> click_at(const SetupSnapshot& snapshot, Slot slot) {
    return visit(
        slot, [&](const OfTheCar& setting) { return std::optional(snapshot.*setting.recorded); },
        [&](const OfEachWheel& setting, std::size_t wheel) {
            const auto& column = snapshot.*setting.recorded;
            return column ? std::optional((*column)[wheel]) : std::nullopt;
        });
}

// The third wheel's camber is "camber[2]", while a setting of the whole car has no index.
std::string slot_name(Slot slot) {
    return visit(
        slot, [](const OfTheCar& setting) { return std::string(setting.name); },
        [](const OfEachWheel& setting, std::size_t wheel) {
            return fmt::format("{}[{}]", setting.name, wheel);
        });
}

SetupSnapshot snapshot_of(const ManagedSetup& setup, VariantKey key) {
    // Taken as driven in the variant, so that its own wing, TC or brake bias is recorded and not
    // the common one. Fuel and pressures exist only in the variant and are read from there.
    const SetupValues values = setup.values_in(key);
    SetupSnapshot snapshot{.session_type = std::string(name_of(key.session)),
                           .weather = std::string(key.weather()),
                           .setup_hash = key.text(),
                           .tc1 = values.tc,
                           .tc2 = values.tc2,
                           .abs = values.abs,
                           .ecu_map = values.engine_map,
                           .brake_bias = values.brake_bias,
                           .fuel_load = setup.variant(key).fuel_l,
                           .tire_pressures = setup.variant(key).tyre_pressures_psi};
    for (const OfTheCar& setting : of_the_car) snapshot.*setting.recorded = values.*setting.value;
    for (const OfEachWheel& setting : of_each_wheel) snapshot.*setting.recorded = values.*setting.value;
    return snapshot;
}

}
