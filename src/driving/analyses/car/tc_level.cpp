/*
 * Learns at which rear slip each traction control level of a car cuts in, and suggests a lower
 * level on two grounds. observe() collects those slips and the corner of the lap with the largest
 * share of traction control. judge() compares the recent mean slip with what was learnt for the
 * present level, while lap_done() looks at the busiest corner alone. The two kinds of line have
 * cooldowns of their own but share a category.
 */
#include "driving/analyses/car/tc_level.h"

#include "base/texts.h"
#include "driving/corners/corner_scores.h"
#include "tracks/corner_position.h"

#include <fmt/core.h>

#include <algorithm>
#include <cmath>
#include <utility>

namespace driving {

using coaching::Priority;

namespace {

// Wheels 2 and 3 are the rear ones. Absolute values keep slip of opposite signs from cancelling
// out.
std::optional<float> rear_slip(const telemetry::TelemetryData& frame) {
    const telemetry::Wheels* slip = frame.slip_ratio.if_told();
    return slip ? std::optional((std::fabs((*slip)[2]) + std::fabs((*slip)[3])) / 2) : std::nullopt;
}

}

bool TcLevel::matters(const Tick& tick) {
    return tick.analysis_enabled && !tick.wet && tick.frame.tc_works().is_told()
           && tick.frame.throttle > 0.5F;
}

void TcLevel::observe(const Tick& tick) {
    car_ = tick.frame.car;
    const std::int32_t* level = tick.frame.tc_level.if_told();
    const auto slip = rear_slip(tick.frame);
    const bool at_work = matters(tick) && tick.frame.tc_works().is(true);
    // Takes the slip only in the frame in which the control cuts in: off, on, on, off, on gives
    // two samples. While it works on, the slip is already being held down and would blur the
    // limit.
    if (at_work && !std::exchange(was_at_work_, at_work) && level && slip) {
        Limit& limit = limits_[{car_, *level}];
        limit.sum += *slip;
        ++limit.count;
    }
    was_at_work_ = at_work;
    if (!tick.corner) return;
    const float share = tick.corner->row.tc_activation_pct.value_or(0) / 100;
    if (!busiest_ || share > busiest_->tc_at_work) busiest_ = {tick.corner->corner.corner_number, share};
}

// The limits are taken out before everything else is reset, then put back. `car_` is lost as well,
// but observe() sets it on each call.
void TcLevel::new_session() {
    auto limits = std::move(limits_);
    *this = {};
    limits_ = std::move(limits);
}

std::optional<float> TcLevel::limit_of(std::int32_t level) const {
    constexpr std::uint32_t enough = 20;
    const auto limit = limits_.find({car_, level});
    if (limit == limits_.end() || limit->second.count < enough || !(limit->second.sum > 0))
        return std::nullopt;
    return limit->second.sum / static_cast<float>(limit->second.count);
}

void TcLevel::judge(const Tick& tick, Lines& lines) {
    constexpr float nothing = 0.01F, slide = 0.5F, far_from_it = 0.4F;
    const auto slip = rear_slip(tick.frame);
    const std::int32_t* level = tick.frame.tc_level.if_told();
    // better_than() goes no lower than 1, so below level 2 there is nothing to suggest.
    if (!level || *level < 2 || !slip) return;
    const auto limit = limit_of(*level);
    if (!(*slip > nothing && *slip <= slide) || !limit || !slip_line_.is_due(tick.now)) return;
    // The new sample has an age of 0, so the loop that drops those older than 48 s cannot empty
    // the queue.
    samples_.push_back({tick.now, *slip});
    while (tick.now - samples_.front().time > 48) samples_.pop_front();
    if (samples_.size() < 5 || tick.now - samples_.front().time < 12) return;
    float mean = 0;
    for (const Sample& sample : samples_) mean += sample.slip / static_cast<float>(samples_.size());
    // With a limit of 0.10 the line comes only for a mean below 0.04.
    if (mean >= far_from_it * *limit) return;

    const std::string better = std::to_string(better_than(*level, mean));
    lines.add({.key = "tc.slip_lower",
               .values = {{"cur", std::to_string(*level)}, {"sug", better}},
               .priority = Priority::low,
               .expiry_s = 8,
               .category = "level4_tc_level",
               .reason = tick.texts.translate("reason.tc.less_more_power"),
               .fingerprint = coaching::fingerprint(fmt::format("tc_slip_lower_TC{}", better))});
    slip_line_.start(tick.now);
    samples_.clear();
}

// One or two steps less, if it is known that the tyres need no more.
std::int32_t TcLevel::better_than(std::int32_t level, float slip) const {
    // Tries one step less, then two. For level 5 and a slip of 0.03, a limit of 0.08 at level 4
    // fails (0.048 is more than 0.03), but 0.04 at level 3 passes (0.024), so 3 is returned.
    for (std::int32_t less = level - 1; less >= std::max(level - 2, 1); --less)
        if (const auto limit = limit_of(less); limit && slip >= 0.6F * *limit) return less;
    return level - 1;
}

void TcLevel::lap_done(const Tick& tick, Lines& lines) {
    constexpr float often = 0.3F, too_often = 0.4F, share_per_step = 0.2F;
    constexpr long most_steps = 2;
    // Emptied before any return, so that the next lap starts without this one's corner.
    const auto busiest = std::exchange(busiest_, std::nullopt);
    if (!busiest || busiest->tc_at_work <= often || tick.wet) return;
    const auto& corners = tick.corners->corners;
    const auto corner = std::ranges::find(corners, busiest->number, &names::CornerDefinition::corner_number);
    if (corner == corners.end() || !lap_line_.start_if_due(tick.now)) return;
    const std::int32_t* level = tick.frame.tc_level.if_told();
    // A share of 0.62 gives 1.1, so one step; 0.85 gives 2.25, so two; 0.45 rounds to none. The
    // last bound keeps the suggestion from going below level 1, and an unknown level allows no
    // step.
    const long steps = std::min({std::lround((busiest->tc_at_work - too_often) / share_per_step), most_steps,
                                 level ? *level - 1L : 0L});
    const bool is_too_much = steps > 0;
    lines.add({.key = is_too_much ? "tc.decrease" : "tc.decrease_none",
               .values = {{"c", tracks::corner_label(tick.texts, *corner, tick.coaching.corner_naming)},
                          {"val", std::to_string(steps)}},
               .priority = Priority::low,
               .expiry_s = 10,
               .category = "level4_tc_level",
               .fingerprint = coaching::fingerprint(fmt::format("tc_lap_summary_T{}", busiest->number))});
}

}
