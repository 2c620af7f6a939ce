#include "telemetry/started_game.h"

#include <algorithm>
#include <utility>

namespace telemetry {

const StartedGame::Open* StartedGame::find(names::GameKind game) const {
    const auto found = std::ranges::find(open_, game, &Open::game);
    return found == open_.end() ? nullptr : &*found;
}

void StartedGame::note_open(const Games& games, Instant now) {
    const auto before = std::exchange(open_, {});
    for (const names::GameKind game : games) {
        const auto known = std::ranges::find(before, game, &Open::game);
        open_.push_back(known != before.end() ? *known
                                              : Open{game, chosen_ ? std::optional(now) : std::nullopt});
    }
}

bool StartedGame::is_wanted(const Open& open, Instant now) const {
    constexpr std::chrono::minutes to_leave_the_other{2};
    if (open.game == chosen_ || open.is_passed_over) return false;
    const Open* chosen = find(*chosen_);
    if (!chosen && !is_elsewhere_) return true;
    return open.since && now - *open.since < to_leave_the_other && (!chosen || open.since > chosen->since);
}

bool StartedGame::may_look_at_others(Instant now) {
    constexpr std::chrono::seconds to_be_heard{15};
    const Open* chosen = find(*chosen_);
    if (has_heard_ || !chosen || chosen->since) return false;
    if (!silent_since_) silent_since_ = now;
    if (now - *silent_since_ < to_be_heard) return false;
    silent_since_ = now;
    return true;
}

std::optional<names::GameKind> StartedGame::step(const Look& look, Instant now) {
    const bool has_run = find(look.chosen);
    note_open(look.open, now);
    const bool runs = find(look.chosen);
    const bool is_new_choice = std::exchange(chosen_, look.chosen).value_or(look.chosen) != look.chosen;
    const bool has_ended = has_run && !runs;
    if (is_new_choice || has_ended)
        for (Open& open : open_) open.is_passed_over = is_new_choice;
    // What was heard of one that has just ended may be seconds old.
    is_elsewhere_ = !runs && !has_ended && (look.is_heard || (is_elsewhere_ && !is_new_choice));
    has_heard_ |= look.is_heard;
    if (look.is_driven && !has_ended) return std::nullopt;
    auto started = std::ranges::find_if(open_, [&](const Open& open) { return is_wanted(open, now); });
    if (started == open_.end() && may_look_at_others(now))
        started = std::ranges::find_if(open_, [&](const Open& open) {
            return open.game != chosen_ && !open.since && !open.is_passed_over
                   && look.is_other_driven(open.game);
        });
    if (started == open_.end()) return std::nullopt;
    return chosen_ = started->game;
}

}
