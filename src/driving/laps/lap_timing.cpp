#include "driving/laps/lap_timing.h"

#include "base/log.h"

#include <utility>

namespace driving {

using telemetry::LapPhaseTracker;

LapTiming::Progress LapTiming::step(const Tick& tick, const LapRows& rows, Phase phase) {
    const bool waited = tracker_.waits_for_time();
    const auto driven = tracker_.step(tick.frame, tick.rows.session.get(), tick.at);
    const bool waits = tracker_.waits_for_time();
    Progress progress{.crossed_finish_line = !waited && (driven || waits)};
    if (progress.crossed_finish_line)
        if (auto closed = rows.close(tick)) awaits_time_ = std::move(closed);
    if (driven && awaits_time_) {
        progress.lap = std::exchange(awaits_time_, std::nullopt);
        progress.lap->driven = *driven;
        const auto take_mark = [](LapPhaseTracker& tracker) { return tracker.take_hot_lap_after_out_lap(); };
        progress.lap->ended_out_lap = phase.try_with(take_mark).value_or(false);
    }
    if (!driven && !waits) give_up_lap_without_time(tick, rows);
    progress.lap_begins_anew = watch_first_crossing(tick, rows, progress.crossed_finish_line);
    end_out_lap(tick, phase);
    return progress;
}

// The game has gone on to another lap, and there is no time that this one could have had.
void LapTiming::give_up_lap_without_time(const Tick& tick, const LapRows& rows) {
    rows.abandon(awaits_time_, "a lap without a time");
    const std::optional<OpenLap>& row = rows.lap.row;
    if (!row || tick.frame.lap_number <= row->number) return;
    log_info(
        "[LAP] CVX-3607: game is on lap {} but samples are still being written to the row for lap {} (id "
        "{}); no completion was detected for the boundary. Retiring the row.",
        tick.frame.lap_number, row->number, row->id);
    rows.abandon("lap counter advanced");
}

// Assetto Corsa Competizione counts the way from the pits to the finish line and the lap behind it as one.
// The lap is timed from the finish line.
bool LapTiming::watch_first_crossing(const Tick& tick, const LapRows& rows, bool lap_ended) {
    auto before = std::exchange(first_crossing_, std::nullopt);
    if (tick.game != names::GameKind::ACC || lap_ended) return false;
    if (tick.sector && tick.sector->ends_lap && !tick.in_pits && tick.frame.speed >= 5) {
        first_crossing_ = {tick.frame.lap_number, tick.frame.speed, tick.at};
        return false;
    }
    if (!before || before->lap != tick.frame.lap_number) return false;
    if (--before->ticks_left > 0) {
        first_crossing_ = before;
        return false;
    }
    if (!tracker_.start_at_finish_line(before->speed, before->at)) return false;
    log_info(
        "[LAP] CVX-5070: first line crossing of the run on lap {} did not advance the lap counter; retiring "
        "out segment row {} and timing the lap from the line",
        before->lap, rows.lap.row ? rows.lap.row->id : 0);
    rows.abandon("first line crossing");
    out_lap_over_ = !tick.race && tick.phase == telemetry::LapPhase::OutLap;
    return true;
}

void LapTiming::end_out_lap(const Tick& tick, Phase phase) {
    if (!out_lap_over_ || !phase.try_with([](LapPhaseTracker& tracker) { tracker.retire_out_lap(); })) return;
    out_lap_over_ = false;
    log_info("[SESSION] CVX-5114: out-lap ended at the line on lap {}; the flying lap is coached from here",
             tick.frame.lap_number);
}

bool LapTiming::watch_for_teleport(const Tick& tick, const LapRows& rows) {
    const bool is_recorded = tick.rows.session.get().has_value();
    if (!is_recorded) teleport_ = {};
    const auto jump = is_recorded ? teleport_.step(tick.frame) : std::nullopt;
    if (!jump) return false;
    log_info(
        "[LAP] CVX-3873: lap abandoned (position {:.3f} -> {:.3f} while stopped); lap row split, discarding "
        "the in-flight corner pass",
        jump->from, jump->to);
    rows.abandon("a jump");
    tracker_.forget_finish_line();
    teleport_.settled(*jump);
    return true;
}

}
