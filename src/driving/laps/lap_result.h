#pragma once
#include "database/coaching/driver_history.h"
#include "database/driving/personal_bests.h"
#include "database/driving/sessions_and_laps.h"
#include "driving/laps/chassis_figures.h"
#include "driving/laps/junk_lap.h"
#include "driving/laps/lap_activity.h"
#include "names/games.h"
#include "telemetry/story/drive_events.h"

#include <array>
#include <cstdint>
#include <memory>
#include <optional>
#include <vector>

namespace driving {

// The row of a session. Its laps share this, as the store may have refused the row when they were driven.
struct SessionRow {
    std::optional<std::int64_t> id;
};

// The row of the lap that is being driven.
struct OpenLap {
    std::int64_t id = 0;
    std::int32_t number = 0;  // as it is stored
    std::int64_t session = 0;
};

// What is gathered over a lap, from line to line.
struct LapNotes {
    void add(const telemetry::TelemetryData& frame);
    // s; none where one is missing
    [[nodiscard]] std::optional<std::array<double, 3>> timed_sectors() const;

    bool is_valid = true;
    bool has_flashback = false;
    bool was_neutralized = false;              // for a while, by a real or a virtual safety car
    bool was_hindered = false;                 // for a while: its time says nothing against the driver
    std::uint32_t easy_frames = 0;             // outside of races, home or to cool the tires
    std::optional<std::int32_t> begins_at_ms;  // on the lap's clock
    database::LapConditions conditions;
    LapActivity activity;
    ChassisFigures chassis;
    std::vector<telemetry::TelemetryData> frames;  // those that are recorded, without the other cars

    std::vector<database::SectorTime> sectors;
    // Those that came before the lap had its row in the store
    std::vector<std::shared_ptr<const telemetry::TelemetryData>> early_frames;
};

// A lap that is over: all that was seen of it, and then what the store makes of it.
struct LapResult {
    std::int64_t session = 0;  // as the id of its row: 0 while the store has none
    std::shared_ptr<SessionRow> session_row;
    OpenLap row;
    names::GameKind game = names::GameKind::ACC;
    LapNotes notes;
    names::TrackName track;
    std::shared_ptr<const telemetry::TelemetryData> frame;  // at the line
    Instant ended_at;
    std::uint64_t samples = 0;  // the sample writer's mark behind its last one
    telemetry::DrivenLap driven;
    std::optional<float> fuel_used;      // l; none when it says nothing about the car's thirst
    double pace = 0;                     // s, of a normal lap in this session
    std::optional<double> session_best;  // s, with this lap
    bool is_outlier = false;             // far off that pace
    bool is_deferred = false;            // the store was busy at the line
    bool is_for_history = false;         // not a lap number that was counted already

    // Known once the lap has been written
    std::optional<database::PersonalBest> best_before;
    std::optional<std::array<double, 3>> sectors;  // s
    std::optional<Exclusion> exclusion;
    std::optional<database::DriverTrackStats> history;  // at this track, with this lap
    bool may_be_best = false;                           // good enough to be the driver's best lap
    bool is_clean = false;                              // good enough to learn from
    bool celebrated = false;                            // the driver has heard of it

    // From line to line: its sectors tell, where the game has any.
    [[nodiscard]] bool was_timed_whole() const {
        constexpr std::int32_t at_line_ms = 5000;
        return sectors
               || (frame->sectors == telemetry::Sectors::none && notes.begins_at_ms.value_or(0) < at_line_ms);
    }
};

}
