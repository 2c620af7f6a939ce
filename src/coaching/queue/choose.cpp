/*
 * Decides, on a call of next_message, which line is spoken now. The call first brings the queue up
 * to date, then ends, cuts or preempts the current line; only when none is left and the pause was
 * long enough does it join related lines and start another. Waiting lines are tried in list order,
 * and dynamic ones get a turn only when no waiting line can be said. Two tests run through the
 * code: a worn-out line is dropped, while one that must wait keeps its place. The functions share
 * one QueueCore and take the time as "now", in seconds.
 */
#include "base/log.h"
#include "base/sentences.h"
#include "base/text.h"
#include "coaching/queue/offer.h"
#include "coaching/queue/segment_loop/segment_lines.h"
#include "coaching/queue/track_position.h"
#include "coaching/trigger.h"

#include <array>

namespace coaching {

namespace {

// ----- Which of the waiting lines can be said now?

// Who orders the same step of TC again hears each one.
bool was_just_played(const QueueCore& queue, const CoachingMessage& line, double now) {
    // The fingerprint stands for the text, so only the same words count as a repeat here. Critical
    // lines are exempt too.
    const auto played = queue.memory.fingerprints.find(line.fingerprint);
    return line.priority != Priority::critical && line.trigger != Trigger::requested
           && played != queue.memory.fingerprints.end()
           && age(played->second, now) < queue.pacing.base_cooldown_s(line.priority);
}

// Tests without dropping anything. It must name the same conditions as drop_worn_out: a line that
// only this one calls worn out would be passed over by first_deliverable and yet be spoken by
// start_next_line.
bool is_worn_out(const QueueCore& queue, const CoachingMessage& line, double now) {
    return is_stale(line, now) || !segment_line_missed(queue, line).empty()
           || is_past_deadline(line, queue.situation) || is_far_from_its_place(line, queue.situation)
           || comes_after_start(line, queue.situation) || comes_after_out_lap(line, queue.situation)
           || tells_old_place(line, queue.situation) || was_just_played(queue, line, now);
}

// The engineer says hello before he speaks of anything that can wait, and of setups after he has said what
// help there will be, unless the driver is about to leave without one.
bool waits_for_greeting(const QueueCore& queue, const CoachingMessage& line) {
    // Urgency alone does not let a setup line past the greeting: a critical one waits like the
    // others.
    const bool is_setup = is_setup_notification(line) || has(line, Trait::setup_update);
    if (has(line, Trait::greeting) || (line.priority == Priority::critical && !is_setup)) return false;
    const bool waits_for_help = is_setup && !has(line, Trait::before_leaving);
    // The greeting holds back each line that gets here; a line with before_setups holds back only
    // setup lines that lack before_leaving.
    const auto goes_first = [&](const CoachingMessage& other) {
        return has(other, Trait::greeting) || (waits_for_help && has(other, Trait::before_setups));
    };
    // Lines held for a corner count as well, otherwise a setup could be told while the greeting is
    // still held back.
    return queue.greeting_is_due || std::ranges::any_of(queue.waiting, goes_first)
           || std::ranges::any_of(queue.corner_held, goes_first);
}

// A personal best is said on the straight, and after everything that matters more.
bool must_wait(const QueueCore& queue, const CoachingMessage& line, double now) {
    // The greeting comes first, even for segment lines, which otherwise follow their own rule. A
    // line that is neither a segment line nor a personal best has nothing more to wait for.
    if (waits_for_greeting(queue, line)) return true;
    if (is_segment_line(line)) return segment_line_must_wait(queue, line);
    if (!is_pb_line(line)) return false;
    // A worn-out line does not count: it will be dropped, and must not hold up the personal best
    // until then.
    const bool more_important = std::ranges::any_of(queue.waiting, [&](const CoachingMessage& other) {
        return !is_pb_line(other) && (other.priority == Priority::critical || is_race_engineers(other))
               && !is_worn_out(queue, other, now);
    });
    return more_important || !is_time_for_pb(queue);
}

// The two tests are kept apart because start_next_line drops a line that fails the first and keeps
// one that fails the second.
bool is_deliverable(const QueueCore& queue, const CoachingMessage& line, double now) {
    return !is_worn_out(queue, line, now) && !must_wait(queue, line, now);
}

// Takes the first in list order, without comparing priorities. The pointer leads into
// queue.waiting, so use it before that list changes; it is null when nothing can be said now.
const CoachingMessage* first_deliverable(const QueueCore& queue, double now) {
    const auto first = std::ranges::find_if(
        queue.waiting, [&](const CoachingMessage& line) { return is_deliverable(queue, line, now); });
    return first == queue.waiting.end() ? nullptr : &*first;
}

// A critical line marked patient neither cuts off another nor skips the pause.
bool cannot_wait(const CoachingMessage& line) {
    return line.priority == Priority::critical && !has(line, Trait::patient);
}

// ----- The line that is being spoken

void end_current_line(QueueCore& queue, double now) {
    // A line makes room for others after this many seconds at the earliest, so that even one that
    // was heard at once stays current for a moment.
    constexpr double acknowledgement_s = 1.5;
    if (!queue.current) return;
    CurrentLine& current = *queue.current;
    // Keeps the first moment at which the line was found to be heard; later calls must not move
    // it, since the pause is counted from it.
    if (!current.silent_since && was_heard(queue, now)) current.silent_since = now;
    const double elapsed = age(current.started_at, now);
    const bool expired = elapsed >= current.line.expiry_s;
    // A segment line counts as having more behind it even when the lists are empty, so it does not
    // stay current until it expires.
    const bool more_to_say = !queue.waiting.empty() || !queue.dynamic.empty()
                             || queue.segment_loop.owes_result || is_segment_line(current.line);
    const bool in_the_way = elapsed >= acknowledgement_s && more_to_say;
    // A line that was handed over ends only after it was heard; one that was not ends by its
    // expiry alone. With an expiry of 8 s and the line heard after 3 s, it ends at 3 s if others
    // wait, and at 8 s if none do.
    if (current.handed_over ? was_heard(queue, now) && (expired || in_the_way) : expired) {
        return_rows(queue, current.line);
        queue.last_was_segment_line = is_segment_line(current.line);
        if (queue.last_was_segment_line) close_unheard(queue, *queue.current, "loop_audio_start_missing");
        // The pause runs from the moment the line was heard, not from its removal. Heard at 103 s
        // and removed at 108 s, it has already given 5 s of silence.
        queue.last_spoken_at = current.silent_since.value_or(now);
        // Must stay last: "current" refers into this optional, and the steps above still read the
        // line.
        queue.current.reset();
    }
}

// Cuts the current line short for a more urgent one. A critical line is never cut here.
void preempt_current_line(QueueCore& queue, double now) {
    if (!queue.current || queue.current->line.priority == Priority::critical) return;
    const CoachingMessage& line = queue.current->line;
    // Out on the track he can load no setup: what he is being told ends first.
    const bool can_load_setup = queue.situation.in_pits && !has(line, Trait::introduction);
    // Setup notifications are passed over here rather than after the search, so that one of them
    // does not hide a deliverable line behind it.
    const auto waiting = std::ranges::find_if(queue.waiting, [&](const CoachingMessage& other) {
        return (can_load_setup || !is_setup_notification(other)) && is_deliverable(queue, other, now);
    });
    // A lower value is more urgent. Only a strictly more urgent line may cut in, so two lines of
    // equal priority cannot cut each other off.
    if (waiting == queue.waiting.end() || waiting->priority >= line.priority) return;
    // A segment line that nobody has heard yet also gives way to a personal best of high priority
    // or above, though that one is not critical.
    const bool goes_first = is_segment_line(line) && !queue.current->heard
                            && waiting->priority <= Priority::high && is_pb_line(*waiting);
    if (!cannot_wait(*waiting) && !goes_first) return;
    log_info("[COACHING] Preempted {} message for a waiting {}: {}", name_of(line.priority),
             name_of(waiting->priority), quote(line));
    queue.log->error(fmt::format("Preempted ({} cut short for {}) [{}]: {}", name_of(line.priority),
                                 name_of(waiting->priority), category_name(line), quote(line)));
    // Comes after the log entries because "line" refers to the current line, which this call ends.
    cut_current(queue, "preempted");
}

// ----- The next one

// The lines of the loop follow each other closely, and the race engineer need not wait for them.
bool may_speak_again(const QueueCore& queue, double now) {
    // After a segment line, another segment line or a personal best needs 0.7 s of silence instead
    // of the usual interval.
    constexpr double within_segment_loop_s = 0.7;
    const double gap = age(queue.last_spoken_at, now);
    // Only the waiting list is asked. When nothing there can be said, the full interval applies,
    // and so it does for dynamic lines.
    const CoachingMessage* next = first_deliverable(queue, now);
    if (next && cannot_wait(*next)) return true;
    if (queue.last_was_segment_line && next) {
        if (is_race_engineers(*next)) return true;
        if (is_segment_line(*next) || is_pb_line(*next)) return gap >= within_segment_loop_s;
    }
    return gap >= queue.pacing.min_interval_s;
}

// Lines on one topic that wait one behind the other become one, when nothing urgent waits.
void join_lines_on_one_topic(QueueCore& queue, double now) {
    // A lead takes in at most two others, and the joined text may have at most 200 characters. Of
    // four lines on one topic, the first takes the second and third, and the fourth stays by
    // itself.
    constexpr std::size_t most_followers = 2, most_characters = 200;
    // A segment line stops the joining even if it must wait; a high or critical line does so only
    // if it need not wait.
    if (std::ranges::any_of(queue.waiting, [&](const CoachingMessage& line) {
            return is_segment_line(line) || (line.priority <= Priority::high && !must_wait(queue, line, now));
        }))
        return;
    // Points into queue.waiting, so the list must keep its size during the loop. That is why
    // followers are only noted by id and taken out afterwards.
    CoachingMessage* lead = nullptr;
    Topic topic = Topic::none;
    std::vector<std::uint64_t> followers;  // of all leads
    std::size_t own_followers = 0;
    for (CoachingMessage& line : queue.waiting) {
        // Skipped lines do not end a run: the lines before and after a personal best can still be
        // joined.
        if (is_pb_line(line) || is_worn_out(queue, line, now)) continue;
        const Topic own = category_row(line.category).topic;
        // Another topic starts a new run. With topics A, A, B, A the first two are joined, and the
        // last A becomes a lead of its own. Lines without a topic are never joined.
        if (own == Topic::none || own != topic) {
            lead = &line;
            topic = own;
            own_followers = 0;
            continue;
        }
        // Built on a copy, so that the lead stays as it was when the result is too long. A shorter
        // line further back may still fit.
        std::string text = lead->text;
        append_sentence(text, line.text);
        // What the lead already covers is not appended; it stays in the list, and drop_known_lines
        // deals with it when the lead starts.
        if (own_followers == most_followers || character_count(text) > most_characters
            || covers(*lead, line, now))
            continue;
        lead->text = std::move(text);
        // Must follow the new text, as was_just_played and the memory of played lines go by the
        // fingerprint.
        lead->fingerprint = fingerprint(lead->text);
        followers.push_back(line.id);
        log_info("[COACHING] Consolidated {} lines into one [{}]: {}", ++own_followers + 1,
                 category_name(*lead), quote(*lead, 80));
    }
    for (const CoachingMessage& line : take_if(queue.waiting, [&](const CoachingMessage& waiting) {
             return std::ranges::find(followers, waiting.id) != followers.end();
         }))
        drop(queue, line, "consolidated_into_lead");
}

// Says why the line will not be spoken any more, when that is so.
bool drop_worn_out(QueueCore& queue, const CoachingMessage& line, double now) {
    // Returns true once the line was reported as dropped, but leaves it in its list: the caller
    // has to erase it. The first reason that fits is the one recorded, so the order of the checks
    // matters. A missed segment line also has its refusal remembered.
    if (const std::string_view reason = segment_line_missed(queue, line); !reason.empty()) {
        remember_refusal(queue, line, reason);
        drop(queue, line, reason);
        return true;
    }
    const Situation& car = queue.situation;
    const auto tell = [&](std::string_view reason, std::string_view main_log, std::string_view coaching_log) {
        log_info("{}", main_log);
        queue.log->error(coaching_log);
        skip(queue, line, reason);
        return true;
    };
    const double waited = age(line.enqueued_at, now);
    if (is_stale(line, now))
        return tell("stale",
                    fmt::format("Dropping stale message ({:.1f}s old, max {:.1f}s): {}", waited,
                                line.wait_limit_s, quote(line)),
                    fmt::format("Stale drop ({:.1f}s/{:.1f}s max) [{}]: {}", waited, line.wait_limit_s,
                                category_name(line), quote(line)));
    // The deadline is dereferenced only inside this branch, after the check has said that the line
    // has one and is past it.
    if (is_past_deadline(line, car))
        return tell(
            "past_deadline",
            fmt::format("[COACHING] Dropping past-deadline message (driver at {:.0f}m, deadline {:.0f}m): {}",
                        car.distance_m, *line.due_distance_m, quote(line)),
            fmt::format("Deadline drop (driver {:.0f}m, deadline {:.0f}m) [{}]: {}", car.distance_m,
                        *line.due_distance_m, category_name(line), quote(line)));
    if (is_far_from_its_place(line, car))
        return tell(
            "position_stale",
            fmt::format("Dropping position-stale corner message (driver at {:.0f}m, corner at {:.0f}m): {}",
                        car.distance_m, *line.offer_distance_m, quote(line)),
            fmt::format("Position-stale drop (driver {:.0f}m, corner {:.0f}m) [{}]: {}", car.distance_m,
                        *line.offer_distance_m, category_name(line), quote(line)));
    if (comes_after_start(line, car))
        return tell("race_started",
                    fmt::format("[COACHING] Dropping a line about the start, the race runs: {}", quote(line)),
                    fmt::format("Start drop [{}]: {}", category_name(line), quote(line)));
    if (tells_old_place(line, car))
        return tell("place_changed",
                    fmt::format("[COACHING] Dropping a place that is lost or won again: {}", quote(line)),
                    fmt::format("Place drop [{}]: {}", category_name(line), quote(line)));
    if (comes_after_out_lap(line, car))
        return tell("out_lap_over",
                    fmt::format("[COACHING] Dropping a line about the out lap, it is over: {}", quote(line)),
                    fmt::format("Out-lap drop [{}]: {}", category_name(line), quote(line)));
    // The check has found the fingerprint, so the lookup with brackets below adds no entry.
    if (was_just_played(queue, line, now)) {
        log_info("[COACHING] Skipped at playback (exact repeat, {:.0f}s/{:.0f}s cooldown): {}",
                 age(queue.memory.fingerprints[line.fingerprint], now),
                 queue.pacing.base_cooldown_s(line.priority), quote(line));
        queue.log->dropped(line, "playback_exact_repeat");
        skip(queue, line, "fingerprint_repeat");
        return true;
    }
    return false;
}

// Raises the expiry to the estimated speech plus 1.5 s for the audio to begin, and never lowers
// it. With 9 s of speech, an expiry of 8 s becomes 10.5 s and one of 12 s stays.
void give_time_to_speak(CurrentLine& current) {
    constexpr double audio_delay_s = 1.5;
    const double speech_s = speaking_seconds(current), needed_s = speech_s + audio_delay_s;
    if (needed_s <= current.line.expiry_s) return;
    log_info("[COACHING] Extended TTL {:.1f}s -> {:.1f}s for audio sync (est {:.1f}s): {}",
             current.line.expiry_s, needed_s, speech_s, quote(current.line, 50));
    current.line.expiry_s = needed_s;
}

// What it tells, too, need not be told by those that wait.
void drop_known_lines(QueueCore& queue, const CoachingMessage& told, double now) {
    // The told line has already left its list when this runs, so it cannot drop itself.
    const auto is_known = [&](const CoachingMessage& line) { return covers(told, line, now); };
    for (LineList* lines : {&queue.waiting, &queue.dynamic})
        for (const CoachingMessage& line : take_if(*lines, is_known)) drop(queue, line, "known_already");
}

// What it takes of the speech that one minute may have. A translated line takes no more than the English one:
// nobody hears fewer lines because his language has longer words.
double counted_seconds(const QueueCore& queue, const CoachingMessage& line) {
    const double seconds = line_seconds(line);
    if (line.key.empty() || is_segment_line(line) || queue.texts->language() == Texts::english)
        return seconds;
    // If the translation takes 6 s and the English text 4.5 s, then 4.5 s count; if the
    // translation is the shorter one, its own time counts.
    return std::min(seconds,
                    speech_seconds(queue.texts->pick_variant(Texts::english, line.key, 0, line.values)));
}

void record_start(QueueCore& queue, CurrentLine& current, double now) {
    const CoachingMessage& line = current.line;
    SpokenMemory& memory = queue.memory;
    // Must come before record_played, which changes the memory that is copied here for taking a
    // personal best back.
    if (is_pb_line(line)) current.undo = Undo{memory.categories[line.category], memory.families};
    memory.record_played(line, now, queue.lap);
    // For a personal best, the rest of its category counts from when it was queued, not from when
    // its turn came.
    if (current.undo) memory.categories[line.category].said_at = line.enqueued_at;
    // Forgets old fingerprints only when more than 100 are kept, and then only those older than
    // twice the repeat cooldown.
    std::erase_if(memory.fingerprints, [&](const auto& played) {
        return memory.fingerprints.size() > 100
               && age(played.second, now) > 2 * queue.pacing.repeat_cooldown_s;
    });
    // Who was welcomed at length has not yet heard much about driving.
    const double speech_s = has(line, Trait::introduction) ? 0 : counted_seconds(queue, line);
    // The time of an introduction counts as zero, and an uncounted line is entered with level 0.
    memory.record_started({now, speech_s, has(line, Trait::uncounted) ? 0 : level_of(line)});
    send_tip(queue, TipPlayed{line.id, line.text, now});
    drop_known_lines(queue, line, now);
}

// The line must have left its list before this call, and no other may be current, because
// queue.current is overwritten at the end.
void start(QueueCore& queue, CoachingMessage line, double now) {
    CurrentLine current{.line = std::move(line), .started_at = now};
    if (is_segment_line(current.line))
        begin_segment_line(queue, current, now);  // counts as played once it was heard
    else
        record_start(queue, current, now);
    // The expiry is settled before the line becomes current, since end_current_line goes by it.
    give_time_to_speak(current);
    queue.current = std::move(current);
}

void start_next_line(QueueCore& queue, double now) {
    LineList& waiting = queue.waiting;
    // Stops at the first line that can be said. Worn-out lines before it are dropped on the way,
    // and those behind it stay until a later call.
    for (auto line = waiting.begin(); line != waiting.end();) {
        if (!drop_worn_out(queue, *line, now)) {
            if (must_wait(queue, *line, now)) {
                ++line;
                continue;
            }
            // Moved out before the erase destroys it. The loop has to end here, because starting a
            // line can remove others from this list.
            CoachingMessage next = std::move(*line);
            waiting.erase(line);
            return start(queue, std::move(next), now);
        }
        line = waiting.erase(line);
    }
    // Stale lines go from the whole dynamic list, while the other checks are made only at its
    // front, the one place take_dynamic_line looks.
    for (const CoachingMessage& line :
         take_if(queue.dynamic, [&](const CoachingMessage& old) { return is_stale(old, now); }))
        drop(queue, line, "stale");
    while (!queue.dynamic.empty() && drop_worn_out(queue, queue.dynamic.front(), now))
        queue.dynamic.erase(queue.dynamic.begin());
    if (auto line = take_dynamic_line(queue, now)) start(queue, std::move(*line), now);
}

}

// Made to be called again and again: it returns the same line as long as that is current, and null
// when there is none. The pointer leads into the queue and should not be kept beyond the next
// call.
CurrentLine* QueueCore::next_message(double now) {
    clock = now;
    follow_segment_lines(*this, now);
    follow_pb_window(*this);
    // Comes before end_current_line, so that a held line that gets back into the waiting list
    // already counts as something more to say.
    offer_held_lines_again(*this, now);
    end_current_line(*this, now);
    // A line about the start that was not heard before the race began is cut; one that was heard
    // ends in the usual way.
    if (current && comes_after_start(current->line, situation) && !was_heard(*this, now))
        cut_current(*this, "race_started");
    preempt_current_line(*this, now);
    if (!current && may_speak_again(*this, now)) {
        join_lines_on_one_topic(*this, now);
        start_next_line(*this, now);
    }
    return current ? &*current : nullptr;
}

}
