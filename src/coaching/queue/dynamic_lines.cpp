#include "base/log.h"
#include "coaching/queue/lines.h"
#include "coaching/queue/track_position.h"

namespace coaching {

namespace {

bool has_its_moment(const MessageQueue& queue, double now) {
    const Situation& car = queue.situation;
    return drives_now(car, now) && !car.push_lap
           && queue.memory.dynamic_lines < queue.pacing.dynamic_lines_per_lap
           && (!knows_place(car) || on_straight(car)) && std::ranges::none_of(queue.waiting, is_pb_line);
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
    if (queue.dynamic.empty() || !queue.waiting.empty() || !has_its_moment(queue, now)) return std::nullopt;
    CoachingMessage line = std::move(queue.dynamic.front());
    queue.dynamic.erase(queue.dynamic.begin());
    ++queue.memory.dynamic_lines;
    return line;
}

}
