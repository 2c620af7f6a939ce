/*
 * Counts how often traction control, ABS and hard braking begin. The state of each is updated
 * before the pits are checked, so what begins in the pits is not counted later, when the car
 * leaves them.
 */
#include "setups/evidence/activations.h"

namespace setups::evidence {

bool Activations::Aid::steps_in(bool at_work, double now) {
    if (std::exchange(was_at_work, at_work) == at_work) return false;
    if (!at_work) ended_at = now;
    // A cut that ended at 10.0 and returns at 10.6 is the same one, at 11.0 a new one. A clock
    // that has gone back also makes it new.
    return at_work && (!ended_at || now - *ended_at >= 1 || now < *ended_at);
}

void Activations::see(const Moment& moment, EventCounts& events) {
    constexpr std::uint32_t logged_every = 25;
    constexpr float hard = 0.75F;
    std::uint32_t &tc = events[Event::tc_activation], &abs = events[Event::abs_activation];
    if (tc_.steps_in(moment.tc_at_work(), moment.now) && !moment.in_pits() && ++tc % logged_every == 0)
        setup_log.info("[SETUP] TC activations: {}", tc);
    if (abs_.steps_in(moment.abs_at_work(), moment.now) && !moment.in_pits() && ++abs % logged_every == 0)
        setup_log.info("[SETUP] ABS activations: {}", abs);
    if (hard_braking_.begins(moment.frame.brake > hard, half_a_second) && !moment.in_pits())
        ++events[Event::hard_braking];
}

}
