#pragma once
#include "base/record/describe.h"
#include "base/result.h"

namespace database {
class Database;
}

namespace input {

// One try at a corner of a recorded lap, as the page has scored it.
struct DrillAttempt {
    std::string exercise_type;
    std::int64_t session_id = 0, lap_id = 0;
    std::string corner;
    std::int64_t duration_ms = 0;
    double score = 0, accuracy = 0, smoothness = 0;  // 0 to 100
    double peak_pressure = 0;                        // 0 to 1
};
constexpr auto description(Of<DrillAttempt>) {
    using A = DrillAttempt;
    return record("DrillAttempt", field<&A::exercise_type>(required), field<&A::session_id>(required),
                  field<&A::lap_id>(required), field<&A::corner>(required), field<&A::duration_ms>(required),
                  field<&A::score>(required), field<&A::accuracy>(required), field<&A::smoothness>(required),
                  field<&A::peak_pressure>(required));
}

// Answers the new row's id.
Result<std::int64_t> save_pedal_drill_attempt(database::Database& db, const DrillAttempt& attempt);

}
