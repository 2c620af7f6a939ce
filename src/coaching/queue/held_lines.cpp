/*
 * Brings held lines back through the normal push, so that they face the queue's checks again. A
 * parked setup notification goes first, then the lines held for a corner, then those held for
 * speaking time. Lines that went stale meanwhile are refused, and the others stay held until there
 * is room and their topic has rested.
 */
#include "base/log.h"
#include "coaching/queue/offer.h"

namespace coaching {

namespace {

// Its setup changes are marked as announced already: it must not be lost to a gate.
std::string_view refusal_of_setup_update(QueueCore& queue, const CoachingMessage& line, double now) {
    // Asks these gates beforehand, without offering the line, and gives the name of the first that
    // would refuse; an empty answer means that none would.
    constexpr std::pair<std::string_view, QueueGate> passing_gates[] = {
        {"pit_lane_non_race", pit_lane_is_quiet},
        {"category_cooldown", category_has_rested},
        {"rate_limit", within_rate_limit},
        {"rate_limit_speech", within_speech_limit},
        {"level_rate_cap", within_level_cap}};
    if (!has(line, Trait::setup_update)) return {};
    for (const auto& [reason, gate] : passing_gates)
        if (would_refuse(queue, line, now, gate)) return reason;
    return {};
}

// What differs between the two held lists, so that release can serve both.
struct HeldList {
    LineList QueueCore::*lines;
    std::string_view issue, name, until, stale_reason;
};
constexpr HeldList corner_list{&QueueCore::corner_held, "CVX-4627", "corner-deferred",
                               "before the driver unloaded", "corner_hold_stale"};
constexpr HeldList budget_list{&QueueCore::budget_held, "CVX-4592", "budget-deferred",
                               "before the queue drained", "budget_hold_stale"};

// Offers the held lines again, in their order, as long as there is room.
void release(QueueCore& queue, const HeldList& list, double now, auto&& has_room) {
    // Once a line finds no room, those behind it stay held too, so none overtakes it. A line held
    // back for another reason does not block the rest, and stale ones are still removed.
    bool blocked = false;
    for (CoachingMessage& line : std::exchange(queue.*list.lines, {})) {
        if (is_stale(line, now)) {
            log_info("[COACHING] {}: {} message went stale {}: {}", list.issue, list.name, list.until,
                     quote(line));
            refuse(queue, line, list.stale_reason, now);
            continue;
        }
        const std::string_view refusal = refusal_of_setup_update(queue, line, now);
        // Logged once, and again only after a setup update has been released.
        if (!refusal.empty() && !std::exchange(queue.held_setup_update_told, true))
            log_info(
                "[COACHING] CVX-5118: {} would refuse a setup-change line whose rows are already retired, "
                "keeping it held until it can play: {}",
                refusal, quote(line));
        blocked = blocked || !has_room(line);
        if (blocked || !refusal.empty() || topic_rest_s({queue, line, now}) > 0) {
            (queue.*list.lines).push_back(std::move(line));
            continue;
        }
        log_info("[COACHING] {}: retrying {} message: {}", list.issue, list.name, quote(line));
        queue.held_setup_update_told = queue.held_setup_update_told && !has(line, Trait::setup_update);
        queue.push(std::move(line), now);
    }
}

}

void offer_held_lines_again(QueueCore& queue, double now) {
    const double rested = age(queue.memory.shared[SharedCooldown::setup_notification].said_at, now);
    if (queue.held_setup_notification && !queue.situation.push_lap
        && rested >= shared_cooldown_s(queue, SharedCooldown::setup_notification)) {
        // The place is emptied before the push, otherwise family_has_rested could find the line
        // there and refuse it as superseded by itself.
        CoachingMessage line = *std::exchange(queue.held_setup_notification, std::nullopt);
        log_info("[COACHING] CVX-3897: replaying held setup notification: {}", quote(line));
        queue.push(std::move(line), now);
    }
    if (!queue.situation.driver_busy)
        release(queue, corner_list, now, [&](const CoachingMessage& line) {
            // Asked anew for each line, because those released just before it may have filled the
            // queue.
            const bool room = !would_refuse(queue, line, now, queue_is_short_enough);
            if (!room && !std::exchange(queue.full_queue_told, true))
                log_info(
                    "[COACHING] CVX-4907: the queue has no room yet, holding the rest of the corner-deferred "
                    "batch: {}",
                    quote(line));
            return room;
        });
    // Once the batch is gone, a full queue may be reported again.
    if (queue.corner_held.empty()) queue.full_queue_told = false;
    // These lines wait for speaking time and not for a corner, so a busy driver does not hold them
    // here.
    release(queue, budget_list, now,
            [&](const CoachingMessage& line) { return has_speaking_time(queue, line); });
}

}
