/*
 * Feeds each watched tick to four throttle analyses that share one history, and publishes their
 * counts of the lap.
 */
#include "driving/analyses/technique/throttle.h"

#include "driving/driving_snapshot.h"

namespace driving {

void Throttle::watch(const Tick& tick) {
    has_watched_ = true;
    // Needs an observe() before it, as this reads the newest sample of the history.
    wheelspin_.watch(tick, history_);
    hesitation_.watch(tick);
    motion_.watch(tick, history_);
    turbo_lag_.watch(tick, history_);
}

void Throttle::lap_done(const Tick&) {
    wheelspin_.stabs.of_lap = hesitation_.spells.of_lap = motion_.pumps = 0;
}

void Throttle::publish(const Tick&, DrivingSnapshot& snapshot) const {
    if (has_watched_)
        snapshot.figures.throttle = {wheelspin_.stabs.of_lap, hesitation_.spells.of_lap, motion_.pumps};
}

}
