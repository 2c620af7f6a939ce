/*
 * Brings together what is known of one car and answers from it where a setting may go. known_car()
 * builds the record: first the limits that the game's garage gives, then, over them, the ranges of
 * the car's own files where there are any. allowed() later picks its clamp by how sure a range is:
 * absent, guessed or known. The pressure methods choose targets by weather and car, then narrow
 * them to what can be set.
 */
#include "setups/cars/known_car.h"

#include "setups/formats/ac_file.h"

namespace setups {
namespace {

// Settings of each wheel, by a word in the names of their sections: a mod may have only some of the wheels.
struct WheelSections {
    std::string_view word;
    Slot first;
};
constexpr std::array wheel_sections{WheelSections{"ROD_LENGTH", Slot::ride_height},
                                    WheelSections{"CAMBER", Slot::camber},
                                    WheelSections{"TOE", Slot::toe},
                                    WheelSections{"SPRING", Slot::wheel_rate},
                                    WheelSections{"BUMP_STOP", Slot::bump_stop_rate},
                                    WheelSections{"PACKER", Slot::bump_stop_window},
                                    WheelSections{"DAMP", Slot::bump_slow},
                                    WheelSections{"DAMP", Slot::rebound_slow},
                                    WheelSections{"DAMP", Slot::bump_fast},
                                    WheelSections{"DAMP", Slot::rebound_fast}};

}

void take_ranges(CarSetupLimits& limits, const AcCarData& car) {
    // A part of the name is enough, so a CAMBER section of one wheel keeps the camber slots of all
    // four.
    const auto lacks = [&](std::string_view word) {
        return std::ranges::none_of(
            car.ranges, [&](const auto& range) { return range.first.find(word) != std::string::npos; });
    };
    const auto leave_out = [&](Slot slot) { limits.missing.set(static_cast<std::size_t>(slot)); };
    for (const AcSection& section : ac_sections)
        if (lacks(section.name)) leave_out(section.slot);
    // Mods number their wings as they like: a single one is mostly at the rear, whatever its number.
    if (lacks("WING_2")) leave_out(Slot::front_splitter);
    // Bias that can be turned in the cockpit counts as a setting even without a section of its
    // own.
    if (lacks("FRONT_BIAS") && !car.has_bias_in_cockpit) leave_out(Slot::brake_bias);
    for (const auto& [word, first] : wheel_sections)
        for (std::size_t wheel = 0; wheel < 4 && lacks(word); ++wheel) leave_out(first + wheel);
    const auto take = [&](Slot slot, std::string_view section) {
        // Ranges that show clicks are passed over, and their slots keep the limits they had. For
        // the others set_known() also clears the guessed mark, so that allowed() holds strictly to
        // them.
        const AcSetupRange* range = car.range(section);
        if (range && !range->show_clicks)
            limits.set_known(slot, {.min = rounded(range->min), .max = rounded(range->max)});
    };
    for (const AcSection& section : ac_sections) take(section.slot, section.name);
    for (std::size_t wheel = 0; wheel < 4; ++wheel)
        take(Slot::camber + wheel, ac_wheel_section("CAMBER", wheel));
}

std::int32_t KnownCar::allowed(Slot slot, std::int32_t wanted, std::int32_t current) const {
    const auto own = range(slot);
    // Without a range the floor is 0, but a current value below it lowers it: from -2, a wanted -5
    // ends at -2.
    if (!own) return clamp_keeping_current(wanted, current, std::pair(0, INT32_MAX));
    // With a guess of 0..10 and a current 14, a wanted 13 stays and a wanted 16 ends at 14.
    if (limits->guessed[static_cast<std::size_t>(slot)])
        return clamp_keeping_current(wanted, current,
                                     std::pair(own->min.value_or(0), own->max.value_or(INT32_MAX)));
    // Relies on the order of Slot. For the slots from bump_slow up to diff_preload the step of the
    // range may count; the others are held against max as it stands.
    const bool is_damper = slot >= Slot::bump_slow && slot < Slot::diff_preload;
    return (is_damper ? clamp_clicks_to_range : clamp_lever_to_range)(wanted, own, garage().counting);
}

std::int32_t KnownCar::adopted(Slot slot, std::int32_t click) const {
    // Pulled to the last one, "a click softer" would end some clicks stiffer than before.
    const bool takes_garages_click = garage().tells_clicks && slot > Slot::front_splitter;
    // Given as its own current value, the click is changed by allowed() only where the range is
    // known.
    return takes_garages_click ? lmu_export_click(lmu, slot, click) : allowed(slot, click, click);
}

PressureTargets KnownCar::pressure_targets(bool wet) const {
    const bool on_rain_tyres = wet && garage().has_rain_tyres;
    return on_rain_tyres ? wet_pressure_targets : pressure_targets_for_car(game, name, ac_window);
}

PressureTargets KnownCar::pressure_window(bool wet) const {
    return param_limits_for_kind(pressure_targets(wet), game, name, lmu);
}

KnownCar known_car(names::GameKind game, std::string name, LmuCar lmu, std::optional<AcCarData> ac_data) {
    KnownCar car{.game = game, .name = std::move(name), .lmu = std::move(lmu)};
    // Reads car.name and car.lmu, because the arguments have been moved from.
    car.limits = param_range_for_car(game, car.name, car.lmu.garage.get());
    if (ac_data) car.ac_data = std::make_shared<const AcCarData>(std::move(*ac_data));
    if (car.ac_data && car.limits) take_ranges(*car.limits, *car.ac_data);
    if (car.ac_data) car.ac_window = ac_pressure_window(car.name, *car.ac_data);
    return car;
}

}
