#include "driving/step/watch_arrival.h"

#include "base/numbers.h"
#include "driving/analyses/phrases.h"
#include "driving/step/driving_state.h"
#include "settings/settings.h"

namespace driving {
namespace {

using telemetry::PerformanceSnapshot;

coaching::CoachingMessage performance_warning(const PerformanceSnapshot& arrival) {
    return {.key = "session.performance_low",
            .values = {{"stability", std::to_string(saturated<int>(arrival.stability_score))},
                       {"jitter", format_duration_ms(saturated<std::int64_t>(arrival.packet_jitter_ms))}},
            .priority = coaching::Priority::low,
            .expiry_s = 120,
            .category = "performance"};
}

bool wants_throttle(const settings::Config& config) {
    return config.coaching.auto_throttle_performance
           && config.system.performance_mode == settings::PerformanceMode::automatic;
}

std::optional<ThrottleChange> judge(DrivingState& state, const Tick& tick,
                                    const PerformanceSnapshot& arrival) {
    const bool is_watched = names::game(tick.game).coach.may_pause && !tick.race;
    if (is_watched) state.grades.note(arrival);
    const bool may_pause = is_watched && state.grades.perf_flags_majority() && state.parts.is_weak_machine();
    if (may_pause && state.grades.is_still_bad() && tick.frame_tick.settings->coaching.enabled
        && state.struggle_line.start_if_due(tick.now))
        state.session.lines.add(performance_warning(arrival));

    if (!wants_throttle(*tick.frame_tick.settings)) return state.throttle.release(arrival.status, tick.at);
    return tick.analysis_enabled ? state.throttle.step(arrival.status, may_pause, tick.at) : std::nullopt;
}

}

void watch_arrival(DrivingState& state, Tick& tick) {
    const auto& arrival = tick.frame_tick.arrival;
    if (const auto change = arrival ? judge(state, tick, *arrival) : std::nullopt) {
        tick.throttle_level = change->throttle_level;
        coaching_throttle_changed.emit(state.parts.emit, *change);
        if (change->is_announced) state.parts.announce_pause(change->coaching_paused);
    }
    if (state.throttle.is_paused()) tick.analysis_enabled = false;
}

}
