/*
 * Speaks to a driver under a blue flag: first that it is shown, then where to let the other car
 * by, and a warning when that car is near. observe clears has_seen_ and the nearest gap whenever
 * no flag is shown, so that judge starts anew with the next one. Both the first line and the
 * warning start shown_line_, while yield_line_ spaces the advice.
 */
#include "driving/analyses/rivals/blue_flag.h"

#include "driving/analyses/phrases.h"
#include "driving/reference/references.h"
#include "driving/tick/on_the_road.h"
#include "telemetry/frame/session_codes.h"

#include <fmt/core.h>

#include <cmath>
#include <utility>

namespace driving {

using coaching::CoachingMessage;
using coaching::Priority;

namespace {

constexpr float near_s = 1.5F;

CoachingMessage blue_line(std::string key, NamedValues values, Priority priority) {
    return {.key = std::move(key), .values = std::move(values), .priority = priority, .expiry_s = 8};
}

CoachingMessage shown_line(const std::optional<LappingCar>& car) {
    const auto gap = car ? gap_phrase(car->gap) : std::nullopt;
    if (!gap) return blue_line("blueflag.shown_generic", {}, Priority::high);
    return blue_line(car->leads ? "blueflag.shown_leader" : "blueflag.shown_faster", {{"gap", *gap}},
                     Priority::high);
}

CoachingMessage near_line(const LappingCar& car) {
    const auto gap = gap_phrase(car.gap);
    return blue_line(gap ? "blueflag.imminent_car" : "blueflag.imminent_generic",
                     gap ? NamedValues{{"gap", *gap}} : NamedValues{}, Priority::high);
}

// An unknown curvature does not count as straight.
bool is_straight(std::optional<float> curvature) { return curvature && *curvature < 0.002F; }

// Metres to where the line of the best lap runs straight, when that is far enough to prepare for.
std::optional<float> next_straight(const Tick& tick) {
    const auto& line = tick.references.trace;
    if (!line) return std::nullopt;
    // The first straight point decides: nearer than 150 m it gives nothing, even if another
    // straight follows. fmod carries the search over the line: from 4900 m on a lap of 5000, 200 m
    // ahead is read at 100.
    for (float ahead = 50; ahead <= 600; ahead += 5)
        if (is_straight(line->curvature_at(std::fmod(tick.frame.distance + ahead, line->length()))))
            return ahead >= 150 ? std::optional(ahead) : std::nullopt;
    return std::nullopt;
}

CoachingMessage yield_line(const Tick& tick, std::optional<float> gap) {
    const auto line = [](std::string key, NamedValues values = {}) {
        return blue_line(std::move(key), std::move(values), Priority::medium);
    };
    // A car this close goes before all advice on where to yield.
    if (gap && *gap <= near_s) return line("blueflag.yield_immediate");
    if (is_straight(tick.curvature)) return line("blueflag.yield_hold");
    // Rounded to hundreds: 340 m is told as 300, and 150 as 200.
    if (const auto straight = next_straight(tick))
        return line("blueflag.yield_straight_dist",
                    {{"dist", fmt::format("{:.0f}", std::round(*straight / 100) * 100)}});
    const std::int32_t sector = tick.frame.sector_index;
    if (sector == 0 || sector == 1)
        return line("blueflag.yield_corner_exit", {{"s", fmt::format("{}", sector + 1)}});
    return line("blueflag.yield_next_straight");
}

}

bool BlueFlag::is_shown(const Tick& tick) {
    return is_on_the_road(tick) && tick.race
           && tick.frame.session.flag_status == telemetry::flag_status::blue;
}

void BlueFlag::observe(const Tick& tick) {
    if (is_shown(tick)) return;
    has_seen_ = false;
    nearest_gap_.reset();
}

void BlueFlag::judge(const Tick& tick, Lines& lines) {
    const auto car = lapping_car(tick.standings, tick.frame, tick.pace);
    // When the car is no longer found, the last gap stays and still serves yield_line.
    if (car) nearest_gap_ = car->gap;
    // Marked as seen even if shown_line_ is not due: a flag that soon returns is not announced
    // again, but the following ticks go on to the warning and the advice.
    if (!std::exchange(has_seen_, true)) {
        if (!shown_line_.start_if_due(tick.now)) return;
        lines.add(shown_line(car));
        yield_line_.start(tick.now);  // while the flag itself still waits for its turn, it would replace it
    } else if (car && car->gap <= near_s) {
        // Counts 7.5 s from the last start of shown_line_, in place of that cooldown's own length:
        // after a line at 100 s the warning can come at 107.5. Until then this branch keeps the
        // advice back, too.
        if (!Cooldown{7.5, shown_line_.started}.is_due(tick.now)) return;
        lines.add(near_line(*car));
        shown_line_.start(tick.now);
    } else if (yield_line_.start_if_due(tick.now)) {
        lines.add(yield_line(tick, nearest_gap_));
    }
}

}
