#include "input/pedals/brake_drills.h"

#include "base/record/json.h"
#include "database/coaching/brake_attempts.h"
#include "database/driving/lap_rules.h"
#include "database/driving/sessions_and_laps.h"

#include <algorithm>

namespace input {
namespace {

constexpr std::array<std::string_view, 4> exercises{"corner_trail_brake", "corner_throttle",
                                                    "corner_combined", "corner_technique_v2"};

// What an attempt was measured against: the table has no columns for it.
struct Reference {
    std::string corner;
    std::int64_t lap_id = 0, model_version = 1, session_id = 0;
};
constexpr auto description(Of<Reference>) {
    using R = Reference;
    return record("Reference", field<&R::corner>(), field<&R::lap_id>(), field<&R::model_version>(),
                  field<&R::session_id>());
}

bool validate_drill_attempt(const DrillAttempt& attempt) {
    const auto up_to = [](double most, double value) { return value >= 0 && value <= most; };
    return std::ranges::count(exercises, attempt.exercise_type) > 0 && attempt.session_id > 0
           && attempt.lap_id > 0 && !attempt.corner.empty() && attempt.corner.size() <= 200
           && attempt.duration_ms >= 100 && attempt.duration_ms <= 120'000 && up_to(100, attempt.score)
           && up_to(100, attempt.accuracy) && up_to(100, attempt.smoothness)
           && up_to(1, attempt.peak_pressure);
}

}

Result<std::int64_t> save_pedal_drill_attempt(database::Database& db, const DrillAttempt& attempt) {
    if (!validate_drill_attempt(attempt)) return fail("Invalid pedal drill result");
    const auto laps = TRY(database::get_session_laps(db, attempt.session_id));
    const auto lap = std::ranges::find(laps, attempt.lap_id, &database::LapData::lap_id);
    if (lap == laps.end() || !lap->is_completed || !database::is_clean_flying_lap(*lap))
        return fail("Pedal reference lap is no longer available");
    const Reference reference{.corner = attempt.corner,
                              .lap_id = attempt.lap_id,
                              .model_version = attempt.exercise_type == "corner_technique_v2" ? 2 : 1,
                              .session_id = attempt.session_id};
    return database::save_brake_attempt(db, {.exercise_type = attempt.exercise_type,
                                             .difficulty = "intermediate",
                                             .started_at = db.now(),
                                             .duration_ms = attempt.duration_ms,
                                             .score = attempt.score,
                                             .accuracy = attempt.accuracy,
                                             .smoothness = attempt.smoothness,
                                             .peak_pressure = attempt.peak_pressure,
                                             .pressure_trace = to_json(reference)});
}

}
