#pragma once
#include "base/slow_read.h"
#include "driving/analyses/radio/radio_calls.h"
#include "driving/coaching_state.h"
#include "driving/corners/live_corners.h"
#include "driving/laps/lap_timing.h"
#include "driving/laps/laps_to_go.h"
#include "driving/laps/pace_reference.h"
#include "driving/laps/steady_laps.h"
#include "driving/laps/unsaved_laps.h"
#include "driving/readings/brake_key.h"
#include "driving/readings/effort.h"
#include "driving/readings/hindrance.h"
#include "driving/readings/traffic_hold.h"
#include "driving/reference/brake_pedal.h"
#include "driving/reference/segment_feed.h"
#include "driving/sessions/game_session.h"
#include "driving/sessions/live_context.h"
#include "driving/standings/leader_by_flag.h"
#include "driving/standings/leader_on_road.h"
#include "driving/standings/standings.h"
#include "driving/state_of_mind/mind_reader.h"
#include "driving/step/coaching_throttle.h"
#include "driving/step/queue_context.h"
#include "driving/step/step_parts.h"
#include "telemetry/race_clock.h"
#include "tracks/live_track_corners.h"

#include <atomic>
#include <deque>

// What the driving step remembers from tick to tick, by how long it holds. A reset is `state.track = {}`: a
// new field is put where it ends, and nobody keeps a list. Only the files of this folder see all of it.
namespace driving {

// Until the game is gone
struct PerConnection {
    std::uint32_t game_session = 0;  // none yet
    LapTiming timing;
    BrakePedal brake;
    BrakeKey brake_key;
    telemetry::RaceClock race_clock;
};

// Until the track, the car or the game is another one
struct PerTrack {
    LiveTrack live;
    bool corners_wanted = false;             // they are to be loaded
    std::optional<bool> references_are_wet;  // none: they are to be read again
    SlowRead<std::optional<tracks::LiveCorners>> corners_read{"corner lookup"};
    SlowRead<References> references_read{"reference lookup"};
    database::SampleWriter::Mark last_lap_samples = 0;  // which the references may be made of
    DrivenCorners corners;
    SectorClock sector_clock;
    std::optional<SectorEnd> sector;  // that has ended in this tick
    PaceReference pace;
    std::optional<double> session_best;  // s
    FuelTracker fuel;
    std::shared_ptr<const telemetry::TelemetryData> at_line;  // until that lap has its time, or gets none
    PitVisits own_pits;
    Effort effort;
    std::optional<float> pit_entry;  // m along the lap, by the game's own files
};

// Until the game begins another session, or is gone
struct PerSession {
    Standings standings;
    std::int32_t position = 0;  // in the race
    double position_since = 0;
    LeaderOnRoad leader;
    LeaderByFlag flagged_leader;
    RaceEnd race_end;
    FormationLap formation_lap;
    RainForecast rain;
    SteadyLaps laps_to_go, laps_driven;
    bool end_is_guessed = false;
    std::optional<double> saves_fuel_since;
    Impacts impacts;
    Lines lines;
    RadioCalls radio_calls;
    coaching::TechniqueLog technique;  // ends with the track, too
    MindReader mind;
};

// Belongs to the loop's thread.
struct DrivingState {
    explicit DrivingState(const StepParts& parts)
        : parts(parts),
          analyses(parts.analyses),
          corner_sources(std::make_shared<tracks::LiveTrackCorners>(
              tracks::LiveTrackCorners::Sources{parts.sections, parts.reader, parts.home})) {}

    StepParts parts;

    PerConnection connection;
    PerTrack track;
    PerSession session;
    PerLap lap;
    Analyses analyses;
    SegmentFeed segments{parts.focus_writer, parts.clock};  // is told when each of these ends

    // The rest holds as long as the program runs.
    std::uint32_t ticks = 0;
    std::shared_ptr<const settings::Config> settings;  // as of the last tick
    std::optional<coaching::AllowedTopics> topics;     // by those
    RecentGrades grades;
    CoachingThrottle throttle;
    Cooldown struggle_line{10};  // the queue may have no room for it just now
    TrafficHold traffic;
    Hindrances hindrances;
    LiveContext context;
    SettleWindow settle;
    DriverHistory history;
    QueueContext queue;
    std::shared_ptr<tracks::LiveTrackCorners> corner_sources;  // shared with the pool
    std::uint64_t stint = 0;  // begins with the session, and behind every stop in the box
    std::uint32_t run = 0;

    // On their way to the store
    PendingWrites writes;
    std::deque<LapResult> finished;
    UnsavedLaps unsaved;
    std::shared_ptr<SessionRow> session_row = std::make_shared<SessionRow>();
    database::WriteHealth health{parts.notices};

    std::atomic<bool> program_ends = false;  // set by another thread, and cleared when that has been seen to

    [[nodiscard]] std::optional<std::int64_t> session_id() const { return parts.rows.session.get(); }
    // Whoever sees the warning go closes the program: it stays until no lap waits any more.
    template <class T>
    void note_health(const database::Database& db, const Result<T>& written) {
        if (!written || unsaved.is_empty()) health.note(db.files().main, written);
    }
    [[nodiscard]] LapRows lap_rows() { return {lap, session_row, parts.rows.lap, writes, parts.samples}; }
};

}
