#pragma once
#include "setups/conditions.h"
#include "setups/managed_setup.h"
#include "setups/pipeline/applied_change.h"

// What the driver has dialled in goes into the stored setup, so that advice starts from what is really
// driven.
namespace setups {

struct AidLevels {
    std::int32_t tc = 0, tc2 = 0, abs = 0, engine_map = 0;

    bool operator==(const AidLevels&) const = default;
};

// Games report 0, or anything, while they load.
[[nodiscard]] constexpr bool is_valid_electronics_level(std::int32_t level) {
    return level >= 1 && level <= 12;
}

[[nodiscard]] constexpr bool is_brake_bias(float percent) { return percent >= 40 && percent <= 90; }

struct LiveCar {
    telemetry::Tyre tyres{};
    AidLevels levels;
    float brake_bias = 0;
    bool in_pits = false;        // or in the pit lane
    bool is_parked = false;      // in its box
    bool is_on_grid = false;     // waiting for the race
    bool is_driving = false;     // out on the track
    bool has_just_left = false;  // the pits, and is on the track

    // Whether they are what the driver chooses for this weather.
    [[nodiscard]] bool shows_preference(bool wet) const {
        return is_driving && tyres_suit(tyres, wet) && is_valid_electronics_level(levels.tc)
               && is_valid_electronics_level(levels.abs);
    }
};
[[nodiscard]] LiveCar live_car(const telemetry::TelemetryData& frame);

// These also reach the other weather of a qualifying or race; a practice variant stands alone.
void set_brake_bias(ManagedSetup& setup, VariantKey key, float percent);
void dial_in(ManagedSetup& setup, VariantKey key, const AppliedChange& change);          // of an in-car lever
bool apply_value_to_variants(ManagedSetup& setup, VariantKey key, float measured_bias);  // whether it changed
void apply_electronics_values(ManagedSetup& setup, VariantKey key, const AidLevels& measured);
// Not on the other weather's tyres.
void apply_live_electronics_to_variant(ManagedSetup& setup, VariantKey key, const LiveCar& live);

// In every session of that weather.
void apply_electronics_preference(ManagedSetup& setup, VariantKey key, const AidLevels& levels);

}
