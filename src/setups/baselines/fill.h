#pragma once
#include "base/text.h"
#include "names/letters.h"
#include "setups/baselines/baseline_lookup.h"

#include <span>

// What several garages need to start a setup from its baseline.
namespace setups {

// A word in a car's name that tells its class
struct ClassWord {
    std::string_view word, car_class = word;
};
[[nodiscard]] inline bool names_word(std::string_view car, std::string_view word) {
    return lower(car).find(word) != std::string::npos;
}

// Porsche also calls its cup cars and some for the road "GT3": the one of that class is the "GT3 R".
[[nodiscard]] inline bool is_gt3_in_name_only(std::string_view car) {
    const std::string key = names::normalize_car_key(car) + "_";
    return names_word(key, "porsche") && !names_word(key, "gt3_r_") && !names_word(key, "gt3r_")
           && !names_word(key, "lmgt3");
}

[[nodiscard]] inline std::optional<std::string_view> class_of(std::string_view car,
                                                              std::span<const ClassWord> classes) {
    for (const auto& [word, car_class] : classes)
        if (names_word(car, word) && !(word == "gt3" && is_gt3_in_name_only(car))) return car_class;
    return std::nullopt;
}

inline void set_springs(SetupValues& values, const Clicks& clicks) {
    values.wheel_rate = clicks;
    values.front_spring = clicks[0];
    values.rear_spring = clicks[2];
}

inline void set_ride_heights(SetupValues& values, const Clicks& clicks) {
    values.ride_height_wheel = clicks;
    values.front_ride_height = clicks[0];
    values.rear_ride_height = clicks[2];
}

// `psi` takes a wheel and its click.
template <class ToPsi>
[[nodiscard]] PerWheel<float> pressures_of(const Clicks& clicks, ToPsi psi) {
    return {psi(0, clicks[0]), psi(1, clicks[1]), psi(2, clicks[2]), psi(3, clicks[3])};
}

// What RaceRoom's baselines and those of Le Mans Ultimate name alike
template <class Baseline>
void fill_what_both_have(ManagedSetup& setup, const Baseline& baseline, const PerWheel<float>& pressures) {
    SetupValues& values = setup.values;
    values.front_arb = baseline.arb_front;
    values.rear_arb = baseline.arb_rear;
    values.brake_pressure = baseline.brake_pressure;
    values.diff_preload = baseline.diff_preload;
    values.front_wing = baseline.front_wing;
    values.rear_wing = baseline.rear_wing;
    setup.set_tc(baseline.tc);
    setup.set_abs(baseline.abs);
    setup.variant(practice_dry).fuel_l = static_cast<float>(baseline.fuel);
    for (SetupVariant& variant : setup.variants) variant.tyre_pressures_psi = pressures;
}

}
