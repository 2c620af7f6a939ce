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

bool is_on(const DrivingState& state, std::string_view category) {
    return coaching::coaching_level_category_allowed(state.settings->coaching, 5, category);
}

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

// The plan for the next session. Who keeps training on one track gets on with his plan.
TrainingPlan plan_for(const std::string& track, const std::vector<Weakness>& worst, const Texts& texts,
                      const std::optional<TrainingPlan>& last) {
    constexpr double within_reach = 0.7;  // of what is lost
    TrainingPlan plan{.id = track};
    if (last && last->id == track) plan.session = last->session + 1;
    for (const Weakness& weakness : worst) {
        plan.focus.push_back({.weakness = std::string(weakness.kind),
                              .drill = texts.translate(fmt::format("training.drill.{}", weakness.kind)),
                              .potential_s = weakness.loss});
        plan.target_s += within_reach * weakness.loss;
    }
    log_info("Training plan generated: {} focus areas for session {}, {:.1f}s potential improvement",
             plan.focus.size(), plan.session, plan.target_s);
    return plan;
}

std::vector<Weakness> worst_weaknesses(DrivingState& state) {
    CoachingState& records = state.parts.records;
    const auto& best = state.live_track.references.best;
    const auto shown_gain = records.optimal_lap.try_with([&](const OptimalLap& optimal) {
        return optimal.shown_gain(best ? std::optional(best->best_lap_time) : std::nullopt);
    });
    const auto worst = records.weaknesses.try_with([&](const Weaknesses& weaknesses) {
        return weaknesses.worst(state.context.track.key, shown_gain.value_or(std::nullopt));
    });
    return worst.value_or(std::vector<Weakness>());
}

// What he works on next time, and a word of it now.
void plan_training(DrivingState& state, std::vector<CoachingMessage>& words) {
    const Texts& texts = state.parts.texts;
    const std::vector<Weakness> worst = worst_weaknesses(state);
    if (auto line = weakness_line(worst, texts)) {
        line->trigger = "session_review";
        words.push_back(std::move(*line));
    }
    auto& plan = state.parts.records.training_plan;
    if (!worst.empty() && is_on(state, "level5_training"))
        plan.set(plan_for(state.context.track.key, worst, texts, *plan.get()));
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
    if (auto line = progress_line(*history); line && is_on(state, "level5_improvement"))
        words.push_back(std::move(*line));
    constexpr int enough_laps = 5;
    if (stats->total_laps >= enough_laps && is_on(state, "level5_weakness")) plan_training(state, words);
    state.parts.records.parting_words.set(std::move(words));
}

}
