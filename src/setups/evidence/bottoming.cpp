/*
 * Compares the travel of each wheel with its limit and counts, for each axle, the moments at which
 * contact begins. Contact takes two readings in a row above the limit and then holds down to 94 %
 * of it, so travel that hovers around the limit is one event.
 */
#include "setups/evidence/bottoming.h"

#include "setups/or_zero.h"

#include <cstring>

namespace setups::evidence {
namespace {

constexpr float arming_share = 0.94F;  // of the limit: below it a contact is over

std::string arming_text(const BottomingLimits& limits, std::size_t axle) {
    const auto limit = limit_of_axle(limits, axle);
    return format_measured(limit ? std::optional(*limit * arming_share) : std::nullopt);
}

}

void Bottoming::see(const Moment& moment, const BottomingLimits& limits, EventCounts& events) {
    const auto& frame = moment.frame;
    // Kept only for the log, which is written when the value changes; the contacts below go by
    // `limits`.
    const auto full_travel = or_zero(frame.max_suspension_travel.if_told());
    // NOLINTNEXTLINE(bugprone-suspicious-memory-comparison): a NaN is no news either
    if (std::memcmp(&full_travel_, &full_travel, sizeof full_travel_) != 0) {
        full_travel_ = full_travel;
        setup_log.info("[SETUP] CVX-3808: bottoming limits {} mm, arm front {} rear {} mm, travel now {} mm",
                       wheels_text(full_travel_), arming_text(limits, front_axle),
                       arming_text(limits, rear_axle), wheels_text(frame.suspension_travel));
    }
    // Copied before the loop overwrites it: both the lower bound and the test for a new contact
    // need the state of the last frame.
    const PerWheel<bool> was_on_stop = is_on_stop_;
    for (std::size_t wheel = 0; wheel < 4; ++wheel) {
        const float now = frame.suspension_travel[wheel], before = std::exchange(travel_[wheel], now);
        // A limit of 50 mm has to be exceeded twice, after which the contact lasts while the
        // travel stays above 47. Without a limit the bound is 0, but the next line then rules out
        // a contact.
        const float bound = limits[wheel].value_or(0) * (was_on_stop[wheel] ? arming_share : 1);
        is_on_stop_[wheel] = limits[wheel] && now > bound && before > bound;
        // fmax passes over a NaN, so one bad reading does not spoil the peak.
        peaks_[wheel] = std::fmax(peaks_[wheel], now);
    }
    const auto either = [](const PerWheel<bool>& wheels, std::size_t axle) {
        return wheels[2 * axle] || wheels[2 * axle + 1];
    };
    // A second wheel that joins adds nothing; both have to come free before the axle counts again.
    for (const std::size_t axle : both_axles)
        if (either(is_on_stop_, axle) && !either(was_on_stop, axle))
            ++events[axle == front_axle ? Event::front_bottoming : Event::rear_bottoming];
}

// An axle is blind when neither of its wheels has a limit: its contacts then cannot rise.
void Bottoming::log_stint(const BottomingLimits& limits, const EventCounts& events) const {
    setup_log.info(
        "[LAP] CVX-3808: peak travel this stint {} mm vs arm front {} rear {} mm, contacts front={} rear={}, "
        "blind front={} rear={}, limits {}",
        wheels_text(peaks_), arming_text(limits, front_axle), arming_text(limits, rear_axle),
        events[Event::front_bottoming], events[Event::rear_bottoming], !limit_of_axle(limits, front_axle),
        !limit_of_axle(limits, rear_axle), wheels_text(full_travel_));
}

}
