#include "speed_profile.h"

#include "circuit.h"

#include <algorithm>
#include <array>
#include <cmath>

namespace simulator {
namespace {

constexpr double pit_speed = 50 / 3.6;
constexpr std::array<double, gears> top_of_gear{24, 33, 42, 52, 63, 80};  // m/s

// Speed at every metre of laps that follow each other: first nobody leaves a corner faster than the engine
// allows, then nobody arrives at one faster than the brakes allow.
std::vector<double> speeds(std::vector<double> limit) {
    const auto after_a_metre = [](double speed, double acceleration) {
        return std::sqrt(std::max(0.0, speed * speed + 2 * acceleration));
    };
    for (std::size_t i = 1; i < limit.size(); ++i) {
        const double before = limit[i - 1];
        limit[i] = std::min(limit[i], after_a_metre(before, best_acceleration(before) - drag(before)));
    }
    for (std::size_t i = limit.size() - 1; i > 0; --i)
        limit[i - 1] = std::min(limit[i - 1], after_a_metre(limit[i], best_braking(limit[i])));
    return limit;
}

SpeedProfile profile_of(std::vector<double> speed) {
    SpeedProfile profile{.speed = std::move(speed), .time = {0}};
    for (std::size_t i = 1; i < profile.speed.size(); ++i)
        profile.time.push_back(profile.time.back() + 2 / (profile.speed[i - 1] + profile.speed[i]));
    return profile;
}

SpeedProfiles drive_them() {
    const SpeedLimit free = [](double) { return top_speed; };
    const SpeedLimit into_lane = [](double metres) { return metres >= pit_entry() ? pit_speed : top_speed; };
    const SpeedLimit out = [](double metres) { return metres < pit_exit ? pit_speed : top_speed; };
    const auto with_stop = [](const SpeedLimit& limit, double at) -> SpeedLimit {
        return [=](double metres) { return metres == at ? 0 : limit(metres); };
    };
    const std::array way{free, free,      with_stop(into_lane, pit_box()), out,
                         free, into_lane, with_stop(out, garage_box),      free};
    const std::vector<SpeedProfile> laps = drive_laps(way);
    SpeedProfiles profiles{laps[1], laps[2], laps[3], laps[5], laps[6]};
    profiles.into_pit.stop_length = 20;
    return profiles;
}

}

std::vector<SpeedProfile> drive_laps(std::span<const SpeedLimit> limits) {
    const Circuit& track = circuit();
    const auto length = static_cast<std::size_t>(track.length());
    std::vector<double> limit;
    for (const SpeedLimit& lap : limits)
        for (std::size_t metre = 0; metre < length; ++metre)
            limit.push_back(
                std::min(corner_speed(track.points[metre].curvature), lap(static_cast<double>(metre))));
    limit.push_back(limit.back());
    const std::vector<double> speed = speeds(std::move(limit));
    std::vector<SpeedProfile> laps;
    for (auto start = speed.begin(); start + 1 != speed.end(); start += static_cast<std::ptrdiff_t>(length)) {
        const auto end = start + static_cast<std::ptrdiff_t>(length) + 1;
        SpeedProfile& lap = laps.emplace_back(profile_of({start, end}));
        if (const auto stop = std::find(start, end - 1, 0.0); stop != end - 1)
            lap.stop = static_cast<double>(stop - start);
    }
    return laps;
}

SpeedProfile held_to(const SpeedProfile& own, const SpeedProfile& other) {
    std::vector<double> speed;
    for (std::size_t metre = 0; metre < own.speed.size(); ++metre)
        speed.push_back(std::min(own.speed[metre], other.speed[metre]));
    SpeedProfile lap = profile_of(std::move(speed));
    lap.stop = other.stop;
    lap.stop_length = other.stop_length;
    lap.controls = own.controls;
    for (std::size_t metre = 0; metre < lap.controls.size(); ++metre) {
        const double here = lap.speed[metre], next = lap.speed[metre + 1];
        if (here == own.speed[metre] && next == own.speed[metre + 1]) continue;
        lap.controls[metre] = controls_for(here, (next * next - here * here) / 2,
                                           wheel_angle(circuit().points[metre].curvature));
    }
    return lap;
}

double corner_speed(double curvature) {
    constexpr double straight = 0.002, grip = 18;
    const double tightness = std::fabs(curvature) - straight;
    return tightness > 0 ? std::min(top_speed, std::sqrt(grip / tightness)) : top_speed;
}

double wheel_angle(double curvature) {
    constexpr double wheelbase = 2.7, steering_ratio = 15, degrees = 57.2958;
    return curvature * wheelbase * steering_ratio * degrees;
}

int gear_for(double speed) {
    return static_cast<int>(std::ranges::upper_bound(top_of_gear, speed) - top_of_gear.begin()) + 1;
}

double rpm_in(int gear, double speed) {
    constexpr double idle = 1500;
    return std::max(idle, shift_rpm * speed / top_of_gear[static_cast<std::size_t>(gear - 1)]);
}

Controls controls_for(double speed, double forward, double wheel) {
    const double wanted = forward + drag(speed);
    // As the wheel turns the brake comes up, and the throttle goes down only as it opens.
    const double turned = std::clamp((std::fabs(wheel) - 10) / 25, 0.0, 1.0);
    return {.throttle = std::clamp(wanted / best_acceleration(speed), 0.0, std::lerp(1.0, 0.25, turned)),
            .brake = std::clamp(-wanted / best_braking(speed), 0.0, std::lerp(1.0, 0.3, turned)),
            .gear = gear_for(speed)};
}

double drag(double speed) { return 0.0006 * speed * speed; }
double best_acceleration(double speed) { return std::min(5.5, 350 / std::max(speed, 1.0)); }
double best_braking(double speed) { return 15 + 0.002 * speed * speed; }

double SpeedProfile::time_at(double metres) const {
    const auto metre = std::min(static_cast<std::size_t>(metres), time.size() - 2);
    const double part = metres - static_cast<double>(metre);
    return time[metre] + (time[metre + 1] - time[metre]) * part + (stop && metres > *stop ? stop_length : 0);
}

SpeedProfile::At SpeedProfile::at(double now) const {
    if (stop) {
        const double arrival = time[static_cast<std::size_t>(*stop)];
        if (now > arrival + stop_length)
            now -= stop_length;
        else if (now > arrival)
            return {*stop, 0, 0};
    }
    const auto next = std::clamp<std::ptrdiff_t>(std::ranges::upper_bound(time, now) - time.begin(), 1,
                                                 std::ssize(time) - 1);
    const auto i = static_cast<std::size_t>(next);
    const double part = std::clamp((now - time[i - 1]) / (time[i] - time[i - 1]), 0.0, 1.0);
    return {.metres = static_cast<double>(i - 1) + part,
            .speed = speed[i - 1] + (speed[i] - speed[i - 1]) * part,
            .acceleration = (speed[i] * speed[i] - speed[i - 1] * speed[i - 1]) / 2};
}

const SpeedProfiles& speed_profiles() {
    static const SpeedProfiles profiles = drive_them();
    return profiles;
}

}
