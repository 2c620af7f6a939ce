#include "telemetry/shared/gap_smoother.h"

#include "telemetry/shared/units.h"

#include <cmath>
#include <cstdlib>

namespace telemetry {
namespace {

// How much of the way to a new value is gone since the last step: half of it in a tenth of a second.
double approach(std::optional<Instant> last_step, Instant now) {
    const double passed = last_step ? seconds_between(*last_step, now) : 0;
    return passed > 0 ? 1 - std::exp2(-10 * passed) : 0;
}

}

std::optional<std::int32_t> GapSmoother::Milliseconds::step(std::optional<std::int32_t> next, Instant now) {
    constexpr std::int64_t dead_band = 20;
    if (!value) {
        value = next;
    } else if (next) {
        const std::int64_t change = std::int64_t{*next} - *value;
        if (std::abs(change) >= dead_band)
            value =
                static_cast<std::int32_t>(*value + static_cast<double>(change) * approach(stepped_at, now));
    }
    stepped_at = now;
    return value;
}

std::optional<float> GapSmoother::gap_to_leader(std::optional<float> seconds, Instant now) {
    constexpr std::int64_t jump = 1000;
    std::optional<std::int32_t> next;
    if (seconds) next = whole_milliseconds(*seconds);
    if (next && to_leader_.value && std::abs(std::int64_t{*next} - *to_leader_.value) > jump)
        to_leader_.value.reset();
    const auto smoothed = to_leader_.step(next, now);
    return smoothed ? std::optional(static_cast<float>(*smoothed) / 1000) : std::nullopt;
}

std::optional<float> GapSmoother::Neighbour::step(bool car_known, std::optional<float> next, Instant now) {
    constexpr float jump = 1, dead_band = 0.02F;
    constexpr double patience = 3;
    const auto heard_before = heard_at;
    if (next) heard_at = now;
    const bool is_gone = !next && heard_before && seconds_between(*heard_before, now) > patience;
    if (!car_known || is_gone) {
        value.reset();
    } else if (!value) {
        value = next;
    } else if (next) {
        const float change = *next - *value;
        if (std::fabs(change) > jump)
            value = next;
        else if (std::fabs(change) >= dead_band)
            value = static_cast<float>(*value + change * approach(heard_before, now));
    }
    return value;
}

std::optional<float> GapSmoother::gap_ahead(bool car_known, std::optional<float> seconds, Instant now) {
    return ahead_.step(car_known, seconds, now);
}
std::optional<float> GapSmoother::gap_behind(bool car_known, std::optional<float> seconds, Instant now) {
    return behind_.step(car_known, seconds, now);
}

std::optional<std::int32_t> GapSmoother::car_delta(std::uint16_t car, std::optional<std::int32_t> ms,
                                                   Instant now) {
    Milliseconds& delta = deltas_[car];
    if (ms == 0) delta.value.reset();  // the leader's own
    return delta.step(ms, now);
}

void GapSmoother::follow_leader(std::optional<std::uint16_t> leader) {
    if (leader == leader_) return;
    leader_ = leader;
    deltas_.clear();
    to_leader_ = {};
}

}
