/*
 * Brings the coach's findings into the form that the overlays show. The session and steering
 * functions read only the moment they are given. Subtitle and LastCornerScore remember something
 * between ticks: each has a step that takes in the latest state with its time, and a getter that
 * shows what came of it.
 */
#include "overlays/feeds/coach.h"

#include "base/texts.h"
#include "driving/analyses/laps/weaknesses.h"
#include "driving/corners/corner_scores.h"
#include "settings/settings.h"
#include "tracks/corner_position.h"

#include <fmt/format.h>

namespace overlays {
namespace {

// Makes an empty text and a missing one the same for whoever reads the record.
std::optional<std::string> unless_empty(const std::string& text) {
    return text.empty() ? std::nullopt : std::optional(text);
}

}

std::optional<SessionCoachData> session_coach(const Moment& now) {
    // Filled by place; the last two are the weakness and the recommendation, which stay empty
    // unless a top weakness is known.
    SessionCoachData data{now.frame.lap_number,
                          plausible(now.frame.last_lap_time_ms),
                          plausible(now.frame.opponents.player_best_lap_time_ms),
                          now.state_of_mind,
                          {},
                          {}};
    if (now.driving.top_weakness) {
        const std::string_view kind = now.driving.top_weakness->kind;
        // Always the same wording: a text that changes cannot be read.
        const auto text = [&](const std::string& key) {
            return now.texts.pick_variant(now.texts.language(), key, 0);
        };
        // The kind is part of the key, so each kind needs a text under "weakness.name." followed
        // by its own name.
        data.weakness = text(fmt::format("weakness.name.{}", kind));
        data.recommendation = text(now.driving.top_weakness->advice_key());
    }
    return data;
}

std::optional<SteeringData> steering_smoothness(const Moment& now) {
    const auto& steering = now.driving.steering;
    // The rate and the median may still be empty inside the record; the threshold is there in any
    // case.
    return steering ? std::optional(SteeringData{steering->rate, steering->median, steering->threshold})
                    : std::nullopt;
}

void Subtitle::step(const std::optional<coaching::CoachingMessage>& current, Instant now) {
    // An empty text counts as silence. A line last said at second 20 is still shown at 24 and goes
    // with the first silent step from 25 on.
    if (!current || current->text.empty()) {
        if (now - last_said_ >= std::chrono::seconds(5)) shown_.reset();
        return;
    }
    // Must come before the test for the same text: the five seconds run from the end of a line,
    // not from its start.
    last_said_ = now;
    // The same text keeps its id and its other members while it is shown. Said again after it has
    // gone, it gets a new id.
    if (shown_ && shown_->text == current->text) return;
    shown_ = {++count_,
              current->text,
              static_cast<std::uint8_t>(current->priority),
              unless_empty(current->category),
              unless_empty(current->corner_label),
              unless_empty(current->reason)};
}

void LastCornerScore::step(Published score, Instant now) {
    // Compares pointers, not scores, so an equal score for the next lap still counts as new. The
    // first one is only stored, without a time. It has to be compared before it is replaced.
    if (score_ && score != score_) since_ = now;
    score_ = std::move(score);
}

std::optional<CornerScoreData> LastCornerScore::corner_score(const Moment& now) const {
    // The time is tested first, as the pointer may still be null without it. Behind the pointer is
    // an optional, which can be empty as well. So a pointer that follows the first must not be
    // null.
    if (!since_ || !*score_) return std::nullopt;
    const driving::CornerScore& last = **score_;
    // Active for less than four seconds after the score came: at 3.9 it is, at 4.0 no longer. The
    // record itself is given on, until another score replaces it.
    return CornerScoreData{last.corner_number,
                           tracks::localize_corner_label(now.texts, last.corner_name, last.corner_number,
                                                         now.tick.settings->coaching.corner_naming),
                           last.score,
                           last.delta,
                           now.tick.at - *since_ < std::chrono::seconds(4),
                           last.tc_bands};
}

}
