#include "driving/analyses/rivals/dirty_air.h"

#include "base/texts.h"
#include "driving/analyses/phrases.h"
#include "driving/tick/race_moment.h"

#include <fmt/core.h>

#include <utility>

namespace driving {

using coaching::Priority;

namespace {

std::string metres_behind(const Tick& tick, float gap) {
    if (tick.frame.speed <= 10) return {};
    return tick.texts.translate("dirtyctx.behind",
                                {{"m", fmt::format("{:.0f}", gap * tick.frame.speed / 3.6F)}});
}

}

bool DirtyAir::matters(const Tick& tick) {
    if (!tick.analysis_enabled) return false;
    if (tick.race) return may_fight(tick);
    // In practice he pushes only when he wants to. On the way home nobody cares, whoever drives before him.
    return !tick.qualifying && !tick.takes_it_easy && !tick.held_up && !tick.in_pits && tick.frame.speed > 5
           && !is_behind_safety_car(tick);
}

void DirtyAir::judge(const Tick& tick, Lines& lines) {
    constexpr float reach = 2.5F;  // s
    constexpr double a_moment_s = 3;
    if (!tick.place.ahead_on_road) {
        if (!missing_since_) missing_since_ = tick.now;
        if (is_behind_ && tick.now - *missing_since_ >= a_moment_s) forget();
        return;
    }
    missing_since_.reset();
    const float gap = tick.place.ahead_on_road->gap;
    const bool is_clean = gap > reach;
    const auto call = is_clean ? leave(tick) : follow(tick, gap);
    if (!call) return;
    pause_.start(tick.now);
    lines.add({.key = std::string(call->key),
               .values = {{"gap", gap_phrase(gap)}, {"dist", metres_behind(tick, gap)}},
               .priority = call->priority});
}

void DirtyAir::forget() {
    is_behind_ = has_told_ = is_known_ = false;
    since_.reset();
    repeats_ = 0;
}

// A moment of it is not worth a word.
std::optional<DirtyAir::Call> DirtyAir::leave(const Tick& tick) {
    const auto since = std::exchange(since_, std::nullopt);
    if (!since || tick.now - *since <= 3) return std::nullopt;
    // Who has passed the car hears of his place, and sees the rest himself.
    constexpr double just_passed_s = 3;
    const bool is_known = is_known_ || (tick.race && tick.place_held_s < just_passed_s);
    forget();
    if (is_known || !pause_.is_due(tick.now)) return std::nullopt;
    told_ = Severity::clear;
    return Call{"dirty.clear", Priority::low};
}

std::optional<DirtyAir::Call> DirtyAir::follow(const Tick& tick, float gap) {
    constexpr int most_repeats = 2;
    is_behind_ = true;
    if (!since_) since_ = tick.now;
    const bool is_alongside = !gap_phrase(gap);
    if (is_known_ || is_alongside || !pause_.is_due(tick.now) || tick.now - *since_ < 2.4)
        return std::nullopt;
    is_known_ = !has_told_ && !news_.start_if_due(tick.now);
    if (is_known_) return std::nullopt;

    const Severity now = gap > 1.5F ? Severity::light : gap > 0.8F ? Severity::moderate : Severity::severe;
    const bool is_in_corner = tick.curvature && *tick.curvature >= 0.003F;
    const Severity before = told_;
    if (now == Severity::severe && has_told_ && before == Severity::severe) {
        if (++repeats_ > most_repeats) return std::nullopt;
        return Call{"dirty.severe_repeat", Priority::medium};
    }
    if (now != Severity::severe && std::exchange(has_told_, true)) {
        if (now != Severity::moderate || before != Severity::severe) return std::nullopt;
        told_ = now;
        return Call{"dirty.moderate_easing", Priority::low};
    }
    has_told_ = true;
    told_ = now;
    if (now == Severity::severe)
        return Call{is_in_corner ? "dirty.severe_corner" : "dirty.severe_straight", Priority::high};
    if (now == Severity::moderate)
        return Call{is_in_corner ? "dirty.moderate_corner" : "dirty.moderate_straight", Priority::medium};
    return Call{is_in_corner ? "dirty.light_corner" : "dirty.light_straight", Priority::low};
}

}
