/*
 * Tells the driver of a lap lost to track limits, and of road that he leaves unused in corners.
 * The first is judged on the tick on which the lap turns invalid. The second follows one corner at
 * a time, from the rise of the sideways force to its fall, and compares the mean of the last five
 * corners with a share of the half road.
 */
#include "driving/analyses/incidents/track_limits.h"

#include "base/texts.h"
#include "coaching/trigger.h"
#include "driving/analyses/incidents/risk.h"

#include <fmt/core.h>

#include <algorithm>
#include <cmath>
#include <numeric>
#include <utility>

namespace driving {

using coaching::CoachingMessage;
using coaching::Priority;
using coaching::Trigger;

namespace {

// Zero in both fields is taken as a game that gives no position on the road.
bool tells_edges(const telemetry::TelemetryData& frame) {
    return frame.track_edge != 0 || std::fabs(frame.path_lateral) > 0.01F;
}

bool is_in_last_corner(const Tick& tick) {
    const auto& corners = tick.corners->corners;
    const auto last = std::ranges::max_element(corners, {}, &names::CornerDefinition::distance_entry);
    // Compares addresses, so in_corner has to point into this same list of corners.
    return last != corners.end() && &*last == tick.in_corner;
}

}

void TrackLimits::judge(const Tick& tick, Lines& lines) {
    judge_lap(tick, lines);
    if (tick.analysis_enabled && !tick.in_pits && !tick.close_battle) judge_width(tick, lines);
}

// One line for each cut. In a race the next may cost a penalty; otherwise it is the lap that matters, unless
// the driver has just heard that. From the second one on it is their count that he can learn from.
void TrackLimits::judge_lap(const Tick& tick, Lines& lines) {
    // The validity is stored before the other conditions are asked, so a lap lost in the pits or
    // after a hit is not reported on a later tick.
    const bool is_lost = std::exchange(was_valid_, tick.frame.is_valid_lap) && !tick.frame.is_valid_lap;
    if (!is_lost || !tick.analysis_enabled || tick.in_pits || tick.frame.lap_invalidated_by_rollback
        || tick.has_just_hit)
        return;
    ++lost_laps_;
    const bool edges = tells_edges(tick.frame);
    CoachingMessage line{
        .key = "session.track_limits", .priority = Priority::critical, .trigger = Trigger::track_limits};
    const bool only_lap_matters = !tick.race && (edges || tick.frame.speed >= 30);
    if (lost_laps_ > 1 && Risk::leaves_lost_laps(tick))
        line = {.key = "risk.track_limits",
                .values = {{"count", fmt::format("{}", lost_laps_)}},
                .expiry_s = 10,
                .trigger = Trigger::track_limits_exceeded,
                .category = std::string(Risk::topic)};
    else if (only_lap_matters && lost_lap_line_.start_if_due(tick.now))
        line = {.key = edges ? "track.wide_warning" : "track.lap_invalidated",
                .expiry_s = 10,
                .trigger = Trigger::track_limits_exceeded};
    if (is_in_last_corner(tick)) {
        line.priority = std::min(line.priority, Priority::high);
        line.reason = tick.texts.translate("reason.track.last_corner");
    }
    lines.add(std::move(line));
}

void TrackLimits::judge_width(const Tick& tick, Lines& lines) {
    constexpr std::size_t enough = 5;
    constexpr float half_road = 6, used_well = 0.6F;  // m
    const telemetry::TelemetryData& frame = tick.frame;
    if (!tells_edges(frame)) return;
    const float g = std::fabs(frame.g_lat);
    // A corner begins above 0.3 g and ends below 0.15 g, so a force that wavers in between does
    // not split it in two.
    if (!widest_) {
        if (!(g > 0.3F))
            turning_since_.reset();
        else if (!turning_since_)
            turning_since_ = tick.now;
        const double at_least = frame.speed > 200 ? 1 : 0;  // s: a fast kink is no corner
        if (!turning_since_ || tick.now - *turning_since_ < at_least) return;
        widest_ = 0;
    }
    widest_ = std::max(*widest_, std::fabs(frame.path_lateral));
    if (g >= 0.15F) return;

    corners_.push_back(*std::exchange(widest_, std::nullopt));
    turning_since_.reset();
    if (corners_.size() > enough) corners_.pop_front();
    // The sum is divided by five even while fewer corners are known, but the mean is used only
    // with five. The limit is 3.6 m: 3, 3.5, 4, 3 and 3.5 give 3.4 and bring the line.
    const float mean = std::accumulate(corners_.begin(), corners_.end(), 0.0F) / enough;
    if (corners_.size() == enough && mean < used_well * half_road && width_line_.start_if_due(tick.now))
        lines.add({.key = "track.width_underuse", .expiry_s = 10});
}

}
