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
    constexpr std::chrono::seconds to_drive_on{15};
    if (!rests_since_) rests_since_ = now;
    if (now - *rests_since_ < to_drive_on) return false;
    rests_since_ = now;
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
    if (look.is_driven && !has_ended) {
        rests_since_.reset();
        return std::nullopt;
    }
    auto next = std::ranges::find_if(open_, [&](const Open& open) { return is_wanted(open, now); });
    if (next == open_.end() && may_look_at_others(now))
        next = std::ranges::find_if(open_, [&](const Open& open) {
            return open.game != chosen_ && !open.is_passed_over && look.is_other_driven(open.game);
        });
    if (next == open_.end()) return std::nullopt;
    const auto followed = next->since;  // and no start twice
    for (Open& open : open_)
        if (open.since <= followed) open.since.reset();
    rests_since_.reset();
    return chosen_ = next->game;
}

}
