#include "setups/evidence/activations.h"

namespace setups::evidence {

bool Activations::Aid::steps_in(bool at_work, double now) {
    if (std::exchange(was_at_work, at_work) == at_work) return false;
    if (!at_work) ended_at = now;
    return at_work && (!ended_at || now - *ended_at >= 1 || now < *ended_at);
}

void Activations::see(const Moment& moment, EventCounts& events) {
    constexpr std::uint32_t logged_every = 25;
    std::uint32_t &tc = events[Event::tc_activation], &abs = events[Event::abs_activation];
    if (tc_.steps_in(moment.tc_at_work(), moment.now) && !moment.in_pits() && ++tc % logged_every == 0)
        setup_log.info("[SETUP] TC activations: {}", tc);
    if (abs_.steps_in(moment.abs_at_work(), moment.now) && !moment.in_pits() && ++abs % logged_every == 0)
        setup_log.info("[SETUP] ABS activations: {}", abs);
}

}
