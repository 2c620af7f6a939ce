#include "driving/laps/lap_rows.h"

#include "base/log.h"

#include <algorithm>
#include <utility>

namespace driving {

using telemetry::LapPhase;

namespace {

void set_lap(DrivingState& state, std::optional<OpenLap> lap) {
    state.lap = lap;
    state.parts.rows.lap.set(lap ? std::optional(lap->id) : std::nullopt);
}

// The lap is over, whenever its time may come.
void cross_line(DrivingState& state, const Tick& tick) {
    state.corner_scores.begin_lap();
    state.priority_corners = state.corner_scores.worst_corners(tick.race ? 1 : 2, 0.1F);
    LapNotes notes = std::exchange(state.notes, {});
    // For a lap as long as this one: to move a thousand frames would cost ten milliseconds on the way.
    state.notes.frames.reserve(notes.frames.size() * 9 / 8);
    if (!state.lap) return;  // the store was busy all the time
    state.held_back.end_lap(state.lap->number);
    if (tick.game == names::GameKind::ACEvo) notes.chassis.tell();
    state.at_line = LapResult{.session = *state.session,
                              .row = *state.lap,
                              .notes = std::move(notes),
                              .track = {tick.track.key},
                              .frame = tick.loop.frame};
    set_lap(state, std::nullopt);
}

void finish_lap(DrivingState& state, const CompletedLap& driven) {
    if (!state.at_line) return;
    LapResult lap = *std::exchange(state.at_line, std::nullopt);
    lap.driven = driven;
    lap.fuel_used = state.fuel.lap_done(*lap.frame, driven.lap_time);
    state.parts.records.fuel.set(state.fuel);
    state.pace.lap_done(driven, lap.notes.is_valid);
    lap.pace = state.pace.seconds();
    lap.is_outlier = state.pace.is_outlier(driven.lap_time);
    const auto take_mark = [](telemetry::LapPhaseTracker& phase) {
        return phase.take_hot_lap_after_out_lap();
    };
    lap.ended_out_lap = state.parts.lap_phase.try_with(take_mark).value_or(false);
    state.finished.push_back(std::move(lap));
}

void abandon(DrivingState& state, std::int64_t lap_id, std::string occasion) {
    state.writes.add([lap_id, occasion = std::move(occasion)](database::Database& db) {
        if (const auto done = mark_lap_abandoned(db, lap_id); !done)
            log_info("[LAP] CVX-4005: could not tag abandoned lap {} on {}: {}", lap_id, occasion,
                     done.error().text);
        else
            log_info("[LAP] CVX-4005: lap {} was still open at {}; tagged abandoned", lap_id, occasion);
    });
}

// The game has gone on to another lap, and there is no time that this one could have had.
void give_up_lap_without_time(DrivingState& state, const Tick& tick) {
    if (state.at_line)
        abandon(state, std::exchange(state.at_line, std::nullopt)->row.id, "a lap without a time");
    if (!state.lap || tick.frame.lap_number <= state.lap->number) return;
    log_info(
        "[LAP] CVX-3607: game is on lap {} but samples are still being written to the row for lap {} (id "
        "{}); no completion was detected for the boundary. Retiring the row.",
        tick.frame.lap_number, state.lap->number, state.lap->id);
    abandon_lap(state, "lap counter advanced");
}

// Assetto Corsa Competizione counts the way from the pits to the line and the lap behind it as one. The lap
// is timed from the line.
void begin_lap_at_line(DrivingState& state, const Tick& tick, const LineCrossing& crossing) {
    if (!state.lap_tracker.start_at_line(crossing.speed, crossing.at)) return;
    log_info(
        "[LAP] CVX-5070: first line crossing of the run on lap {} did not advance the lap counter; retiring "
        "out segment row {} and timing the lap from the line",
        crossing.lap, state.lap ? state.lap->id : 0);
    abandon_lap(state, "first line crossing");
    state.out_lap_over = !tick.race && tick.phase == LapPhase::OutLap;
}

void watch_first_crossing(DrivingState& state, const Tick& tick, bool lap_ended) {
    const auto before = std::exchange(state.first_crossing, std::nullopt);
    if (tick.game != names::GameKind::ACC || lap_ended) return;
    if (tick.sector && tick.sector->ends_lap && !tick.in_pits)
        state.first_crossing = {tick.frame.lap_number, tick.frame.speed, tick.at};
    else if (before && before->lap == tick.frame.lap_number)  // the counter would have followed by now
        begin_lap_at_line(state, tick, *before);
}

void record_frame(DrivingState& state, const Tick& tick) {
    constexpr std::uint32_t every = 3;  // ticks
    if (tick.loop.settle->is_open() || tick.loop.tick % every != 0 || tick.frame.is_empty()) return;
    if (state.lap) state.samples.add(state.lap->id, tick.loop.frame);
    constexpr std::size_t longest_lap = 18'000;  // frames; a car may also stand for hours
    if (state.notes.frames.size() == longest_lap) return;
    if (!state.lap) state.notes.early_frames.push_back(tick.loop.frame);
    telemetry::TelemetryData& frame = state.notes.frames.emplace_back(tick.frame);
    frame.opponents = {};
}

void follow_stint(DrivingState& state, const Tick& tick) {
    if (tick.frame.is_in_pit && !state.was_in_box) ++state.stint;
    state.was_in_box = tick.frame.is_in_pit;
    state.parts.records.stint.try_with([&](StintTracker& stint) {
        stint.update(state.stint, static_cast<std::uint32_t>(tick.frame.lap_number), tick.frame, tick.now);
    });
}

void end_out_lap(DrivingState& state, const Tick& tick) {
    if (!state.out_lap_over) return;
    const auto retire = [](telemetry::LapPhaseTracker& phase) { phase.retire_out_lap(); };
    if (!state.parts.lap_phase.try_with(retire)) return;
    state.out_lap_over = false;
    log_info("[SESSION] CVX-5114: out-lap ended at the line on lap {}; the flying lap is coached from here",
             tick.frame.lap_number);
}

void write_sector(database::Database& db, std::int64_t lap, const database::SectorTime& sector) {
    if (const auto done = update_lap_sector(db, lap, sector); !done)
        log_info("[SECTOR] Failed to write S{} of lap {}: {}", sector.index, lap, done.error().text);
}

}

void open_lap(DrivingState& state, const Tick& tick, database::Database& db) {
    const std::int32_t number = std::max(tick.frame.lap_number, 1);
    const auto id = create_lap(db, {.session_id = *state.session,
                                    .lap_number = number,
                                    .start_speed = state.lap_tracker.line_speed().value_or(tick.frame.speed),
                                    .layout = tick.frame.track_layout,
                                    .car = {tick.frame.car}});
    if (!id) return;  // the next tick tries again
    set_lap(state, OpenLap{*id, number});
    for (const auto& sector : std::exchange(state.notes.early_sectors, {})) write_sector(db, *id, sector);
    for (auto& frame : std::exchange(state.notes.early_frames, {})) state.samples.add(*id, std::move(frame));
}

void abandon_lap(DrivingState& state, std::string_view occasion) {
    state.notes = {};
    if (!state.lap) return;
    state.held_back.end_lap(state.lap->number, fmt::format(" (retired: {})", occasion));
    abandon(state, state.lap->id, std::string(occasion));
    set_lap(state, std::nullopt);
}

void lose_place(DrivingState& state) {
    state.in_corners.clear();
    state.sector_clock = {};
}

void forget_lap(DrivingState& state) {
    abandon_lap(state, "disconnect");
    if (state.at_line) abandon(state, std::exchange(state.at_line, std::nullopt)->row.id, "disconnect");
    state.lap_tracker = {};
    state.first_crossing.reset();
    state.out_lap_over = false;
    state.teleport = {};
}

void watch_for_teleport(DrivingState& state, const Tick& tick) {
    if (!state.session) state.teleport = {};
    const auto jump = state.session ? state.teleport.step(tick.frame) : std::nullopt;
    if (!jump) return;
    log_info(
        "[LAP] CVX-3873: lap abandoned (position {:.3f} -> {:.3f} while stopped); lap row split, discarding "
        "the in-flight corner pass",
        jump->from, jump->to);
    abandon_lap(state, "a jump");
    lose_place(state);
    state.lap_tracker.forget_line();
    state.teleport.settled(*jump);
}

void follow_sectors(DrivingState& state, Tick& tick) {
    state.sector = state.sector_clock.step(tick.frame, tick.game);
    if (!state.sector) return;
    tick.sector = &*state.sector;
    const database::SectorTime sector{state.sector->index, state.sector->time_ms};
    if (!state.sector->has_time())
        log_info(
            "[SECTOR] Rejecting invalid sector time for S{}: {:.2f}s (must be >0 and <=300s) - likely "
            "sentinel or stale data",
            sector.index, sector.time_ms / 1000.0);
    else if (state.lap)
        state.writes.add(
            [lap = state.lap->id, sector](database::Database& db) { write_sector(db, lap, sector); });
    else if (!tick.loop.settle->is_open())
        state.notes.early_sectors.push_back(sector);
}

void follow_lap(DrivingState& state, const Tick& tick) {
    const bool waited = state.lap_tracker.waits_for_time();
    const auto driven = state.lap_tracker.step(tick.frame, state.session, tick.at);
    const bool waits = state.lap_tracker.waits_for_time();
    const bool lap_ended = !waited && (driven || waits);
    if (lap_ended) cross_line(state, tick);
    if (driven)
        finish_lap(state, *driven);
    else if (!waits)
        give_up_lap_without_time(state, tick);
    watch_first_crossing(state, tick, lap_ended);
    end_out_lap(state, tick);
    state.notes.add(tick.frame);
    record_frame(state, tick);
    follow_stint(state, tick);
    state.fuel.observe(tick.frame);
}

}
