/*
 * Decides whether a new line may join the queue. Some gates measure what waits, others what was
 * started in the last minute, and each lets the line pass or turns it down, with the log text left
 * in offer.words on a refusal; a lack of speaking time goes to hold() instead. make_room is the
 * gate that removes a waiting line itself, so it belongs behind the others: a refusal after it
 * would have cost that line for nothing.
 */
#include "base/log.h"
#include "base/row_for.h"
#include "coaching/queue/offer.h"

#include <array>

namespace coaching {

namespace {

Answer refuse_with(Offer& offer, std::string words) {
    offer.words = std::move(words);
    return Answer::refuse;
}

// Warnings that no limit on the number of words may swallow.
bool is_unlimited(const CoachingMessage& line) {
    return line.priority == Priority::critical || has(line, Trait::unlimited);
}

// The race engineer does not queue behind the segment loop.
bool makes_way_for(const CoachingMessage& waiting, const CoachingMessage& line) {
    return is_segment_line(waiting) && is_race_engineers(line);
}

struct Spoken {
    std::size_t lines = 0;
    double speech_s = 0;
};
// Adds up the lines started in the last 60 s, one exactly 60 s old included; with a level given,
// only those of that level.
Spoken last_minute(const Offer& offer, std::optional<int> level = {}) {
    Spoken spoken;
    for (const StartedLine& line : offer.queue.memory.started) {
        if (age(line.at, offer.now) > 60 || (level && line.level != *level)) continue;
        ++spoken.lines;
        spoken.speech_s += line.speech_s;
    }
    return spoken;
}

double waiting_speech(const LineList& waiting, auto&& left_out) {
    double seconds = 0;
    for (const CoachingMessage& line : waiting)
        if (!left_out(line)) seconds += line_seconds(line);
    return seconds;
}

}

// Only the speech that waits already is compared with the limit, not the length of the new line:
// at exactly the limit it still passes, however long it is. Critical lines and introductions
// return before the table is read.
bool has_speaking_time(const QueueCore& queue, const CoachingMessage& line) {
    constexpr std::array<double, 4> limits{0, 10, 5, 3};
    if (line.priority == Priority::critical || has(line, Trait::introduction)) return true;
    // Segment lines are not counted against the race engineer or against a line about a personal
    // best, so a queue full of them cannot keep those out.
    const double seconds = waiting_speech(queue.waiting, [&](const CoachingMessage& waiting) {
        return makes_way_for(waiting, line) || (is_segment_line(waiting) && is_pb_line(line));
    });
    return seconds <= row_for(limits, line.priority);
}

// Lines wait outside while the queue holds as much as anyone wants to hear.
Answer wait_for_speaking_time(Offer& offer) {
    if (has_speaking_time(offer.queue, offer.line)) return Answer::pass;
    log_info("[COACHING] Skipped (audio budget {:.1f}s, {} priority): {}",
             waiting_speech(offer.queue.waiting, [](const auto&) { return false; }),
             name_of(offer.line.priority), quote(offer.line));
    return hold(offer, offer.queue.budget_held, "budget_hold_slot_evicted");
}

// The less urgent, the shorter the queue must be. Where nothing in it or in the new line takes long, and for
// the first technique line of a lap, that is not taken so strictly.
Answer queue_is_short_enough(Offer& offer) {
    const LineList& waiting = offer.queue.waiting;
    const CoachingMessage& line = offer.line;
    const auto is = [](Mark mark) {
        return [mark](const CoachingMessage& any) { return category_row(any.category).is(mark); };
    };
    // Lines that make way for the new one do not count, so this may be less than waiting.size().
    const auto count = static_cast<std::size_t>(
        std::ranges::count_if(waiting, [&](const auto& other) { return !makes_way_for(other, line); }));
    // An empty queue needs no exemption, as the limits below start at two counted lines. A single
    // crowding line, waiting or new, brings the strict limits back.
    const bool uncrowded = count >= 1 && count <= 3 && !is(Mark::crowding)(line)
                           && std::ranges::none_of(waiting, is(Mark::crowding));
    const bool first_technique_line = is(Mark::technique)(line) && !offer.queue.memory.technique_line
                                      && std::ranges::none_of(waiting, is(Mark::technique));
    const bool exempt = uncrowded || first_technique_line;

    // With two lines counted a low line is refused and a medium one passes; with three the medium
    // one is refused too, and with four a high one. The exemptions lift the limits for low and
    // medium only. A critical line is refused only when the queue is full of critical ones.
    std::string_view why;
    if (count > 1 && line.priority == Priority::low && !exempt) why = "Low priority";
    if (count > 2 && line.priority == Priority::medium && !exempt) why = "Medium priority";
    if (count > 3 && line.priority == Priority::high) why = "High priority";
    if (count >= max_queue && line.priority == Priority::critical
        && std::ranges::all_of(waiting,
                               [](const auto& other) { return other.priority == Priority::critical; }))
        why = "all Critical, cap";
    if (why.empty()) return Answer::pass;
    return refuse_with(offer,
                       fmt::format("[COACHING] Skipped (queue depth {}, {}): {}", count, why, quote(line)));
}

Answer within_rate_limit(Offer& offer) {
    const std::size_t limit = offer.queue.pacing.rate_limit;
    // Started lines count here, waiting ones do not. With a limit of 6, five in the last minute
    // let another in and six do not.
    if (is_unlimited(offer.line) || last_minute(offer).lines < limit) return Answer::pass;
    return refuse_with(
        offer, fmt::format("[COACHING] Skipped (rate limit {}/min exceeded): {}", limit, quote(offer.line)));
}

Answer within_speech_limit(Offer& offer) {
    const double limit = offer.queue.pacing.speech_limit_s, speech = last_minute(offer).speech_s;
    // The new line's own length is not added: with a limit of 20 s, 19 s of speech still let a
    // line of 5 s in.
    if (is_unlimited(offer.line) || has(offer.line, Trait::must_speak | Trait::any_length) || speech < limit)
        return Answer::pass;
    return refuse_with(
        offer, fmt::format("[COACHING] Skipped (rate limit {:.1f}s/{:.1f}s of speech per min): {}", speech,
                           limit, quote(offer.line)));
}

Answer within_level_cap(Offer& offer) {
    const int level = level_of(offer.line);
    // The level serves as the index just as it is, so there must be a cap for each level that
    // level_of can return.
    const std::size_t cap = offer.queue.pacing.per_level_caps[static_cast<std::size_t>(level)];
    const auto waiting = static_cast<std::size_t>(std::ranges::count(offer.queue.waiting, level, level_of));
    // Unlike the two limits above, this one counts waiting lines as well: with a cap of 3, one
    // waiting and two started refuse the next.
    if (is_unlimited(offer.line) || waiting + last_minute(offer, level).lines < cap) return Answer::pass;
    return refuse_with(offer, fmt::format("[COACHING] Skipped (level {} rate cap {}/min): {}", level, cap,
                                          quote(offer.line)));
}

// A full queue gives up its least urgent line for a more urgent one.
Answer make_room(Offer& offer) {
    LineList& waiting = offer.queue.waiting;
    if (waiting.size() < max_queue) return Answer::pass;
    const auto least = least_urgent(waiting);
    // A smaller value is more urgent. Among equals the waiting line stays, so that lines of one
    // priority do not push each other out.
    if (least->priority <= offer.line.priority)
        return refuse_with(offer, fmt::format("[COACHING] Queue full, rejected new [{}] (priority {})",
                                              category_name(offer.line), name_of(offer.line.priority)));
    log_info("[COACHING] Queue full, evicted [{}] to make room for higher priority [{}]",
             category_name(*least), category_name(offer.line));
    // The log and drop() read the line through the iterator, so both must come before the erase
    // that ends it.
    drop(offer.queue, *least, "queue_full_evicted");
    waiting.erase(least);
    return Answer::pass;
}

}
