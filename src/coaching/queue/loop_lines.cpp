/*
 * Decides which lines of the segment loop may wait, in what order, and when they lose their use.
 * An offered line enters through take_loop_line, is judged by queue_loop_line, then gets a number
 * and a place by rank. While it waits, follow_loop_lines judges it again and may move overtaken
 * feedback to a later straight; loop_line_must_wait and loop_line_missed tell whether its moment
 * has come or gone. confirm_loop_line notes the corner of a line that was heard. The maps `heard`
 * and `refused`, from segment to lap epoch, tie these steps together, and reset_delivery empties
 * both.
 */
#include "base/log.h"
#include "base/sentences.h"
#include "coaching/queue/offer.h"
#include "coaching/queue/track_position.h"

#include <cmath>

namespace coaching {

namespace {

bool is_feedback(const CoachingMessage& line) { return line.key.starts_with("loop.feedback."); }
bool is_why(const CoachingMessage& line) { return line.key.starts_with("loop.why."); }
bool is_summary(const CoachingMessage& line) {
    return category_proper(line.category) == "loop_quali_summary";
}

// The lap is compared before the distance, so {5, 100 m} lies behind {4, 4900 m} on the way, as it
// must at the finish line.
LapPlace car_place(const MessageQueue& queue) { return {queue.loop.lap_epoch, queue.situation.distance_m}; }

// A line without a target is due at any time. With one, the car must be inside the target, and the
// corner must not have been refused in that same lap: one remembered refusal blocks further lines
// for the corner until the lap epoch changes.
bool is_due(const MessageQueue& queue, const CoachingMessage& line) {
    if (!line.loop || !line.loop->target) return true;
    const auto refused = queue.loop.refused.find(line.loop->target->segment);
    return (refused == queue.loop.refused.end() || refused->second.first != line.loop->target->lap_epoch)
           && line.loop->target->contains(queue.loop.lap_epoch, queue.situation.distance_m);
}

// The line would still be heard when the next corner wants its own one, or the driver's attention.
bool overruns_the_straight(const MessageQueue& queue, const CoachingMessage& line) {
    // Reads line.loop unchecked, so callers make sure that it is there.
    constexpr double breath_s = 0.7;
    const LoopChannel& loop = queue.loop;
    // The plan may hold the same segment for a lap already driven; only an approach still ahead of
    // the car counts.
    const auto next = std::ranges::find_if(loop.plan, [&](const PlannedCorner& corner) {
        return corner.segment == line.loop->deadline_segment && corner.approach > car_place(queue);
    });
    // With nothing to compare against, the line is taken to fit.
    if (!line.loop->deadline || !loop.times || next == loop.plan.end()) return false;
    // The corner's own line needs its speech, a breath and some ticks of margin, at least 0.1 s.
    // With 1.5 s of speech and ticks of 0.1 s, a race needs 1.5 + 0.7 + 0.3 = 2.5 s, so a waiting
    // line of 3 s fits only if 5.5 s or more remain to the approach.
    const double ticks = queue.situation.race || loop.unknown_session ? 3 : 2;
    const double own_line =
        next->gear_call ? 0 : next->speech_s + breath_s + std::max(ticks * loop.tick_s, 0.1);
    return line_seconds(line) + own_line
           > loop.times->between(queue.situation.distance_m, next->approach.distance_m);
}

// Why a line that waits is of no use any more; empty while it is.
std::string_view fault_of(const MessageQueue& queue, const CoachingMessage& line, double now) {
    constexpr double longest_wait_s = 15;
    // Only feedback and lines for a straight can go stale here; other lines are left to their
    // target or their wait limit.
    if (is_summary(line) || !line.loop || !(is_feedback(line) || line.loop->on_straight)) return {};
    const LoopLine& loop = *line.loop;
    // Checked before the age, because follow_loop_lines gives just this fault a second chance
    // through defer().
    if (loop.deadline && car_place(queue) >= *loop.deadline) return "loop_feedback_past_next_corner";
    // The age runs from the moment the loop knew the result, not from the offer: a verdict at 100
    // s is out at 115 s, even if it was queued at 110 s. Deferred lines are spared this, and must
    // fit the room left on their straight instead.
    if (!loop.deferred)
        return age(loop.verdict_at.value_or(line.enqueued_at), now) >= longest_wait_s
                   ? "loop_feedback_waited_15s"
                   : std::string_view();
    return !is_why(line) && overruns_the_straight(queue, line) ? "loop_straight_no_room" : std::string_view();
}

// How many corners of a lap may get a line.
std::size_t corner_cap(const MessageQueue& queue) {
    // In a race, or when the session is unknown, half of the foci rounded up: 3 give 2 corners, 4
    // also give 2. Elsewhere coach_every_corner overrides a set cap, and without either there is
    // no limit.
    const LoopChannel& loop = queue.loop;
    constexpr std::size_t all = std::numeric_limits<std::size_t>::max();
    if (queue.situation.race || loop.unknown_session) return (loop.foci + 1) / 2;
    return loop.settings.coach_every_corner ? all : loop.settings.corner_cap.value_or(all);
}

bool exceeds_corner_cap(const MessageQueue& queue, const CoachingMessage& line) {
    // The line's own corner is not counted, so a corner already heard may speak again. With a cap
    // of 2 and corners 4 and 7 heard this lap, a line for 4 sees one other and passes, while one
    // for 9 sees two and is refused.
    if (!line.loop || !line.loop->target) return false;
    const ApproachTarget& target = *line.loop->target;
    const auto others =
        static_cast<std::size_t>(std::ranges::count_if(queue.loop.heard, [&](const auto& heard) {
            return heard.second == target.lap_epoch && heard.first != target.segment;
        }));
    return others >= corner_cap(queue);
}

// What is to be said before the corner comes first, explanations last.
int rank_of(const MessageQueue& queue, const CoachingMessage& line) {
    // Lines of others rank 0. Then come 1 for feedback without a corner and the qualifying
    // summary, 2 for a corner not heard in an earlier lap, 3 for feedback without a corner in the
    // category loop_summary, 4 for a corner heard in an earlier lap, and 5 for explanations and
    // the rest.
    if (!is_loop_line(line)) return 0;
    if (is_why(line)) return 5;
    if (!line.loop || !line.loop->target) {
        if (!is_feedback(line) && !is_summary(line)) return 5;
        return category_proper(line.category) == "loop_summary" ? 3 : 1;
    }
    const auto heard = queue.loop.heard.find(line.loop->target->segment);
    return heard != queue.loop.heard.end() && heard->second < line.loop->target->lap_epoch ? 4 : 2;
}

void insert_by_rank(MessageQueue& queue, CoachingMessage line) {
    // Priority decides first, then rank, then where the target ends, so that of two equal lines
    // the one for the corner ending at 800 m goes before the one at 1200 m. The search asks for a
    // strictly greater place, which keeps full ties in order of arrival.
    const auto place_of = [&](const CoachingMessage& any) {
        const double due = any.loop && any.loop->target ? any.loop->target->end_m : 0;
        return std::tuple(any.priority, rank_of(queue, any), due);
    };
    const auto place = std::ranges::find_if(
        queue.waiting, [&](const CoachingMessage& other) { return place_of(other) > place_of(line); });
    queue.waiting.insert(place, std::move(line));
}

void remember_refusal(MessageQueue& queue, const CoachingMessage& line, std::string_view reason) {
    // Holds one entry for a segment; a refusal in a later lap overwrites it. is_due() reads the
    // lap epoch.
    if (line.loop && line.loop->target)
        queue.loop.refused[line.loop->target->segment] = {line.loop->target->lap_epoch, std::string(reason)};
}

// Returns why the line is refused, or nothing if it may wait. It prepares the line but leaves
// numbering and inserting to the caller.
std::string_view queue_loop_line(MessageQueue& queue, CoachingMessage& line, double now) {
    constexpr double untargeted_wait_s = 15;
    const LoopChannel& loop = queue.loop;
    if (loop.active && loop.in_battle) return "loop_in_battle";
    if (!is_due(queue, line)) return "loop_before_not_started_by_brake_point";
    // An explanation too long for the straight is shortened before anything else judges it.
    if (is_why(line) && line.loop && !line.loop->short_text.empty() && overruns_the_straight(queue, line))
        line.text = line.loop->short_text;
    // Must be set before fault_of(), which measures the age from here when the line has no
    // verdict_at.
    line.enqueued_at = now;
    if (const std::string_view fault = fault_of(queue, line, now); !fault.empty()) return fault;
    // Older feedback on the same target goes before the places are counted, so the newer one can
    // use its place.
    if (is_feedback(line) && line.loop && line.loop->target)
        for (const CoachingMessage& old : take_if(queue.waiting, [&](const CoachingMessage& other) {
                 return is_feedback(other) && other.loop && other.loop->target
                        && other.loop->target->is_same(*line.loop->target);
             }))
            drop(queue, old, "loop_feedback_replaced");
    if (exceeds_corner_cap(queue, line)) {
        remember_refusal(queue, line, "loop_corner_cap");
        return "loop_corner_cap";
    }
    const bool known = std::ranges::find(queue.waiting, line.fingerprint, &CoachingMessage::fingerprint)
                       != queue.waiting.end();
    if (known || queue.waiting.size() >= max_queue) {
        remember_refusal(queue, line, "queue_full_rejected");
        return "queue_full_rejected";
    }
    // Replaces the limit that prepare() has set. Lines with a corner or a straight end by their
    // place or by fault_of(), so the clock alone must not remove them; the others wait 15 s at
    // most.
    const bool has_its_place = line.loop && (line.loop->target || line.loop->on_straight);
    line.wait_limit_s =
        has_its_place || is_summary(line) ? std::numeric_limits<double>::infinity() : untargeted_wait_s;
    return {};
}

// Feedback that the next corner has overtaken can still be heard on a later straight.
bool defer(MessageQueue& queue, CoachingMessage& line, double now) {
    // Works once for a line: `deferred` stays set, so feedback that misses its second straight too
    // is dropped.
    const LoopChannel& loop = queue.loop;
    if (!is_feedback(line) || line.loop->deferred || loop.straights.empty()) return false;
    const LapPlace car = car_place(queue);
    // A straight that starts at or behind the car is reached only in the next lap. At 3000 m in
    // lap 7, one starting at 1000 m counts as {8, 1000} and one at 4000 m as {7, 4000}, so the
    // latter is chosen.
    const auto ahead = [&](const Straight& straight) {
        return LapPlace{car.lap_epoch + (straight.start_m <= car.distance_m ? 1 : 0), straight.start_m};
    };
    const Straight& next = *std::ranges::min_element(loop.straights, {}, ahead);
    line.loop->deferred = true;
    line.loop->hold = ahead(next);
    // A straight that runs across the finish line, say from 4800 m to 300 m, ends one lap epoch
    // after it starts.
    line.loop->deadline =
        LapPlace{line.loop->hold->lap_epoch + (next.end_m < next.start_m ? 1 : 0), next.end_m};
    line.loop->deadline_segment = next.segment;
    // The old number is closed as dropped, then the same line goes on under a new one with a fresh
    // waiting time.
    drop(queue, line, "loop_feedback_deferred");
    line.enqueued_at = now;
    line.wait_limit_s = std::numeric_limits<double>::infinity();
    number_and_tell(queue, line);
    log_info("[LOOP] CVX-6264 result deferred seq={} corner={} mode=straight host_segment={} host_epoch={}",
             line.id, line.corner_label, next.segment, line.loop->hold->lap_epoch);
    return true;
}

}

std::string loop_line_text(const MessageQueue& queue, const CoachingMessage& line) {
    std::string text = queue.texts->translate(line.key, line.values);
    if (line.loop && !line.loop->why_key.empty() && queue.loop.explains_why)
        append_sentence(text, queue.texts->translate(line.loop->why_key, line.values));
    return capitalize_sentences(text);
}

Answer take_loop_line(Offer& offer) {
    if (!is_loop_line(offer.line)) return Answer::pass;
    MessageQueue& queue = offer.queue;
    // Loop lines that are not critical share one priority, so that rank_of() decides their order.
    if (!offer.critical()) offer.line.priority = Priority::low;
    if (const std::string_view reason = queue_loop_line(queue, offer.line, offer.now); !reason.empty()) {
        // The refusal is told here, with its own reason; `ignore` keeps push() from telling it a
        // second time.
        refuse(queue, offer.line, reason, offer.now);
        return Answer::ignore;
    }
    queue.log->queued(offer.line);
    number_and_tell(queue, offer.line);
    insert_by_rank(queue, std::move(offer.line));
    return Answer::taken;
}

void follow_loop_lines(MessageQueue& queue, double now) {
    // The lines are taken out first, so that the loop does not walk a list it inserts into.
    // Inserting them anew also refreshes their order, since the rank changes as corners are heard.
    for (CoachingMessage& line : take_if(queue.waiting, is_loop_line)) {
        const std::string_view fault = fault_of(queue, line, now);
        if (fault.empty() || (fault == "loop_feedback_past_next_corner" && defer(queue, line, now)))
            insert_by_rank(queue, std::move(line));
        else
            drop(queue, line, fault);
    }
}

bool loop_line_must_wait(const MessageQueue& queue, const CoachingMessage& line) {
    // Ranks above 3 are held back only without a target; a line for a corner cannot wait, as its
    // place passes.
    const bool held_back =
        queue.loop.holds_back && rank_of(queue, line) > 3 && !(line.loop && line.loop->target);
    const bool too_early = line.loop && line.loop->hold && car_place(queue) < *line.loop->hold;
    return held_back || too_early || (line.loop && line.loop->on_straight && !on_straight(queue.situation));
}

// Asks the questions of the admission again, because the car has moved on and other corners may
// have been heard meanwhile. Empty means that the line may still be said.
std::string_view loop_line_missed(const MessageQueue& queue, const CoachingMessage& line) {
    if (!is_loop_line(line)) return {};
    if (!is_due(queue, line)) return "loop_before_not_started_by_brake_point";
    return exceeds_corner_cap(queue, line) ? "loop_corner_cap" : "";
}

void confirm_loop_line(MessageQueue& queue) {
    // Needs a current line. From here on refuse_loop_line() no longer cuts it, and its corner
    // counts towards the cap of this lap.
    const CoachingMessage& line = queue.current->line;
    queue.current->heard = true;
    queue.loop.speech_s += line_seconds(line);
    if (line.loop && line.loop->target)
        queue.loop.heard[line.loop->target->segment] = line.loop->target->lap_epoch;
    queue.memory.record_played(line, queue.clock, queue.lap);
    send_tip(queue, TipPlayed{line.id, line.text, queue.clock});
}

void MessageQueue::refuse_loop_line(std::string_view trigger, std::string_view reason) {
    if (!current || !is_loop_line(current->line) || current->line.trigger != trigger || current->heard)
        return;
    // Blocks the corner for the rest of its lap epoch, so that the loop cannot offer it again
    // right after the cut.
    remember_refusal(*this, current->line, reason);
    cut_current(*this, reason);
}

void MessageQueue::set_in_battle(bool on) {
    // Acts only on the change into a battle. Leaving it brings nothing back; new offers are simply
    // accepted again.
    if (!std::exchange(loop.in_battle, on) && on && loop.active) {
        for (const CoachingMessage& line : take_if(waiting, is_loop_line))
            drop(*this, line, "loop_in_battle");
        if (current) refuse_loop_line(current->line.trigger, "loop_audio_cut");
    }
}

void MessageQueue::reset_delivery(bool keep_heard) {
    for (const CoachingMessage& line : take_if(waiting, is_loop_line))
        drop(*this, line, "loop_delivery_reset");
    for (const CoachingMessage& line : std::exchange(dynamic, {})) drop(*this, line, "loop_delivery_reset");
    if (current && is_loop_line(current->line)) {
        // With keep_heard, a line already confirmed may finish; one not yet confirmed is cut in
        // either case.
        if (current->heard && keep_heard)
            log_info("[LOOP] Delivery reset spares the heard line seq={}", current->line.id);
        else
            cut_current(*this, "loop_delivery_reset");
    }
    // Settings chosen meanwhile take effect together with the empty maps, so a new cap starts
    // counting from zero.
    loop.settings = loop.next_settings;
    loop.heard.clear();
    loop.refused.clear();
    loop.plan.clear();
    loop.speech_s = loop.dynamic_speech_s = 0;
}

void set_voice_form(MessageQueue& queue, bool explains_why) {
    if (std::exchange(queue.loop.explains_why, explains_why) == explains_why) return;
    constexpr std::string_view reason = "loop_voice_form_changed";
    // Waiting explanations go only when they are switched off. A briefing being spoken is cut on a
    // change in either direction, unless it has been confirmed as heard.
    if (!explains_why)
        for (const CoachingMessage& line : take_if(queue.waiting, is_why)) drop(queue, line, reason);
    if (queue.current && category_proper(queue.current->line.category) == "loop_briefing")
        queue.refuse_loop_line(queue.current->line.trigger, reason);
}

}
