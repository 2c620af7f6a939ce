#pragma once
#include "setups/managed_setup.h"

namespace telemetry {
struct TelemetryData;
}

// How much fuel a setup starts with, and at which stops it gets the rest.
namespace setups {

struct RaceFacts {
    std::optional<float> time_remaining_s;
    std::optional<float> length_s;     // with what has been run; none when the game's figure cannot be true
    std::int32_t laps = 0;             // still to go in a race by laps
    std::int32_t laps_after_zero = 0;  // that a race by time goes on for
    std::int32_t mandatory_stops = 0;
    std::optional<float> lap_length_m;
    float tank_l = 0;  // 0: unknown

    float litres_per_lap = 0;
    std::string fuel_source = "none";  // FuelTracker::source
    float pace_s = 0;
    bool plans_stops = false;  // the setting
};
// Without consumption and setting, and with a pace that is guessed from the length of the lap.
// `green_at_ms` is when the race began (RaceClock): the way to the start is not part of it.
[[nodiscard]] RaceFacts race_facts(const telemetry::TelemetryData& frame, float green_at_ms);

// None for a race of one stint.
[[nodiscard]] std::optional<AccStintContext> pit_strategy_for_race(float race_fuel_l, const RaceFacts& race,
                                                                   std::string_view label);

// Sets the variant's fuel, and of a race its length and its stops. Where nothing is known the fuel stays.
// `strategy_label` names the file in the log; empty in a game whose files hold no stops.
void plan_fuel(ManagedSetup& setup, VariantKey key, const RaceFacts& race, std::string_view strategy_label);

}
