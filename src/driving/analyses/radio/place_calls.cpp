/*
 * Turns settled changes of place into radio lines, or swallows them with a log entry. observe()
 * has to see the tick before step(), because it notes the pit exit that step_after_stop() waits
 * on. step() then speaks first of the rejoin place, next of what has settled behind the stop, and
 * last of single changes by their cause. told_ is what each of these is compared with, and heard()
 * sets it from outside.
 */
#include "driving/analyses/radio/place_calls.h"

#include "base/log.h"
#include "coaching/trigger.h"

#include <fmt/core.h>

#include <utility>

namespace driving {

using coaching::CoachingMessage;
using coaching::Priority;

namespace {

// The fingerprint is built from key and place together, so the same wording for another place is
// another message.
CoachingMessage place_line(std::string_view key, std::int32_t place, Priority priority = Priority::medium) {
    return {.key = std::string(key),
            .values = {{"pos", std::to_string(place)}},
            .priority = priority,
            .expiry_s = 6,
            .trigger = coaching::Trigger::radio_position,
            .category = "level6_comms",
            .fingerprint = coaching::fingerprint(fmt::format("{}:{}", key, place))};
}

}

void PlaceCalls::observe(const Tick& tick) {
    changes_.observe(tick);
    if (tick.in_pits) told_ = 0;
}

std::optional<CoachingMessage> PlaceCalls::step(const Tick& tick) {
    using enum PlaceChange::Cause;
    // The exchange stores the place even when he knows it already; then there is no line and the
    // tick goes on below.
    if (const auto place = changes_.step_after_stop(tick); place && std::exchange(told_, *place) != *place) {
        log_info("[RADIO] Rejoin position settled at P{}: announcing once", *place);
        return place_line(changes_.was_place_old() ? "radio.position_now" : "radio.position_after_stop",
                          told_);
    }
    if (changes_.is_coming_out()) return std::nullopt;
    const auto change = changes_.step(tick);
    constexpr double settled_s = 15;
    if (is_settling_ && changes_.place() == tick.place.position && changes_.held_s(tick.now) >= settled_s)
        return call_settled();
    if (!change) return std::nullopt;
    // told_ is left alone here, so that call_settled() can compare the final place with the one he
    // heard on rejoining.
    if (change->cause == own_stop) {
        // While the others stop as well, the place will change again.
        log_info(
            "[RADIO] Pit cycle position change P{} -> P{}: rejoin position already announced, adopting "
            "silently",
            change->from, change->to);
        last_ = Direction::none;
        is_settling_ = true;
        return std::nullopt;
    }
    // told_ moves on before the cause is looked at, so a place that is swallowed below, even by
    // call_fight(), counts as known.
    const bool is_known = std::exchange(told_, change->to) == change->to;
    if (is_known || change->cause == smaller_field) {
        log_info("[RADIO] Suppressed position announce P{} -> P{}: {}", change->from, change->to,
                 is_known ? fmt::format("already announced P{}", told_)
                          : "field shrank (disconnect, not overtake)");
        return std::nullopt;
    }
    if (change->cause == fight) return call_fight(*change, tick.now);
    last_ = Direction::none;
    log_info("[RADIO] Pit cycle position change P{} -> P{} (rival pitted: true): announcing neutrally",
             change->from, change->to);
    return place_line("radio.position_rival_pitted", change->to);
}

// What has come of the place he heard behind his stop.
std::optional<CoachingMessage> PlaceCalls::call_settled() {
    is_settling_ = false;
    const std::int32_t before = std::exchange(told_, changes_.place());
    // Told P9 on rejoining and settled at P6, he hears of a gain. With 0 there is nothing to
    // compare with, and the place is only stored.
    if (told_ == before || before == 0) return std::nullopt;
    return place_line(told_ < before ? "radio.position_gained" : "radio.position_lost", told_);
}

std::optional<CoachingMessage> PlaceCalls::call_fight(const PlaceChange& change, double now) {
    const Direction direction = change.is_gain() ? Direction::gained : Direction::lost;
    // P5 -> P4 is called, and a drop back to P5 before last_call_ is due is swallowed. That clears
    // last_, so taking P4 again is called.
    if (last_ != Direction::none && last_ != direction && !last_call_.is_due(now)) {
        log_info("[RADIO] Suppressed contradicting position change P{} -> P{}", change.from, change.to);
        last_ = Direction::none;
        return std::nullopt;
    }
    last_ = direction;
    is_settling_ = false;
    last_call_.start(now);
    // Before whatever there is to say of the gaps: behind that it would be old.
    return place_line(change.is_gain() ? "radio.position_gained" : "radio.position_lost", change.to,
                      Priority::high);
}

}
