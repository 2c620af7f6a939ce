/*
 * Turns the moment's telemetry into one small record for each instrument of the car. The functions
 * keep nothing between calls, so their order does not matter. An empty result means that there is
 * nothing to draw, while a single value that the game does not tell stays empty inside its record.
 * The speedometer and the live telemetry always give a record; the others can give none.
 */
#include "overlays/feeds/car.h"

#include "driving/readings/damage.h"
#include "driving/readings/tyre_temperatures.h"
#include "names/raceroom_cars.h"
#include "setups/cars/acc_catalogue.h"

#include <algorithm>
#include <cmath>

namespace overlays {
namespace {

// 0 is a level, too.
std::optional<std::int32_t> if_told(const telemetry::Told<std::int32_t>& level) {
    // The pointer is tested, not the number behind it: a told 0 comes out as 0, and only an untold
    // level comes out empty.
    const std::int32_t* told = level.if_told();
    return told ? std::optional(*told) : std::nullopt;
}

// Both records with a gear take it from here, so they agree on a truck, too.
std::int32_t shown_gear(const Moment& now) {
    return names::normalize_truck_gear(now.tick.game, now.frame.car, now.frame.gear);
}

}

// Temperatures or pressures are enough to show the tyres. Wear or brake temperatures alone are
// not, though they are passed on once the record is given.
std::optional<TireData> tires(const Moment& now) {
    const telemetry::TelemetryData& frame = now.frame;
    if (!driving::tyre_temperatures(frame) && !frame.tyre_pressure.is_told()) return std::nullopt;
    const auto [cold, optimal_min, optimal_max, hot, critical] =
        driving::tyre_temperatures_now(frame, now.tick.game);
    // Filled by place, in the order of TireData. Its first five members have one type, so two that
    // are swapped here would still compile and show the wrong numbers.
    return TireData{
        frame.tyre_core_temp,     frame.tyre_surface_temp, frame.tyre_pressure,
        frame.tyre_wear,          frame.brake_temp,        frame.tyre_inner_temp,
        frame.tyre_compound_name, frame.tyre_age_laps,     {cold, optimal_min, optimal_max, hot, critical}};
}

std::optional<SpeedometerData> speedometer(const Moment& now) {
    const telemetry::TelemetryData& frame = now.frame;
    // The bias is looked up for this game and car. Untold, it skips the lookup and stays empty.
    const float* bias = frame.brake_bias.if_told();
    return SpeedometerData{
        .speed = frame.speed,
        .gear = shown_gear(now),
        .rpms = frame.rpms,
        .max_rpms = frame.max_rpms,
        .shift_rpm = frame.shift_rpm,
        .brake_bias = bias ? setups::catalogue_value_delta(now.tick.game, frame.car, *bias) : std::nullopt,
        .tc_level = if_told(frame.tc_level),
        .abs_level = if_told(frame.abs_level),
        .engine_map = if_told(frame.engine_map),
        .speed_limiter = frame.speed_limiter,
        .tc_in_action = frame.tc_works(),
        .abs_in_action = frame.abs_works()};
}

std::optional<GForceData> gforce_meter(const Moment& now) {
    // One test for both: a NaN or an infinity in either makes the sum not finite, and opposite
    // infinities add up to NaN.
    if (!std::isfinite(now.frame.g_lat + now.frame.g_lon)) return std::nullopt;
    return GForceData{now.frame.g_lat, now.frame.g_lon};
}

// No result means that the game tells no slip; zeros mean that there is none worth showing.
std::optional<telemetry::Wheels> overlay_wheel_slip(const Moment& now) {
    const telemetry::Wheels* told = now.frame.wheel_slip.if_told();
    if (!told) return std::nullopt;
    telemetry::Wheels slip{};
    // Below a speed of 5 all wheels read 0. Put as a negation, so that a speed that is NaN ends
    // here, too.
    if (!(now.frame.speed >= 5)) return slip;
    // What lies outside 0 to 1 is cut off: 1.7 becomes 1 and -0.2 becomes 0.
    std::ranges::transform(*told, slip.begin(), [](float wheel) { return std::clamp(wheel, 0.0F, 1.0F); });
    return slip;
}

float slip_limit(const Moment& now) { return names::game(now.tick.game).slip_limit; }

std::optional<DamageData> damage_indicator(const Moment& now) {
    const telemetry::TelemetryData& frame = now.frame;
    const float score = driving::damage_score(frame);
    // Also true for a NaN, which would pass a plain test for score <= 0.
    if (!(score > 0)) return std::nullopt;
    return DamageData{score,
                      driving::body_part(frame.car_damage_front, frame),
                      driving::body_part(frame.car_damage_rear, frame),
                      driving::body_part(frame.car_damage_left, frame),
                      driving::body_part(frame.car_damage_right, frame),
                      frame.suspension_damage};
}

std::optional<LiveTelemetryData> live_telemetry(const Moment& now) {
    const std::vector<Car>& cars = now.frame.opponents.opponents;  // the field has only those with a place
    // Only the speed follows the car in focus. If that car is not in the list, or has no speed
    // there, the frame's own speed is used; the revs, pedals and gear come from the frame in
    // either case.
    const auto car = std::ranges::find(cars, now.field.focused_id, &Car::id);
    return LiveTelemetryData{car == cars.end() ? now.frame.speed : car->speed.value_or(now.frame.speed),
                             now.frame.rpms, now.frame.throttle, now.frame.brake, shown_gear(now)};
}

}
