#include "coaching/practice/scatter.h"

#include "base/statistics.h"

#include <algorithm>
#include <cmath>
#include <numeric>

namespace coaching {

namespace {

// The evidence that the advice goes by; empty: it is no matter of more or less.
std::string_view measure_behind(LoopAction action) {
    using enum LoopAction;
    switch (action) {
        case brake_earlier:
        case brake_later: return "brake_onset";
        case release_earlier: return "brake_release";
        case carry_speed: return "minimum_speed";
        case throttle_earlier: return "throttle_pickup";
        case line_wider_entry: return "turn_in";
        case line_further_entry: return "entry_right";
        case line_tighter_apex:
        case line_further_apex: return "apex_right";
        case line_wider_exit:
        case line_further_exit: return "exit_right";
        default: return "";
    }
}

void add_steps(const std::vector<double>& passes, std::vector<double>& steps) {
    for (std::size_t i = 1; i < passes.size(); ++i) steps.push_back(std::fabs(passes[i] - passes[i - 1]));
}

// The widest one between passes, with several to either side. Who makes a mistake on some laps takes the
// corner in two ways, and nothing lies between them.
struct Gap {
    double middle = 0, width = 0;
};
Gap widest_gap(std::vector<double> passes) {
    constexpr std::size_t several = 2;
    std::ranges::sort(passes);
    Gap widest;
    for (std::size_t i = several; i + several <= passes.size(); ++i)
        if (const double width = passes[i] - passes[i - 1]; width > widest.width)
            widest = {std::midpoint(passes[i - 1], passes[i]), width};
    return widest;
}

// From each pass to the next. What lies between the two ways is no scatter: there, to the next of its own.
double usual_step(const std::vector<double>& passes, double driven, double best) {
    constexpr double apart = 4;
    std::vector<double> all, low, high, own;
    add_steps(passes, all);
    const Gap gap = widest_gap(passes);
    for (const double pass : passes) (pass < gap.middle ? low : high).push_back(pass);
    add_steps(low, own);
    add_steps(high, own);
    std::ranges::sort(all);
    const double step = all[(all.size() - 1) / 2];  // one odd pass among five makes two wide steps of four
    const double own_step = median(own).value_or(step);
    const bool is_the_other_way = (driven < gap.middle) != (best < gap.middle);
    return is_the_other_way && gap.width > apart * own_step ? own_step : step;
}

}

void Scatter::add(std::span<const CauseEvidence> pass) {
    constexpr std::size_t most = 21;  // how he drove while he was learning the corner says nothing any more
    for (const CauseEvidence& evidence : pass) {
        std::vector<double>& passes = passes_[evidence.name];
        if (passes.size() == most) passes.erase(passes.begin());
        passes.push_back(evidence.value);
    }
}

bool Scatter::explains(const SegmentCause& cause, std::span<const Scatter* const> everywhere) const {
    constexpr std::size_t fewest = 5;
    constexpr double usual_steps = 3;  // nineteen in twenty passes are nearer to a good one
    const CauseEvidence* evidence = cause.delta ? cause.find(measure_behind(cause.advice.action)) : nullptr;
    if (!evidence) return false;
    const double driven = evidence->value, best = evidence->reference.value_or(0);
    const auto is_usual = [&](double step) { return std::fabs(driven - best) <= usual_steps * step; };
    const auto own = passes_.find(evidence->name);
    if (own != passes_.end() && own->second.size() >= fewest)
        return is_usual(usual_step(own->second, driven, best));
    std::vector<double> steps;
    for (const Scatter* corner : everywhere)
        if (const auto passes = corner->passes_.find(evidence->name); passes != corner->passes_.end())
            add_steps(passes->second, steps);
    return steps.size() >= fewest && is_usual(*median(std::move(steps)));
}

}
