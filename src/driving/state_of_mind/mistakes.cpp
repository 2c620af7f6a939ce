/*
 * Reports at most one mistake a tick by running four detectors, for lost laps, trips off the
 * track, blows and spins, and merging what comes close together. `observe` stamps `last_` for a
 * mistake that counts, and `since_last` and `in_a_row` answer from that stamp, so a swallowed one
 * leaves no trace in them.
 */
#include "driving/state_of_mind/mistakes.h"

#include <utility>

namespace driving {

std::optional<Mistake> Mistakes::observe(const Tick& tick) {
    constexpr double same_one_s = 5;  // what follows so soon belongs to it
    // All four detectors step before any return, since they carry state from tick to tick that has
    // to stay current in the pits too.
    const bool lost_lap = count_lost_lap(tick.frame);
    const bool left_track = count_trip(tick);
    blow_ = blows_.step(tick);
    const bool touched = blow_ && blow_->force != Blow::Force::phantom;
    const bool spun = spin_.step(tick.frame, tick.now);
    if (!tick.analysis_enabled || tick.in_pits || !(lost_lap || left_track || touched || spun))
        return std::nullopt;
    // With no mistake yet the fallback of 5 is not below 5, so the first one counts.
    if (since_last(tick.now).value_or(same_one_s) < same_one_s) return std::nullopt;
    in_a_row_ = in_a_row(tick.now) + 1;
    last_ = tick.now;
    return touched      ? Mistake::contact
           : spun       ? Mistake::spin
           : left_track ? Mistake::off_track
                        : Mistake::lost_lap;
}

// Once for each trip; two wheels in the grass for a moment are none.
bool Mistakes::count_trip(const Tick& tick) {
    constexpr double lasting_s = 2;
    if (!tick.frame.is_off_track) {
        off_since_.reset();
        trip_counted_ = false;
        return false;
    }
    if (!off_since_) off_since_ = tick.now;
    return tick.now - *off_since_ >= lasting_s && !std::exchange(trip_counted_, true);
}

bool Mistakes::count_lost_lap(const telemetry::TelemetryData& frame) {
    return std::exchange(lap_counted_, frame.is_valid_lap) && !frame.is_valid_lap
           && !frame.lap_invalidated_by_rollback;
}

std::optional<double> Mistakes::since_last(double now) const {
    return last_ ? std::optional(now - *last_) : std::nullopt;
}

int Mistakes::in_a_row(double now) const { return last_ && now - *last_ <= 60 ? in_a_row_ : 0; }

}
