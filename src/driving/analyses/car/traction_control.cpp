/*
 * Passes the state of both aids to a counter each and closes their laps together.
 */
#include "driving/analyses/car/traction_control.h"

#include "driving/corners/corner_scores.h"
#include "driving/driving_snapshot.h"
#include "names/car_keys.h"

namespace driving {

void TractionControl::observe(const Tick& tick) {
    tc_.observe(tick.frame.tc_works().is(true));
    abs_.observe(tick.frame.abs_works().is(true));
}

void TractionControl::lap_done(const Tick&) {
    tc_.lap_done();
    abs_.lap_done();
}

void TractionControl::publish(const Tick& tick, DrivingSnapshot& snapshot) const {
    // An untold state counts as not working, so the figure is left unset rather than shown as
    // none.
    if (tick.frame.tc_works().is_told()) snapshot.figures.tc_per_lap = tc_.value();
    if (tick.frame.abs_works().is_told()) snapshot.figures.abs_per_lap = abs_.value();
}

}
