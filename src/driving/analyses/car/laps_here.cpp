/*
 * Turns the lap number and distance of each tick into events for a completed lap or one taken
 * back, and learns the length of the lap from the furthest distance driven. Callers must ask
 * is_elsewhere before step, which overwrites the track and car it compares with.
 */
#include "driving/analyses/car/laps_here.h"

#include <algorithm>
#include <utility>

namespace driving {

bool LapsHere::is_elsewhere(const Tick& tick) const {
    return !track_.empty() && (track_ != tick.track.key || car_ != tick.frame.car);
}

LapsHere::Event LapsHere::step(const Tick& tick) {
    track_ = tick.track.key;
    car_ = tick.frame.car;
    Event event = Event::none;
    if (const std::int32_t lap = tick.frame.lap_number; lap_ != lap) {
        const float driven = std::exchange(furthest_, 0.0F);
        // Only a lap above the highest so far counts as done. After a fall from 5 to 4, coming to
        // 5 again is still taken_back, and 6 is the next lap_done.
        if (lap_) event = lap > *highest_ ? Event::lap_done : Event::taken_back;
        if (event == Event::lap_done) length = std::max(length, driven);
        lap_ = lap;
        highest_ = std::max(highest_.value_or(lap), lap);
    }
    furthest_ = std::max(furthest_, tick.frame.distance);
    return event;
}

void LapsHere::new_session() {
    lap_.reset();
    highest_.reset();
    furthest_ = 0;
}

bool LapsHere::is_close_before(float place, const Tick& tick) const {
    constexpr float seconds = 4;  // to hear it before he brakes
    const float close = std::max(60.0F, tick.frame.speed / 3.6F * seconds);
    const float here = tick.frame.distance, from = place - close;
    // At 180 km/h, close is 200 m. For a place at 50 m the stretch begins at -150 m, so on a lap
    // of 5000 m it also holds from 4850 m to the line.
    return (here >= from && here < place) || (length > 0 && from < 0 && here >= length + from);
}

}
