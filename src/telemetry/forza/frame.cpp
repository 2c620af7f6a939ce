#include "telemetry/forza/frame.h"

#include "telemetry/forza/datagram.h"
#include "telemetry/shared/share_of_tank.h"
#include "telemetry/shared/units.h"

#include <fmt/core.h>

#include <algorithm>
#include <numeric>
#include <utility>

namespace telemetry::forza {
namespace {

namespace d = datagram;

float mean(const Wheels& values) { return std::accumulate(values.begin(), values.end(), 0.0F) / 4; }
float fraction(std::uint8_t pedal) { return static_cast<float>(pedal) / 255; }

std::string class_name(std::int32_t code) {
    constexpr std::array<std::string_view, 8> classes{"D", "C", "B", "A", "S", "R", "P", "X"};
    const auto index = static_cast<std::size_t>(code);
    return std::string(index < classes.size() ? classes[index] : "");
}

std::int32_t gear_of(std::uint8_t code) {
    if (code == d::reverse_gear) return -1;
    return code == d::between_gears ? 0 : code;
}

void fill_controls(TelemetryData& frame, Fields datagram) {
    constexpr float steering_lock = 180;  // degrees to either side
    constexpr float idle = 100;           // rpm
    frame.speed = datagram[d::speed] * kmh_of_ms;
    frame.gear = gear_of(datagram[d::gear]);
    frame.rpms = datagram[d::rpm];
    frame.max_rpms = datagram[d::max_rpm];
    frame.is_engine_running = frame.rpms > idle;
    frame.throttle = fraction(datagram[d::throttle]);
    frame.brake = fraction(datagram[d::brake]);
    frame.clutch = fraction(datagram[d::clutch]);
    frame.steer_angle = static_cast<float>(datagram[d::steering]) / 127 * steering_lock;
    frame.local_acceleration = datagram[d::acceleration];
    frame.g_lat = -frame.local_acceleration[0] / standard_gravity;  // as all games have it: + to the left
    frame.g_lon = frame.local_acceleration[2] / standard_gravity;
    frame.local_velocity = datagram[d::velocity];
    frame.player_heading = datagram[d::yaw];
    frame.player_world_position = datagram.as_published(d::position);
    frame.turbo_pressure = datagram[d::boost] / psi_of_bar;
    tell_share_of_tank(frame, datagram[d::fuel]);
}

void fill_wheels(TelemetryData& frame, Fields datagram) {
    Wheels temperatures = datagram[d::tyre_temp];  // °F
    for (float& temperature : temperatures) temperature = (temperature - 32) * 5 / 9;
    frame.tyre_core_temp = frame.tyre_surface_temp = temperatures;
    frame.tyre_wear = times(datagram[d::tyre_wear], 100);
    // The game tells slip as a share of the grip. Where that ends, the wheel's own speed differs by so much
    // from the road's; for the angle there is no such figure.
    constexpr float ratio_at_the_limit = 0.12F;
    frame.slip_ratio = times(datagram[d::slip_ratio], ratio_at_the_limit);
    frame.wheel_slip = datagram[d::combined_slip];
    frame.suspension_travel = times(datagram[d::suspension_travel], mm_of_m);
    const auto strips = datagram[d::is_on_rumble_strip];
    frame.kerb_vibration = std::ranges::any_of(strips, [](std::int32_t is_on) { return is_on != 0; }) ? 1 : 0;
    frame.kerb_vibration_published = true;
    const float puddles = mean(datagram[d::puddle_depth]);
    frame.session.wetness = puddles;
    frame.surface_grip = std::max(1 - puddles, 0.5F);
}

void fill_times(TelemetryData& frame, Fields datagram) {
    frame.timestamp = datagram[d::race_time];
    frame.lap_number = datagram[d::lap] + 1;
    frame.sectors = Sectors::none;
    frame.last_lap_time_ms = whole_milliseconds(datagram[d::last_lap]);
    frame.current_lap_time_ms = whole_milliseconds(datagram[d::lap_time]);
    frame.is_valid_lap = true;
}

}

bool Laps::is_another_race(Fields datagram) const {
    constexpr float just_begun = 10;  // s; a rewind goes back less far
    const float race_time = datagram[d::race_time];
    return !lap_ || (race_time < race_time_ && race_time < just_begun);
}

void Laps::follow(Fields datagram) {
    constexpr float shortest_rewind = 0.5F;  // s; less is a datagram that was overtaken on its way
    const std::int32_t lap = datagram[d::lap], ordinal = datagram[d::track];
    if (is_another_race(datagram)) {
        ++race_;
        lap_.reset();
        has_only_led_ = true;
    } else if (datagram[d::race_time] < race_time_ - shortest_rewind) {
        ++rewinds_;
    }
    race_time_ = datagram[d::race_time];
    has_only_led_ = has_only_led_ && datagram[d::race_position] <= 1;
    if (!lap_ || lap < *lap_) track_.reset();  // driven anew
    if (lap != lap_) begin_lap(datagram);
    if (!track_ || track_->ordinal != ordinal || (track_->name.layout && is_rejected(ordinal)))
        track_ = {ordinal, name_of_track(ordinal)};
}

void Laps::begin_lap(Fields datagram) {
    constexpr float on_the_grid = 5;  // s of the lap, at most
    const std::int32_t lap = datagram[d::lap];
    const float travelled = datagram[d::distance_travelled];
    const bool is_next = lap_ && lap == *lap_ + 1;
    if (is_next && began_at_ && began_at_line_) judge_track(datagram[d::track], travelled - *began_at_);
    const bool is_start = !lap_ && lap == 0 && datagram[d::lap_time] < on_the_grid;
    began_at_ = is_next    ? std::optional(travelled)
                : is_start ? std::optional(0.0F)  // the game counts from the grid
                           : std::nullopt;
    began_at_line_ = is_next;
    lap_ = lap;
}

std::optional<float> Laps::distance(Fields datagram) const {
    if (!began_at_) return std::nullopt;
    return std::max(datagram[d::distance_travelled] - *began_at_, 0.0F);
}

bool PitStop::comes_home(Fields datagram) {
    const std::int32_t lap = datagram[d::lap];
    if (const auto before = std::exchange(lap_, lap); !before || lap != *before + 1) return false;
    const float speed = datagram[d::speed];
    fastest_at_line_ = std::max(fastest_at_line_, speed);
    return speed < fastest_at_line_ / 2;
}

void PitStop::follow(Fields datagram) {
    constexpr float standing = 1, fastest_in_lane = 28;  // m/s
    constexpr float noticeable = 0.001F;
    const float speed = datagram[d::speed];
    const Seen now{datagram[d::race_time], datagram[d::fuel], mean(datagram[d::tyre_wear])};
    const Seen before = std::exchange(before_, now).value_or(now);
    const bool has_gone_back = now.race_time < before.race_time;
    const bool was_served = now.fuel > before.fuel + noticeable || now.wear < before.wear - noticeable;
    stands_ = speed < standing;
    const bool comes_in = comes_home(datagram) || (stands_ && was_served);
    is_in_lane_ = !has_gone_back && speed < fastest_in_lane && (is_in_lane_ || comes_in);
}

TelemetryData car_frame(Fields datagram, const Laps& laps, const PitStop& stop) {
    TelemetryData frame;
    frame.track = laps.track().key;
    frame.track_layout = laps.track().layout;
    frame.former_track = laps.track().former;
    frame.distance = laps.distance(datagram).value_or(0);  // as on the grid of other games
    frame.signs.session = laps.race();
    frame.signs.times_gone_back = laps.rewinds();
    frame.car = fmt::format("forza_{}", datagram[d::car]);
    frame.vehicle_class = class_name(datagram[d::car_class]);
    fill_controls(frame, datagram);
    fill_wheels(frame, datagram);
    fill_times(frame, datagram);
    frame.session.has_only_led = laps.has_only_led();
    frame.opponents.player_position = datagram[d::race_position];
    frame.opponents.player_best_lap_time_ms = driven_milliseconds(datagram[d::best_lap]);
    frame.is_in_pit = stop.is_in_box();
    frame.is_in_pit_lane = stop.is_in_lane();
    frame.game_session_status = GameSessionStatus::Active;
    return frame;
}

}
