#include "driving/analyses/race/place_calls.h"

#include "base/log.h"

#include <fmt/core.h>

#include <utility>

namespace driving {

using coaching::CoachingMessage;
using coaching::Priority;

namespace {

CoachingMessage place_line(std::string_view key, std::int32_t place, Priority priority = Priority::low) {
    return {.key = std::string(key),
            .values = {{"pos", std::to_string(place)}},
            .priority = priority,
            .expiry_s = 6,
            .trigger = "radio_position",
            .category = "level6_comms",
            .fingerprint = coaching::fingerprint(fmt::format("{}:{}", key, place))};
}

void keep_quiet(std::int32_t from, std::int32_t to, std::string_view reason) {
    log_info("[RADIO] Suppressed position announce P{} -> P{}: {}", from, to, reason);
}

}

void PlaceCalls::observe(const Tick& tick) {
    rivals_.observe(tick);
    if (std::exchange(was_in_pits_, tick.in_pits) && !tick.in_pits) {
        back_since_ = tick.now;
        told_after_stop_ = false;
    }
}

bool PlaceCalls::is_back_from_stop(double now) const {
    constexpr double others_pass_s = 60;
    return back_since_ && now - *back_since_ < others_pass_s;
}

std::optional<CoachingMessage> PlaceCalls::step(const Tick& tick) {
    if (std::exchange(lap_, tick.frame.lap_number) != tick.frame.lap_number) line_crossed_ = tick.now;
    const auto change = settled_change(tick);
    return change ? call(*change, tick) : std::nullopt;
}

std::optional<PlaceCalls::Change> PlaceCalls::settled_change(const Tick& tick) {
    constexpr double shortest_hold_s = 2, at_the_line_s = 2;
    const double settled_s = is_back_from_stop(tick.now) ? 10 : 3;
    Place now{tick.place.position, tick.now, tick.place.field};
    if (held_.position == 0) held_ = now;
    if (now.position == held_.position || now.position != candidate_.position) {
        if (now.position != held_.position) now.field = candidate_.field;  // as it was before the change
        candidate_ = now;
        return std::nullopt;
    }
    if (tick.now - candidate_.since < settled_s) return std::nullopt;
    const double held_s = candidate_.since - held_.since;
    if (held_s >= shortest_hold_s && candidate_.since >= line_crossed_
        && candidate_.since - line_crossed_ < at_the_line_s) {
        // There the order is that of the cars that have already been counted.
        keep_quiet(held_.position, now.position, "it began at the line, re-checking");
        candidate_.since = tick.now;
        return std::nullopt;
    }
    const Change change{held_.position, now.position, candidate_.field - tick.place.field};
    held_ = candidate_;
    if (held_s >= shortest_hold_s) return change;
    keep_quiet(change.from, change.to, fmt::format("old position only stable for {:.1f}s", held_s));
    return std::nullopt;
}

std::optional<CoachingMessage> PlaceCalls::call(const Change& change, const Tick& tick) {
    const auto& [from, to, cars_gone] = change;
    const std::int32_t told = std::exchange(told_, to);
    if (told == to) {
        keep_quiet(from, to, "already announced");
        return std::nullopt;
    }
    if (change.is_gain() && cars_gone >= from - to) {
        keep_quiet(from, to, fmt::format("field shrank by {} (disconnect, not overtake)", cars_gone));
        return std::nullopt;
    }
    if (is_back_from_stop(tick.now)) return call_after_stop(change);
    if (const auto* rival = change.is_gain() ? rivals_.passed(from, tick) : nullptr) {
        log_info("[RADIO] Pit cycle position change P{} -> P{} (rival pitted: {}): announcing neutrally",
                 from, to, rival->name);
        last_ = Direction::none;
        return place_line("radio.position_rival_pitted", to);
    }
    return call_fight(change, tick.now);
}

std::optional<CoachingMessage> PlaceCalls::call_after_stop(const Change& change) {
    last_ = Direction::none;
    if (!std::exchange(told_after_stop_, true)) return place_line("radio.position_after_stop", change.to);
    keep_quiet(change.from, change.to, "rejoin position already announced");
    return std::nullopt;
}

std::optional<CoachingMessage> PlaceCalls::call_fight(const Change& change, double now) {
    const Direction direction = change.is_gain() ? Direction::gained : Direction::lost;
    if (last_ != Direction::none && last_ != direction && !last_call_.is_due(now)) {
        keep_quiet(change.from, change.to, "the places still change to and fro");
        last_ = Direction::none;
        return std::nullopt;
    }
    last_ = direction;
    last_call_.start(now);
    return change.is_gain() ? place_line("radio.position_gained", change.to, Priority::medium)
                            : place_line("radio.position_lost", change.to);
}

}
