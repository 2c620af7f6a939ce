/*
 * Ties the reader's frames to the background tasks of the web interface. A frame first asks the
 * garage for a seat, then leaves a heartbeat, and starts the tasks once the same car and session
 * have lasted a while; the start needs the seat's generation, hence the order. A read takes the
 * latest state and uses it only if its generation is that of the seat. Without a rest side, frames
 * do nothing and reads come back empty.
 */
#include "telemetry/lmu/rest_coupling.h"

#include "base/text.h"

namespace telemetry::lmu {

using namespace std::chrono_literals;

namespace {

constexpr std::string_view spectator_key = "\x01spectator";  // no car is called so

}

void RestCoupling::follow(const Scene& scene, Instant now) {
    if (!rest_) return;
    const std::string car(scene.has_player ? scene.motion[motion::vehicle] : spectator_key);
    const std::string car_class = scene.has_player ? scene.standing[scoring::car_class] : "";
    const auto seat = rest_->garage.sit_down(car, car_class, scene.session[scoring::session]);
    if (seat || trim(car) != settling_.car) seat_ = seat;  // a busy garage still holds the same car
    publish_heartbeat(scene, now);
    start_when_settled(car, scene, now);
}

void RestCoupling::publish_heartbeat(const Scene& scene, Instant now) {
    Heartbeat heartbeat{.at = now,
                        .phase = scene.phase,
                        .in_real_time = scene.session[scoring::in_real_time] == 1,
                        .is_spectator = !scene.has_player};
    if (scene.has_player) {
        heartbeat.driver = scene.standing[scoring::driver];
        heartbeat.lap = scene.laps_done(scene.standing) + 1;
        heartbeat.slot = scene.standing[scoring::id];
        heartbeat.in_garage = scene.standing[scoring::in_garage] == 1;
        heartbeat.in_pits = scene.standing[scoring::in_pits] == 1;
    }
    // If the other side holds the lock, this heartbeat is skipped, and the next frame brings a
    // newer one.
    rest_->live.heartbeat.try_with([&](auto& last) { last = std::move(heartbeat); });
}

// A driver who looks through the cars, or a game that stutters, sets off nothing.
void RestCoupling::start_when_settled(const std::string& car, const Scene& scene, Instant now) {
    const std::int32_t session = scene.session[scoring::session];
    const std::string key(trim(car));
    if (key != settling_.car || session != settling_.session) settling_ = {.car = key, .session = session};
    if (key.empty()) return;
    // A gap of more than 500 ms starts the 3 s anew. Seen at 0, 0.4 and 1.0 s, a car counts from
    // 1.0 s and sets off the tasks at 4.0 s at the earliest.
    if (!settling_.last_seen || now - *settling_.last_seen > 500ms) settling_.since = now;
    settling_.last_seen = now;
    if (settling_.has_started || now - *settling_.since < 3s) return;
    settling_.has_started = true;
    if (seat_) rest_->follow({.car = car, .generation = seat_->generation}, !scene.has_player);
}

LiveValues RestCoupling::values(Instant now) {
    if (!rest_ || !seat_) return {};
    // If the lock is taken, live_ stays as it was at the last look, and at() still drops what has
    // become too old in it.
    rest_->live.state.try_with([&](const LiveState& state) { live_ = state; });
    // The pressures and the fixed setup come from the seat, so they are there even before the
    // poller has delivered anything for this generation.
    LiveValues values = live_.generation == seat_->generation ? live_.at(now) : LiveValues{};
    values.cold_pressures = seat_->cold_pressures;
    values.fixed_setup = seat_->fixed_setup;
    return values;
}

std::shared_ptr<const GarageValues> RestCoupling::garage_values(std::string_view car) const {
    return rest_ ? rest_->garage.values_of(car) : nullptr;
}

void RestCoupling::end_session() {
    if (rest_) rest_->garage.end_session();
    // The seat stays, unlike in disconnect(); only the wait for a settled car begins again.
    settling_ = {};
}

void RestCoupling::disconnect() {
    if (rest_) rest_->garage.leave();
    seat_.reset();
    settling_ = {};
}

}
