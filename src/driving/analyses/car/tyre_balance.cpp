#include "driving/analyses/car/tyre_balance.h"

#include "driving/driving_snapshot.h"

#include <fmt/core.h>

#include <algorithm>
#include <cmath>
#include <utility>

namespace driving {

using coaching::Priority;

struct TyreBalance::Side {
    std::size_t index;
    std::string_view name, trigger;
    float hotter;  // °C
};

// A track that mostly turns one way heats the tyres on its outside, whatever the driver does. Only Assetto
// Corsa Competizione is known to tell which way it is.
void TyreBalance::observe(const Tick& tick) {
    const double passed = std::clamp(tick.now - last_.value_or(tick.now), 0.0, 1.0);
    last_ = tick.now;
    const float g = tick.frame.g_lat;
    if (tick.game == names::GameKind::ACC && std::fabs(g) >= 0.3F) (g < 0 ? left_s_ : right_s_) += passed;
}

bool TyreBalance::comes_from_track(const Side& side) const {
    constexpr double least = 60;  // s of cornering
    const double all = left_s_ + right_s_;
    if (all < least) return false;
    return (side.name == "left" && left_s_ / all > 0.55) || (side.name == "right" && left_s_ / all < 0.45);
}

void TyreBalance::judge(const Tick& tick, Lines& lines) {
    constexpr std::size_t enough = 10;
    constexpr float warm = 60, moderate = 5, severe = 10;  // °C
    if (tick.game == names::GameKind::IRacing) return;     // it tells temperatures only in the pits
    if (samples_.size() == enough) samples_.pop_front();
    samples_.push_back(tick.frame.tyre_core_temp);
    if (samples_.size() < enough) return;

    telemetry::Wheels mean{};
    for (const telemetry::Wheels& sample : samples_)
        for (std::size_t i = 0; i < mean.size(); ++i) mean[i] += sample[i] / static_cast<float>(enough);
    const auto [fl, fr, rl, rr] = mean;
    if (!((fl + fr + rl + rr) / 4 >= warm)) return;

    const float left = (fl + rl - fr - rr) / 2, front = (fl + fr - rl - rr) / 2;
    const std::array found{
        left > 0 ? Side{0, "left", "LeftHotter", left} : Side{1, "right", "RightHotter", -left},
        front > 0 ? Side{2, "front", "FrontHotter", front} : Side{3, "rear", "RearHotter", -front}};
    const auto is_a_fault = [&](const Side& side) {
        return side.hotter >= moderate && !comes_from_track(side);
    };
    if (std::exchange(judged_lap_, tick.frame.lap_number) != tick.frame.lap_number)
        for (const Side& side : found)
            if (is_a_fault(side)) remember(side);
    if (!line_.is_due(tick.now)) return;
    for (const Side& side : found) {
        if (!is_a_fault(side) || !sides_[side.index].start_if_due(tick.now)) continue;
        line_.start(tick.now);
        const bool is_severe = side.hotter >= severe;
        return lines.add({.key = fmt::format("tirebal.{}_{}", is_severe ? "severe" : "moderate", side.name),
                          .priority = is_severe ? Priority::high : Priority::medium,
                          .expiry_s = is_severe ? 10.0 : 8.0,
                          .trigger = fmt::format("tire_balance_{}", side.trigger),
                          .category = "level4_tire_balance"});
    }
}

void TyreBalance::remember(const Side& side) {
    const bool is_left_or_front = side.index % 2 == 0;
    (side.index < 2 ? left_hotter_ : front_hotter_).add(is_left_or_front ? side.hotter : -side.hotter);
}

void TyreBalance::publish(const Tick&, DrivingSnapshot& snapshot) const {
    if (judged_lap_) snapshot.figures.tyre_spread = {left_hotter_.value().value_or(0), front_hotter_.value()};
}

}
