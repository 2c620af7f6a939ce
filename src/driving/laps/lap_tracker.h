#pragma once
#include "base/clock.h"
#include "driving/laps/completed_lap.h"
#include "telemetry/frame/telemetry_data.h"

#include <cstdint>
#include <optional>

namespace driving {

// Tells when a lap has ended, and how long it was. The game's lap counter says that one has ended; its last
// lap time says how long it was, but often comes some ticks later; the pit lane decides whether it was an in
// lap.
class LapTracker {
public:
    // The lap that is over with this tick.
    std::optional<CompletedLap> step(const telemetry::TelemetryData& frame,
                                     std::optional<std::int64_t> session, Instant now);

    // A lap has ended, but its time is not known yet.
    [[nodiscard]] bool waits_for_time() const { return pending_.has_value(); }

    // The first crossing of the line after the pits, which did not advance the game's lap counter: the lap is
    // timed from there. False when it is being timed already.
    bool start_at_finish_line(float speed, Instant crossed_at);
    // The car was carried off: wherever it stands now, it did not come there over the line.
    void forget_finish_line() { from_finish_line_ = false; }

private:
    struct Pending {
        CompletedLap lap;
        double measured_time;  // s between the two crossings
        Instant since;
        std::int32_t game_time_ms;  // what the game showed as its last lap when this one ended
        bool has_time;              // ... and that was this lap's
        bool may_be_in_lap;         // the car was in the pit lane, not yet for long
    };

    void follow_pit_lane(const telemetry::TelemetryData& frame, Instant now);
    void reset(const telemetry::TelemetryData& frame, Instant now);
    std::optional<CompletedLap> settle(const telemetry::TelemetryData& frame, Instant now);
    std::optional<CompletedLap> end_lap(const telemetry::TelemetryData& frame, Instant now);

    std::optional<std::int64_t> session_;
    std::optional<Pending> pending_;
    std::int32_t lap_ = 0;  // that is being driven; 0: none yet
    Instant finish_line_crossed_at_;
    float finish_line_speed_ = 0;
    bool from_finish_line_ = false;  // the lap began at the line, and not wherever the car happened to be
    std::int32_t last_game_time_ms_ = 0;

    std::optional<Instant> in_pit_lane_since_;
    bool pit_lane_confirmed_ = false;  // the car has been there for so long that it is no brush with the line
    bool in_lap_ = false;
};

}
