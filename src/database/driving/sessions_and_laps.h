#pragma once
#include "database/database.h"

namespace database {

extern const Sql sessions_and_laps_tables;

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
};
constexpr auto description(Of<LapData>) {
    using L = LapData;
    return record("LapData", field<&L::lap_id>(), field<&L::lap_number>(), field<&L::lap_time>(),
                  field<&L::sector_1>(), field<&L::sector_2>(), field<&L::sector_3>(), field<&L::is_valid>(),
                  field<&L::is_completed>(), field<&L::delta>(), field<&L::start_speed>(),
                  field<&L::visited_pit_lane>(), field<&L::excluded_from_coaching>(),
                  field<&L::exclusion_reason>(), field<&L::excluded_sector_mask>());
}

struct CompletedLap {
    double lap_time = 0;  // seconds
    bool visited_pit_lane = false;
};
Result<> complete_lap(Database& db, std::int64_t lap_id, const CompletedLap& lap);

// Given up before its end: it counts for nothing.
Result<> mark_lap_abandoned(Database& db, std::int64_t lap_id);
// Abandons every lap that is still open, but for those of the current session. The number of them.
Result<std::int64_t> sweep_open_laps(Database& db, std::optional<std::int64_t> current_session = {});

// In the order in which they were driven.
Result<std::vector<LapData>> get_session_laps(Database& db, std::int64_t session_id);

}
