#include "driving/analyses/radio/place_changes.h"

#include "base/log.h"

#include <algorithm>
#include <utility>

namespace driving {

namespace {

constexpr double others_pass_s = 60;
constexpr std::size_t most_remembered = 5;  // places

// Assetto Corsa's place is that in a list that only moves when somebody crosses the line. So it is right
// where the driver does.
bool counts_at_line(const Tick& tick) { return tick.game == names::GameKind::AC; }

// At whose end it is counted: the lap, or the sector
std::int32_t counted_part(const Tick& tick) {
    return counts_at_line(tick) ? tick.frame.lap_number : tick.frame.sector_index;
}

}

void PlaceChanges::observe(const Tick& tick) {
    rivals_.observe(tick);
    follow_count(tick);
    if (tick.race && tick.frame.lap_number <= 1) follow_first_lap(tick);
    const bool comes_out = std::exchange(was_in_pits_, tick.in_pits) && !tick.in_pits;
    if (comes_out && std::exchange(has_driven_, false)) {
        rejoined_ = Place{};
        back_since_ = tick.now;
        was_place_old_ =
            !is_counted_now_ && std::ranges::none_of(tick.standings.opponents, [](const auto& car) {
                return car.race_position.has_value();
            });
        if (was_place_old_) part_of_old_place_ = counted_part(tick);
        if (tick.race)
            log_info("[RADIO] Pit exit at {:.1f}s, position changes are pit cycle for {:.0f}s", tick.now,
                     others_pass_s);
    }
    if (!comes_out && !tick.in_pits && tick.frame.speed > 50) has_driven_ = true;
    if (part_of_old_place_ == counted_part(tick) && !is_counted_now_)
        back_since_ = tick.now;
    else
        part_of_old_place_.reset();
}

void PlaceChanges::go_back(const Tick& tick) {
    constexpr double farthest_s = 45;  // with the time in which he looks for the moment
    const auto is_taken_back = [&] {
        return held_.position != tick.place.position && held_s(tick.now) < farthest_s;
    };
    for (; !held_before_.empty() && is_taken_back(); held_before_.pop_back()) held_ = held_before_.back();
    candidate_ = {};
    first_lap_ = {tick.place.position, tick.now, tick.place.field};
    first_lap_before_ = 0;
    rejoined_.reset();
}

// A place that changes far from the end of a sector was not counted there.
void PlaceChanges::follow_count(const Tick& tick) {
    constexpr double at_its_end_s = 2;
    const std::int32_t position = tick.place.position;
    if (std::exchange(sector_, tick.frame.sector_index) != tick.frame.sector_index) {
        in_sector_since_ = tick.now;
        is_counted_now_ = false;
    }
    const bool is_new = std::exchange(shown_, position) != position;
    is_counted_now_ |= is_new && !counts_at_line(tick) && tick.now - in_sector_since_ > at_its_end_s;
}

// Nobody counts places through the first corners. Behind them he hears what has become of his grid place; but
// who led there and is fifth has not won one.
void PlaceChanges::follow_first_lap(const Tick& tick) {
    constexpr double a_moment_s = 3;
    const Place now{tick.place.position, tick.now, tick.place.field};
    const bool is_on_grid = tick.frame.before_race_start();
    if (held_.position == 0 || is_on_grid) held_ = now;
    if (is_on_grid || now.position == first_lap_.position) return;
    if (tick.now - first_lap_.since >= a_moment_s) first_lap_before_ = first_lap_.position;
    first_lap_ = now;
}

bool PlaceChanges::is_back_from_stop(double now) const {
    return back_since_ && now - *back_since_ < others_pass_s;
}

std::optional<std::int32_t> PlaceChanges::step_after_stop(const Tick& tick) {
    constexpr double settled_s = 5;
    const std::int32_t position = tick.place.position;
    if (!rejoined_ || tick.in_pits || position < 1 || is_place_old()) return std::nullopt;
    if (rejoined_->position != position) rejoined_ = Place{position, tick.now};
    if (tick.now - rejoined_->since < settled_s) return std::nullopt;
    rejoined_.reset();
    return position;
}

std::optional<PlaceChange> PlaceChanges::step(const Tick& tick) {
    constexpr double settled_s = 3, settled_on_first_lap_s = 8;  // there the field is still close together
    constexpr double shortest_hold_s = 2, at_the_line_s = 2;
    const std::int32_t lap = tick.frame.lap_number, lap_before = std::exchange(lap_, lap);
    if (lap_before != lap && lap > 1) finish_line_crossed_ = tick.now;
    Place now{tick.place.position, tick.now, tick.place.field};
    if (now.position < 1 || is_place_old()) return std::nullopt;
    if (held_.position == 0) held_ = now;
    if (now.position == held_.position || now.position != candidate_.position) {
        if (now.position != held_.position) now.field = candidate_.field;  // as it was before the change
        candidate_ = now;
        return std::nullopt;
    }
    if (tick.now - candidate_.since < (lap > 1 ? settled_s : settled_on_first_lap_s)) return std::nullopt;
    const double after_line_s = candidate_.since - finish_line_crossed_;
    if (after_line_s >= 0 && after_line_s < at_the_line_s) {
        // There the order is for a moment that of the cars that have already been counted.
        log_info(
            "[RADIO] Suppressed position announce P{} -> P{}: change began {:.1f}s after the line "
            "crossing, re-checking",
            held_.position, now.position, after_line_s);
        candidate_.since = tick.now;
        return std::nullopt;
    }
    const Place before = std::exchange(held_, candidate_);
    held_before_.push_back(before);
    if (held_before_.size() > most_remembered) held_before_.pop_front();
    if (const double held_s = held_.since - before.since; held_s < shortest_hold_s) {
        log_info(
            "[RADIO] Suppressed position change P{} -> P{}: old position only stable for {:.1f}s (min "
            "{:.0f}s)",
            before.position, held_.position, held_s, shortest_hold_s);
        return std::nullopt;
    }
    const bool passed_through = lap <= 1 && first_lap_before_ > 0 && first_lap_before_ != held_.position;
    // Up from the grid, but down from where he was for a moment, or the other way round
    if (passed_through && (first_lap_before_ > held_.position) != (before.position > held_.position))
        return PlaceChange{before.position, held_.position, PlaceChange::Cause::first_corners};
    return PlaceChange{passed_through ? first_lap_before_ : before.position, held_.position,
                       cause(before.position, held_.field - tick.place.field, tick)};
}

PlaceChange::Cause PlaceChanges::cause(std::int32_t from, std::int32_t cars_gone, const Tick& tick) {
    using enum PlaceChange::Cause;
    const std::int32_t gained = from - tick.place.position;
    if (gained > 0 && cars_gone >= gained) return smaller_field;
    if (is_back_from_stop(tick.now)) return own_stop;
    return gained > 0 && rivals_.spend_stop(from, tick) ? rival_stop : fight;
}

}
