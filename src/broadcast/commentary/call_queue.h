#pragma once
#include "broadcast/commentary/field_looks.h"

#include <deque>
#include <functional>
#include <map>

namespace commentary {

// The calls that wait for the booth. They grow old, thin each other out and merge, and keep a distance.
class CallQueue {
public:
    // In their order, with the places that the latest look knows. True when a major event is among them.
    bool enqueue(std::vector<CommentaryJob> jobs, const FieldLook* latest);
    // Drops what has grown old, what is known already, and most stops at the back. In every tick
    void thin_out(EventTime now);
    void drop_if(const std::function<bool(const Happening&)>& is_wrong);
    void replay_changed();  // one has begun or ended: behind it little is still news
    // The next call, if one is due
    std::optional<CommentaryJob> pick(EventTime now);

    // For what is said when there are no calls
    [[nodiscard]] bool is_idle(EventTime now) const;
    void begin_turn(EventTime now);

    void turn_done(EventTime now);
    void cut_turn_done(EventTime now);  // if there was one
    void need_not_wait();               // the booth is free, and the next call may follow at once
    void drop_finisher(std::uint16_t car, std::uint16_t position);  // his own call was heard
    [[nodiscard]] bool empty() const { return jobs_.empty(); }

private:
    [[nodiscard]] bool make_way_for(const SafetyCar& news);
    void drop_expired(EventTime now);
    void drop_called_contact();
    void thin_out_routine();
    [[nodiscard]] bool contact_may_grow(EventTime now) const;
    [[nodiscard]] std::deque<CommentaryJob>::iterator choose(EventTime now);
    CommentaryJob batch_overtakes(CommentaryJob chosen);
    CommentaryJob batch_finishers(CommentaryJob chosen);
    CommentaryJob fold_contact(CommentaryJob chosen);

    [[nodiscard]] std::int64_t time_held(const CommentaryJob& job, EventTime now) const;
    [[nodiscard]] bool gap_has_passed(EventTime now) const;

    std::deque<CommentaryJob> jobs_;
    std::optional<CommentaryJob> contact_;  // the last accident that was called
    std::optional<EventTime> busy_since_, last_finished_;
    std::map<std::string_view, EventTime> last_calls_;  // by kind
};

// Two reports of one contact: within a second and 100 m
[[nodiscard]] bool commentary_events_similar(const CommentaryJob& a, const CommentaryJob& b);
// The winner, a disqualification behind the flag, an accident, a new leader, a safety car
[[nodiscard]] bool is_headline_event(const Happening& what);

}
