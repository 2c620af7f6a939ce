#pragma once
#include "database/database.h"

#include <array>

namespace database {

extern const Sql sessions_and_laps_tables;

// ---- while driving ----------------------------------------------------------------------------------------

struct NewSession {
    TrackName track;  // stored as it is
    CarName car;
    std::optional<std::uint8_t> session_type;  // telemetry/frame/session_codes.h
    std::optional<std::string> game;
};
// From here on this handle asks for laps of the session's game.
Result<std::int64_t> create_session(Database& db, const NewSession& session);
// What a game may tell late. The first word counts; false when it was known already.
Result<bool> set_session_type_if_unset(Database& db, std::int64_t session_id, std::uint8_t session_type);
Result<bool> set_session_car_if_unknown(Database& db, std::int64_t session_id, const CarName& car);
Result<bool> set_total_race_laps_if_unset(Database& db, std::int64_t session_id, std::int32_t laps);

struct NewLap {
    std::int64_t session_id = 0;
    std::int32_t lap_number = 1;
    double start_speed = 0;  // km/h
    std::optional<std::string> layout;
    CarName car;
};
Result<std::int64_t> create_lap(Database& db, const NewLap& lap);

struct CompletedLap {
    double lap_time = 0;  // seconds
    bool visited_pit_lane = false;
    std::optional<double> start_speed;  // km/h, in place of the one that its row began with
};
Result<> complete_lap(Database& db, std::int64_t lap_id, const CompletedLap& lap);
Result<> set_lap_valid(Database& db, std::int64_t lap_id, bool is_valid);

// The extremes of a lap, in the codes of telemetry/frame/session_codes.h.
struct LapConditions {
    std::optional<std::int32_t> track_grip_min, track_grip_max, rain_intensity_max;
    bool track_grip_is_surface = false;
    std::optional<bool> is_wet;              // at any time; none: the game tells no weather
    bool weather_turned = false;             // dry in one part, wet in another: like no other lap
    std::optional<std::int32_t> track_temp;  // °C, at its end
};
Result<> record_lap_conditions(Database& db, std::int64_t lap_id, const LapConditions& conditions);

// The lap keeps its time and its validity, but nobody learns from it; only pit and first laps lend the
// sectors that their mask leaves out (bit 0 for sector 1).
Result<> exclude_lap_from_coaching(Database& db, std::int64_t lap_id, std::string_view reason,
                                   std::uint8_t sector_mask);

// Given up before its end: it counts for nothing.
Result<> mark_lap_abandoned(Database& db, std::int64_t lap_id);
// The same for the laps of a session from this number on, complete or not: the driver went back behind them.
Result<> take_back_laps(Database& db, std::int64_t session_id, std::int32_t from_number);
// Abandons every lap that is still open, but for those of the current session. The number of them.
Result<std::int64_t> sweep_open_laps(Database& db, std::optional<std::int64_t> current_session = {});

// ---- sectors ----------------------------------------------------------------------------------------------

struct SectorTime {
    std::int32_t index = 0;  // from 0; laps have three
    std::int32_t time_ms = 0;
};
Result<> update_lap_sector(Database& db, std::int64_t lap_id, const SectorTime& sector);
Result<> clear_lap_sectors(Database& db, std::int64_t lap_id);
// Seconds; none unless all three are known.
Result<std::optional<std::array<double, 3>>> get_lap_sectors(Database& db, std::int64_t lap_id);
// Makes the third sector what the others leave of the lap, or clears sectors that cannot belong to it.
void reconcile_lap_sectors(Database& db, std::int64_t lap_id, double lap_time);

// ---- the laps of a session --------------------------------------------------------------------------------

struct LapData {
    std::int64_t lap_id = 0;
    std::int32_t lap_number = 0;
    double lap_time = 0;  // seconds, as the sectors; 0 while unknown
    double sector_1 = 0, sector_2 = 0, sector_3 = 0;
    bool is_valid = false;
    bool is_completed = false;
    double delta = 0;        // for callers to fill
    double start_speed = 0;  // km/h
    bool visited_pit_lane = false;
    bool excluded_from_coaching = false;
    std::optional<std::string> exclusion_reason;
    std::uint8_t excluded_sector_mask = 0;  // bit 0 for sector 1
    bool is_wet = false;                    // known to be
};
constexpr auto description(Of<LapData>) {
    using L = LapData;
    return record("LapData", field<&L::lap_id>(), field<&L::lap_number>(), field<&L::lap_time>(),
                  field<&L::sector_1>(), field<&L::sector_2>(), field<&L::sector_3>(), field<&L::is_valid>(),
                  field<&L::is_completed>(), field<&L::delta>(), field<&L::start_speed>(),
                  field<&L::visited_pit_lane>(), field<&L::excluded_from_coaching>(),
                  field<&L::exclusion_reason>(), field<&L::excluded_sector_mask>(), field<&L::is_wet>());
}

// In the order in which they were driven.
Result<std::vector<LapData>> get_session_laps(Database& db, std::int64_t session_id);
// Those of one layout and car, in this weather from line to line.
Result<std::vector<LapData>> get_session_laps_for_combo(Database& db, std::int64_t session_id,
                                                        std::optional<std::string_view> layout,
                                                        const CarName& car, bool wet);
// Whether a lap of that session was driven in the wanted car. A lap whose car nobody knows is taken for one.
[[nodiscard]] bool lap_car_matches(Database& db, std::int64_t session_id, const CarName& of_lap,
                                   const CarName& wanted);

// The laps of the same session before and after a lap.
struct NeighbourLaps {
    std::optional<std::int64_t> previous, next;
};
constexpr auto description(Of<NeighbourLaps>) {
    return record("NeighbourLaps", field<&NeighbourLaps::previous>(), field<&NeighbourLaps::next>());
}
Result<NeighbourLaps> get_neighbour_laps(Database& db, std::int64_t lap_id);
Result<std::optional<std::string>> get_lap_layout(Database& db, std::int64_t lap_id);

// When which lap ended, open ones included.
struct TimelineLap {
    std::optional<std::int64_t> completed_at;
    std::optional<double> lap_time;
    bool visited_pit_lane = false;
};
constexpr auto description(Of<TimelineLap>) {
    using L = TimelineLap;
    return record("TimelineLap", field<&L::completed_at>(), field<&L::lap_time>(),
                  field<&L::visited_pit_lane>());
}
Result<std::vector<TimelineLap>> get_session_lap_timeline(Database& db, std::int64_t session_id);

// Good laps without a visit to the pits, wherever they began.
struct SessionLapSummary {
    std::optional<double> fastest, average;
    std::int32_t laps = 0;
};
constexpr auto description(Of<SessionLapSummary>) {
    using S = SessionLapSummary;
    return record("SessionLapSummary", field<&S::fastest>(), field<&S::average>(), field<&S::laps>());
}
Result<SessionLapSummary> get_session_lap_summary(Database& db, std::int64_t session_id);

// Which laps of a session. What is left out limits nothing.
struct LapRange {
    std::optional<std::int32_t> after, up_to;  // lap numbers
    std::optional<bool> wet;                   // a lap of unknown weather counts as either
    std::optional<std::int64_t> completed_by;
};
Result<std::vector<double>> get_valid_lap_times(Database& db, std::int64_t session_id, const LapRange& range);

Result<bool> session_exists(Database& db, std::int64_t session_id);

}
