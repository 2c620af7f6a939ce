#pragma once
#include "coaching/queue/reference_times.h"

#include <compare>
#include <optional>
#include <string>

namespace coaching {

struct LapPlace {
    std::uint64_t lap_epoch = 0;
    double distance_m = 0;

    auto operator<=>(const LapPlace&) const = default;  // NOLINT(modernize-use-nullptr): there is none
};

// What a line of the loop carries beside its text.
struct LoopLine {
    std::optional<ApproachTarget> target;  // absent: it belongs to no corner
    std::string why_key;                   // the sentence that explains it, for drivers who want to know
    bool on_straight = false;              // must fit into the straight
    std::string short_text;                // for a straight that is too short
    std::optional<double> verdict_at;      // when the loop knew what it says
    std::optional<LapPlace> deadline;      // feedback is of no use behind the next corner
    std::int16_t deadline_segment = 0;
    std::optional<LapPlace> hold;  // not before
    bool deferred = false;
};

}
