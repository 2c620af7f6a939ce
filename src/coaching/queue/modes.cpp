/*
 * Keeps the conditions that make the coach speak less: state of mind, tyre wear, and how wet the
 * surface is. The setters may be called on every tick, since a repeated value changes nothing. A
 * changed surface must be confirmed first, and a change to dry starts a hold that
 * check_post_wet_release ends.
 */
#include "coaching/queue/modes.h"

#include "base/log.h"
#include "base/row_for.h"

#include <array>
#include <cmath>
#include <utility>

namespace coaching {

void Modes::set_state_of_mind(MentalState state) {
    // The rows follow the order of MentalState.
    constexpr std::array<std::pair<std::string_view, double>, 5> states{
        {{"Calm", 1}, {"Flow", 1.5}, {"Pressing", 1.3}, {"Hesitant", 0.8}, {"Tilt", 1.5}}};
    if (std::exchange(state_of_mind, state) == state) return;
    const auto& [name, factor] = row_for(states, state);
    mind_factor = factor;
    log_info("[FOCUS] QueueCore state: {} (cooldown multiplier: {:.1f}x)", name, factor);
}

void Modes::set_tire_wear(double percent) {
    // An unreadable figure counts as no wear. 39% gives 1, 40% gives 1.2, and 70% gives 1.4.
    const double factor = !std::isfinite(percent) || percent < 40 ? 1 : percent < 70 ? 1.2 : 1.4;
    if (std::exchange(tire_factor, factor) != factor)
        log_info("[COACHING] CVX-3535 tire wear {:.0f}% -> cooldown multiplier {:.1f}x", percent, factor);
}

std::optional<TrackSurface> Modes::set_conditions_mode(TrackSurface report, double now) {
    constexpr double confirmation_s = 10;
    if (!surface) {
        surface = report;
        log_info("[COACHING] CVX-5252: conditions mode {} (session start)", static_cast<int>(report));
        return std::nullopt;
    }
    // A report of the accepted surface discards the candidate, so brief flickering never adds up
    // to ten seconds.
    if (report == *surface) {
        reported_surface.reset();
        return std::nullopt;
    }
    // Another candidate starts the time anew: damp from 100 s and wet from 105 s make wet count at
    // 115 s.
    if (reported_surface != report) {
        reported_surface = report;
        reported_since = now;
    }
    if (age(reported_since, now) < confirmation_s) return std::nullopt;

    log_info("[COACHING] CVX-5252: conditions mode {} -> {}", static_cast<int>(*surface),
             static_cast<int>(report));
    surface = report;
    reported_surface.reset();
    if (report == TrackSurface::dry) {
        post_wet_hold = true;
        log_info(
            "[COACHING] CVX-5603: post-wet hold on, comparisons muted until a clean lap is within 2% of the "
            "reference");
    }
    return report;
}

bool Modes::check_post_wet_release(double lap_s, bool clean, std::optional<double> reference_s) {
    // The hold outlasts laps that are not clean, lack a reference or are too slow. With a
    // reference of 90 s, a clean lap of 91.8 s or less ends it.
    if (!post_wet_hold || surface != TrackSurface::dry || !clean || !reference_s
        || lap_s > *reference_s * 1.02)
        return false;
    post_wet_hold = false;
    log_info("[COACHING] CVX-5603: post-wet hold off, clean lap {:.3f}s within 2% of reference {:.3f}s",
             lap_s, *reference_s);
    return true;
}

}
