#include "setups/evidence/slip_balance.h"

#include "telemetry/frame/balance.h"

namespace setups::evidence {
namespace {

struct Counters {
    Event all, slow;
    std::optional<Event> mid;
    Event fast;
};
using enum Event;
constexpr std::array<Counters, 4> counters{
    {{understeer, slow_understeer, mid_understeer, fast_understeer},
     {oversteer, slow_oversteer, mid_oversteer, fast_oversteer},
     {unaided_understeer, unaided_slow_understeer, {}, unaided_fast_understeer},
     {unaided_oversteer, unaided_slow_oversteer, {}, unaided_fast_oversteer}}};

}

void SlipBalance::see(const Moment& moment, EventCounts& events) {
    const std::optional<float> told = slide_balance(moment.frame);
    if (!told) return;
    const float speed = moment.frame.speed, balance = *told;
    const bool is_measured = speed > 30 && std::isfinite(balance);
    if (is_measured) sample(std::fabs(balance));
    if (!threshold_) return;
    // On a straight it is the pedals: several games tell one slip for both directions.
    const bool slides = is_measured && std::fabs(moment.frame.g_lat) > 0.3F;
    const bool front = slides && balance < -*threshold_, rear = slides && balance > *threshold_;
    const std::array conditions{front, rear, front && !moment.abs_at_work(), rear && !moment.tc_at_work()};
    for (std::size_t i = 0; i < conditions.size(); ++i) {
        if (!latches_[i].begins(conditions[i], half_a_second)) continue;
        ++events[counters[i].all];
        if (const auto band = speed < 100   ? counters[i].slow
                              : speed > 150 ? counters[i].fast
                                            : counters[i].mid)
            ++events[*band];
    }
}

void SlipBalance::sample(float size) {
    if (++ticks_ % stride_ == 0) samples_[kept_++] = size;
    if (kept_ == samples_.size()) {
        kept_ /= 2;
        for (std::size_t i = 0; i < kept_; ++i) samples_[i] = samples_[2 * i + 1];
        stride_ *= 2;
    }
    if (ticks_ >= 3000 && ticks_ % 600 == 0) learn();
}

void SlipBalance::learn() {
    auto sorted = samples_;
    const auto p97 = sorted.begin() + static_cast<std::ptrdiff_t>(kept_ * 97 / 100);
    std::nth_element(sorted.begin(), p97, sorted.begin() + static_cast<std::ptrdiff_t>(kept_));
    if (*p97 <= 0) return threshold_.reset();  // the game tells no slip
    threshold_ = *p97;
    if (logged_ && std::fabs(*p97 - *logged_) <= *logged_ / 4) return;
    logged_ = threshold_;
    setup_log.info(
        "[SETUP] Learned slip-balance threshold: {:.3f} (p97 of |rear-front| over {} samples, {} kept)", *p97,
        ticks_, kept_);
}

}
