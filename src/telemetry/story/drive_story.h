#pragma once
#include "telemetry/story/drive_events.h"
#include "telemetry/story/finishers.h"
#include "telemetry/story/lap_tracker.h"
#include "telemetry/story/session_signs.h"
#include "telemetry/story/teleport.h"

namespace telemetry {

// Tells how the drive goes on, in one way for all games: where laps, runs and sessions begin and end, and who
// has finished. It lasts as long as the connection to a game.
class DriveStory {
public:
    // Another game, or the same once more. Sessions and runs are counted on. A driver's evening begins anew
    // with it; who watches a race wants to know whether it is still the same.
    void connected(bool is_watched = false);
    // With every frame, before anybody else sees it. Who has finished is written into the frame.
    [[nodiscard]] DriveEvents step(TelemetryData& frame, Instant now, bool is_watched = false);
    // The game is silent in a pause.
    void pause(Instant now);
    // Nothing new: the game hangs, and repeats its last frame.
    [[nodiscard]] DriveEvents hang() const;

private:
    void begin_session(const TelemetryData& frame);
    void follow_laps(const TelemetryData& frame, Instant driven_at, DriveEvents& events);
    // A lap is timed from here, although the game's lap number stays.
    bool start_unnumbered_lap(const TelemetryData& frame, Instant driven_at);
    void follow_run(const TelemetryData& frame);
    void resume(Instant now);

    SessionSigns sessions_;
    LapTracker laps_;
    LapPhaseTracker phases_;
    Teleport teleport_;
    Finishers finishers_;
    std::uint32_t session_ = 1, run_ = 0;
    bool is_in_garage_ = true;

    // Of the frame before
    std::optional<std::uint32_t> laps_from_line_, times_gone_back_;
    std::optional<float> lap_position_;
    bool waited_for_green_ = false;
    bool has_been_away_ = false;  // from the line, since the light is green

    // Laps are measured on a clock that stands still in a pause.
    std::optional<Instant> last_frame_at_, paused_since_;
    Instant::duration paused_for_{};
};

}
