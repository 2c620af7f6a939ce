/*
 * Finds the leader of a race from the cars' positions in the world. During the first lap step has
 * the driver's own positions stored as a map of the road; if that is complete enough early in the
 * next lap, counting begins. From then on, about once a second, each car is placed on the map, its
 * laps are counted at the line, and the one farthest ahead is taken. He is given only while the
 * driver's reckoned place roughly agrees with the game's.
 */
#include "driving/standings/leader_on_road.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <utility>

namespace driving {

using telemetry::OpponentData;
using telemetry::TelemetryData;
using telemetry::Vec3;

namespace {

// A single car with a position, but neither a place nor a lap, is enough.
bool tells_only_places(const telemetry::SessionOpponents& standings) {
    return std::ranges::any_of(standings.opponents, [](const OpponentData& car) {
        return car.world_position && !car.race_position && car.lap_number == 0;
    });
}

float metres_between(const Vec3& a, const Vec3& b) {
    return std::hypot(a[0] - b[0], a[1] - b[1], a[2] - b[2]);
}

}

std::optional<PlaceInRace> LeaderOnRoad::step(const TelemetryData& frame, double now) {
    constexpr float longest_gap_s = 5;  // nobody is half a lap farther by then
    constexpr double between_looks_s = 1;
    if (frame.session.kind() != telemetry::SessionKind::race || !tells_only_places(frame.opponents))
        return std::nullopt;
    // Who pauses alone stops the race's clock and the other cars, too.
    const std::optional<float> clock_ms = frame.session.time_remaining_ms;
    // If 60 s pass between two frames, but the race clock only went from 1,800,000 to 1,799,000
    // ms, the race stood still and the counts still hold.
    const bool has_stood =
        clock_ms > 0.0F && clock_ms_ && std::fabs(*clock_ms - *clock_ms_) < 1000 * longest_gap_s;
    // After a longer gap laps may have been missed, so everything begins anew; past the first lap
    // there is then no answer.
    if (!seen_at_ || (now - *seen_at_ > longest_gap_s && !has_stood)) {
        *this = {};
        saw_start_ = frame.lap_number <= 1;
    }
    seen_at_ = now;
    clock_ms_ = clock_ms;
    if (!saw_start_) return std::nullopt;
    if (!is_counting_) learn_road(frame);
    // Between two looks the last result is handed out again; while the road is still being learnt
    // it is empty.
    if (!is_counting_ || (counted_at_ && now - *counted_at_ < between_looks_s)) return leader_;
    counted_at_ = now;
    follow_cars(frame, now);
    find_leader(frame);
    return leader_;
}

void LeaderOnRoad::learn_road(const TelemetryData& frame) {
    if (!frame.normalized_position || !frame.player_world_position) return;
    if (frame.lap_number <= 1) {
        // The clamp keeps the index inside the array: 0.9999 gives piece 399, while 1.0 would give
        // 400, one past the end.
        const auto piece =
            static_cast<std::size_t>(std::clamp(*frame.normalized_position, 0.0F, 0.9999F) * pieces);
        road_[piece] = *frame.player_world_position;
        return;
    }
    // On some tracks it turns a moment after the lap has begun.
    if (*frame.normalized_position > 0.9F) return;
    // A tenth may be missing, as the game may tell places rarely.
    const auto known = std::ranges::count_if(road_, [](const auto& place) { return place.has_value(); });
    // Of 400 pieces 360 are enough. This is decided once: if it fails, saw_start_ goes too, and
    // step gives none until it begins anew.
    is_counting_ = *frame.normalized_position < 0.5F && known * 10 >= std::ptrdiff_t{pieces} * 9;
    saw_start_ = is_counting_;
}

// Takes the middle of the nearest known piece, if that is less than 60 m away.
std::optional<float> LeaderOnRoad::driven_at(const Vec3& position, std::optional<float> last) const {
    constexpr float widest_m = 60, farthest = 0.2F;  // of the lap, since the last look
    float nearest_m = widest_m;
    std::optional<float> driven;
    for (std::size_t piece = 0; piece < pieces; ++piece) {
        const float here = (static_cast<float>(piece) + 0.5F) / pieces;
        // Only pieces near the last place count, so a car does not jump to another stretch that
        // runs close by. The remainder wraps at the line: from 0.95 to 0.02 is 0.07 of a lap, not
        // 0.93.
        if (!road_[piece] || (last && std::fabs(std::remainder(here - *last, 1.0F)) > farthest)) continue;
        const float metres = metres_between(*road_[piece], position);
        if (metres >= nearest_m) continue;
        nearest_m = metres;
        driven = here;
    }
    return driven;
}

void LeaderOnRoad::Car::move_to(float place, double now) {
    // A jump of more than half a lap can only be the line: from 0.98 to 0.03 is a new lap, not a
    // way back.
    if (driven - place > 0.5F) {
        // The moment at the line is interpolated. With those places and 1 s between the looks,
        // 0.03 / 0.05 puts it 0.6 s ago.
        const double since_line = double{place} / (1 - driven + place) * (now - seen_at);
        const auto before = std::exchange(began_at, now - since_line);
        // A lap is timed only if its own beginning was seen at the line.
        if (before) best_lap_s = std::min(best_lap_s.value_or(*began_at - *before), *began_at - *before);
        ++lap;
    } else if (place - driven > 0.5F) {
        // Back over the line, as from 0.01 to 0.99, the lap is taken off again. Its start is
        // dropped, so the next crossing times no lap.
        --lap;
        began_at.reset();
    }
    driven = place;
    seen_at = now;
}

// Who cannot be found stays where he was: he is in his garage.
void LeaderOnRoad::follow_cars(const TelemetryData& frame, double now) {
    for (const OpponentData& other : frame.opponents.opponents) {
        if (!other.world_position) continue;
        const auto known = cars_.find(other.id);
        if (known == cars_.end()) {
            const auto driven = driven_at(*other.world_position, std::nullopt);
            const std::int32_t lap = frame.lap_number;
            // A car in the second half of the lap is taken to be still short of the line: with the
            // driver on lap 2, one at 0.97 is on lap 1, one at 0.03 on lap 2. If it is not found
            // on the road, the next look tries again.
            if (driven)
                cars_[other.id] = {.lap = *driven > 0.5F ? lap - 1 : lap, .driven = *driven, .seen_at = now};
            continue;
        }
        Car& car = known->second;
        const auto driven = driven_at(*other.world_position, car.driven);
        if (driven) car.move_to(*driven, now);
    }
}

void LeaderOnRoad::find_leader(const TelemetryData& frame) {
    const auto laps_of = [](const Car& car) { return static_cast<float>(car.lap) + car.driven; };
    const float own = static_cast<float>(frame.lap_number) + lap_fraction(frame, std::nullopt);
    const Car* first = nullptr;
    std::int32_t place = 1;
    for (const auto& [id, car] : cars_) {
        // Counts from 1 upwards, one for each car that has driven farther than the driver.
        place += laps_of(car) > own;
        if (!first || laps_of(car) > laps_of(*first)) first = &car;
    }
    // A pass may just be happening.
    const bool fits = first && std::abs(place - frame.opponents.player_position) <= 1;
    // Cleared first, so that a leader who no longer fits is not handed out until the next look.
    leader_.reset();
    if (!fits) return;
    const auto own_best_s = static_cast<float>(frame.opponents.player_best_lap_time_ms.value_or(0)) / 1000;
    leader_ = PlaceInRace{first->lap, first->driven};
    // His laps are measured by eye: a small lead says nothing of his pace.
    constexpr float clear_lead = 0.5F;  // laps
    // The lap time is a share of the driver's best: 95 s against 100 s gives 0.95. Without a best
    // lap of either, it is left as it was.
    if (first->best_lap_s && own_best_s > 0 && laps_of(*first) - own > clear_lead)
        leader_->lap_time = std::clamp(static_cast<float>(*first->best_lap_s) / own_best_s, 0.7F, 1.05F);
}

}
