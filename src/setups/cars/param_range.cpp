/*
 * Holds values inside a ParamRange. With Counting::bounds they are compared with min and max as
 * these stand; otherwise they start at 0 and only the upper end comes from the range. An absent
 * bound does not limit.
 */
#include "setups/cars/param_range.h"

#include "setups/clicks.h"

namespace setups {
namespace {

std::int32_t from_zero(std::int32_t value, std::optional<std::int32_t> last = {}) {
    return std::max(std::min(value, last.value_or(value)), 0);
}

std::int32_t within_bounds(std::int32_t value, const ParamRange& range) {
    const std::int32_t raised = std::max(value, range.min.value_or(value));
    return std::min(raised, range.max.value_or(raised));
}

// Counts the whole steps: 50..70 by 5 ends at click 4. Without a step, max itself is the last
// click. None, and so no upper limit, for an empty range or a step that cannot be counted from
// min.
std::optional<std::int32_t> last_click(const ParamRange& range) {
    if (!range.max || (range.min && *range.max <= *range.min)) return std::nullopt;
    if (!range.click) return range.max;
    if (!range.min || *range.click <= 0) return std::nullopt;
    return saturating_difference(*range.max, *range.min) / *range.click;
}

}

std::int32_t clamp_clicks_to_range(std::int32_t value, const std::optional<ParamRange>& range,
                                   Counting counting) {
    if (!range) return from_zero(value);
    return counting == Counting::bounds ? within_bounds(value, *range) : from_zero(value, last_click(*range));
}

std::int32_t clamp_lever_to_range(std::int32_t value, const std::optional<ParamRange>& range,
                                  Counting counting) {
    if (!range) return from_zero(value);
    // The step plays no part here: 50..70 by 5 lets a lever go up to 70.
    return counting == Counting::bounds ? within_bounds(value, *range) : from_zero(value, range->max);
}

std::int32_t clamp_keeping_current(std::int32_t proposed, std::int32_t current,
                                   std::optional<std::pair<std::int32_t, std::int32_t>> range) {
    if (!range) return proposed;
    // std::clamp needs its low end not above its high one; that holds, as current lies between
    // them.
    return std::clamp(proposed, std::min(current, range->first), std::max(current, range->second));
}

}
