/*
 * Turns the stored laps of a finished session into the coach's last messages and a training plan.
 * review_session first drops sessions without laps or with an implausibly short best lap, then
 * words the trend and, given enough laps, hands the same list of messages on to plan_training,
 * which may add a weakness. Messages and plan both end up in the coaching state.
 */
#include "driving/sessions/session_review.h"

#include "base/log.h"
#include "coaching/levels.h"
#include "coaching/trigger.h"
#include "database/driving/session_history.h"
#include "driving/analyses/laps/consistency.h"
#include "driving/analyses/laps/optimal_lap.h"
#include "driving/analyses/laps/weaknesses.h"
#include "driving/coaching_state.h"
#include "driving/sessions/improvement.h"
#include "driving/tick/analyses.h"

#include <algorithm>
#include <cmath>

namespace driving {

using coaching::CoachingMessage;
using coaching::Priority;
using coaching::Trigger;

namespace {

// Level 5 is the one that review_topics gives for each of the categories asked for here.
bool is_on(const SessionReview& review, std::string_view category) {
    return coaching::coaching_level_category_allowed(review.coaching, 5, category);
}

std::optional<CoachingMessage> progress_line(const Improvement& improvement) {
    using enum Improvement::Trend;
    // The message starts out as that of a plateau; the other trends change only what differs. Too
    // little data gives none.
    const auto& [trend, total, sessions] = improvement;
    if (trend == insufficient) return std::nullopt;
    CoachingMessage line{.key = "improve.plateau",
                         .values = {{"sessions", std::to_string(sessions)}},
                         .priority = Priority::medium,
                         .expiry_s = 8,
                         .trigger = Trigger::session_review,
                         .category = "improvement"};
    if (trend == improving) {
        line.key = "improve.improving";
        // A gain is negative in `total`, so its sign is turned: -0.42 is told as 0.42.
        line.values.push_back({"delta", fmt::format("{:.2f}", -total)});
        line.priority = Priority::low;
        line.expiry_s = 6;
    } else if (trend == declining) {
        line.key = "improve.declining";
        line.priority = Priority::high;
        line.expiry_s = 10;
    }
    return line;
}

// The plan for the next session. At the same track the last one goes on.
TrainingPlan plan_for(const std::string& track, const std::vector<Weakness>& worst, const Texts& texts,
                      const std::optional<TrainingPlan>& last) {
    constexpr double within_reach = 0.7;  // of what is lost
    TrainingPlan plan{.id = track};
    // The plan's id is the track key: after session 3 at the same track comes 4, while another
    // track begins at 1 again.
    if (last && last->id == track) plan.session = last->session + 1;
    for (const Weakness& weakness : worst) {
        plan.focus.push_back({.weakness = std::string(weakness.kind),
                              .drill = texts.translate(fmt::format("training.drill.{}", weakness.kind)),
                              .potential_s = weakness.loss});
        // Weaknesses that cost 0.5 s and 0.3 s a lap give a target of 0.35 + 0.21 = 0.56 s, while
        // each focus area keeps its full loss.
        plan.target_s += within_reach * weakness.loss;
    }
    log_info("Training plan generated: {} focus areas for session {}, {:.1f}s potential improvement",
             plan.focus.size(), plan.session, plan.target_s);
    return plan;
}

std::vector<Weakness> worst_weaknesses(const SessionReview& review) {
    const auto shown_gain = review.analyses.get<OptimalLap>().shown_gain(review.best_lap_time);
    return review.analyses.get<Weaknesses>().worst(review.track, shown_gain);
}

// What the driver works on next time, and a word of it now.
void plan_training(const SessionReview& review, std::vector<CoachingMessage>& words) {
    const Texts& texts = review.texts;
    std::vector<Weakness> worst = worst_weaknesses(review);
    auto line = weakness_line(worst, texts);
    // A weakness that was told before is not repeated, but it still counts for the plan below.
    if (line && !review.analyses.get<Weaknesses>().was_told(*line)) {
        line->trigger = Trigger::session_review;
        words.push_back(std::move(*line));
    }
    // The corner coach begins with the corner that costs the most: the plan names nothing else.
    std::erase_if(worst, [](const Weakness& weakness) { return weakness.is_minor; });
    // The old plan is read before the new one replaces it, as it holds the session count. If only
    // minor weaknesses are left, it stays as it is.
    auto& plan = review.coaching_state.training_plan;
    if (!worst.empty() && is_on(review, "level5_training"))
        plan.set(plan_for(review.track, worst, texts, *plan.get()));
}

}

void review_session(const SessionReview& review, database::Database& db) {
    const auto stats = get_session_stats(db, review.session);
    // On this return and the next one the earlier parting words and plan stay untouched.
    if (!stats || stats->total_laps == 0) return;
    constexpr double shortest_lap = 10;  // s
    if (stats->best_lap_time < shortest_lap)
        return log_info("[SESSION] Skipping invalid session record: {} laps, best {:.3f}s", stats->total_laps,
                        stats->best_lap_time);
    std::vector<CoachingMessage> words;
    const auto history = get_improvement_history(db, review.session);
    // It leaves out laps in the rain: an evening of them shows no trend.
    if (history && !history->empty() && history->back().session_id == review.session) {
        log_info("Session recorded: {} laps, best {:.3f}s, consistency {}%", stats->total_laps,
                 stats->best_lap_time, consistency_score(history->back().lap_times));
        if (auto line = progress_line(improvement_lately(*history));
            line && is_on(review, "level5_improvement"))
            words.push_back(std::move(*line));
    }
    constexpr int enough_laps = 5;
    // The plan depends on this category, too: with level5_weakness switched off, level5_training
    // is not even asked for.
    if (stats->total_laps >= enough_laps && is_on(review, "level5_weakness")) plan_training(review, words);
    // Set even when the list is empty, so that words from an earlier review do not stay behind.
    review.coaching_state.parting_words.set(std::move(words));
}

}
