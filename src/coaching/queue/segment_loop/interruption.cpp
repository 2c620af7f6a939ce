/*
 * Takes segment lines out of the queue when they are refused, withdrawn, overtaken by a battle or
 * swept away by a delivery reset. Waiting lines are dropped directly, while the current one is
 * refused or cut, and a merged line has to settle its host as well. The current line's heard and
 * told_unheard flags keep it from being dropped as unheard after it was heard, or twice.
 */
#include "base/log.h"
#include "coaching/queue/segment_loop/segment_lines.h"

#include <array>

namespace coaching {

constexpr std::string_view host_cut = "loop_merged_audio_cut";

void close_unheard(QueueCore& queue, CurrentLine& current, std::string_view reason) {
    constexpr std::array<std::string_view, 3> of_both{"loop_ack_timeout", "queue_cleared",
                                                      "loop_delivery_reset"};
    if (current.heard || std::exchange(current.told_unheard, true)) return;
    drop(queue, current.line, reason);
    // Any other reason concerns the line in front, so its host is dropped as cut along with it.
    const bool same = std::ranges::find(of_both, reason) != of_both.end();
    if (current.host) drop(queue, *current.host, same ? reason : host_cut);
}

void QueueCore::refuse_loop_line(std::string_view reason) {
    if (!current || !is_segment_line(current->line) || current->heard) return;
    // It may be playing all the same: the line stays until its time is over.
    if (reason == "loop_ack_timeout") return close_unheard(*this, *current, reason);
    if (const std::string_view fault = fault_of(*this, current->line, clock); !fault.empty()) reason = fault;
    // With a merged result, the host is the line that has a corner as its target, so the refusal
    // is noted for the host.
    remember_refusal(*this, current->host ? *current->host : current->line, reason);
    CoachingMessage line = current->line;
    if (reason == "loop_feedback_past_next_corner" && defer(*this, line, Deferral::straight, clock)) {
        if (current->host) drop(*this, *current->host, host_cut);
        // The line waits again, so a later close_unheard must not drop it. As that call would then
        // return before reaching the host too, the host is dropped first.
        current->told_unheard = true;
        waiting.push_back(std::move(line));
    }
    cut_current(*this, reason);
}

void QueueCore::withdraw_loop_lines(const std::function<bool(const CoachingMessage&)>& is_pointless,
                                    std::string_view reason) {
    const auto goes = [&](const CoachingMessage& line) {
        return is_segment_line(line) && is_pointless(line);
    };
    if (std::ranges::any_of(waiting, goes))
        for (const CoachingMessage& line : take_if(waiting, goes)) drop(*this, line, reason);
    // Comes after the waiting lines: a refusal may put a deferred copy back among them, which the
    // same test would then drop.
    if (current && goes(current->line)) refuse_loop_line(reason);
}

void QueueCore::set_in_battle(bool on) {
    // The new state is stored in any case, but lines go only on the change from off to on while
    // the loop is active.
    if (std::exchange(segment_loop.in_battle, on) || !on || !segment_loop.active) return;
    for (const CoachingMessage& line : take_if(waiting, is_segment_line)) drop(*this, line, "loop_in_battle");
    if (current && is_segment_line(current->line) && !current->heard) cut_current(*this, "loop_audio_cut");
}

void QueueCore::reset_delivery(bool keep_heard) {
    constexpr std::string_view reason = "loop_delivery_reset";
    for (const CoachingMessage& line : take_if(waiting, is_segment_line)) drop(*this, line, reason);
    // A lap's time is as true with new corners as with the old ones
    const auto goes = [&](const CoachingMessage& line) { return !keep_heard || !line.corner_label.empty(); };
    for (const CoachingMessage& line : take_if(dynamic, goes)) drop(*this, line, reason);
    if (current && is_segment_line(current->line)) {
        if (current->heard && keep_heard)
            log_info("[LOOP] Delivery reset spares the heard line seq={}", current->line.id);
        else
            cut_current(*this, reason);
    }
    segment_loop.settings = segment_loop.next_settings;
    // Cleared after the drops and cuts, so that nothing they note about the old delivery carries
    // over into the new one.
    segment_loop.memory = {};
    segment_loop.plan.clear();
    prepared.clear();
}

}
