#pragma once
#include "driving/tick/tick.h"

#include <cstdint>
#include <optional>

namespace driving {

// How the fuel works out to the end of the race. Whoever speaks of a stop, or shows one, goes by this: the
// driver is told to save or to stop, never both.
struct RaceFuel {
    enum class Grade : std::uint8_t { comfortable, marginal, critical, impossible };
    static constexpr float second_per_litre = 4;  // that a lap takes longer for each litre saved on it

    float laps;              // to go
    float missing;           // l to the end, with a reserve; energy counts as what can be burnt on it
    float burn;              // l a lap
    bool is_enough = false;  // by the game's own reckoning, where it has one
    bool by_energy = false;  // that ends first
    bool stops_anyway = false;
    bool saves = false;     // he has been told to
    bool fits_tank = true;  // what it takes to the end, and the energy; if not, the stop itself is no news

    [[nodiscard]] float to_save() const { return missing / laps; }  // l a lap
    // Nobody drives a lap on much less than it takes. Who has been told to save has some time to do it.
    [[nodiscard]] bool can_be_saved() const;
    // From here, if he goes on as he does, until it cannot be saved any more
    [[nodiscard]] float laps_to_save() const;
    // With less than it takes, but not so little that it needs a stop
    [[nodiscard]] bool gets_home_by_saving() const;
    [[nodiscard]] Grade grade() const;
    // More is missing than the reserve.
    [[nodiscard]] bool runs_dry() const;
    // It could be saved, but costs more time than a short stop: he is told to stop.
    [[nodiscard]] bool stop_is_quicker(std::optional<float> pit_loss) const;
};
[[nodiscard]] std::optional<RaceFuel> race_fuel(const Tick& tick);

[[nodiscard]] bool gets_home_by_saving(const Tick& tick);
// ... and he knows how: FuelStrategy tells him what to save. Who has switched that off has to hear of a stop.
[[nodiscard]] bool needs_no_fuel_stop(const Tick& tick);

}
