#pragma once
#include "telemetry/frame/telemetry_data.h"

#include <array>
#include <cstdint>
#include <optional>

namespace driving {

struct SectorEnd {
    std::int32_t index = 0;  // of the sector that has ended, from 0
    std::int32_t time_ms = 0;
    bool ends_lap = false;

    // Games also send 0, and what is left of an earlier lap.
    [[nodiscard]] bool has_time() const { return time_ms > 0 && time_ms <= 300'000; }
};

// Works out how long each sector took, from the time of the lap when the sector index changes.
class SectorClock {
public:
    std::optional<SectorEnd> step(const telemetry::TelemetryData& frame);
    // Data that stands still is passed over, but its times may go on.
    void remember_times(const telemetry::TelemetryData& frame);
    // A flashback: the sector that the car was in has not ended.
    void go_back(bool over_line);

private:
    SectorEnd end_sector(std::int32_t index, const telemetry::TelemetryData& frame);
    [[nodiscard]] std::int32_t time_at_finish_line(std::int32_t began_at,
                                                   const telemetry::TelemetryData& frame) const;

    std::optional<std::int32_t> sector_;
    std::int32_t sector_time_ms_ = 0, lap_time_ms_ = 0;    // of the last frame
    std::int32_t last_lap_ms_ = 0;                         // as the game told it when the last sector ended
    std::array<std::int32_t, 10> ended_at_ms_{};           // each sector of this lap, into the lap
    std::array<std::int32_t, 10> ended_in_last_lap_ms_{};  // a flashback may lead back there
};

}
