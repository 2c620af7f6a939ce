/*
 * Empties the queue, wholly or in part, when the session breaks off, pauses or changes. Lines are
 * first taken out of their lists and then reported: those that were queued are dropped, those held
 * outside are refused. clear and set_paused share remove_all, and set_paused carries the durable
 * lines around it. reset_cooldowns also wipes what was remembered, while the two setup methods
 * pick out matching lines and leave the rest alone.
 */
#include "base/log.h"
#include "coaching/queue/lines.h"

namespace coaching {

namespace {

void drop_all(QueueCore& queue, const LineList& lines, std::string_view reason) {
    if (lines.empty()) return;
    log_info("[COACHING] Cleared ({}): closing {} queued message(s)", reason, lines.size());
    for (const CoachingMessage& line : lines) drop(queue, line, reason);
}

void refuse_all(QueueCore& queue, const LineList& lines, std::string_view reason) {
    if (lines.empty()) return;
    log_info("[COACHING] Cleared ({}): rejecting {} held message(s)", reason, lines.size());
    for (const CoachingMessage& line : lines) refuse(queue, line, reason, line.enqueued_at);
}

// Gathers from all three holding places, the single setup notification included, and leaves them
// without the matching lines. The caller has to refuse what it gets, or those lines vanish without
// a word.
LineList take_held(QueueCore& queue, auto&& matches) {
    LineList held = take_if(queue.corner_held, matches);
    std::ranges::move(take_if(queue.budget_held, matches), std::back_inserter(held));
    if (queue.held_setup_notification && matches(*queue.held_setup_notification))
        held.push_back(*std::exchange(queue.held_setup_notification, std::nullopt));
    return held;
}

constexpr auto every_line = [](const CoachingMessage&) { return true; };
bool is_setup_line(const CoachingMessage& line) {
    return has(line, Trait::setup_update) || is_setup_notification(line);
}

// What belongs to the lap and the place, and says nothing any more after a break.
void forget_moment(QueueCore& queue) {
    // see() compares the next tick with these values, so damage that is still there is logged as
    // new. Without a lap, set_lap takes the next number for a fresh one, even if it is the same or
    // smaller.
    queue.situation.driver_busy = false;
    queue.situation.priority_corners.clear();
    queue.situation.in_pits = queue.situation.damaged = false;
    queue.lap.reset();
    queue.memory.begin_lap();
    queue.memory.corner_numbers.clear();
    queue.memory.started.clear();
    queue.memory.asked_to_save_at.reset();
    queue.full_queue_told = queue.held_setup_update_told = false;
}

// Everything that waits or is being spoken.
void remove_all(QueueCore& queue, std::string_view reason, std::string_view held_reason) {
    // The lists are emptied before the first drop, so that they already stand clear while the
    // lines are reported.
    LineList queued = std::exchange(queue.waiting, {});
    std::ranges::move(std::exchange(queue.dynamic, {}), std::back_inserter(queued));
    drop_all(queue, queued, reason);
    refuse_all(queue, take_held(queue, every_line), held_reason);
    // An unheard segment line is cut even if the voice has it; another line is dropped only before
    // it was handed over. What is left, a heard segment line or a line the voice already has, is
    // merely forgotten by the reset below.
    if (queue.current && is_segment_line(queue.current->line) && !queue.current->heard)
        cut_current(queue, reason);
    else if (queue.current && !queue.current->handed_over)
        drop(queue, queue.current->line, reason);
    queue.current.reset();
    queue.last_spoken_at = never;
    ++queue.voice->delivery_epoch;
    forget_moment(queue);
}

}

void QueueCore::clear() { remove_all(*this, "queue_cleared", "cleared"); }

void QueueCore::set_paused() {
    // What shall survive is taken out before remove_all, which spares nothing. Only the waiting
    // list is searched: a line in the dynamic or held lists goes, whatever its traits.
    LineList kept = take_if(waiting, [](const CoachingMessage& line) {
        return is_setup_notification(line) || has(line, Trait::stays_through_pause);
    });
    // Moved out as well, or take_held would refuse it with the others.
    std::optional<CoachingMessage> notification = std::exchange(held_setup_notification, std::nullopt);
    if (!kept.empty() || notification)
        log_info("[COACHING] CVX-4220: kept {} durable message(s) across the pause{}", kept.size(),
                 notification ? " (plus a held setup announcement)" : "");
    // Done ahead of remove_all, so that the cut carries the reason queue_paused and not
    // pause_cleared.
    if (current && is_segment_line(current->line) && !current->heard) cut_current(*this, "queue_paused");
    remove_all(*this, "pause_cleared", "paused");
    // remove_all has left the list empty, so nothing is overwritten here.
    waiting = std::move(kept);
    held_setup_notification = std::move(notification);
}

// The counts are logged first, while the memory still has them. The held lines are refused before
// the memory is replaced, so nothing noted on the way outlives the reset.
void QueueCore::reset_cooldowns() {
    log_info(
        "[MESSAGE_QUEUE] Reset all cooldowns: cleared {} category, {} corner, {} fingerprint, {} state "
        "cooldowns",
        memory.categories.size(), memory.corner_labels.size(), memory.fingerprints.size(),
        memory.shared.size());
    reset_delivery(false);
    refuse_all(*this, take_held(*this, every_line), "cooldowns_reset");
    // Still needed although the whole memory goes next: it also clears the lap, the flags and
    // parts of the situation.
    forget_moment(*this);
    memory = {};
    modes.surface.reset();
    modes.reported_surface.reset();
    modes.post_wet_hold = false;
}

void QueueCore::on_setup_session_change() {
    constexpr std::string_view reason = "setup_session_change";
    drop_all(*this, take_if(waiting, is_setup_line), reason);
    refuse_all(*this, take_held(*this, is_setup_line), reason);
    // Once handed over, the line is no longer reported as dropped; the queue just lets go of it.
    if (current && is_setup_line(current->line)) {
        if (!current->handed_over) drop(*this, current->line, reason);
        current.reset();
    }
}

bool QueueCore::withdraw_setup_line(std::uint64_t fingerprint) {
    constexpr std::string_view reason = "setup_line_needless";
    const auto is_it = [&](const CoachingMessage& line) { return line.fingerprint == fingerprint; };
    if (current && !current->handed_over && is_it(current->line)) {
        // The rows are emptied before the line is cut or dropped, so that its setup changes are
        // not opened again as unspoken. The same holds for the lists below.
        current->line.in_car_rows.clear();
        cut_current(*this, reason);
        return true;
    }
    LineList queued = take_if(waiting, is_it), held = take_held(*this, is_it);
    for (LineList* lines : {&queued, &held})
        for (CoachingMessage& line : *lines) line.in_car_rows.clear();
    drop_all(*this, queued, reason);
    refuse_all(*this, held, reason);
    // Both lists still have their lines, as reporting only reads them. A line that the voice
    // already has is not looked for, so it alone gives false.
    return !queued.empty() || !held.empty();
}

// After an announced finish `closed` is left as it was, not set: a queue that was open stays open.
void QueueCore::reopen_after_session(bool race_finish_announced, std::string_view reason) {
    if (race_finish_announced)
        log_info("[COACHING] {}: race finish already announced, coaching stays closed until a new session",
                 reason);
    else
        closed = false;
}

}
