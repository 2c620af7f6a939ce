#pragma once
#include "driving/laps/steady_laps.h"
#include "driving/standings/by_car.h"
#include "driving/standings/trail.h"
#include "telemetry/frame/telemetry_data.h"

#include <cstdint>
#include <optional>
#include <string>

namespace driving {

// The field as the analyses see it: in the order of the race, every car with its gap to the driver, and with
// what it has told before and now leaves out.
class Standings {
public:
    [[nodiscard]] telemetry::SessionOpponents step(const telemetry::TelemetryData& frame, float track_length,
                                                   double now);

private:
    struct Memory {
        Trail trail;
        SteadyLaps laps_ahead;
        std::optional<telemetry::CarLocation> pit_status;
        std::uint8_t pit_stops = 0;
        std::optional<bool> is_there_from_start;  // else it may have stopped before we saw it
        bool has_driven_a_lap = false;
        std::optional<std::int32_t> best_lap_time_ms;
        std::optional<telemetry::Vec3> world_position;
        std::optional<std::uint8_t> penalties_seconds, incidents;
        std::optional<std::string> team_name, car_number;
    };
    static void remember(telemetry::OpponentData& car, Memory& memory);
    [[nodiscard]] std::optional<float> driven_gap(const telemetry::OpponentData& car, float laps_ahead,
                                                  const telemetry::TelemetryData& frame) const;

    ByCar<Memory> cars_;
    Trail own_trail_;
};

}
