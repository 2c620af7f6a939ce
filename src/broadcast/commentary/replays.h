#pragma once
#include "base/guarded.h"
#include "broadcast/camera/replay_tracker.h"
#include "broadcast/commentary/items.h"
#include "broadcast/commentary/lines/phrase.h"

#include <deque>
#include <span>

namespace commentary {

struct RaceFacts;

// Knows what a starting replay is about, from the director's request and the calls that could be shown again.
class Replays {
public:
    void add_replay_candidates(std::span<const CommentaryJob> jobs);

    // Whether a replay began or ended. A request that is being written just now is read in the next tick.
    bool on_replay_update(const RaceFacts& facts, TryOnly<broadcast::ReplayTracker> requests);

    // The introduction that is due, once
    [[nodiscard]] std::optional<Replay> take() { return std::exchange(due_, std::nullopt); }
    void reset() { *this = {}; }

private:
    [[nodiscard]] const CommentaryJob* find_featured(const broadcast::PendingReplay& request) const;

    std::deque<CommentaryJob> candidates_;  // oldest first
    std::optional<Replay> due_;
    bool is_playing_ = false;
};

// "Ann Lee and Bea Ray". The names are those on air.
[[nodiscard]] std::string replay_driver_names(const Accident& accident);

// None: the pictures speak for themselves.
[[nodiscard]] std::optional<Phrase> replay_intro_lines(const Happening& shown);
[[nodiscard]] std::optional<Phrase> replay_reply_lines(const Happening& shown);

}
