#pragma once
#include "base/profiler.h"
#include "database/driving/lap_samples.h"
#include "driving/coaching_state.h"
#include "driving/coaching_throttle.h"
#include "driving/corners/corner_scores.h"
#include "driving/driver_history.h"
#include "driving/focus/focus_engine.h"
#include "driving/impacts.h"
#include "driving/laps/fuel_tracker.h"
#include "driving/laps/held_back.h"
#include "driving/laps/lap_result.h"
#include "driving/laps/lap_tracker.h"
#include "driving/laps/pace_reference.h"
#include "driving/laps/sector_clock.h"
#include "driving/laps/teleport.h"
#include "driving/live_context.h"
#include "driving/live_rows.h"
#include "driving/live_track.h"
#include "driving/pending_writes.h"
#include "driving/pit_visits.h"
#include "driving/reference/brake_pedal.h"
#include "driving/sessions/session_fork.h"
#include "driving/standings/standings.h"
#include "driving/step/analyses.h"
#include "tracks/live_track_corners.h"

#include <deque>

namespace driving {

// What the driving step works with. The references live longer than it does.
struct StepParts {
    Profiler& profiler;
    TryOnly<database::Database> store;    // the handle that writes, with the samples attached
    TryOnly<database::Database> samples;  // the handle of their own
    TryOnly<coaching::MessageQueue> queue;
    TryOnly<telemetry::LapPhaseTracker> lap_phase;
    const Texts& texts;
    const tracks::SectionData& sections;
    std::filesystem::path home;  // where Steam is looked for
    LiveRows& rows;
    CoachingState& records;
    Emit emit;
};

// The line was crossed, and the game did not count it as a lap.
struct LineCrossing {
    std::int32_t lap = 0;
    float speed = 0;
    Instant at;
};

// Whether the driver is back at his pace.
struct LapPace {
    double time = 0;  // s
    bool is_clean = false;
    std::optional<double> best;
};

// What the driving step remembers from tick to tick. It belongs to the loop's thread.
struct DrivingState {
    explicit DrivingState(const StepParts& parts)
        : parts(parts), corner_sources({parts.sections, parts.store, parts.home}), samples(parts.samples) {}

    StepParts parts;
    std::uint32_t ticks = 0;
    CoachingThrottle throttle;
    Lines lines;
    Resets resets;
    std::shared_ptr<const settings::Config> settings;  // as of the last tick
    bool session_begins = false;                       // until nothing is left of the last one
    PendingWrites writes;

    LiveContext context;
    Standings standings;
    Impacts impacts;
    PitVisits own_pits;

    LiveTrack live_track;
    tracks::LiveTrackCorners corner_sources;
    bool corners_wanted = false;  // those of a new track
    std::vector<CornerSampler> in_corners;
    CornerScores corner_scores;
    std::optional<CornerPass> corner_pass;       // the last one
    std::vector<std::uint8_t> priority_corners;  // the driver's worst

    std::optional<std::int64_t> session;  // in the store
    SessionFork fork;
    DriverHistory history;

    std::optional<bool> references_are_wet;  // none: they are to be read again
    BrakePedal brake;
    coaching::TechniqueLog technique;

    std::optional<OpenLap> lap;
    LapNotes notes;
    HeldBack held_back;
    LapTracker lap_tracker;
    std::optional<LineCrossing> first_crossing;
    bool out_lap_over = false;  // ... which the lap phase does not know yet
    SectorClock sector_clock;
    std::optional<SectorEnd> sector;  // that has ended in this tick
    Teleport teleport;
    std::optional<LapResult> at_line;  // a lap that is over, and whose time is still to come
    std::deque<LapResult> finished;    // ... and those that wait for the store
    std::optional<LapResult> last_lap;
    FocusEngine focus;
    PaceReference pace;
    FuelTracker fuel;
    std::uint64_t stint = 0;  // ends with the session, and with every stop in the box
    bool was_in_box = false;

    // As the queue has it
    std::optional<double> asked_to_save_at;  // s, of Tick::now
    coaching::TrackSurface surface = coaching::TrackSurface::dry;

    // For the queue, once it is free
    std::shared_ptr<const CornerList> told_corners;
    std::optional<LapPace> untold_lap;

    database::SampleBuffer samples;
};

}
