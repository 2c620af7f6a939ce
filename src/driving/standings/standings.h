#pragma once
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
        std::optional<float> laps_ahead;         // of the driver, as it was last believed
        std::optional<double> off_by_lap_since;  // the figures say otherwise
        std::optional<telemetry::CarLocation> pit_status;
        std::uint8_t pit_stops = 0;
        std::optional<bool> is_there_from_start;  // else it may have stopped before we saw it
        std::optional<std::int32_t> best_lap_time_ms;
        std::optional<telemetry::Vec3> world_position;
        std::optional<std::uint8_t> penalties_seconds, incidents;
        std::optional<std::string> team_name, car_number;
    };
    static void remember(telemetry::OpponentData& car, Memory& memory);
    static float laps_ahead(const telemetry::OpponentData& car, const telemetry::TelemetryData& frame,
                            Memory& memory, double now);
    [[nodiscard]] std::optional<float> driven_gap(const telemetry::OpponentData& car, float laps_ahead,
                                                  const telemetry::TelemetryData& frame) const;

    ByCar<Memory> cars_;
    Trail own_trail_;
};

}
