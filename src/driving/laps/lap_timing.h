#pragma once
#include "base/guarded.h"
#include "driving/laps/lap_rows.h"
#include "driving/laps/lap_tracker.h"
#include "driving/laps/teleport.h"

namespace driving {

// Where one lap ends and the next begins, for as long as a game is connected.
class LapTiming {
public:
    using Phase = TryOnly<telemetry::LapPhaseTracker>;
    struct Progress {
        bool crossed_finish_line = false;
        bool lap_begins_anew = false;  // it is timed from the line that the car has just crossed
        std::optional<LapResult> lap;  // with its time, which often comes some ticks later
    };
    // Every tick, behind the sectors
    [[nodiscard]] Progress step(const Tick& tick, const LapRows& rows, Phase phase);
    // Every tick. True: a standing car was carried off, and its lap is abandoned.
    [[nodiscard]] bool watch_for_teleport(const Tick& tick, const LapRows& rows);
    // The game is gone: no time will come for a lap that waits for one.
    void give_up(const LapRows& rows) { rows.abandon(awaits_time_, "disconnect"); }

    [[nodiscard]] bool waits_for_time() const { return tracker_.waits_for_time(); }

private:
    // One that the game did not count as a lap
    struct FinishLineCrossing {
        std::int32_t lap = 0;
        float speed = 0;
        Instant at;
        int ticks_left = 3;  // in which the game's lap counter may still follow
    };
    void give_up_lap_without_time(const Tick& tick, const LapRows& rows);
    [[nodiscard]] bool watch_first_crossing(const Tick& tick, const LapRows& rows, bool lap_ended);
    void end_out_lap(const Tick& tick, Phase phase);

    LapTracker tracker_;
    Teleport teleport_;
    std::optional<LapResult> awaits_time_;
    std::optional<FinishLineCrossing> first_crossing_;
    bool out_lap_over_ = false;  // ... which the lap phase does not know yet
};

}
