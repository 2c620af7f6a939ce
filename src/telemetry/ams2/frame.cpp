#include "telemetry/ams2/frame.h"

#include "base/text.h"
#include "telemetry/frame/session_codes.h"
#include "telemetry/shared/caution.h"
#include "telemetry/shared/other_layout.h"
#include "telemetry/shared/penalties.h"
#include "telemetry/shared/share_of_tank.h"
#include "telemetry/shared/tread.h"
#include "telemetry/shared/units.h"

#include <algorithm>
#include <cmath>

namespace telemetry::ams2 {
namespace {

// The code at that place, or none.
template <class T, std::size_t n>
std::optional<T> code_of(Count number, const std::array<std::optional<T>, n>& codes) {
    return number < n ? codes[number] : std::nullopt;
}

void fill_controls(TelemetryData& frame, Fields page) {
    constexpr float steering_lock = 270;  // degrees to either side
    frame.speed = page[page::speed] * kmh_of_ms;
    frame.gear = page[page::gear];
    frame.rpms = page[page::rpm];
    frame.max_rpms = page[page::max_rpm];
    frame.throttle = page[page::throttle];
    frame.brake = page[page::brake];
    frame.clutch = page[page::clutch];
    frame.steer_angle = page[page::steering] * steering_lock;
    frame.player_heading = page[page::heading];
    frame.local_velocity = page[page::local_velocity];
    frame.local_acceleration = page[page::local_acceleration];
    frame.g_lat = frame.local_acceleration[0] / standard_gravity;
    frame.g_lon = -frame.local_acceleration[2] / standard_gravity;  // z points backwards
    frame.oil_temp = page[page::oil_temp];
    frame.water_temp = page[page::water_temp];
    frame.turbo_pressure = page[page::turbo_boost] / pascal_of_bar;
    if (const float rear = page[page::brake_bias]; rear >= 0) frame.brake_bias = (1 - rear) * 100;

    const Count flags = page[page::car_flags], drs = page[page::drs];
    frame.is_engine_running = (flags & engine_runs) != 0;
    frame.engine_overheating = (flags & engine_too_hot) != 0;
    frame.speed_limiter = (flags & pit_limiter) != 0;
    const bool abs_acts = page[page::abs_acts] != 0, tc_acts = (flags & traction_control_on) != 0;
    frame.abs_in_action = abs_acts;
    frame.abs = abs_acts ? 1.0F : 0.0F;
    frame.tc_in_action = tc_acts;
    frame.tc = tc_acts ? 1.0F : 0.0F;
    frame.drs_available = (drs & drs_available) != 0;
    frame.drs_active = (drs & drs_active) != 0;
    frame.ers_deploy_mode = static_cast<std::uint8_t>(std::clamp(page[page::hybrid_mode], 0, 255));
}

void fill_wheels(TelemetryData& frame, Fields page) {
    const auto treads =
        treads_from_inside(page[page::tread_left], page[page::tread_centre], page[page::tread_right]);
    if (means(treads) != Wheels{}) {  // they are, back in the garage
        frame.tyre_inner_temp = treads;
        frame.tyre_core_temp = frame.tyre_surface_temp = means(treads);
    }
    frame.tyre_pressure = times(page[page::tyre_pressure], psi_of_kpa);
    frame.tyre_wear = times(page[page::tyre_wear], 100);
    frame.tyre_compound_name = page[page::tyre_compound];
    // The game tells how fast a tyre slides over the road, along it and across.
    constexpr float slowest = 5;  // m/s
    const float speed = page[page::speed];
    frame.wheel_slip = speed > slowest ? times(page[page::slip_speed], 1 / speed) : Wheels{};
    frame.brake_temp = page[page::brake_temp];
    frame.suspension_travel = times(page[page::suspension_travel], mm_of_m);
    constexpr float mm_of_cm = 10;
    const Wheels height = times(page[page::ride_height], mm_of_cm);
    frame.ride_height = axle_means(height);
}

void fill_damage(TelemetryData& frame, Fields page) {
    frame.suspension_damage = page[page::suspension_damage];
    frame.car_damage_suspension = std::ranges::max(frame.suspension_damage);
    frame.lost_part = 1;
    frame.car_damage_aero = frame.car_damage_front = page[page::aero_damage];
    frame.damage_total = frame.car_damage_aero + page[page::engine_damage];
    frame.last_impact_magnitude = page[page::last_impact];
}

void fill_fuel(TelemetryData& frame, Fields page) {
    const float share = std::clamp(page[page::fuel_level], 0.0F, 1.0F), tank = page[page::fuel_capacity];
    if (!(tank > 0)) return tell_share_of_tank(frame, share);
    frame.fuel = share * tank;
    frame.fuel_capacity = tank;
}

bool is_off_track(std::int32_t terrain) {
    constexpr std::array materials{7,  27, 28,      // grass
                                   8,  9,           // gravel
                                   15, 16, 42, 43,  // sand
                                   17, 18, 22};     // dirt
    return std::ranges::find(materials, terrain) != materials.end();
}

void fill_place(TelemetryData& frame, Fields page) {
    const Fields car = page.row(page::participants, viewed_car(page));
    frame.player_world_position = car.as_published(participant::position);
    frame.distance = car[participant::lap_distance];
    // 0 on the grid and on the way from there to the line
    if (const float length = page[page::track_length]; length > 0 && frame.distance != 0)
        frame.normalized_position = std::clamp(frame.distance / length, 0.0F, 1.0F);
    frame.lap_number = within_32_bits(car[participant::lap]);
    frame.sector_index = car[participant::sector];
    const auto terrain = page[page::terrain];
    frame.track_surface = std::ranges::max(terrain);
    frame.is_off_track = std::ranges::any_of(terrain, is_off_track);
    const Count pit = page[page::pit_mode];
    frame.is_in_pit = pit == in_pit || pit == in_garage;
    frame.is_in_pit_lane = pit != no_pit;
}

void fill_names(TelemetryData& frame, Fields page) {
    frame.car = page[page::car];
    frame.vehicle_class = page[page::car_class];
    frame.track = page[page::track];
    const std::string variation = page[page::track_variation];
    if (const auto layout = trim(variation); !layout.empty())
        frame.track_layout = replace_all(layout, " ", "_");
    frame.track_length = length_of_other_layout(frame, page[page::track_length]);
}

void fill_race(TelemetryData& frame, Fields page) {
    constexpr Count drive_through = 5, stop_and_go = 6;  // of the pit schedule
    const Count race = page[page::race_state], schedule = page[page::pit_schedule];
    const Count status = race >= finished && race <= did_not_finish ? race - 2 : 0;
    tell_outcome(frame, static_cast<std::uint8_t>(status), disqualified - 2);
    frame.penalty_type = schedule == drive_through ? 1 : schedule == stop_and_go ? 2 : 0;
    tell_penalty(frame);
    tell_service(frame, schedule == drive_through, schedule == stop_and_go);
    frame.game_session_status =
        page[page::game_state] == paused ? GameSessionStatus::Paused : GameSessionStatus::Active;
}

// Each car has a race state of its own. A race is over once its leader is home, anything else when nobody
// drives any more.
std::optional<std::uint8_t> session_phase_of(Fields page) {
    constexpr Count formation_lap = 4, race = 5;
    const Count kind = page[page::session_state];
    if (kind == formation_lap) return session_phase::formation_lap;
    const auto states = page[page::race_states];
    bool anybody_drives = false, anybody_is_home = false, leader_is_home = false;
    for (std::size_t car = 0; car < states.size(); ++car) {
        if (!takes_part(page, car)) continue;
        const bool leads = page.row(page::participants, car)[participant::race_position] == 1;
        anybody_drives |= states[car] == racing;
        anybody_is_home |= states[car] == finished;
        leader_is_home |= leads && states[car] == finished;
    }
    if (kind == race ? leader_is_home : anybody_is_home && !anybody_drives) return session_phase::over;
    if (anybody_drives) return session_phase::running;
    return page[page::race_state] == not_started ? std::optional(session_phase::starting) : std::nullopt;
}

std::optional<std::uint8_t> session_type_of(Count code) {
    using namespace session_type;
    using Codes = std::array<std::optional<std::uint8_t>, 7>;
    return code_of(code, Codes{std::nullopt, practice, practice, qualifying, race, race, practice});
}

std::optional<std::uint8_t> flag_of(Count code) {
    using namespace flag_status;
    using Codes = std::array<std::optional<std::uint8_t>, 12>;
    // 5 is red, for which the frame has no code.
    const Codes codes{std::nullopt, none,   blue, none, none,  none,
                      yellow,       yellow, none, none, black, chequered};
    return code < codes.size() ? codes[code] : none;
}

void fill_weather(SessionContext& session, Fields page) {
    const float rain = page[page::rain];
    session.rain_level = rain;  // how wet the track is, the game does not tell
    session.rain_intensity = rain > 0.7F ? 4 : rain > 0.4F ? 3 : rain > 0.2F ? 2 : rain > 0 ? 1 : 0;
    session.ambient_temp = whole_degrees(page[page::air_temp]);
    session.track_temp = whole_degrees(page[page::track_temp]);
    session.wind_speed = page[page::wind_speed];
    session.wind_direction = std::atan2(page[page::wind_x], page[page::wind_y]);
    session.clouds = std::clamp(1 - page[page::cloud_brightness], 0.0F, 1.0F);
}

// Behind the end it is -1, but the lap of a race goes on until the own car is home.
std::optional<float> time_left(Fields page, const SessionContext& session) {
    const float left = page[page::time_left];
    if (left > 0) return left * 1000;
    const bool is_on_last_laps = session.is_race() && !session.total_race_laps
                                 && session.session_phase != session_phase::starting
                                 && page[page::race_state] == racing;
    return is_on_last_laps ? std::optional(0.0F) : std::nullopt;
}

SessionContext session_context(Fields page) {
    SessionContext session;
    fill_weather(session, page);
    session.session_type = session_type_of(page[page::session_state]);
    session.session_phase = session_phase_of(page);
    session.total_race_laps = race_laps(page[page::laps_in_event]);
    session.laps_after_zero = std::max(page[page::laps_after_zero], 0);
    session.time_remaining_ms = time_left(page, session);
    session.flag_status = flag_of(page[page::flag]);
    const std::int32_t yellow = page[page::yellow_flag];
    session.global_yellow = yellow > 0;
    session.safety_car_status = yellow > 0 ? safety_car::full : safety_car::none;
    session.pit_lane = pit_lane_under_caution(yellow);
    return session;
}

}

SectorTimes::Moment sector_moment(Fields page) {
    const Fields car = page.row(page::participants, viewed_car(page));
    return {.lap = car[participant::lap],
            .sector = car[participant::sector],
            .lap_time = page[page::lap_time],
            .last_lap = page[page::last_lap],
            .published_times = page[page::sector_times]};
}

TelemetryData car_frame(Fields page, const SectorTimes& sectors) {
    TelemetryData frame;
    fill_names(frame, page);
    fill_controls(frame, page);
    fill_wheels(frame, page);
    fill_damage(frame, page);
    fill_fuel(frame, page);
    fill_place(frame, page);
    fill_race(frame, page);
    const float last_lap = page[page::last_lap];
    frame.last_lap_time_ms = last_lap > 0 ? whole_milliseconds(last_lap) : -1;
    // Before the line every lap is invalid, also the race's first one, which has begun with the green light.
    frame.is_valid_lap = page[page::lap_is_invalid] == 0 || frame.distance == 0;
    const SectorTimes::Moment now = sector_moment(page);
    frame.last_sector_time = sectors.last_sector(now);
    const bool is_home = page[page::race_state] == finished;  // and the last lap's time stands still
    if (!is_home) frame.current_lap_time_ms = driven_milliseconds(now.lap_time).value_or(0);
    frame.session = session_context(page);
    return frame;
}

}
