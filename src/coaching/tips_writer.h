#pragma once
#include "base/channel.h"
#include "base/guarded.h"
#include "base/page_event.h"
#include "coaching/queue/tip_events.h"
#include "database/coaching/tips.h"

#include <functional>
#include <map>
#include <optional>
#include <thread>

namespace coaching {

inline constexpr PageEvent<database::CoachingTipRow> coaching_tip_added{"coaching-tip-added"};

// Keeps the list of tips: what the queue tells of its lines becomes rows of the store, and the pages hear of
// each new one.
class TipsWriter {
public:
    // The session being recorded, else the last one. None: there is nothing to write the tips to.
    using Session = std::function<std::optional<std::int64_t>()>;

    TipsWriter(Guarded<database::Database>& store, Session session, Emit emit);
    void write(const TipEvent& event);

private:
    void keep(const TipQueued& event);
    void keep(const TipPlayed& event);
    void keep(const TipSkipped& event);
    void keep(const TipRejected& event);
    void forget_oldest();

    Guarded<database::Database>* store_;
    Session session_;
    Emit emit_;
    std::map<std::uint64_t, std::int64_t> pending_;  // line, row: neither played nor skipped yet
    // Those played last, at one moment: they may still turn out to have been skipped.
    std::map<std::uint64_t, std::int64_t> played_;
    double played_time_ = 0;
};

// Ends when the queue has gone, or when it is asked to; what was sent until then is written.
[[nodiscard]] std::jthread start_tips_writer(Receiver<TipEvent> events, TipsWriter writer);

}
