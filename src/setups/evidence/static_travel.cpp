#include "setups/evidence/static_travel.h"

#include "setups/garages/garage.h"

namespace setups::evidence {

void StaticTravel::see(const Moment& moment) {
    constexpr int needed = 10;
    if (learned_) return;
    const auto& frame = moment.frame;
    // In its box a car may stand on its jacks.
    const bool is_at_rest = moment.in_pits()
                                ? frame.speed > 2
                                : frame.session.is_race() && frame.speed < 2 && frame.lap_number < 2
                                      && garage_or_none(moment.game).stands_at_rest;
    if (!is_at_rest || !(std::fabs(frame.g_lat) < 0.4F && std::fabs(frame.g_lon) < 0.4F)
        || !std::ranges::all_of(frame.suspension_travel,
                                [](float mm) { return mm > 0 && std::isfinite(mm); }))
        return;
    for (std::size_t wheel = 0; wheel < 4; ++wheel) mean_[wheel] += frame.suspension_travel[wheel] / needed;
    if (++samples_ < needed) return;
    learned_ = mean_;
    setup_log.info("[SETUP] CVX-3915: static travel {} mm over {} samples", wheels_text(mean_), samples_);
}

}
