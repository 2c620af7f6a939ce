/*
 * Turns the latest packets of the game into one frame for the player's car. car_frame() copies
 * controls, status, lap, motion and damage first, then adds the track and the session, and only
 * then works out stops and fuel range, which read what was filled in before. Most of the helpers
 * are plain translations of codes and units. Nothing is remembered here between calls: whatever
 * needs history is asked of the packets.
 */
#include "telemetry/f1/frame.h"

#include "telemetry/f1/names.h"
#include "telemetry/f1/standings.h"
#include "telemetry/frame/session_codes.h"
#include "telemetry/shared/penalties.h"
#include "telemetry/shared/share_of_tank.h"
#include "telemetry/shared/units.h"

#include <algorithm>
#include <numeric>

namespace telemetry::f1 {
namespace {

// The game's arrays begin with the rear pair and a frame's with the front pair, so 10, 20, 30, 40
// becomes 30, 40, 10, 20. Whole numbers become floats on the way.
template <class T>
Wheels in_order(const std::array<T, 4>& wheels) {
    const auto number = [&](std::size_t i) { return static_cast<float>(wheels[i]); };
    return {number(2), number(3), number(0), number(1)};
}

// The engine's greatest speed lies far above the one at which all of the game's lights are on. They come on
// one after the other over the last fifth of the way there; before that, nothing is known.
float shift_rpm(const Entry& car) {
    const int lit = std::min<int>(car[car_telemetry::shift_lights], 100);
    // With 50 of 100 lit at 10800 rpm, the divisor is 1 - 50/500 = 0.9 and the result 12000. With
    // all lit it is the present speed. 0 means not known.
    return lit > 0 ? car[car_telemetry::rpm] / (1 - static_cast<float>(100 - lit) / 500) : 0;
}

void fill_controls(TelemetryData& frame, const Entry& car) {
    namespace c = car_telemetry;
    constexpr float steering_lock = 180;  // degrees to either side
    constexpr int idle = 100, too_hot = 120;
    frame.speed = car[c::speed];
    frame.throttle = car[c::throttle];
    frame.brake = car[c::brake];
    // The clutch comes in percent, while throttle and brake are taken over as they are.
    frame.clutch = static_cast<float>(car[c::clutch]) / 100;
    frame.steer_angle = car[c::steering] * steering_lock;
    frame.gear = car[c::gear];  // NOLINT(bugprone-signed-char-misuse): -1 is reverse
    frame.rpms = car[c::rpm];
    frame.shift_rpm = shift_rpm(car);
    frame.is_engine_running = car[c::rpm] > idle;
    frame.drs_active = car[c::drs_open] == 1;
    frame.brake_temp = in_order(car[c::brake_temp]);
    frame.tyre_surface_temp = in_order(car[c::tyre_surface_temp]);
    frame.tyre_core_temp = in_order(car[c::tyre_core_temp]);
    frame.tyre_pressure = in_order(car[c::tyre_pressure]);
    // The two formats keep this temperature in different fields, so the format has to be asked
    // before reading.
    const int engine_temp = car.is_f1_26() ? car[c::short_engine_temp] : car[c::engine_temp];
    frame.engine_overheating = engine_temp > too_hot;
}

void fill_status(TelemetryData& frame, const Entry& car) {
    namespace c = car_status;
    constexpr float full_battery = 4e6F;  // J
    frame.tc_level = car[c::traction_control];
    frame.abs_level = car[c::abs];
    frame.brake_bias = car[c::brake_bias];
    frame.speed_limiter = car[c::pit_limiter] == 1;
    frame.max_rpms = car[c::max_rpm];
    frame.drs_available = car[c::drs_allowed] == 1;
    frame.drs_activation_distance = car[c::drs_distance];
    frame.tyre_compound = car[c::compound];
    frame.tyre_compound_name = compound_name(car[c::visual_compound]);
    frame.tyre_age_laps = car[c::tyre_age];
    // A share of the full battery: 2 MJ gives 0.5.
    frame.ers_store_energy = car[c::hybrid_charge] / full_battery;
    frame.ers_deploy_mode = car[c::hybrid_mode];
    constexpr std::uint8_t off = 0, overtake = 3;  // medium and hot lap lie between
    // Any mode that is neither off nor overtake counts as on.
    frame.hybrid_mode = frame.ers_deploy_mode == off        ? HybridMode::off
                        : frame.ers_deploy_mode == overtake ? HybridMode::overtake
                                                            : HybridMode::on;
    frame.ers_deployed_this_lap = car[c::hybrid_deployed];
    const float kg = car[c::fuel], tank = car[c::tank];
    // A tank size of 0 would make the share meaningless, so nothing is told then.
    if (tank > 0) tell_share_of_tank(frame, kg / tank);
}

void fill_lap(TelemetryData& frame, const Packets& packets) {
    namespace l = lap_data;
    const Entry lap = packets.car(PacketId::lap_data, packets.player());
    frame.last_lap_time_ms = within_32_bits(lap[l::last_lap]);
    frame.current_lap_time_ms = within_32_bits(lap[l::lap_time]);
    // The finish adds one to the lap, because fuel_range() takes lap_number - 1 as the laps
    // driven.
    frame.lap_number = lap[l::lap] + has_finished(packets, packets.player());
    frame.distance = on_the_road(packets, packets.player()).distance;
    frame.sector_index = lap[l::sector];
    frame.times_sectors = true;
    // In sector 0 neither line applies and last_sector_time stays unset; the game's two fields
    // cover the first and second sector.
    if (frame.sector_index == 1) frame.last_sector_time = milliseconds(lap, l::first_sector);
    if (frame.sector_index == 2) frame.last_sector_time = milliseconds(lap, l::second_sector);
    frame.is_valid_lap = lap[l::is_invalid] == 0;
    frame.is_in_pit = is_in_box(lap);
    frame.setup_menu_visible = lap[l::pit_status] != 0 && lap[l::driver_status] == 0;  // the garage's
    frame.is_in_pit_lane = lap[l::pit_status] != 0;  // the lane's timer does not run in the garage
    frame.penalty_time_seconds = lap[l::penalties];
    frame.penalties_add_up = true;
    // Both kinds are added as int and held to 255 before the cast, so that a large sum cannot wrap
    // round to a small one.
    frame.penalty_type = static_cast<std::uint8_t>(std::min(lap[l::drive_throughs] + lap[l::stop_gos], 255));
    // The game's results are moved down by 2 and held at 0: 3 becomes 1, and 5 becomes 3, the code
    // for disqualified below. A car that has finished is given 1 whatever its result says.
    const int result = std::max(lap[l::result] - 2, 0);
    constexpr std::uint8_t disqualified = 3;
    tell_outcome(frame, has_finished(packets, packets.player()) ? 1 : static_cast<std::uint8_t>(result),
                 disqualified);
    tell_penalty(frame);
    tell_service(frame, lap[l::drive_throughs] > 0, lap[l::stop_gos] > 0);
}

void fill_motion(TelemetryData& frame, const Packets& packets) {
    // Position, heading and acceleration stay at their defaults until a motion packet has come.
    if (packets.has(PacketId::motion)) {
        const Entry car = packets.car(PacketId::motion, packets.player());
        frame.player_world_position = car[motion::position];
        frame.player_heading = car[motion::yaw];
        // One format sends thousandths of a g and the other whole g: 2500 in the first is 2.5 in
        // the second.
        frame.g_lat = car.is_f1_26() ? car[motion::lateral_mg] / 1000.0F : car[motion::lateral_g];
        frame.g_lon = car.is_f1_26() ? car[motion::longitudinal_mg] / 1000.0F : car[motion::longitudinal_g];
    }
    const Entry own = packets.of(PacketId::motion_ex);
    frame.suspension_travel = in_order(own[motion_ex::suspension]);
    frame.travel_from_rest = true;
    const Wheels slip = in_order(own[motion_ex::slip_ratio]);
    frame.slip_ratio = slip;
    frame.wheel_slip = sizes(slip);
    frame.slip_angle = in_order(own[motion_ex::slip_angle]);
    frame.local_velocity = own[motion_ex::local_velocity];
}

void fill_damage(TelemetryData& frame, const Entry& car) {
    frame.tyre_wear = in_order(car[car_damage::tyre_wear]);
    const auto body = car[car_damage::body];
    const auto fraction = [&](std::size_t part) { return static_cast<float>(body[part]) / 100; };
    // Names for the first three places in the body array. The sum further down takes in the whole
    // array.
    enum : std::size_t { left_wing, right_wing, rear_wing };
    // The sum starts from an int, so adding up the small numbers cannot overflow them. With both
    // front wings at 50 and the rest at 0, this gives 100/600, about 0.17, while the front is at
    // 0.5 and the rear at 0.
    frame.car_damage_aero = static_cast<float>(std::accumulate(body.begin(), body.end(), 0)) / 600;
    frame.lost_part = 1;
    frame.car_damage_front = (fraction(left_wing) + fraction(right_wing)) / 2;
    frame.car_damage_rear = fraction(rear_wing);
    frame.car_damage_left = fraction(left_wing);
    frame.car_damage_right = fraction(right_wing);
}

// The game's "fuel laps" are its display's figure: in a race what is left at its end. Until it has told what
// kind of session it is, they mean nothing.
float fuel_range(const Packets& packets, const TelemetryData& frame) {
    if (!packets.has(PacketId::session)) return 0;
    const float laps = packets.car(PacketId::car_status, packets.player())[car_status::fuel_laps];
    const auto of_race = frame.session.total_race_laps;
    if (!of_race) return std::max(laps, 0.0F);
    // Laps driven so far: halfway round lap 6 it is 5.5. If the position is not known, the current
    // lap counts as just begun.
    const float driven = static_cast<float>(frame.lap_number - 1) + frame.normalized_position.value_or(0);
    // With 1.5 laps left over at the end of a 20-lap race and 5.5 driven, the fuel lasts 1.5 + 20
    // - 5.5 = 16 laps. A shortfall is a negative figure from the game and shortens the range, but
    // never below 0.
    return std::max(laps + static_cast<float>(*of_race) - driven, 0.0F);
}

struct Weather {
    float clouds, rain;
    std::int32_t intensity;
};
// The code is the place in the table, and a code past its end reads as clear and dry.
Weather weather_of(std::uint8_t code) {
    constexpr std::array<Weather, 6> kinds{
        {{0, 0, 0}, {0.3F, 0, 0}, {0.7F, 0, 0}, {1, 0.3F, 2}, {1, 0.7F, 4}, {1, 1, 5}}};
    return code < kinds.size() ? kinds[code] : Weather{};
}

// It looks ahead to the end of the session, in steps of 5 and later of 15 minutes.
std::optional<std::int32_t> rain_in(std::uint8_t minutes, const Entry& session) {
    // The number of forecasts comes from the packet and is held to the size of the array.
    const std::size_t all = std::min<std::size_t>(session[session::forecasts], session::forecast.count);
    for (std::size_t i = 0; i < all; ++i) {
        const Entry then = session.row(session::forecast, i);
        // The list can run on into other sessions, so the type has to match as well as the
        // minutes. An exact match is needed: a forecast for 15 minutes does not answer for 10.
        if (then[forecast::session_type] == session[session::type] && then[forecast::minutes] == minutes)
            return weather_of(then[forecast::weather]).intensity;
    }
    // No forecast is not the same as a dry one, which gives an intensity of 0.
    return std::nullopt;
}

void fill_weather(SessionContext& context, const Entry& session) {
    const Weather now = weather_of(session[session::weather]);
    context.clouds = now.clouds;
    context.rain_level = now.rain;  // how wet the track is, the game does not tell
    context.rain_intensity = now.intensity;
    context.rain_in_10min = rain_in(10, session);
    context.rain_in_30min = rain_in(30, session);
}

std::uint8_t session_type_of(const Packets& packets) {
    // The race is asked for first; whatever is neither a race nor in the qualifying range counts
    // as practice, unknown codes included.
    if (is_race(packets)) return session_type::race;
    const std::uint8_t code = packets.of(PacketId::session)[session::type];
    const bool is_qualifying = code >= 5 && code <= 14;  // from 10 the sprint shootouts
    return is_qualifying ? session_type::qualifying : session_type::practice;
}

std::uint8_t safety_car_of(std::uint8_t code) {
    // The game's code is the place in this list, so the order matters. A code past the end reads
    // as no safety car.
    constexpr std::array codes{safety_car::none, safety_car::full, safety_car::virtual_car,
                               safety_car::formation_or_start};
    return code < codes.size() ? codes[code] : safety_car::none;
}

// The game tells none. That of a race follows from the leader, whose lap is timed from the green on.
std::uint8_t session_phase_of(const Packets& packets) {
    // The tests run from the end of a race back to its start, and the first that fits decides.
    // Results therefore win over a finished leader, and a finished leader over a formation lap.
    if (!is_race(packets)) return session_phase::running;
    if (packets.has(PacketId::final_classification)) return session_phase::results;
    // With no leader known, the car at index 0 stands in.
    const std::size_t leader = leading_car(packets).value_or(0);
    if (has_finished(packets, leader)) return session_phase::over;
    if (packets.safety_car() == session::formation_lap) return session_phase::formation_lap;
    const Entry lap = packets.car(PacketId::lap_data, leader);
    // The lap number is asked as well, so that a lap time of 0 at the start of a later lap does
    // not look like the grid.
    if (lap[lap_data::lap_time] > 0 || lap[lap_data::lap] > 1) return session_phase::running;
    // Waiting on the grid looks the same before and after the formation lap, so the packets have
    // to remember whether there was one.
    return packets.had_formation_lap() ? session_phase::pre_session : session_phase::pre_formation;
}

// Code 0 means that no flag is shown. Any code not listed gives no answer at all, which is
// something else.
std::optional<std::uint8_t> flag_of(std::int8_t code) {
    switch (code) {
        case 0: return flag_status::none;
        case 1: return flag_status::green;
        case 2: return flag_status::blue;
        case 3: return flag_status::yellow;
        default: return std::nullopt;
    }
}

SessionContext session_context(const Packets& packets) {
    SessionContext context;
    // Without a session packet the context stays at its defaults, and car_frame() then asks for no
    // stops either.
    if (!packets.has(PacketId::session)) return context;
    const Entry session = packets.of(PacketId::session);
    fill_weather(context, session);
    // The clock of a race runs down from two hours whatever its distance, and qualifying has one lap.
    if (is_race(packets))
        context.total_race_laps = race_laps(session[session::laps]);
    else
        context.time_remaining_ms = static_cast<float>(session[session::time_left]) * 1000;
    // Seconds in the header become milliseconds here.
    context.session_elapsed_ms = packets.of(PacketId::lap_data)[header::session_time] * 1000;
    context.session_type = session_type_of(packets);
    context.session_phase = session_phase_of(packets);
    context.tells_results = is_race(packets);
    context.race_start = RaceStart{.is_rolling = false};
    context.track_temp = whole_degrees(session[session::track_temp]);
    context.ambient_temp = whole_degrees(session[session::air_temp]);
    context.safety_car_status = safety_car_of(packets.safety_car());
    context.global_yellow = packets.safety_car() != 0;
    context.flag_status = flag_of(packets.car(PacketId::car_status, packets.player())[car_status::flag]);
    return context;
}

// The game tells of none. But who has only been on slicks in a race of some length has to use two compounds.
std::int32_t stops_to_make(const Packets& packets, const TelemetryData& frame) {
    constexpr std::int32_t longest_without = 10;  // laps
    constexpr int sprint = 3'600;                 // s of its clock; any other race has twice as much
    // An empty lap count compares as less than the limit, so without one no stop is asked for.
    const bool asks_for_stop = frame.session.total_race_laps > longest_without
                               && packets.of(PacketId::session)[session::duration] != sprint;
    const std::size_t player = packets.player(), compounds = packets.compounds(player);
    // A new nose does not change them. Without their history every stop counts.
    const bool has_changed =
        compounds > 0 ? compounds > 1 : packets.car(PacketId::lap_data, player)[lap_data::pit_stops] > 0;
    // Twenty laps on a single slick compound give 1. A second compound, or wet tyres on the car
    // now, gives 0.
    return asks_for_stop && !has_changed && !frame.on_wet_compound() ? 1 : 0;
}

}

TelemetryData car_frame(const Packets& packets) {
    const std::size_t player = packets.player();
    // Names that may not have come yet start as "Unknown" and are replaced below once their
    // packets are there.
    TelemetryData frame{.timestamp = packets.of(PacketId::lap_data)[header::session_time],
                        .track = "Unknown",
                        .car = "Unknown",
                        .vehicle_class = "Formula",
                        .surface_grip = 1};
    fill_controls(frame, packets.car(PacketId::car_telemetry, player));
    fill_status(frame, packets.car(PacketId::car_status, player));
    fill_lap(frame, packets);
    fill_motion(frame, packets);
    fill_damage(frame, packets.car(PacketId::car_damage, player));
    if (packets.has(PacketId::session)) {
        const Entry session = packets.of(PacketId::session);
        frame.track = track_name(session[session::track]);
        const float length = session[session::track_length];
        // A distance below 0, before the line, leaves the position unset, and one past the track's
        // length is held at 1.
        if (length > 0 && frame.distance >= 0)
            frame.normalized_position = std::min(frame.distance / length, 1.0F);
    }
    if (packets.has(PacketId::participants))
        frame.car = player_car_name(team_of(packets.car(PacketId::participants, player)));
    // The session goes in after lap and position and before the next two steps: the stops read
    // total_race_laps, and the fuel range needs that as well as lap number and position.
    frame.session = session_context(packets);
    if (frame.session.total_race_laps) frame.session.missing_mandatory_pits = stops_to_make(packets, frame);
    frame.fuel_estimated_laps = fuel_range(packets, frame);
    frame.opponents = standings(packets);
    frame.game_session_status =
        frame.is_engine_running ? GameSessionStatus::Active : GameSessionStatus::MenuOrInactive;
    return frame;
}

}
