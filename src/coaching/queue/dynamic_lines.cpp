#include "base/log.h"
#include "coaching/queue/lines.h"
#include "coaching/queue/track_position.h"

namespace coaching {

namespace {

// The modules may talk for a share of the time that the loop has talked, and a little more.
bool has_its_moment(const MessageQueue& queue, const CoachingMessage& line, double now) {
    constexpr double head_start_s = 6;
    const Situation& car = queue.situation;
    const LoopChannel& loop = queue.loop;
    const double share = loop.speech_s * queue.pacing.dynamic_share + head_start_s;
    return drives_now(car, now) && !car.push_lap
           && queue.memory.dynamic_lines < queue.pacing.dynamic_lines_per_lap
           && (!knows_place(car) || on_straight(car)) && std::ranges::none_of(queue.waiting, is_pb_line)
           && (loop.plan.empty() || loop.dynamic_speech_s + line_seconds(line) <= share)
           && std::ranges::all_of(loop.plan, [&](const PlannedCorner& corner) {
                  return !loop.times || corner.approach < LapPlace{loop.lap_epoch, car.distance_m}
                         || loop.times->between(car.distance_m, corner.approach.distance_m)
                                >= line_seconds(line) + queue.pacing.min_interval_s;
              });
}

}

void add_dynamic_line(MessageQueue& queue, CoachingMessage line) {
    constexpr std::size_t most = 4;
    if (queue.dynamic.size() >= most) {
        drop(queue, queue.dynamic.front(), "dynamic_superseded");
        queue.dynamic.erase(queue.dynamic.begin());
    }
    queue.dynamic.push_back(std::move(line));
}

std::optional<CoachingMessage> take_dynamic_line(MessageQueue& queue, double now) {
    for (const CoachingMessage& line :
         take_if(queue.dynamic, [&](const CoachingMessage& waiting) { return is_stale(waiting, now); }))
        drop(queue, line, "stale");
    if (queue.dynamic.empty() || !has_its_moment(queue, queue.dynamic.front(), now)) return std::nullopt;
    CoachingMessage line = std::move(queue.dynamic.front());
    queue.dynamic.erase(queue.dynamic.begin());
    ++queue.memory.dynamic_lines;
    queue.loop.dynamic_speech_s += line_seconds(line);
    log_info(
        "[LOOP] CVX-6299 dynamic line lap={} category={} session loop_s={:.1f} dynamic_s={:.1f} lap_lines={}",
        queue.lap.value_or(0), line.category, queue.loop.speech_s, queue.loop.dynamic_speech_s,
        queue.memory.dynamic_lines);
    return line;
}

}
