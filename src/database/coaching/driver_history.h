#pragma once
#include "database/database.h"

namespace database {

extern const Sql driver_history_tables;

// How much the driver has driven: in all, and on each track, by the name that the caller gives it.

struct DriverStats {
    std::int64_t first_session_date = 0;  // seconds since 1970, as all dates
    std::int64_t last_session_date = 0;
    std::int32_t total_sessions = 0;
    std::int32_t total_laps = 0;
    std::int32_t total_valid_laps = 0;
    std::int64_t total_driving_time_secs = 0;
};
constexpr auto description(Of<DriverStats>) {
    using D = DriverStats;
    return record("DriverStats", field<&D::first_session_date>(), field<&D::last_session_date>(),
                  field<&D::total_sessions>(), field<&D::total_laps>(), field<&D::total_valid_laps>(),
                  field<&D::total_driving_time_secs>());
}

struct DriverTrackStats {
    std::string track_name;
    std::int64_t first_session_date = 0;
    std::int64_t last_session_date = 0;
    std::int32_t session_count = 0;
    std::int32_t lap_count = 0;
    std::int32_t valid_lap_count = 0;
    std::optional<double> best_lap_time;  // seconds
    std::optional<std::int64_t> last_pb_date;
    std::optional<double> last_pb_lap_time;
};
constexpr auto description(Of<DriverTrackStats>) {
    using D = DriverTrackStats;
    return record("DriverTrackStats", field<&D::track_name>(), field<&D::first_session_date>(),
                  field<&D::last_session_date>(), field<&D::session_count>(), field<&D::lap_count>(),
                  field<&D::valid_lap_count>(), field<&D::best_lap_time>(), field<&D::last_pb_date>(),
                  field<&D::last_pb_lap_time>());
}

// A driver without sessions has fresh ones.
Result<DriverStats> get_driver_stats(Database& db);
Result<std::optional<DriverTrackStats>> get_track_stats(Database& db, const TrackName& track);
// Whole days; 0 before the first session.
Result<std::int64_t> days_since_last_session(Database& db);
Result<std::optional<std::int64_t>> days_since_track_visit(Database& db, const TrackName& track);

// Both answer the figures with the new session in them.
Result<DriverStats> record_driver_session(Database& db);
Result<DriverTrackStats> record_track_session(Database& db, const TrackName& track);

// The track has another name now, and so have its sessions and best laps. One that is known by that already
// keeps its own figures.
Result<> rename_track(Database& db, const TrackName& before, const TrackName& now,
                      const std::optional<std::string>& layout);

struct DrivenLap {
    double lap_time = 0;  // seconds
    bool is_valid = false;
    // Whether the time says anything: that of a lap far off the pace counts neither for the best nor as time
    // driven.
    bool time_counts = true;
};
Result<> record_driver_lap(Database& db, const DrivenLap& lap);
Result<DriverTrackStats> record_track_lap(Database& db, const TrackName& track, const DrivenLap& lap);

}
