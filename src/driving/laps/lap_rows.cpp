#include "driving/laps/lap_rows.h"

#include "base/log.h"

#include <algorithm>
#include <utility>

namespace driving {
namespace {

void tag_abandoned(PendingWrites& writes, std::int64_t lap_id, std::string_view occasion) {
    writes.add([lap_id, occasion = std::string(occasion)](database::Database& db) {
        if (const auto done = mark_lap_abandoned(db, lap_id); !done)
            log_info("[LAP] CVX-4005: could not tag abandoned lap {} on {}: {}", lap_id, occasion,
                     done.error().text);
        else
            log_info("[LAP] CVX-4005: lap {} was still open at {}; tagged abandoned", lap_id, occasion);
    });
}

void write_sector(database::Database& db, std::int64_t lap, const database::SectorTime& sector) {
    if (const auto done = update_lap_sector(db, lap, sector); !done)
        log_info("[SECTOR] Failed to write S{} of lap {}: {}", sector.index, lap, done.error().text);
}

}

Result<> LapRows::open(std::int64_t session, float start_speed, const Tick& tick,
                       database::Database& db) const {
    const std::int32_t number = std::max(tick.frame.lap_number, 1);
    const auto id = create_lap(db, {.session_id = session,
                                    .lap_number = number,
                                    .start_speed = start_speed,
                                    .layout = tick.frame.track_layout,
                                    .car = {tick.frame.car}});
    if (!id) return tl::unexpected(id.error());  // the next tick tries again
    lap.row = OpenLap{*id, number, session};
    live_id.set(*id);
    for (const auto& sector : lap.notes.sectors) write_sector(db, *id, sector);
    for (auto& frame : std::exchange(lap.notes.early_frames, {})) samples.add(*id, std::move(frame));
    return {};
}

void LapRows::record_frame(const Tick& tick) const {
    lap.notes.add(tick.frame);
    lap.notes.was_hindered |= tick.hindrance != Hindrance::none;
    lap.notes.easy_frames += tick.takes_it_easy && !tick.race;
    lap.notes.has_flashback |= tick.frame_tick.events.flashback;
    constexpr std::uint32_t every = 3;  // ticks
    if (tick.is_settling || tick.frame_tick.tick % every != 0 || tick.frame.is_empty()) return;
    if (lap.row) samples.add(lap.row->id, tick.frame_tick.frame);
    constexpr std::size_t longest_lap = 18'000;  // frames; a car may also stand for hours
    if (lap.notes.frames.size() == longest_lap) return;
    if (!lap.row) lap.notes.early_frames.push_back(tick.frame_tick.frame);
    telemetry::TelemetryData& frame = lap.notes.frames.emplace_back(tick.frame);
    frame.opponents = {};
}

void LapRows::record_sector(const SectorEnd& ended, const Tick& tick) const {
    const database::SectorTime sector{ended.index, ended.time_ms};
    if (!ended.has_time())
        return log_info(
            "[SECTOR] Rejecting invalid sector time for S{}: {:.2f}s (must be >0 and <=300s) - likely "
            "sentinel or stale data",
            sector.index, sector.time_ms / 1000.0);
    if (lap.row)
        writes.add([id = lap.row->id, sector](database::Database& db) { write_sector(db, id, sector); });
    if (lap.row || !tick.is_settling) lap.notes.sectors.push_back(sector);
}

std::optional<LapResult> LapRows::close(const Tick& tick) const {
    PerLap over = std::exchange(lap, {});
    // For a lap as long as this one: to move a thousand frames would cost ten milliseconds on the way.
    lap.notes.frames.reserve(over.notes.frames.size() * 9 / 8);
    if (!over.row && (tick.is_settling || over.notes.frames.empty())) return std::nullopt;
    const OpenLap row = over.row.value_or(
        OpenLap{.number = std::max(tick.frame.lap_number - 1, 1), .session = session_row->id.value_or(0)});
    over.held_back.end_lap(row.number);
    over.notes.chassis.tell();
    live_id.set(std::nullopt);
    samples.flush();
    return LapResult{.session = row.session,
                     .session_row = session_row,
                     .row = row,
                     .game = tick.game,
                     .notes = std::move(over.notes),
                     .track = {tick.track.key},
                     .frame = tick.frame_tick.frame,
                     .ended_at = tick.at,
                     .samples = samples.mark()};
}

void LapRows::abandon(std::string_view occasion) const {
    if (lap.row) {
        lap.held_back.end_lap(lap.row->number, fmt::format(" (retired: {})", occasion));
        tag_abandoned(writes, lap.row->id, occasion);
    }
    lap = {};
    live_id.set(std::nullopt);
}

void LapRows::abandon(std::optional<LapResult>& closed, std::string_view occasion) const {
    if (closed && closed->row.id != 0) tag_abandoned(writes, closed->row.id, occasion);
    closed.reset();
}

}
