#include "driving/laps/sector_clock.h"

#include "base/log.h"

#include <algorithm>
#include <utility>

namespace driving {

std::optional<SectorEnd> SectorClock::step(const telemetry::TelemetryData& frame) {
    const auto sectors = static_cast<std::int32_t>(ended_at_ms_.size());
    std::optional<SectorEnd> end;
    if (frame.sector_index >= 0 && frame.sector_index < sectors) {
        const std::int32_t ended = std::exchange(sector_, frame.sector_index).value_or(frame.sector_index);
        if (frame.sector_index != ended && frame.speed < 5)  // it was carried off
            log_info(
                "[SECTOR] CVX-6011: S{} -> S{} with the car stopped ({:.1f} km/h, live_lap={}ms); not a line "
                "crossing, no sector written",
                ended, frame.sector_index, frame.speed, frame.current_lap_time_ms);
        else if (frame.sector_index != ended)
            end = end_sector(ended, frame);
    }
    remember_times(frame);
    return end;
}

void SectorClock::go_back(bool over_line) {
    sector_.reset();
    if (over_line) ended_at_ms_ = ended_in_last_lap_ms_;
}

void SectorClock::remember_times(const telemetry::TelemetryData& frame) {
    sector_time_ms_ = frame.last_sector_time;
    lap_time_ms_ = frame.current_lap_time_ms;
}

SectorEnd SectorClock::end_sector(std::int32_t index, const telemetry::TelemetryData& frame) {
    const bool ends_lap = frame.sector_index == 0;
    const std::int32_t began_at = index > 0 ? ended_at_ms_[static_cast<std::size_t>(index) - 1] : 0;
    // The game starts its lap time again at the line, so the last frame before it says how long the lap was.
    // In some the sector follows a moment later, and the clock already counts the next lap.
    const std::int32_t ended_at = std::max(lap_time_ms_, 0);
    std::int32_t time = std::max(ended_at - began_at, 0);
    if (frame.times_sectors && frame.last_sector_time > 0)
        time = frame.last_sector_time;
    else if (ends_lap && (ended_at < began_at || began_at == 0))
        time = time_at_finish_line(began_at, frame);
    else if (index > 0 && began_at == 0)
        time = 0;  // nobody saw it begin

    log_info(
        "[SECTOR] Transition: S{} -> S{}, time={}ms ({:.2f}s), cached_lap={}ms, live_lap={}ms, "
        "telemetry_last={}ms, cached_sect={}ms{}",
        index, frame.sector_index, time, time / 1000.0, lap_time_ms_, frame.current_lap_time_ms,
        frame.last_sector_time, sector_time_ms_, ends_lap ? " [LAP_COMPLETE]" : "");
    last_lap_ms_ = frame.last_lap_time_ms;
    if (ends_lap)
        ended_in_last_lap_ms_ = std::exchange(ended_at_ms_, {});
    else
        ended_at_ms_[static_cast<std::size_t>(index)] = ended_at;
    return {.index = index, .time_ms = time, .ends_lap = ends_lap};
}

// Of the last sector, when the time of the lap did not lead up to the line.
std::int32_t SectorClock::time_at_finish_line(std::int32_t began_at,
                                              const telemetry::TelemetryData& frame) const {
    if (began_at > 0 && frame.last_lap_time_ms > 0) {
        const bool is_new = frame.last_lap_time_ms != last_lap_ms_;
        return is_new ? std::max(frame.last_lap_time_ms - began_at, 0) : 0;
    }
    if (frame.last_sector_time > 0) return frame.last_sector_time;
    return frame.times_sectors ? 0 : sector_time_ms_;  // there it was the sector before
}

}
