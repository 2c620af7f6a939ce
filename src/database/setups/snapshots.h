#pragma once
#include "database/database.h"

namespace database {

extern const Sql snapshots_tables;

using Quad = std::array<std::int32_t, 4>;  // FL, FR, RL, RR

// On clean laps: in all corners, in slow ones and in fast ones
struct Slides {
    std::uint32_t laps = 0;
    std::array<std::uint32_t, 3> understeer{}, oversteer{};
};
constexpr auto description(Of<Slides>) {
    return record("Slides", field<&Slides::laps>(), field<&Slides::understeer>(),
                  field<&Slides::oversteer>());
}

// A setup as it was driven in a session, or as it was proposed. The values are the game's clicks.
struct SetupSnapshotRecord {
    std::optional<std::int64_t> id;
    std::string car;    // stored as it is
    std::string track;  // in whatever form
    std::string session_id;
    std::string session_type;
    std::string weather;
    std::int64_t created_at = 0;
    std::string setup_hash;  // which variant
    bool is_proposal = false;
    bool is_ignored = false;  // the driver was seen on another setup
    std::int32_t rear_wing = 0, splitter = 0;
    std::int32_t arb_front = 0, arb_rear = 0;
    std::int32_t brake_duct_front = 0, brake_duct_rear = 0;
    std::int32_t diff_preload = 0;
    std::int32_t tc1 = 0, tc2 = 0, abs = 0, ecu_map = 0;
    float brake_bias = 0;
    float fuel_load = 0;  // litres
    std::optional<std::string> applied_fingerprint;

    // Only read: finalize_snapshot_pace writes them. Seconds
    std::optional<double> avg_lap_time, median_lap_time, lap_spread;
    std::int32_t total_laps = 0;
    Slides slides;  // only read: add_slides writes them, for laps on which the driver was seen on it

    // None: the snapshot is older than its column.
    std::optional<Quad> camber, toe, wheel_rate, ride_height;
    std::optional<Quad> bump_slow, rebound_slow, bump_fast, rebound_fast, bump_stop_rate, bump_stop_range;
    std::array<float, 4> tire_pressures{};  // only written
};

// Whose laps say nothing of our setups
inline constexpr std::string_view sessions_on_another_setup =
    "(SELECT CAST(session_id AS INTEGER) FROM setup_snapshots WHERE NOT is_proposal "
    "GROUP BY session_id HAVING MIN(is_ignored))";

// One of the same session, variant and kind takes the new values and keeps its pace. Begins no transaction.
Result<> insert_setup_snapshot(Database& db, const SetupSnapshotRecord& snapshot);
// More laps on the setup that was written at that time
Result<> add_slides(Database& db, std::int64_t session_id, std::int64_t created_at, const Slides& slides);
// The newest first.
Result<std::vector<SetupSnapshotRecord>> get_setup_snapshots(Database& db, const CarName& car,
                                                             const TrackName& track);
Result<bool> has_any_setup_snapshot(Database& db);
// Whether any of them was there for a lap. Of a session that was deleted nobody knows.
Result<bool> has_driven_setups(Database& db, const CarName& car, const TrackName& track);
// That of the newest file, with the names and the game of its session.
Result<std::optional<SetupSnapshotRecord>> newest_setup_snapshot(Database& db, std::string_view car,
                                                                 std::string_view track,
                                                                 std::string_view game);

struct SnapshotPace {
    std::optional<double> avg_lap_time;
    std::int32_t total_laps = 0;
};
// Gives the driven snapshots of a session the pace of its laps in their weather, or `fallback` when it has no
// laps. The number of them.
Result<std::int64_t> finalize_snapshot_pace(Database& db, const CarName& car, const TrackName& track,
                                            std::string_view session_id, const SnapshotPace& fallback);

}
