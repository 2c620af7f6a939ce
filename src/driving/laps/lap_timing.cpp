#include "driving/laps/lap_timing.h"

#include "base/log.h"

#include <utility>

namespace driving {
namespace {

// The game has gone on to another lap, and there is no time that this one could have had.
void retire_late_row(const Tick& tick, const LapRows& rows) {
    const std::optional<OpenLap>& row = rows.lap.row;
    const auto status = tick.frame.game_session_status;
    const bool stands = status == telemetry::GameSessionStatus::Paused
                        || status == telemetry::GameSessionStatus::Replay;  // the line is told behind it
    if (!row || tick.frame.lap_number <= row->number || stands) return;
    log_info(
        "[LAP] CVX-3607: game is on lap {} but samples are still being written to the row for lap {} (id "
        "{}); no completion was detected for the boundary. Retiring the row.",
        tick.frame.lap_number, row->number, row->id);
    rows.abandon("lap counter advanced");
}

}

std::optional<LapResult> LapTiming::step(const Tick& tick, const LapRows& rows) {
    const telemetry::DriveEvents& events = tick.frame_tick.events;
    if (events.crossed_line) {
        rows.abandon(awaits_time_, "a lap without a time");
        awaits_time_ = rows.close(tick);
    }
    std::optional<LapResult> complete;
    if (events.lap && awaits_time_) {
        complete = std::exchange(awaits_time_, std::nullopt);
        complete->driven = *events.lap;
    } else if (!events.awaits_lap_time) {
        rows.abandon(awaits_time_, "a lap without a time");
        retire_late_row(tick, rows);
    }
    if (events.lap_begins_anew) {
        log_info("[LAP] CVX-5070: lap {} is timed from here; retiring segment row {}", tick.frame.lap_number,
                 rows.lap.row ? rows.lap.row->id : 0);
        rows.abandon("the lap began anew");
    }
    return complete;
}

bool LapTiming::takes_sector(const SectorEnd& sector) {
    if (!awaits_time_ || !sector.ends_lap || !sector.has_time()) return false;
    awaits_time_->notes.sectors.push_back({sector.index, sector.time_ms});
    return true;
}

}
