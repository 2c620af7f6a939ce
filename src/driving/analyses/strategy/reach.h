#pragma once
#include "driving/tick/tick.h"

#include <optional>

namespace driving {

class FuelTracker;

// How far the car gets: on its fuel or, where the rules ration it, on its energy, whichever ends first.
struct Reach {
    float laps = 0;
    bool by_energy = false;

    // To the end of the race; with a long way to go the estimate needs some reserve.
    [[nodiscard]] bool is_enough(std::optional<float> laps_to_go) const {
        return laps_to_go && (laps >= *laps_to_go + 0.5F || (*laps_to_go <= 2 && laps >= *laps_to_go));
    }
    // Whatever fuel is left
    [[nodiscard]] bool ends_by_energy(std::optional<float> laps_to_go) const {
        return by_energy && !is_enough(laps_to_go);
    }
};
[[nodiscard]] std::optional<Reach> reach_with(std::optional<float> fuel_laps, const Tick& tick);
// As pages, overlays and answers tell it, so that they agree. `litres`: none where the game tells none.
[[nodiscard]] std::optional<Reach> shown_reach(const FuelTracker& fuel, std::optional<float> litres,
                                               const telemetry::TelemetryData& frame);
// How often he has to fill up to get home, with all that goes in: 11.4 are 12 stops. None: nobody knows
[[nodiscard]] std::optional<float> stints_short(const FuelTracker& fuel,
                                                const telemetry::TelemetryData& frame, float laps_left,
                                                std::optional<float> laps_to_go);

// From here to the flag, the formation lap included. `Race`: a Tick or a DrivingSnapshot.
template <class Race>
[[nodiscard]] std::optional<float> laps_to_drive(const Race& race) {
    return race.laps_to_go ? std::optional(*race.laps_to_go + race.laps_to_green) : std::nullopt;
}

// Litres, of a lap on which he doesn't save: what he is told to save, and to fill up, goes by that.
[[nodiscard]] float usual_burn(const Tick& tick);

// What it takes to the end of the race, in litres, with a reserve
[[nodiscard]] std::optional<float> fuel_to_the_end(const Tick& tick);
[[nodiscard]] constexpr float fuel_to_the_end(float laps_to_go, float litres_per_lap) {
    return laps_to_go * litres_per_lap * 1.05F;
}

// The last one at whose end the car still comes into the pits, with a little to spare.
[[nodiscard]] std::int32_t last_lap_with(const Tick& tick, float laps);
// Who stops before this one, and not on `last`, has to stop once more.
[[nodiscard]] std::int32_t first_lap_to_stop(const Tick& tick, std::int32_t last);

// By the game's own reckoning, where it has one; 0: it has none. It may go by laps behind a safety car.
[[nodiscard]] float laps_by_game(const Tick& tick);

// Laps on a full tank and, where the rules ration it, with all the energy
[[nodiscard]] std::optional<float> full_stint(const Tick& tick);

// What the car has to leave the pits with at the end of this lap, 0 to 1. None: the rules do not ration it.
[[nodiscard]] std::optional<float> energy_from(std::int32_t lap, const Tick& tick);

// By what the car's own laps have taken
[[nodiscard]] std::optional<float> fuel_laps(const Tick& tick);
// ... it does not get home.
[[nodiscard]] bool runs_dry_before_flag(const Tick& tick);

// Of a game that tells no litres: by its own reckoning, or by what the last lap took of the tank
[[nodiscard]] std::optional<float> laps_without_litres(const FuelTracker& fuel,
                                                       const telemetry::TelemetryData& frame);

}
