/*
 * Keeps the dynamic lines in a short list and lets the front one speak when the segment loop can
 * spare the time. take_dynamic_line checks the moment, books the speech against the loop's share,
 * and marks the corners that lose their own line to it.
 */
#include "base/log.h"
#include "coaching/queue/segment_loop/segment_lines.h"
#include "coaching/queue/track_position.h"

namespace coaching {

namespace {

// The modules may talk for a share of the time that the loop has talked, and a little more.
bool is_within_its_share(const QueueCore& queue, double speech_s) {
    // If the loop has talked for 40 s and the share is a quarter, dynamic lines may reach 16 s in
    // all. Before the loop has talked, they have 6 s.
    constexpr double head_start_s = 6;
    const SegmentMemory& memory = queue.segment_loop.memory;
    return memory.dynamic_speech_s + speech_s <= memory.speech_s * queue.pacing.dynamic_share + head_start_s;
}

bool has_its_moment(const QueueCore& queue, const CoachingMessage& line, double now) {
    const Situation& car = queue.situation;
    const bool is_spared = car.push_lap && !has(line, Trait::on_push_lap);
    if (!drives_now(car, now) || is_spared || queue.segment_loop.owes_result
        || queue.memory.dynamic_lines >= queue.pacing.dynamic_lines_per_lap
        || (knows_place(car) && !on_straight(car)) || std::ranges::any_of(queue.waiting, is_pb_line))
        return false;
    const double speech_s = line_seconds(line);
    const bool has_share = is_within_its_share(queue, speech_s);
    // With no corner pending, the share does not matter. Otherwise the line must be within it and
    // end before each approach: 4 s of speech and an interval of 3 s need at least 7 s. An unknown
    // time does not stand in the way.
    return std::ranges::none_of(queue.segment_loop.plan, [&](const PlannedCorner& corner) {
        if (!is_pending(queue, corner)) return false;
        const std::optional<double> left = seconds_until(queue, corner.approach);
        return !has_share || (left && *left < speech_s + queue.pacing.min_interval_s);
    });
}

// A corner that has no time left for its own line stays without one on this lap.
void yield_corners(QueueCore& queue, const CoachingMessage& line) {
    for (const PlannedCorner& corner : queue.segment_loop.plan) {
        if (!is_pending(queue, corner)) continue;
        const std::optional<double> left = seconds_until(queue, corner.approach);
        if (!left || *left >= line_seconds(line) + breath_s + corner.speech_s) continue;
        // Noted with the corner's lap epoch, so that the refusal belongs to this lap.
        queue.segment_loop.memory.refused[corner.segment] = {corner.lap_epoch, "loop_yield_dynamic"};
        log_info("[LOOP] CVX-6325 loop yields segment={} epoch={} fix_deferred={} to dynamic {}",
                 corner.segment, corner.lap_epoch, !corner.gear_call, line.category);
    }
}

}

void add_dynamic_line(QueueCore& queue, CoachingMessage line) {
    // When four lines are there, the oldest makes room for the new one.
    constexpr std::size_t most = 4;
    if (queue.dynamic.size() >= most) {
        drop(queue, queue.dynamic.front(), "dynamic_superseded");
        queue.dynamic.erase(queue.dynamic.begin());
    }
    queue.dynamic.push_back(std::move(line));
}

std::optional<CoachingMessage> take_dynamic_line(QueueCore& queue, double now) {
    // Only the front line is tried. If it has to wait, those behind it wait too, which keeps their
    // order.
    if (queue.dynamic.empty() || !has_its_moment(queue, queue.dynamic.front(), now)) return std::nullopt;
    CoachingMessage line = std::move(queue.dynamic.front());
    queue.dynamic.erase(queue.dynamic.begin());
    // What is said while the segment loop has nothing to say takes nothing from it.
    if (std::ranges::any_of(queue.segment_loop.plan,
                            [&](const PlannedCorner& corner) { return is_pending(queue, corner); }))
        queue.segment_loop.memory.dynamic_speech_s += line_seconds(line);
    yield_corners(queue, line);
    ++queue.memory.dynamic_lines;
    log_info(
        "[LOOP] CVX-6299 dynamic line lap={} category={} session loop_s={:.1f} dynamic_s={:.1f} lap_lines={}",
        queue.lap.value_or(0), line.category, queue.segment_loop.memory.speech_s,
        queue.segment_loop.memory.dynamic_speech_s, queue.memory.dynamic_lines);
    return line;
}

}
