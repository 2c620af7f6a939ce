/*
 * Clears the figures of a frame that no car or session can have, so that one bad number does not
 * cost the whole frame. A figure outside its range is dropped, not moved to the nearest limit,
 * which would look like a real reading. The ranges are wide on purpose: they catch garbage, not
 * unlikely values. Only a car too far from any lap makes the frame useless, and is_on_a_track lets
 * the caller ask that first.
 */
#include "telemetry/reader/possible.h"

#include <algorithm>
#include <cmath>

namespace telemetry {
namespace {

struct Range {
    double least, most;
    // Written so that NaN fails it too
    [[nodiscard]] bool holds(double value) const { return value >= least && value <= most; }
};
constexpr Range either_way(double most) { return {-most, most}; }

constexpr double week = 7 * 86'400;  // s
// Each range must contain 0, here and below. A dropped plain number becomes 0, and the overload
// for Told finds out by that change whether something was outside.
constexpr Range degrees{-100, 3000}, psi{0, 500}, percent{0, 1000}, litres{0, 5000}, mm = either_way(5000);
constexpr Range kmh = either_way(2000), rpm{-1000, 100'000}, g = either_way(1000), pedal = either_way(10);
// These begin at -1, so that a -1 from the game gets through.
constexpr Range laps{-1, 100'000}, places{-1, 10'000}, setting{-1, 1000};
// A week is 604,800,000 ms, which still fits into 32 bits with a sign.
constexpr Range seconds = either_way(week), ms = either_way(week * 1000), world = either_way(100'000);
constexpr Range unscaled = either_way(100'000);  // of a scale that is the game's own

template <class T>
void drop_outside(Range range, T& value) {
    // A plain value has no way to say "none", so it falls back to its default, 0 for a number.
    // Optional and Told ones are emptied instead.
    if (!range.holds(static_cast<double>(value))) value = {};
}
template <class T>
void drop_outside(Range range, std::optional<T>& value) {
    if (value && !range.holds(static_cast<double>(*value))) value.reset();
}
void drop_outside(Range range, std::optional<Vec3>& place) {
    // A place is of use only as a whole: one coordinate outside, or NaN, drops all three.
    if (place && !std::ranges::all_of(*place, [&](float part) { return range.holds(part); })) place.reset();
}
template <class T, std::size_t n>
void drop_outside(Range range, std::array<T, n>& values) {
    for (T& value : values) drop_outside(range, value);
}
// All four wheels are told, or none
template <class T>
void drop_outside(Range range, Told<T>& value) {
    const T* told = value.if_told();
    if (!told) return;
    // The check runs on a copy. If one of four pressures is 900 psi, the copy has 0 in its place,
    // differs from what was told, and all four are dropped. NaN differs as well.
    T possible = *told;
    drop_outside(range, possible);
    if (possible != *told) value = {};
}
template <class... Values>
void limit(Range range, Values&... values) {
    (drop_outside(range, values), ...);
}

// No engine runs at 0 °C, and no car brakes with its rear wheels alone.
void drop_unless_positive(Told<float>& figure) {
    // Written with a negation so that NaN is dropped along with 0 and below.
    if (const float* told = figure.if_told(); told && !(*told > 0)) figure = {};
}

// No tyre is at exactly 0 °C: that stands in memory that the game has not filled.
template <class T, std::size_t n>
void drop_unfilled(Told<std::array<T, n>>& temperatures) {
    // A single 0 is enough to drop the whole set, as the others were then hardly filled either.
    const auto* told = temperatures.if_told();
    if (told && std::ranges::find(*told, T{}) != told->end()) temperatures = {};
}

void limit_car(TelemetryData& f) {
    drop_unfilled(f.tyre_core_temp);
    drop_unfilled(f.tyre_surface_temp);
    drop_unfilled(f.tyre_inner_temp);
    // Here only four zeros together mean that nothing was told, unlike with the temperatures.
    for (Told<Wheels>* psi : {&f.tyre_pressure, &f.cold_tyre_pressure})
        if (psi->is(Wheels{})) *psi = {};  // one tyre may be flat
    for (Told<float>* figure : {&f.water_temp, &f.oil_temp, &f.brake_bias}) drop_unless_positive(*figure);
    limit(degrees, f.water_temp, f.oil_temp, f.exhaust_temperature, f.tyre_core_temp, f.tyre_surface_temp,
          f.tyre_inner_temp, f.brake_temp);
    limit(psi, f.tyre_pressure, f.cold_tyre_pressure);
    limit(percent, f.tyre_wear, f.brake_bias, f.surface_grip);
    // A tank that holds nothing means that the game did not tell its size.
    if (f.fuel_capacity.is(0)) f.fuel_capacity = {};
    if (f.ers_store_energy.is(0)) f.ers_store_energy = {};  // the car has no such thing
    limit(litres, f.fuel, f.fuel_capacity, f.mfd_fuel_to_add);
    limit(mm, f.suspension_travel, f.max_suspension_travel, f.ride_height, f.pad_life, f.disc_life);
    limit(kmh, f.speed, f.local_velocity);
    limit(rpm, f.rpms, f.max_rpms, f.shift_rpm);
    limit(g, f.g_lat, f.g_lon);
    limit(pedal, f.throttle, f.brake, f.clutch);
    limit(setting, f.gear, f.tc_level, f.tc2_level, f.abs_level, f.engine_map, f.tyre_set,
          f.p2p_activations_remaining);
    limit(unscaled, f.steer_angle, f.local_acceleration, f.wheel_slip, f.slip_angle, f.slip_ratio, f.tc,
          f.abs, f.turbo_pressure, f.brake_pressure, f.tyre_dirty_level, f.kerb_vibration, f.player_heading);
    limit(unscaled, f.damage_total, f.car_damage_aero, f.car_damage_suspension, f.car_damage_front,
          f.car_damage_rear, f.car_damage_left, f.car_damage_right, f.suspension_damage);
}

void limit_lap(TelemetryData& f) {
    // Seconds from 1970 are below 2e9 and pass; the same count in milliseconds would not.
    constexpr Range any_clock = either_way(1e10);  // some count from 1970
    limit(any_clock, f.timestamp, f.last_impact_time);
    limit(laps, f.lap_number, f.tyre_age_laps, f.fuel_estimated_laps);
    limit(setting, f.sector_index, f.scheduled_stops);
    limit(ms, f.last_sector_time, f.last_lap_time_ms, f.current_lap_time_ms, f.delta_to_best_ms);
    limit(seconds, f.penalty_time_seconds, f.unsmoothed_gap_to_ahead, f.unsmoothed_gap_to_behind);
    limit(world, f.player_world_position, f.path_lateral, f.track_edge, f.drs_activation_distance);
}

void limit_session(SessionContext& s) {
    limit(ms, s.time_remaining_ms, s.session_elapsed_ms, s.stint_time_remaining_ms,
          s.total_stint_time_remaining_ms);
    limit(seconds, s.penalty_time_seconds);
    limit(laps, s.total_race_laps);
    limit(kmh, s.wind_speed);
    limit(percent, s.rain_level, s.wetness, s.clouds);
}

void limit_standings(SessionOpponents& s) {
    limit(places, s.player_position, s.player_class_position, s.total_cars);
    limit(seconds, s.gap_to_ahead, s.gap_to_behind, s.gap_to_leader);
    limit(ms, s.player_last_lap_time_ms, s.player_best_lap_time_ms);
    // Cars are mended in place and none is removed, so the list keeps its length and order.
    for (OpponentData& car : s.opponents) {
        limit(laps, car.lap_number, car.laps_behind_leader);
        limit(places, car.race_position, car.class_position);
        // A share of the lap and not metres, so this allows two whole laps either way.
        limit(either_way(2), car.lap_distance);
        limit(world, car.world_position);
        limit(kmh, car.speed);
        limit(seconds, car.gap_to_player_seconds);
        limit(ms, car.last_lap_time_ms, car.best_lap_time_ms, car.current_lap_time_ms, car.delta_to_leader_ms,
              car.gap_to_front_ms, car.gap_to_behind_ms, car.live_delta_ms);
    }
}

}

// NaN fails the comparison too, so a frame with no real distance is not on a track.
bool is_on_a_track(const TelemetryData& frame) { return std::fabs(frame.distance) <= longest_lap_m; }

// The four parts touch different fields, so their order does not matter. A new field of the frame
// is checked only once it is named in one of them.
void drop_impossible(TelemetryData& frame) {
    limit_car(frame);
    limit_lap(frame);
    limit_session(frame.session);
    limit_standings(frame.opponents);
}

}
