/*
 * Compares track, number, start and clock with the last frame to tell when a session begins or
 * starts over. It also corrects the scene: a pause gets the phase from before it, and finishes are
 * held back after a new start until some car is still racing.
 */
#include "telemetry/lmu/session_follower.h"

#include <functional>
#include <utility>

namespace telemetry::lmu {

bool SessionFollower::step(Scene& scene) {
    is_paused_ = scene.phase == paused;
    if (is_paused_)
        scene.phase = phase_;
    else
        phase_ = scene.phase;

    Session session{.track = scene.session[scoring::track],
                    .number = scene.session[scoring::session],
                    .start = scene.session[scoring::start_bits]};
    const bool had_one = session_.has_value();
    const double time = scene.session[scoring::now];
    constexpr double jitter = 1;  // s
    // Falling from 500 to 499.5 s is jitter, to 3 s a restart. The exchange stores the new time
    // while it hands out the old one.
    const bool runs_back = time < std::exchange(time_, time) - jitter;
    const bool is_another = session != session_;
    if (is_another) session_ = std::move(session);
    if (!is_another && runs_back) ++restarts_;
    const bool begins = had_one && (is_another || runs_back);

    finishes_are_old_ |= begins;
    for (std::size_t car = 0; car < scene.cars() && finishes_are_old_; ++car)
        finishes_are_old_ = scene.standing_of(car)[scoring::finish] != still_racing;
    scene.finishes_count = !finishes_are_old_;
    return begins;
}

std::uint64_t SessionFollower::sign() const {
    if (!session_) return 0;
    const std::uint64_t track = std::hash<std::string>()(session_->track);
    // The restarts go in because a session that starts over may keep its track, number and start.
    return track ^ (std::uint64_t{session_->start} << 16U) ^ (std::uint64_t{restarts_} << 8U)
           ^ static_cast<std::uint64_t>(session_->number);
}

}
