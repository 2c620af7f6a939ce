/*
 * Judges the brakes at every tick and adds a line when they are too cold, too hot or fine again.
 * `judge` averages the samples of the last seconds, `find` makes one state of the four wheels, and
 * `change_to` takes it over once the old one has lasted long enough. That remembered state flows
 * back into the next finding as hysteresis. What is said follows the fresh finding, held back by a
 * `Warning` for each kind of line, while `trouble_` remembers what there is to recover from.
 */
#include "driving/analyses/car/brake_heat.h"

#include "base/log.h"
#include "base/row_for.h"
#include "base/texts.h"
#include "coaching/trigger.h"
#include "driving/analyses/phrases.h"
#include "driving/readings/game_cars.h"

#include <fmt/core.h>

#include <algorithm>
#include <array>
#include <string_view>

namespace driving {

using coaching::Priority;
using enum BrakeState;
using telemetry::Wheels;

namespace {

// The wheel means something only for hot and critical; otherwise it stays 0.
struct Finding {
    BrakeState state = unknown;
    std::size_t wheel = 0;  // the hottest in this state
};

// A state is left a little later than it was entered.
BrakeState state_of(float temperature, const AxleBrakeTemperatures& limits, BrakeState before) {
    // With hot at 600 and critical at 700, brakes that were warming or optimal become hot at 620
    // and critical at 720. Once hot, they stay so until they are down to `optimal_max`.
    constexpr float margin = 20;
    const bool was_good = before == warming || before == optimal;
    // Written this way round so that NaN is unknown too, like zero and below.
    if (!(temperature > 0)) return unknown;
    if (temperature < limits.cold) return cold;
    if (temperature < limits.optimal_min) return warming;
    if (temperature <= limits.optimal_max) return optimal;
    if (temperature >= limits.critical + (was_good || before == hot ? margin : 0)) return critical;
    if (temperature >= limits.hot + (was_good ? margin : 0)) return hot;
    // Between the optimal range and the hot limit the past decides: trouble remains hot, anything
    // else is optimal.
    return before == hot || before == critical ? hot : optimal;
}

// A wheel without a reading is left out and not averaged in: 300 and 0 give 300, not 150.
std::optional<float> axle_mean(float left, float right) {
    if (left > 0 && right > 0) return (left + right) / 2;
    const float either = std::max(left, right);
    return either > 0 ? std::optional(either) : std::nullopt;
}
std::optional<float> mean_of(const Wheels& temperature) {
    const auto front = axle_mean(temperature[0], temperature[1]);
    const auto rear = axle_mean(temperature[2], temperature[3]);
    // Averaged by axle, so a missing wheel does not shift the weight: 400 alone in front and 300
    // twice at the rear give 350. Without a reading on one axle there is no mean.
    return front && rear ? std::optional((*front + *rear) / 2) : std::nullopt;
}

std::optional<BrakeTemperatures> limits_in(const Tick& tick) {
    return brake_temperatures_of(tick.game, car_class_of(tick.frame, tick.game),
                                 tick.frame.brake_working_temps);
}
const AxleBrakeTemperatures& limits_of(std::size_t wheel, const BrakeTemperatures& limits) {
    return wheel < 2 ? limits.front : limits.rear;
}

// The worst wheel speaks for all; where they disagree without harm, their mean does.
Finding find(const Wheels& temperature, const BrakeTemperatures& limits, BrakeState before) {
    std::array<BrakeState, 4> states{};
    for (std::size_t wheel = 0; wheel < states.size(); ++wheel)
        states[wheel] = state_of(temperature[wheel], limits_of(wheel, limits), before);
    // Critical is searched first, so a critical wheel wins even over a hotter one that is merely
    // hot by the limits of the other axle.
    for (const BrakeState bad : {critical, hot}) {
        std::optional<std::size_t> hottest;
        for (std::size_t wheel = 0; wheel < states.size(); ++wheel)
            if (states[wheel] == bad && (!hottest || temperature[wheel] > temperature[*hottest]))
                hottest = wheel;
        if (hottest) return {bad, *hottest};
    }
    if (std::ranges::count(states, states[0]) == std::ssize(states)) return {states[0]};
    if (std::ranges::find(states, warming) != states.end()) return {warming};
    // What is left is a mix such as cold and optimal. The mean is held against the front limits,
    // and `unknown` as the past keeps the margins out of it; without a mean the state is unknown.
    return {state_of(mean_of(temperature).value_or(0), limits.front, unknown)};
}

}

// Within `soon` nothing is repeated. After that, until `later` has passed, only what is worse by
// 50 is: said at 700, it comes again from 750. A yes is recorded at once, so ask this after all
// other conditions.
bool BrakeHeat::Warning::start_if_due(double now, float badness) {
    constexpr float worse = 50;
    if (!Cooldown{soon, said}.is_due(now)) return false;
    if (!Cooldown{later, said}.is_due(now) && badness < said_of + worse) return false;
    said = now;
    said_of = badness;
    return true;
}

void BrakeHeat::judge(const Tick& tick, Lines& lines) {
    constexpr double lasting = 15;  // s
    add_sample(tick);
    if (samples_.size() < 3) return;
    const auto limits = limits_in(tick);
    if (!limits) return;
    const Wheels temperature = mean();
    Finding found = find(temperature, *limits, state_);
    // Cold has to last: until `not_cold_` has run out since the last other finding, it passes for
    // warming.
    if (found.state != cold)
        not_cold_.start(tick.now);
    else if (!not_cold_.is_due(tick.now))
        found.state = warming;
    have_been_warm_ |= found.state == optimal;
    // A state stays for 15 seconds before another replaces it; only critical does not wait.
    if (found.state != state_ && (found.state == critical || Cooldown{lasting, changed_at_}.is_due(tick.now)))
        change_to(found.state, tick.now);
    // By the fresh finding and not by `state_`, so a hot wheel can be reported before the state
    // has changed. Recovery needs both to be optimal.
    switch (found.state) {
        case critical:
        case hot: return warn(tick, found.state == critical, found.wheel, temperature[found.wheel], lines);
        case cold: return tell_cold(tick, temperature, lines);
        case optimal:
            if (state_ == optimal) tell_recovered(tick, temperature, *limits, lines);
            return;
        case warming:
        case unknown: return;
    }
}

// On a slow piece of road nothing can be said of them.
void BrakeHeat::add_sample(const Tick& tick) {
    const Wheels* temperature = tick.frame.brake_temp.if_told();
    if (temperature && std::ranges::max(*temperature) > 0 && tick.frame.speed >= 60)
        samples_.push_back({tick.now, *temperature});
    // Also done when nothing was added: after some six seconds of slow driving fewer than three
    // samples are left, and `judge` says nothing.
    std::erase_if(samples_, [&](const Sample& sample) { return tick.now - sample.time > 6; });
}

Wheels BrakeHeat::mean() const {
    Wheels mean{};
    for (const Sample& sample : samples_)
        for (std::size_t wheel = 0; wheel < mean.size(); ++wheel)
            mean[wheel] += sample.temperature[wheel] / static_cast<float>(samples_.size());
    return mean;
}

void BrakeHeat::change_to(BrakeState state, double now) {
    constexpr std::array names{"Cold", "Warming", "Optimal", "Hot", "Critical", "Unknown"};
    log_info("[BRAKE_TEMP] State changed: {} -> {} (hysteresis_recovery={})", row_for(names, state_),
             row_for(names, state), trouble_ == hot || trouble_ == critical);
    state_ = state;
    changed_at_ = now;
    // Trouble outlasts the change to optimal, where `tell_recovered` needs it. Warming and unknown
    // clear it, so brakes that go from hot to warming are not reported as recovered.
    if (state == cold || state == hot || state == critical)
        trouble_ = state;
    else if (state != optimal)
        trouble_.reset();
}

void BrakeHeat::warn(const Tick& tick, bool is_critical, std::size_t wheel, float temperature, Lines& lines) {
    constexpr double settled = 2;  // s
    // Even a critical state, which is taken over at once, is spoken of only if it is still found
    // two seconds later.
    if (!Cooldown{settled, changed_at_}.is_due(tick.now)) return;
    // Each kind has its own record, so a hot line just said does not hold back the critical one.
    if (!(is_critical ? critical_line_ : hot_line_).start_if_due(tick.now, temperature)) return;
    const NamedValues values{{"wheel_cap", wheel_phrase(tick.texts, wheel)},
                             {"temp", fmt::format("{:.0f}", temperature)}};
    if (is_critical)
        return lines.add({.key = "braketemp.critical_wheel",
                          .values = values,
                          .priority = Priority::critical,
                          .trigger = coaching::Trigger::save_energy,
                          .category = "brake_temp_critical"});
    // The first one is heard whatever was said before it.
    lines.add({.key = "braketemp.hot_wheel",
               .values = values,
               .priority = Priority::high,
               .category = "brake_temp_warning",
               .cooldown_exempt = !hot_heard_},
              [](BrakeHeat& self) { self.hot_heard_ = true; });
}

void BrakeHeat::tell_cold(const Tick& tick, const Wheels& temperature, Lines& lines) {
    constexpr float very_cold = 100;
    const auto mean = mean_of(temperature);
    // Without a known car class or working temperatures from the game, the limits are believed
    // only once the brakes have been optimal by them.
    const bool are_limits_known = have_been_warm_ || tick.frame.brake_working_temps
                                  || car_class_of(tick.frame, tick.game) != names::CarClass::unknown;
    if (!mean || tick.frame.on_wet_compound() || !are_limits_known
        || !cold_line_.start_if_due(tick.now, -*mean))
        return;
    lines.add({.key = *mean < very_cold ? "braketemp.cold_very" : "braketemp.cold_moderate",
               .values = {{"avg", fmt::format("{:.0f}", *mean)}},
               .category = "brake_temp_cold",
               .cooldown_exempt = true});
}

void BrakeHeat::tell_recovered(const Tick& tick, const Wheels& temperature, const BrakeTemperatures& limits,
                               Lines& lines) {
    if (!trouble_) return;
    for (std::size_t wheel = 0; wheel < temperature.size(); ++wheel) {
        const AxleBrakeTemperatures& axle = limits_of(wheel, limits);
        // One wheel at or above its axle's recovery temperature is enough to wait; which one
        // applies depends on how bad the trouble was.
        if (temperature[wheel] >= (trouble_ == critical ? axle.critical_recovery : axle.hot_recovery)) return;
    }
    // Cleared before the cooldown is asked, so a recovery that comes too soon after the last is
    // dropped and not told late.
    trouble_.reset();
    const auto mean = mean_of(temperature);
    if (!mean || !recovered_line_.start_if_due(tick.now)) return;
    lines.add({.key = "braketemp.normalized",
               .values = {{"avg", fmt::format("{:.0f}", *mean)}},
               .priority = Priority::low,
               .category = "brake_temp_optimal",
               .cooldown_exempt = true});
}

}
