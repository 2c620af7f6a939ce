/*
 * Passes each frame to the detectors and hands out what they found, lap by lap. Aids, static
 * travel and straights see the car standing too; bottoming, slip, lockups and statistics only see
 * it driving. Events add up over a stint, which ends on entering the box, and finish_lap() takes
 * the difference since the lap before.
 */
#include "setups/evidence/collector.h"

#include "setups/garages/garage.h"
#include "setups/or_zero.h"

namespace setups::evidence {

void Collector::see(const telemetry::TelemetryData& frame, names::GameKind game, double now) {
    // The first frame is compared with itself and begins no lap, nor does a number that goes back.
    const bool new_lap = frame.lap_number > std::exchange(lap_, frame.lap_number).value_or(frame.lap_number);
    const Moment moment{frame, game, now, new_lap};
    // Comes before the laps are counted, so that a lap beginning on this very frame belongs to the
    // new stint.
    if (!std::exchange(was_in_box_, frame.is_in_pit) && frame.is_in_pit) stop_in_box();
    if (new_lap) ++stint_.laps;

    activations_.see(moment, stint_.events);
    static_travel_.see(moment);
    stint_.straights.see(moment);
    if (garage_or_none(game).files_bump_stops) bump_stops.see(moment, static_travel_.mm());
    // Asked after bump_stops has seen the frame, so a cap found just now already applies to the
    // bottoming below.
    limits_ = bump_stops.limits(or_zero(frame.max_suspension_travel.if_told()), static_travel_.mm());
    if (!moment.is_driving()) return;
    note_readings(moment);
    stint_.bottoming.see(moment, limits_, stint_.events);
    slip_balance_.see(moment, stint_.events);
    lockups_.see(moment, stint_.events);
    statistics_.see(moment);
}

void Collector::note_readings(const Moment& moment) {
    constexpr std::int32_t highest_level = 12;
    const auto& frame = moment.frame;
    // Without a word on when the aid works, its level says nothing: it would always look idle.
    const auto note_level = [](const telemetry::Told<bool>& works, const telemetry::Told<std::int32_t>& now,
                               std::int32_t& last) {
        const std::int32_t* level = now.if_told();
        if (works.is_told() && level && *level <= highest_level) last = *level;
    };
    note_level(frame.tc_works(), frame.tc_level, stint_.tc_level);
    note_level(frame.abs_works(), frame.abs_level, stint_.abs_level);
    if (const auto* height = frame.ride_height.if_told(); height && std::ranges::min(*height) > 0)
        stint_.ride_height_mm = *height;
    const auto raise = [](float& peak, float value) {
        // A peak never comes down within a stint, so an infinite value would stay in it.
        if (std::isfinite(value)) peak = std::max(peak, std::fabs(value));
    };
    raise(stint_.max_lateral_g, frame.g_lat);
    raise(stint_.max_braking_g, frame.g_lon);
    if (frame.speed < 30) return;
    raise(stint_.top_speed, frame.speed);
    // Until the first new lap of a stint only the top speed is learnt. After that, with a top
    // speed of 250, full throttle counts as flat out from 200.
    if (stint_.laps == 0) return;
    ++stint_.ticks;
    if (frame.throttle >= 0.98F && frame.speed >= 0.8F * stint_.top_speed) ++stint_.flat_out_ticks;
}

void Collector::stop_in_box() {
    stint_ = {};
    // Has to be cleared together with the stint: the counts are unsigned, and old ones taken from
    // a fresh 0 would wrap around.
    events_before_lap_ = {};
    lap_before_ = {};
    statistics_.begin_lap();
    bump_stops.stop_in_box();
    setup_log.info("[SETUP] Pit stop detected (in box), reset per-stint event counters");
}

Transients Collector::transients() const {
    Transients now = statistics_.figures();
    // Where the running lap has no figure yet, that of the lap before fills in.
    if (!now.weight_transfer_variation) now.weight_transfer_variation = lap_before_.weight_transfer_variation;
    if (!now.steering_smoothness) now.steering_smoothness = lap_before_.steering_smoothness;
    return now;
}

LapEvidence Collector::finish_lap() {
    stint_.bottoming.log_stint(limits_, stint_.events);
    LapEvidence lap{{}, statistics_.figures(), stint_.max_lateral_g, stint_.max_braking_g};
    // With 7 lockups up to the lap before and 9 now, this lap gets 2.
    std::ranges::transform(stint_.events.all, events_before_lap_.all, lap.events.all.begin(), std::minus());
    events_before_lap_ = stint_.events;
    lap_before_ = lap.transients;
    statistics_.begin_lap();
    return lap;
}

void Collector::new_session() {
    bump_stops.new_session();
    Collector fresh;
    // The bump stops are carried over for their earlier caps; everything else starts anew, the lap
    // number included.
    fresh.bump_stops = bump_stops;
    *this = std::move(fresh);
}

}
