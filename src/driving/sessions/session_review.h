#pragma once
#include "database/database.h"
#include "driving/tick/topic.h"
#include "settings/sections/coaching.h"

#include <array>

class Texts;

namespace driving {

class Analyses;
struct CoachingState;

struct SessionReview {
    std::int64_t session = 0;
    std::string track;                    // key
    std::optional<double> best_lap_time;  // ever
    const settings::CoachingConfig& coaching;
    const Texts& texts;
    Analyses& analyses;
    CoachingState& coaching_state;
};
inline constexpr std::array<Topic, 3> review_topics{
    {{5, "level5_improvement"}, {5, "level5_weakness"}, {5, "level5_training"}}};

// The driver has left the game: the coach's parting words, and the plan for the next session.
void review_session(const SessionReview& review, database::Database& db);

}
