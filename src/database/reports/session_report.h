#pragma once
#include "database/coaching/mistakes.h"
#include "database/coaching/struggles.h"
#include "database/coaching/tips.h"
#include "database/corners/corner_performance.h"
#include "database/database.h"
#include "database/driving/lap_traces.h"
#include "database/driving/sessions_and_laps.h"

namespace database {

// All that is known of one session.
struct SessionReport {
    std::int64_t session_id = 0;
    std::string track;
    std::string car;
    std::optional<std::string> game;
    std::optional<std::int64_t> best_lap_id;  // as the game has it: also a race's first
    std::optional<std::int64_t> map_lap_id;
    std::vector<LapData> laps;
    std::vector<MapPoint> map_trace;
    std::vector<CornerPerformance> corner_performance;
    std::vector<CoachingTipRow> coaching_tips;  // about the driving: no calls of the race engineer
    std::vector<MistakeRecord> mistakes;
    std::vector<StruggleArea> struggles;  // those of the track that are still open
    std::optional<std::string> track_layout;
    bool is_wet = false;  // the best lap was
};
constexpr auto description(Of<SessionReport>) {
    using R = SessionReport;
    return record("SessionReport", field<&R::session_id>(), field<&R::track>(), field<&R::car>(),
                  field<&R::game>(), field<&R::best_lap_id>(), field<&R::map_lap_id>(), field<&R::laps>(),
                  field<&R::map_trace>(), field<&R::corner_performance>(), field<&R::coaching_tips>(),
                  field<&R::mistakes>(), field<&R::struggles>(), field<&R::track_layout>(),
                  field<&R::is_wet>());
}
// Whole or not at all; a session that does not exist is an error.
Result<SessionReport> get_session_report(Database& db, std::int64_t session_id, LevelOfCategory level);

struct SessionGameLayout {
    std::optional<std::string> game;
    std::optional<std::string> layout;  // of the last lap that has one
};
constexpr auto description(Of<SessionGameLayout>) {
    using R = SessionGameLayout;
    return record("SessionGameLayout", field<&R::game>(), field<&R::layout>());
}
Result<std::optional<SessionGameLayout>> get_session_game_and_layout(Database& db, std::int64_t session_id);

}
