#pragma once
#include "base/record/describe.h"
#include "telemetry/frame/telemetry_data.h"

#include <cstdint>

namespace telemetry {

// Where the car is in its run.
enum class LapPhase : std::uint8_t { PreSession, OutLap, HotLap, InLap, InPitBox, PostSession };
constexpr auto description(Of<LapPhase>) {
    return enumeration("LapPhase", "PreSession", "OutLap", "HotLap", "InLap", "InPitBox", "PostSession");
}

struct PhaseChange {
    LapPhase from = LapPhase::PreSession, to = LapPhase::PreSession;
    [[nodiscard]] bool changed() const { return from != to; }
    [[nodiscard]] bool into(LapPhase phase) const { return changed() && to == phase; }
};

// Follows the lap phase, one step a frame of 33 ms.
class LapPhaseTracker {
public:
    PhaseChange step(const TelemetryData& frame);
    [[nodiscard]] LapPhase phase() const { return phase_; }

    // Another session of the game: a car that stands on lap 0 waits for it, and has not finished. Answers the
    // phase.
    LapPhase begin_session();
    // The first crossing of the line did not advance the lap counter: the out lap is over all the same.
    void retire_out_lap() { out_lap_retired_ = true; }
    // True once after an out lap that ended by itself; whoever asks clears it.
    bool take_hot_lap_after_out_lap();

private:
    void count_pit_lane(const TelemetryData& frame);
    LapPhase next_phase(const TelemetryData& frame);
    LapPhase on_track_phase(const TelemetryData& frame) const;
    LapPhase start_out_lap();
    void count_out_lap(const TelemetryData& frame, LapPhase before);

    LapPhase phase_ = LapPhase::PreSession;
    std::int32_t last_lap_ = 0, out_lap_start_lap_ = 0;
    std::uint32_t box_ticks_ = 0, lane_fast_ticks_ = 0, limiter_lane_ticks_ = 0, out_lap_ticks_ = 0;
    bool was_in_pit_ = false, was_in_pit_lane_ = false, had_laps_ = false;
    bool out_lap_retired_ = false, hot_lap_after_out_lap_ = false;
    bool pit_exit_pending_ =
        true;  // stood with the limiter on and has not been fast since: driving out, not in
};

}
