#pragma once
#include "base/clock.h"
#include "base/guarded.h"
#include "telemetry/frame/session.h"

#include <array>
#include <cstdint>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

// What the game's local web interface tells of a session, beyond its memory blocks.
namespace telemetry::lmu {

// A car as the game's own standings page lists it.
struct StandingRow {
    std::optional<std::uint32_t> slot;  // the car's id in the blocks
    bool is_player = false;
    std::optional<std::string> driver, car_number, car_class, team;
    std::optional<float> energy;  // virtual energy left, 0 to 1
};
using StandingRows = std::vector<StandingRow>;

// By id where the page has ids, otherwise by a name that only one row has.
[[nodiscard]] const StandingRow* find_standings_row(const StandingRows& rows, std::int32_t id,
                                                    std::string_view driver);

struct ForecastNode {
    float rain_chance = 0;  // percent
    std::int32_t sky = 0;   // 0 dry, 1 drizzle, 2 light rain, 3 rain, 4 heavy rain, 5 storm
};
// At the start, after each quarter and at the end of a session
using Forecast = std::array<std::optional<ForecastNode>, 5>;
using WeatherTable = std::array<Forecast, 3>;  // practice, qualifying, race

// What a frame takes from it and from the garage. Absent: not known, or too old.
struct LiveValues {
    std::shared_ptr<const StandingRows> standings = std::make_shared<const StandingRows>();
    std::shared_ptr<const WeatherTable> weather;
    std::optional<float> energy, energy_per_lap;                    // of the player's car, 0 to 1
    std::optional<Wheels> tyres, brakes, discs, suspension_damage;  // 0 to 1
    std::optional<Wheels> cold_pressures;                           // psi
    bool fixed_setup = false;                                       // in this session
};
// As it came in, with the time at which it did
struct LiveState {
    std::uint64_t generation = 0;  // of the garage: another car or session makes it worthless
    LiveValues values;
    std::optional<Instant> standings_at, condition_at, discs_at;

    [[nodiscard]] LiveValues at(Instant now) const;
};

// What the reader says of the driver in every frame.
struct Heartbeat {
    Instant at;
    std::string driver;
    std::int32_t lap = 0, slot = -1;
    std::uint8_t phase = 0;  // GamePhase
    bool in_real_time = false, in_garage = false, in_pits = false, is_spectator = false;
};

// The two hands of the exchange between the reader and the web interface. Neither waits for the other.
struct LiveExchange {
    Guarded<std::optional<Heartbeat>> heartbeat;
    Guarded<LiveState> state;
};

}
