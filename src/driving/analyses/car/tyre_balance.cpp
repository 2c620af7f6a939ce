/*
 * Finds the side and the end of the car whose tyres run hotter, from a mean over recent samples,
 * and warns when the gap is not explained by the track. observe() has to run before judge(): it
 * takes in the temperatures, sets `has_news_` and adds up how long the car has cornered each way.
 * judge() records what it finds once a lap for publish(), and speaks under one common cooldown and
 * one for each side.
 */
#include "driving/analyses/car/tyre_balance.h"

#include "driving/driving_snapshot.h"

#include <fmt/core.h>

#include <algorithm>
#include <cmath>
#include <utility>

namespace driving {

using coaching::Priority;

namespace {

constexpr std::size_t enough = 10;  // samples

NamedValue degrees(std::string name, float temperature) {
    return {std::move(name), fmt::format("{:.0f}", temperature)};
}

// The means of wheels a and b, and of the two opposite them
std::pair<float, float> opposed(const telemetry::Wheels& wheels, std::size_t a, std::size_t b,
                                std::size_t across) {
    // (0, 2, 1) sets wheels 0 and 2 against 1 and 3; (0, 1, 2) sets 0 and 1 against 2 and 3.
    return {(wheels[a] + wheels[b]) / 2, (wheels[a + across] + wheels[b + across]) / 2};
}

}

// `index` picks the cooldown in `sides_` and, in remember(), the running mean and its sign.
struct TyreBalance::Side {
    std::size_t index;
    std::string_view name;
    float hot, cool;  // °C, its own and that of the side opposite

    [[nodiscard]] float hotter() const { return hot - cool; }
};

// A track that mostly turns one way heats the tyres on its outside, whatever the driver does.
void TyreBalance::observe(const Tick& tick) {
    // At most 1 s a tick, so a gap or a step back in the clock does not distort the cornering
    // times.
    const double passed = std::clamp(tick.now - last_.value_or(tick.now), 0.0, 1.0);
    last_ = tick.now;
    const telemetry::Wheels* temperatures = tick.frame.tyre_core_temp.if_told();
    has_news_ = temperatures && history_.add(*temperatures, tick.now);
    const float g = tick.frame.g_lat;
    if (std::fabs(g) >= 0.3F) (g < 0 ? left_s_ : right_s_) += passed;
}

bool TyreBalance::comes_from_track(const Side& side) const {
    constexpr double least = 60;  // s of cornering
    const double all = left_s_ + right_s_;
    // 66 s of 110 s on the left is 0.6, which explains a hotter left side. Front and rear match
    // neither test, so the track never excuses them.
    if (all < least) return false;
    return (side.name == "left" && left_s_ / all > 0.55) || (side.name == "right" && left_s_ / all < 0.45);
}

std::array<TyreBalance::Side, 2> TyreBalance::hotter_sides() const {
    const telemetry::Wheels mean = history_.mean(enough);
    const auto [left, right] = opposed(mean, 0, 2, 1);
    const auto [front, rear] = opposed(mean, 0, 1, 2);
    return {left > right ? Side{0, "left", left, right} : Side{1, "right", right, left},
            front > rear ? Side{2, "front", front, rear} : Side{3, "rear", rear, front}};
}

void TyreBalance::judge(const Tick& tick, Lines& lines) {
    constexpr float warm = 60, moderate = 5, severe = 10;  // °C
    if (!has_news_ || history_.size() < enough || mean_of_wheels(history_.mean(enough)) < warm) return;

    const std::array found = hotter_sides();
    const auto is_a_fault = [&](const Side& side) {
        return side.hotter() >= moderate && !comes_from_track(side);
    };
    // Comes before the cooldown test, so the figures grow on laps without a line too.
    // `judged_lap_` is set even if nothing is wrong, and publish() relies on that.
    if (std::exchange(judged_lap_, tick.frame.lap_number) != tick.frame.lap_number)
        for (const Side& side : found)
            if (is_a_fault(side)) remember(side);
    if (!line_.is_due(tick.now)) return;
    for (const Side& side : found) {
        // The side's cooldown starts only for a real finding. Left or right is looked at first,
        // and one line ends the search.
        if (!is_a_fault(side) || !sides_[side.index].start_if_due(tick.now)) continue;
        line_.start(tick.now);
        const bool is_severe = side.hotter() >= severe;
        return lines.add({.key = fmt::format("tirebal.{}_{}", is_severe ? "severe" : "moderate", side.name),
                          .values = {degrees("delta", side.hotter()), degrees("hot", side.hot),
                                     degrees("cool", side.cool)},
                          .priority = is_severe ? Priority::high : Priority::medium,
                          .expiry_s = is_severe ? 10.0 : 8.0});
    }
}

void TyreBalance::remember(const Side& side) {
    // Signed towards left and front: a right side hotter by 6 adds -6 to `left_hotter_`.
    const bool is_left_or_front = side.index % 2 == 0;
    (side.index < 2 ? left_hotter_ : front_hotter_).add(is_left_or_front ? side.hotter() : -side.hotter());
}

void TyreBalance::publish(const Tick&, DrivingSnapshot& snapshot) const {
    if (judged_lap_) snapshot.figures.tyre_spread = {left_hotter_.value().value_or(0), front_hotter_.value()};
}

}
