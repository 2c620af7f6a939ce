#include "coaching/practice/scatter.h"

#include "base/statistics.h"

#include <cmath>
#include <utility>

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

}

void Scatter::add(std::span<const CauseEvidence> pass) {
    constexpr std::size_t most = 20;  // how he drove while he was learning the corner says nothing any more
    for (const CauseEvidence& evidence : pass) {
        const auto [measure, is_first] = measures_.try_emplace(evidence.name, Measure{evidence.value});
        const double last = std::exchange(measure->second.last, evidence.value);
        if (is_first) continue;
        std::vector<double>& steps = measure->second.steps;
        if (steps.size() == most) steps.erase(steps.begin());
        steps.push_back(std::fabs(evidence.value - last));
    }
}

bool Scatter::explains(const SegmentCause& cause) const {
    constexpr std::size_t fewest = 4;
    constexpr double usual_steps = 3;  // nineteen in twenty passes are nearer to a good one
    const CauseEvidence* evidence = cause.delta ? cause.find(measure_behind(cause.advice.action)) : nullptr;
    const auto measure = evidence ? measures_.find(evidence->name) : measures_.end();
    if (measure == measures_.end() || measure->second.steps.size() < fewest) return false;
    return std::fabs(evidence->value - evidence->reference.value_or(0))
           <= usual_steps * *median(measure->second.steps);
}

}
