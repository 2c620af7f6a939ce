#include "driving/sessions/session_review.h"

#include "base/log.h"
#include "database/driving/session_history.h"

#include <algorithm>
#include <cmath>

namespace driving {

using coaching::CoachingMessage;
using coaching::Priority;
using database::SessionLapTimes;

namespace {

float best_lap(const SessionLapTimes& session) { return std::ranges::min(session.lap_times); }

// Seconds from one session to the next, by the straight line that fits the best laps; negative: faster.
double trend_of(const std::vector<SessionLapTimes>& sessions) {
    const double middle = static_cast<double>(sessions.size() - 1) / 2;
    double product = 0, squares = 0;
    for (std::size_t i = 0; i < sessions.size(); ++i) {
        const double x = static_cast<double>(i) - middle;
        product += x * best_lap(sessions[i]);
        squares += x * x;
    }
    return product / squares;
}

std::optional<CoachingMessage> progress_line(const std::vector<SessionLapTimes>& sessions) {
    constexpr std::size_t fewest = 3;
    constexpr double noticeable = 0.1;  // s a session
    if (sessions.size() < fewest) return std::nullopt;
    const double trend = trend_of(sessions);
    CoachingMessage line{.key = "improve.plateau",
                         .values = {{"sessions", std::to_string(sessions.size())}},
                         .priority = Priority::medium,
                         .expiry_s = 8,
                         .trigger = "session_review",
                         .category = "improvement"};
    if (trend < -noticeable) {
        const double gained = -trend * static_cast<double>(sessions.size() - 1);
        line.key = "improve.improving";
        line.values.push_back({"delta", fmt::format("{:.2f}", gained)});
        line.priority = Priority::low;
    } else if (trend > noticeable) {
        line.key = "improve.declining";
        line.values.push_back({"rate_abs", fmt::format("{:.3f}", trend)});
        line.priority = Priority::high;
        line.expiry_s = 10;
    }
    return line;
}

}

void review_session(DrivingState& state, database::Database& db) {
    if (!state.session) return;
    const auto stats = get_session_stats(db, *state.session);
    if (!stats || stats->total_laps == 0) return;
    constexpr double shortest_lap = 10;  // s
    if (stats->best_lap_time < shortest_lap)
        return log_info("[SESSION] Skipping invalid session record: {} laps, best {:.3f}s", stats->total_laps,
                        stats->best_lap_time);
    const auto history = get_improvement_history(db, *state.session);
    if (!history || history->empty() || history->back().session_id != *state.session) return;
    log_info("Session recorded: {} laps, best {:.3f}s, consistency {}%", stats->total_laps,
             stats->best_lap_time, consistency_score(history->back().lap_times));

    std::vector<CoachingMessage> words;
    const auto is_on = [&](std::string_view category) {
        return coaching::coaching_level_category_allowed(state.settings->coaching, 5, category);
    };
    if (auto line = progress_line(*history); line && is_on("level5_improvement"))
        words.push_back(std::move(*line));
    state.parts.records.parting_words.set(std::move(words));
}

}
