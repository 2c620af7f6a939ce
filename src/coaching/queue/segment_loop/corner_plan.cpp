/*
 * Ranks the planned corners and shares out the limited places of each lap among them.
 * open_corner_plan marks each corner open or closed, and is_pending reads that mark together with
 * what was heard or refused on the corner's lap. exceeds_corner_cap counts once more for a single
 * line, because the cap follows the current situation and more corners may have been heard since
 * the plan was made.
 */
#include "coaching/queue/segment_loop/segment_lines.h"

#include <cmath>
#include <limits>
#include <tuple>

// Which corners get a line on this lap: not all of them may.
namespace coaching {

// How many corners of a lap may get a line.
static std::size_t corner_cap(const QueueCore& queue) {
    constexpr std::size_t all = std::numeric_limits<std::size_t>::max();
    const LoopChannel& segment_loop = queue.segment_loop;
    // Half of the foci, rounded up: 5 give 3, and none give 0, which closes every corner.
    if (queue.situation.race || segment_loop.may_be_race) return (segment_loop.foci + 1) / 2;
    return segment_loop.settings.coach_every_corner ? all : segment_loop.settings.corner_cap.value_or(all);
}

void QueueCore::open_corner_plan(std::vector<PlannedCorner> corners) {
    std::ranges::sort(corners, {}, [](const PlannedCorner& corner) {
        // Negated to put the largest first; a corner without a rank counts as -1 and so comes
        // after rank 0.
        return std::tuple(-corner.gear_share, -corner.rank.value_or(-1), corner.lap_epoch, corner.segment);
    });
    std::map<std::uint64_t, std::set<std::int16_t>> open;  // by lap
    for (const auto& [segment, lap] : segment_loop.memory.heard) open[lap].insert(segment);
    for (PlannedCorner& corner : corners) {
        std::set<std::int16_t>& others = open[corner.lap_epoch];
        // A corner already heard on this lap holds its place. With a cap of 2 and corner 3 heard,
        // corner 3 counts 1, corner 7 counts 2 and opens, and corner 9 counts 3 and stays closed.
        const std::size_t with_it = others.size() + (others.contains(corner.segment) ? 0 : 1);
        corner.open = std::isfinite(corner.speech_s) && with_it <= corner_cap(*this);
        if (corner.open) others.insert(corner.segment);
    }
    segment_loop.plan = std::move(corners);
}

bool is_pending(const QueueCore& queue, const PlannedCorner& corner) {
    const SegmentMemory& memory = queue.segment_loop.memory;
    const auto heard = memory.heard.find(corner.segment);
    const auto refused = memory.refused.find(corner.segment);
    const std::uint64_t lap = corner.lap_epoch;
    return corner.open && corner.approach > car_place(queue)
           && (heard == memory.heard.end() || heard->second != lap)
           && (refused == memory.refused.end() || refused->second.first != lap);
}

bool exceeds_corner_cap(const QueueCore& queue, const CoachingMessage& line) {
    if (!line.segment_loop->target) return false;
    const ApproachTarget& target = *line.segment_loop->target;
    const bool closed = std::ranges::any_of(queue.segment_loop.plan, [&](const PlannedCorner& corner) {
        return !corner.open && corner.segment == target.segment && corner.lap_epoch == target.lap_epoch;
    });
    // The line's own corner is left out, so that having been heard does not count against it.
    const auto others = std::ranges::count_if(queue.segment_loop.memory.heard, [&](const auto& heard) {
        return heard.second == target.lap_epoch && heard.first != target.segment;
    });
    return closed || static_cast<std::size_t>(others) >= corner_cap(queue);
}

}
