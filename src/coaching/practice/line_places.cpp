#include "coaching/practice/loop_state.h"

#include <algorithm>
#include <ranges>

// Where the lines for the corners are said. Each corner has the straight before it to itself; what does not
// fit there goes to the last straight before it that has time to spare.
namespace coaching {

double reference_brake_point(const CornerRecord& corner, const LoopTick& tick) {
    constexpr double reach_m = 20;
    const Segment& segment = corner.segment;
    const SegmentObservation& best = tick.timer.reference_of(corner.index)->observation;
    const auto first = std::ranges::find_if(
        best.context, [&](const PedalSample& sample) { return sample.distance_m >= segment.start_m; });
    const bool arrives_braking =
        first != best.context.end() && first->distance_m <= segment.start_m + reach_m && first->brake > 0.1F;
    if (arrives_braking) return segment.start_m;
    return best.brake_onset ? best.brake_onset->distance_m : segment.entry_m;
}

namespace {

// A driver who brakes too early has to have heard it by then.
double approach_distance_in_use(const CornerRecord& corner, const LoopTick& tick) {
    double earliest_m = reference_brake_point(corner, tick);
    for (const std::optional<double>& onset_m : corner.onsets_m)
        earliest_m = std::min(earliest_m, onset_m.value_or(earliest_m));
    return earliest_m;
}

const CornerRecord& corner_before(const LoopState& loop, const CornerRecord& corner) {
    return &corner == &loop.corners.front() ? loop.corners.back() : *std::prev(&corner);
}

// From where on the best pass was flat out, up to the end of the corner
double full_throttle_point(const CornerRecord& corner, const LoopTick& tick) {
    constexpr float full = 0.95F;
    const Segment& segment = corner.segment;
    double flat_out_m = segment.end_m;
    for (const PedalSample& sample :
         tick.timer.reference_of(corner.index)->observation.context | std::views::reverse) {
        if (sample.distance_m > segment.end_m) continue;
        if (sample.throttle < full || sample.distance_m < segment.start_m) break;
        flat_out_m = sample.distance_m;
    }
    return flat_out_m;
}

// The last straight before the corner that can take one more line, beside that for its own corner. `taken`
// is the corner behind one that cannot.
std::optional<ApproachTarget> straight_with_time(const LoopState& loop, const LoopTick& tick,
                                                 const CoachingMessage& line,
                                                 std::span<const CoachingMessage> others,
                                                 std::optional<std::int16_t> taken) {
    constexpr double apart_s = 2;  // from the braking for that corner, or from its own line
    const ApproachTarget& own = *line.segment_loop->target;
    const double speech_s = tick.queue.shortest_line_seconds(line);
    const std::size_t count = loop.corners.size();
    const auto corner = std::ranges::find(loop.corners, own.segment, &CornerRecord::id);
    const auto index = static_cast<std::size_t>(corner - loop.corners.begin());
    for (std::size_t back = 1; back < count; ++back) {
        const CornerRecord& host = loop.corners[(index + count - back) % count];
        const std::uint64_t lap_epoch = own.lap_epoch - (back > index);
        ApproachTarget place = straight_before(loop, tick, host, lap_epoch);
        if (car_place(loop, tick) >= place.end) return std::nullopt;
        if (place.start >= place.end || host.was_offered_for(lap_epoch) || host.id() == taken) continue;
        double taken_s = apart_s;
        bool has_guest = std::ranges::any_of(loop.corners, [&](const CornerRecord& other) {
            return other.offered && other.offered->straight == place.start;
        });
        for (const CoachingMessage& other : others) {
            const ApproachTarget& target = *other.segment_loop->target;
            if (target.start != place.start) continue;
            has_guest = has_guest || target.segment != host.id();
            taken_s += tick.queue.shortest_line_seconds(other);
        }
        place.end = std::max(place.times->before(place.end, taken_s), place.start);
        if (has_guest || place.seconds_left(car_place(loop, tick)) < speech_s) continue;
        place.segment = own.segment;
        place.lap_epoch = own.lap_epoch;
        return place;
    }
    return std::nullopt;
}

}

void find_straights(LoopState& loop, const LoopTick& tick) {
    std::vector<Straight>& straights = tick.queue.segment_loop.straights;
    straights.clear();
    for (CornerRecord& corner : loop.corners) {
        corner.approach_m = approach_distance_in_use(corner, tick);
        corner.straight_m = corner_before(loop, corner).segment.end_m;
    }
    constexpr double advice_s = 3.5;
    const bool has_time = std::ranges::any_of(loop.corners, [&](const CornerRecord& corner) {
        const ApproachTarget way = straight_before(loop, tick, corner, loop.lap_epoch);
        return way.start < way.end && way.times->between(way.start, way.end) >= advice_s;
    });
    if (!has_time)  // as on a short oval, where the driver has nothing to do on his way out of a corner
        for (CornerRecord& corner : loop.corners)
            corner.straight_m = full_throttle_point(corner_before(loop, corner), tick);
    for (const CornerRecord& corner : loop.corners) {
        const ApproachTarget way = straight_before(loop, tick, corner, loop.lap_epoch);
        if (way.start < way.end) straights.push_back({way.start.distance_m, way.end.distance_m, corner.id()});
    }
}

ApproachTarget straight_before(const LoopState& loop, const LoopTick& tick, const CornerRecord& corner,
                               std::uint64_t lap_epoch) {
    const bool from_last_lap = &corner == &loop.corners.front();
    return {.times = tick.queue.segment_loop.times,
            .lap_epoch = lap_epoch,
            .segment = corner.id(),
            .start = {lap_epoch - from_last_lap, corner.straight_m},
            .end = {lap_epoch, corner.approach_m}};
}

bool fits_before_corner(const LoopTick& tick, const CoachingMessage& line) {
    const ApproachTarget& way = *line.segment_loop->target;
    return way.start < way.end
           && tick.queue.shortest_line_seconds(line) <= way.times->between(way.start, way.end);
}

namespace {

// Where he hears how quick the last lap was
bool is_in_way_of_lap_time(const LoopTick& tick, const CoachingMessage& line) {
    constexpr double lap_time_s = 3;
    const ApproachTarget& way = *line.segment_loop->target;
    return way.start.lap_epoch < way.end.lap_epoch
           && way.times->between(0, way.end.distance_m)
                  < lap_time_s + tick.queue.shortest_line_seconds(line) + way.behind_line_s();
}

}

void find_places(const LoopState& loop, const LoopTick& tick, std::vector<CoachingMessage>& lines) {
    const auto stay = std::stable_partition(lines.begin(), lines.end(), [&](const CoachingMessage& line) {
        return fits_before_corner(tick, line) && !(tick.qualifying_lap && is_in_way_of_lap_time(tick, line));
    });
    std::vector<CoachingMessage> others(std::make_move_iterator(stay), std::make_move_iterator(lines.end()));
    lines.erase(stay, lines.end());
    if (tick.qualifying) return;
    const auto corner_of = [&](const CoachingMessage& line) -> const CornerRecord& {
        return *std::ranges::find(loop.corners, line.segment_loop->target->segment, &CornerRecord::id);
    };
    const auto was_heard_last_time = [&](const CoachingMessage& line) {
        const auto& offered = corner_of(line).offered;
        return offered && offered->heard && offered->lap_epoch + 1 == line.segment_loop->target->lap_epoch;
    };
    // When there are more of them than places, each gets its turn, and so do explanations.
    std::ranges::stable_sort(others, std::greater(), [&](const CoachingMessage& line) {
        const auto& focus = corner_of(line).focus;
        return std::pair(!was_heard_last_time(line), focus ? focus->measured_loss_s : 0);
    });
    const auto taken = corner_behind_next_why(loop, tick);
    for (CoachingMessage& line : others) {
        auto place =
            straight_with_time(loop, tick, line, lines, was_heard_last_time(line) ? taken : std::nullopt);
        if (!place) continue;
        line.segment_loop->target = std::move(*place);
        line.segment_loop->gear_call.reset();  // it would be forgotten by then
        lines.push_back(std::move(line));
    }
}

}
