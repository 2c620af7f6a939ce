#include "driving/analyses/radio/place_calls.h"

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

}

std::optional<CoachingMessage> PlaceCalls::step(const Tick& tick) {
    constexpr double one_stop_s = 90;
    const auto change = changes_.step(tick);
    if (!change || std::exchange(told_, change->to) == change->to) return std::nullopt;
    if (change->cause == PlaceChange::Cause::fight) return call_fight(*change, tick.now);
    last_ = Direction::none;
    switch (change->cause) {
        case PlaceChange::Cause::own_stop:
            // Once: while the others stop as well, the place will change again.
            if (after_stop_call_ && tick.now - *after_stop_call_ < one_stop_s) return std::nullopt;
            after_stop_call_ = tick.now;
            return place_line("radio.position_after_stop", change->to);
        case PlaceChange::Cause::rival_stop: return place_line("radio.position_rival_pitted", change->to);
        default: return std::nullopt;
    }
}

std::optional<CoachingMessage> PlaceCalls::call_fight(const PlaceChange& change, double now) {
    const Direction direction = change.is_gain() ? Direction::gained : Direction::lost;
    if (last_ != Direction::none && last_ != direction && !last_call_.is_due(now)) {
        log_info("[RADIO] Suppressed contradicting position change P{} -> P{}", change.from, change.to);
        last_ = Direction::none;
        return std::nullopt;
    }
    last_ = direction;
    last_call_.start(now);
    return change.is_gain() ? place_line("radio.position_gained", change.to, Priority::medium)
                            : place_line("radio.position_lost", change.to);
}

}
