/*
 * Turns one RaceRoom page into the frame that the rest of the telemetry works with. car_frame runs
 * the fill functions one after another on a fresh frame, then adds the session and steps the lap
 * watch. The page marks most missing values with a negative number: some of these become 0, others
 * leave the frame's field as it was. CarMemory carries the sector, the heading and the lap watch
 * from one frame to the next, so the caller has to pass the same one each time.
 */
#include "telemetry/raceroom/frame.h"

#include "telemetry/frame/session_codes.h"
#include "telemetry/raceroom/names.h"
#include "telemetry/raceroom/standings.h"
#include "telemetry/shared/penalties.h"
#include "telemetry/shared/tread.h"
#include "telemetry/shared/units.h"

#include <algorithm>
#include <cmath>
#include <numeric>

namespace telemetry::raceroom {
namespace {

template <std::size_t n>
std::array<float, n> floats(const std::array<double, n>& values) {
    std::array<float, n> result{};
    std::ranges::transform(values, result.begin(), [](double value) { return static_cast<float>(value); });
    return result;
}

// For what cannot be negative, and is -1 when the game does not have it
float available(float value) { return std::max(value, 0.0F); }
Wheels available(Wheels values) {
    for (float& value : values) value = available(value);
    return values;
}
// One missing wheel rejects the whole set, whereas available() turns just that wheel into 0.
bool is_available(const Wheels& values) { return std::ranges::min(values) >= 0; }
// From 1 for as new
float lost(float condition) { return condition < 0 ? 0 : 1 - std::min(condition, 1.0F); }

float mean(const Wheels& values) { return std::accumulate(values.begin(), values.end(), 0.0F) / 4; }

void fill_controls(TelemetryData& frame, Fields page) {
    // 60 / (2 * pi), from radians per second to turns per minute: 800 rad/s are about 7639 rpm.
    constexpr float rpm_of_rad = 9.549296F;
    frame.speed = page[page::speed] * kmh_of_ms;
    // -1 is a real gear here and passes through; anything below it becomes 0.
    frame.gear = page[page::gear] < -1 ? 0 : page[page::gear];
    frame.rpms = available(page[page::engine_speed]) * rpm_of_rad;
    frame.max_rpms = available(page[page::max_engine_speed]) * rpm_of_rad;
    frame.shift_rpm = available(page[page::shift_engine_speed]) * rpm_of_rad;
    frame.throttle = available(page[page::throttle]);
    frame.brake = available(page[page::brake]);
    frame.clutch = available(page[page::clutch]);
    // The lock spans both directions, hence the half: an input of 0.5 with a lock of 540 gives
    // 135. A missing lock gives 0.
    frame.steer_angle = page[page::steering] * available(static_cast<float>(page[page::steering_lock])) / 2;
    const Vec3 acceleration = page[page::acceleration];
    frame.g_lat = acceleration[0] / standard_gravity;
    // The sign is turned round: -9.80665 on this axis becomes +1 g.
    frame.g_lon = -acceleration[2] / standard_gravity;
    frame.local_velocity = floats(page[page::local_velocity]);
    frame.local_acceleration = floats(page[page::local_acceleration]);
    // These stay unset when the page has no value, because a 0 would read as a measurement.
    if (const float water = page[page::water_temp]; water >= 0) frame.water_temp = water;
    if (const float oil = page[page::oil_temp]; oil >= 0) frame.oil_temp = oil;
    if (const float bar = page[page::turbo_pressure]; bar >= 0) frame.turbo_pressure = bar;

    if (const double percent = page[page::battery]; percent >= 0)
        frame.ers_store_energy = static_cast<float>(percent / 100);
}

void fill_aids(TelemetryData& frame, Fields page) {
    // The one state in which the aid is intervening at this moment. Other states from 0 up mean
    // that it is not, and a negative one leaves the frame's fields alone.
    constexpr Whole acts = 5;
    if (const Whole abs = page[page::abs]; abs >= 0) {
        frame.abs_in_action = abs == acts;
        frame.abs = abs == acts ? 1.0F : 0.0F;
    }
    if (const Whole traction = page[page::traction_control]; traction >= 0) {
        frame.tc_in_action = traction == acts;
        frame.tc = traction == acts ? 1.0F : 0.0F;
    }
    if (const Whole level = page[page::abs_level]; level >= 0) frame.abs_level = level;
    if (const Whole level = page[page::traction_control_level]; level >= 0) frame.tc_level = level;
    frame.speed_limiter = page[page::pit_limiter] > 0;
    frame.drs_available = page[page::drs_available] > 0;
    frame.drs_active = page[page::drs_engaged] > 0;
    frame.p2p_active = page[page::push_to_pass_engaged] > 0;
    if (page[page::push_to_pass_available] > 0 && page[page::push_to_pass_left] >= 0)
        frame.p2p_activations_remaining = page[page::push_to_pass_left];
}

// How much faster the tread moves than the road
float slip(float tyre_speed, float car_speed) {
    // Near standstill the division would blow tiny differences up into full slip.
    if (std::fabs(car_speed) <= 1) return 0;
    // A tyre at 22 on a car at 20 gives 2 / 20 = 0.1. Wheelspin beyond double the car's speed
    // stays at 1.
    return std::clamp((tyre_speed - car_speed) / std::fabs(car_speed), -1.0F, 1.0F);
}

// `temps` of each wheel end with the best, a cold and a hot one.
template <std::size_t n>
std::optional<WorkingTemperatures> working_temps(const std::array<std::array<float, n>, 4>& temps) {
    // Counts from the end because tyres and brakes have arrays of different lengths with the same
    // last three entries. If one wheel lacks the value, the result is 0, which fails the check for
    // order below.
    const auto of_all = [&](std::size_t from_end) {
        Wheels values{};
        std::ranges::transform(temps, values.begin(), [&](const auto& wheel) { return wheel[n - from_end]; });
        return is_available(values) ? mean(values) : 0;
    };
    const WorkingTemperatures told{.cold = of_all(2), .best = of_all(3), .hot = of_all(1)};
    // The strict order also rejects sets that are all 0, so a caller gets either three usable
    // temperatures or none.
    const bool is_told = 0 < told.cold && told.cold < told.best && told.best < told.hot;
    return is_told ? std::optional(told) : std::nullopt;
}

void fill_wheels(TelemetryData& frame, Fields page) {
    const auto temps = page[page::tyre_temps];
    std::array<Vec3, 4> treads{};
    Wheels slips{}, brakes{};
    const auto brake_temps = page[page::brake_temps];
    const Wheels speeds = page[page::tyre_speed], condition = page[page::tyre_condition],
                 pressures = page[page::tyre_pressure];
    for (std::size_t wheel = 0; wheel < 4; ++wheel) {
        treads[wheel] = tread_from_inside(wheel, {temps[wheel][0], temps[wheel][1], temps[wheel][2]});
        // Takes the page's speed, not frame.speed, which has already been converted to another
        // unit.
        slips[wheel] = slip(speeds[wheel], page[page::speed]);
        brakes[wheel] = brake_temps[wheel][0];
    }
    // A single missing reading on one tyre leaves the temperatures of all four unset.
    const auto is_told = [](const Vec3& tread) { return std::ranges::min(tread) >= 0; };
    if (std::ranges::all_of(treads, is_told)) {
        frame.tyre_inner_temp = treads;
        frame.tyre_core_temp = frame.tyre_surface_temp = means(treads);
    }
    // A missing speed of -1 would look like a locked wheel: at a car speed of 50, (-1 - 50) / 50
    // is clamped to -1.
    if (is_available(speeds)) {
        frame.slip_ratio = slips;
        frame.wheel_slip = sizes(slips);
    }
    frame.tyre_working_temps = working_temps(temps);
    frame.brake_working_temps = working_temps(brake_temps);
    frame.surface_grip = mean(available(page[page::tyre_grip]));
    if (is_available(condition)) frame.tyre_wear = wear_of(condition);
    if (std::ranges::max(brakes) >= 0) frame.brake_temp = available(brakes);  // a car may have only some
    if (is_available(pressures)) frame.tyre_pressure = times(pressures, psi_of_kpa);
    frame.tyre_dirty_level = available(page[page::tyre_dirt]);
    frame.brake_pressure = available(page[page::brake_pressure]);
    const float rear = page[page::rear_brake_bias];
    // The page gives the rear share and the frame wants the front in percent: 0.42 becomes 58. A
    // missing share becomes an even 50 that is marked as meant only for the pages.
    frame.brake_bias = rear < 0 ? Told<float>::only_for_pages(50) : (1 - rear) * 100;
    const Whole subtype = page[page::tyre_subtype];
    // The clamp makes the number fit a byte, so -1 and 0 both end as 0. The name below is looked
    // up with the unclamped value and can still tell them apart.
    frame.tyre_compound = static_cast<std::uint8_t>(std::clamp(subtype, 0, 255));
    frame.tyre_compound_name = tyre_compound_name(subtype, page[page::tyre_type]);
    frame.suspension_travel = times(floats(page[page::suspension_deflection]), mm_of_m);
    const Wheels height = times(floats(page[page::ride_height]), mm_of_m);
    frame.ride_height = axle_means(height);
}

// Conditions run from 1 down to 0 and are turned into losses; a missing one counts as no loss.
// With engine 0.8, aerodynamics 0.6 and the other two at 1, the total is (0.2 + 0 + 0.4 + 0) / 4 =
// 0.15.
void fill_damage(TelemetryData& frame, Fields page) {
    const auto damage = [&](Field<float> condition) { return lost(page[condition]); };
    frame.lost_part = 1;
    frame.car_damage_aero = frame.car_damage_front = damage(page::aerodynamics);
    frame.car_damage_suspension = damage(page::suspension);
    // The page has one suspension value for the car, so each wheel gets an equal quarter and the
    // four add up to it.
    frame.suspension_damage.fill(frame.car_damage_suspension / 4);
    frame.damage_total = (damage(page::engine) + damage(page::transmission) + frame.car_damage_aero
                          + frame.car_damage_suspension)
                         / 4;
}

void fill_place(TelemetryData& frame, Fields page, CarMemory& memory) {
    const auto velocity = floats(page[page::velocity]);
    // The heading comes from the direction of travel, which is mere noise at a crawl. Up to about
    // 1.4 m/s over the ground the last heading stands. It is 0 along +z and a quarter turn along
    // +x.
    if (velocity[0] * velocity[0] + velocity[2] * velocity[2] > 2)
        memory.heading = std::atan2(velocity[0], velocity[2]);
    frame.player_heading = memory.heading;
    frame.player_world_position = floats(page.as_published(page::position));
    frame.distance = page[page::lap_distance];
    // The length guards the division, and the cap holds the position at 1 when the distance runs
    // slightly past the length.
    if (const float length = page[page::layout_length]; length > 0 && frame.distance >= 0)
        frame.normalized_position = std::min(frame.distance / length, 1.0F);
    // One wheel on such a material is enough.
    frame.is_off_track = std::ranges::any_of(page[page::surfaces],
                                             [](Whole material) { return material >= 2 && material <= 4; });
    const Whole pit = page[page::pit_state];
    frame.setup_menu_visible = page[page::is_in_garage] > 0;
    // Sitting in the garage counts as being in the pit, whatever the pit state says.
    frame.is_in_pit = pit == stopped || frame.setup_menu_visible;
    frame.is_in_pit_lane = page[page::is_in_pit_lane] > 0 || (pit >= entering && pit <= leaving);
}

// s. The game counts from the start of the lap, and -1 is none.
float last_sector(Fields page, std::int32_t sector) {
    const Vec3 before = page[page::last_sectors], now = page[page::sectors];
    // If either time is missing, the difference would be nonsense, so it is 0.
    const auto between = [](float from, float to) { return from > 0 && to > 0 ? to - from : 0; };
    // In the first sector, the sector just finished is the third of the previous lap: times of 30,
    // 65 and 95.5 s give 30.5.
    if (sector == 0) return between(before[1], before[2]);
    return sector == 1 ? now[0] : between(now[0], now[1]);
}

void fill_lap(TelemetryData& frame, Fields page, CarMemory& memory) {
    constexpr float no_delta = -999;
    frame.timestamp = page[page::simulation_time];
    // A missing count of -1 becomes lap 1, and the upper bound keeps the + 1 from overflowing.
    frame.lap_number = std::clamp(page[page::completed_laps], 0, 100'000) + 1;
    const auto sector = sector_index(page[page::sector]);
    // While the page tells no sector, the last known one stands, so the index does not jump. The
    // sector time is then not set.
    frame.sector_index = memory.sector = sector.value_or(memory.sector);
    frame.times_sectors = true;
    if (sector) frame.last_sector_time = driven_milliseconds(last_sector(page, *sector)).value_or(0);
    frame.last_lap_time_ms = driven_milliseconds(page[page::last_lap]).value_or(0);
    frame.current_lap_time_ms = driven_milliseconds(page[page::lap_time]).value_or(0);
    frame.is_valid_lap = page[page::lap_is_valid] != 0;
    // A delta may well be negative, so here -999 stands for none.
    const float delta = page[page::delta_to_best];
    if (delta > no_delta) frame.delta_to_best_ms = whole_milliseconds(delta);
    frame.delta_to_best_positive = delta > 0;
    frame.penalties_add_up = true;
    frame.penalty_type = static_cast<std::uint8_t>(std::clamp(page[page::penalties], 0, 255));
    // Some versions write whole numbers there, which read as next to nothing.
    if (const float seconds = page[page::penalty_time]; seconds >= 1) frame.penalty_time_seconds = seconds;
    constexpr std::uint8_t disqualified = 5;
    tell_outcome(frame, static_cast<std::uint8_t>(std::clamp(page[page::finish_status], 0, 255)),
                 disqualified);
    tell_penalty(frame);
    tell_service(frame, page[page::drive_through] >= 0, page[page::stop_and_go] >= 0);
    // Seconds that the flag adds may be counted, too. What is neither of these nor served in the pits is
    // given back on the track.
    const auto is_told = [&](Field<Whole> kind) { return page[kind] >= 0; };
    if (frame.penalty == Penalty::to_serve && !is_told(page::drive_through) && !is_told(page::stop_and_go)
        && !is_told(page::pit_stop))
        frame.penalty = page[page::added_time] > 0 ? Penalty::added_time : Penalty::slow_down;
    frame.signs.has_finished = page[page::finish_status] == finished;
    const float fuel = page[page::fuel], tank = page[page::fuel_capacity], per_lap = page[page::fuel_per_lap];
    if (fuel >= 0) frame.fuel = fuel;
    if (tank > 0) frame.fuel_capacity = tank;
    // 30 litres at 2.5 a lap last for 12 laps. Without a consumption above 0 there is nothing to
    // divide by.
    if (per_lap > 0 && fuel >= 0) frame.fuel_estimated_laps = fuel / per_lap;
}

std::optional<std::uint8_t> session_type_of(Whole code) {
    namespace type = session_type;
    constexpr std::array types{type::practice, type::qualifying, type::race, type::practice};
    // A negative code wraps to a huge index, so the one comparison covers both ends.
    const auto index = static_cast<std::size_t>(code);
    return index < types.size() ? std::optional(types[index]) : std::nullopt;
}

// Callers compare the results by order, as session_context does with running. An unknown phase
// gives none rather than a guess.
std::optional<std::uint8_t> session_phase_of(Whole phase) {
    switch (phase) {
        case before_race: return session_phase::pre_session;
        case grid_walk: return session_phase::pre_formation;
        case countdown: return session_phase::starting;
        case formation: return session_phase::formation_lap;
        case green_flag: return session_phase::running;
        case chequered_flag: return session_phase::over;
        default: return std::nullopt;
    }
}

// The frame holds one flag, so the order decides when several are out: yellow hides blue, and blue
// hides chequered.
std::uint8_t flag_of(Fields page) {
    if (page[page::yellow_flag] > 0) return flag_status::yellow;
    if (page[page::blue_flag] > 0) return flag_status::blue;
    return page[page::chequered] > 0 ? flag_status::chequered : flag_status::none;
}

void fill_mandatory_stop(SessionContext& session, Fields page) {
    constexpr std::int32_t minute = 60;
    const Whole window = page[page::pit_window];
    if (window < window_closed || window > stop_done) return;
    const auto own = own_row(page);
    // Either source is enough, and the player's own row may be absent.
    const bool is_done = window == stop_done || (own && (*own)[driver::mandatory_stop] == has_served);
    session.mandatory_pit_done = is_done;
    session.missing_mandatory_pits = is_done ? 0 : 1;
    const Whole begin = page[page::pit_window_begin], end = page[page::pit_window_end];
    // Missing, empty or absurd windows are dropped, though whether the stop is done has already
    // been noted. The limit also keeps the conversion to seconds far from overflow.
    if (begin < 0 || end <= begin || end > 10'000) return;
    if (page[page::session_length] == by_laps) {
        session.pit_window_start_lap = begin;
        session.pit_window_end_lap = end;
        return;
    }
    // Outside of races by laps the window is in minutes: 20 to 40 becomes 1200 to 2400 s.
    session.pit_window_start_seconds = begin * minute;
    session.pit_window_end_seconds = end * minute;
}

SessionContext session_context(Fields page) {
    SessionContext session;
    session.session_type = session_type_of(page[page::session_type]);
    session.session_phase = session_phase_of(page[page::session_phase]);
    session.total_race_laps = race_laps(page[page::session_laps]);
    fill_mandatory_stop(session, page);
    if (page[page::session_length] == by_time_and_a_lap) session.laps_after_zero = 1;
    const float left = page[page::session_time_left], duration = page[page::session_duration];
    // Once the time is up, the clock may stand at 0 or tell nothing.
    const bool is_up = duration > 0 && session.session_phase >= session_phase::running;
    // An empty phase compares as less than any value, so an unknown phase never counts as time up.
    if (left >= 0 || is_up) session.time_remaining_ms = std::max(left, 0.0F) * 1000;
    // The page only counts down: with 600 of 1800 s left, 1200 s have passed. Without the time
    // left, the elapsed time stays unset.
    if (left >= 0 && duration > 0) session.session_elapsed_ms = (duration - left) * 1000;
    // Yellow in all three sectors at once is taken for a full safety car; one or two yellow
    // sectors are not.
    const bool yellow_everywhere = page[page::sector_yellows] == std::array<Whole, 3>{1, 1, 1};
    session.global_yellow = yellow_everywhere;
    session.safety_car_status = yellow_everywhere ? safety_car::full : safety_car::none;
    session.flag_status = flag_of(page);
    return session;
}

}

TelemetryData car_frame(Fields page, const Names& names, CarMemory& memory) {
    TelemetryData frame;
    frame.vehicle_class = names.class_name(page[page::player_class]);
    fill_controls(frame, page);
    fill_aids(frame, page);
    fill_wheels(frame, page);
    fill_damage(frame, page);
    fill_place(frame, page, memory);
    fill_lap(frame, page, memory);
    frame.session = session_context(page);
    // Has to follow the fills: before them, the watch would see a new frame's default lap and
    // times.
    memory.laps.step(frame);
    frame.game_session_status = GameSessionStatus::Active;
    return frame;
}

}
