#pragma once
#include "database/database.h"

namespace database {

extern const Sql brake_attempts_tables;

// One try at a pedal drill.
struct BrakeAttempt {
    std::string exercise_type;
    std::string difficulty;
    std::int64_t started_at = 0;
    std::int64_t duration_ms = 0;
    double score = 0;  // 0 to 100
    double accuracy = 0;
    double smoothness = 0;
    double peak_pressure = 0;
    std::optional<std::string> pressure_trace;  // JSON
};
constexpr auto description(Of<BrakeAttempt>) {
    using R = BrakeAttempt;
    return record("BrakeAttempt", field<&R::exercise_type>(), field<&R::difficulty>(),
                  field<&R::started_at>(), field<&R::duration_ms>(), field<&R::score>(),
                  field<&R::accuracy>(), field<&R::smoothness>(), field<&R::peak_pressure>(),
                  field<&R::pressure_trace>());
}
Result<std::int64_t> save_brake_attempt(Database& db, const BrakeAttempt& attempt);

struct BrakeBestScore {
    std::string exercise_type;
    std::string difficulty;
    double best_score = 0;
    std::int64_t attempt_count = 0;
};
constexpr auto description(Of<BrakeBestScore>) {
    using R = BrakeBestScore;
    return record("BrakeBestScore", field<&R::exercise_type>(), field<&R::difficulty>(),
                  field<&R::best_score>(), field<&R::attempt_count>());
}

// With a session: only those in that corner of its track, in its car and game
Result<std::vector<BrakeBestScore>> get_brake_best_scores(Database& db,
                                                          std::optional<std::int64_t> session_id = {},
                                                          std::string_view corner = {});

}
