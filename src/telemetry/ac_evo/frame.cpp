/*
 * Turns the game's pages into one frame for the car and, apart from it, the state of the session.
 * The car's frame starts from defaults and passes through one fill step after another, each of
 * which writes its own group of fields. Most values are copied or converted from the present pages
 * alone; core tyre temperatures and the steering angle also need CarMemory, because they are held
 * back until the field has been seen to move. Where the game gives no usable value, a field is
 * left untold or takes a stated fallback.
 */
#include "telemetry/ac_evo/frame.h"

#include "telemetry/ac_evo/log_target.h"
#include "telemetry/ac_evo/session_phase.h"
#include "telemetry/frame/session_codes.h"
#include "telemetry/shared/brake_life.h"
#include "telemetry/shared/tread.h"
#include "telemetry/shared/units.h"

#include <fmt/ranges.h>

#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <numeric>

namespace telemetry::ac_evo {
namespace {

// Counts frames in a row, for tyres and steering alike; a frame that has not moved sets the count
// back to 0.
constexpr int moves_of_the_living = 3;

// NOLINTNEXTLINE(bugprone-signed-char-misuse): a number, which may be negative
std::int32_t wide(std::int8_t number) { return number; }

// Elsewhere on the page stands the greatest level that the car has. Without one it has no such thing.
Told<std::int32_t> level(const Page& page, Field<std::int8_t> of) {
    constexpr std::size_t to_greatest = 256;
    // For tc_level at 1872 the greatest is read at 2128. A level of 0 with a greatest of 11 is
    // told as 0; when both are 0, nothing is told.
    const std::int8_t greatest = page[Field<std::int8_t>{of.offset + to_greatest}];
    const std::int32_t now = wide(page[of]);
    return now != 0 || greatest != 0 ? Told(now) : Told<std::int32_t>();
}

void fill_controls(TelemetryData& frame, const Pages& pages, SteeringDegrees& steering) {
    namespace p = physics_page;
    constexpr int idle = 100;  // rpm
    const Page &physics = pages.physics, &page = pages.graphics;
    p::fill(frame, physics);
    p::fill_newer_fields(frame, physics);
    p::fill_chassis(frame, physics);
    // The frame's angle is read here as well as written, so the one that comes from the steering
    // input has to be in it before this line.
    frame.steer_angle = steering.update(page[graphics::steering_degrees], frame.steer_angle);
    frame.max_rpms = static_cast<float>(physics[p::max_rpm]);
    // Either sign is enough: at 800 rpm the engine counts as running even if the game's own field
    // says no.
    frame.is_engine_running = physics[p::engine_runs] || physics[p::rpm] > idle;
    frame.player_heading = physics[p::heading];
    frame.tc = physics[p::traction_control];
    frame.abs = physics[p::abs];
    frame.tc_in_action = physics[p::traction_control_acts];
    frame.abs_in_action = physics[p::abs_acts];
    frame.tc_level = level(page, graphics::tc_level);
    frame.tc2_level = level(page, graphics::tc_cut_level);
    frame.abs_level = level(page, graphics::abs_level);
    frame.engine_map = level(page, graphics::engine_map);
    frame.oil_temp = page[graphics::oil_temp];
    frame.exhaust_temperature = page[graphics::exhaust_temp];
    frame.g_lat = page[graphics::lateral_g];
    frame.g_lon = page[graphics::longitudinal_g];
    frame.fuel = page[graphics::fuel];
    frame.fuel_capacity = page[graphics::tank];
    frame.fuel_estimated_laps = page[graphics::fuel_laps];
}

void fill_wheels(TelemetryData& frame, const Pages& pages, CoreTemps& core_temps) {
    namespace p = physics_page;
    const Page& physics = pages.physics;
    frame.wheel_load = physics[p::wheel_load];
    frame.tyre_lateral_force = physics[p::lateral_force];
    frame.tyre_wear = times(physics[p::tyre_wear], 100);
    frame.tyre_core_temp = core_temps.update(physics[p::tyre_core_temp]);
    frame.tyre_compound_name = pages.graphics[graphics::tyre_compound];
    frame.pads_left = percent_left(physics[p::pad_life], 1);
    frame.discs_left = percent_left(physics[p::disc_life], 1);

    const Wheels inner = physics[p::tyre_temp_inner], middle = physics[p::tyre_temp_middle],
                 outer = physics[p::tyre_temp_outer];
    // One reading other than 0 among the twelve makes physics the source for all four wheels, so a
    // frame never mixes the two sources in its treads.
    const bool has_physics = inner != Wheels{} || middle != Wheels{} || outer != Wheels{};
    Wheels surface{}, brake_pressure{};
    std::array<Vec3, 4> treads{};
    for (std::size_t i = 0; i < 4; ++i) {
        const Fields block = pages.graphics.fields().row(graphics::wheels, i);
        const Vec3 tread = block[wheel::tread];
        brake_pressure[i] = block[wheel::brake_pressure];
        // The mean comes from the graphics page even when the treads come from physics. It needs
        // no turning from left and right to inner and outer, since 80, 85 and 90 give 85 in either
        // order.
        surface[i] = (tread[0] + tread[1] + tread[2]) / 3;
        treads[i] = has_physics ? Vec3{inner[i], middle[i], outer[i]} : tread_from_inside(i, tread);
    }
    frame.brake_pressure = brake_pressure;
    frame.tyre_surface_temp = surface;
    frame.tyre_inner_temp = treads;
}

void fill_damage(TelemetryData& frame, const Pages& pages) {
    const auto damage = pages.graphics[graphics::damage];
    frame.lost_part = 1;
    frame.car_damage_front = frame.car_damage_aero = damage[0];
    frame.car_damage_rear = damage[1];
    frame.car_damage_left = damage[2];
    frame.car_damage_right = damage[3];
    const auto all = pages.physics[physics_page::damage];
    // The float start value makes the sum a float; an integer 0 would cut off the fraction at each
    // step.
    frame.damage_total = std::accumulate(all.begin(), all.end(), 0.0F);
    frame.suspension_damage = pages.physics[physics_page::suspension_damage];
    // The single figure is that of the worst corner, not a mean.
    frame.car_damage_suspension = std::ranges::max(pages.physics[physics_page::suspension_damage]);
}

void fill_lap(TelemetryData& frame, const Pages& pages) {
    constexpr float usual_length = 5000;
    const Page &page = pages.graphics, &statics = pages.statics;
    frame.track = statics[statics::track];
    if (std::string layout = statics[statics::layout]; !layout.empty())
        frame.track_layout = std::move(layout);
    frame.car = page[graphics::car_names[2]];
    frame.timestamp = page[graphics::clock];
    const float fraction = std::clamp(page[graphics::lap_fraction], 0.0F, 1.0F);
    frame.normalized_position = fraction;
    frame.track_length = when_positive(statics[statics::track_length]);
    // The usual length serves the distance alone: half a lap on a track of unknown length gives
    // 2500 m, while track_length stays untold.
    frame.distance = fraction * frame.track_length.value_or(usual_length);
    // A fraction of 1 would give sector 3, so the result is held at 2; 0.5 gives 1.5 and thus
    // sector 1.
    frame.sector_index = std::min(static_cast<std::int32_t>(3 * fraction), 2);
    frame.sectors = Sectors::thirds;
    frame.current_lap_time_ms = page[graphics::lap_time];
    frame.last_lap_time_ms = page[graphics::last_lap];
    frame.delta_to_best_ms = page[graphics::delta_to_best];
    frame.delta_to_best_positive = page[graphics::delta_to_best] > 0;
    frame.is_valid_lap = page[graphics::lap_is_valid] != 0;
    frame.is_in_pit = page[graphics::in_pit] != 0;
    frame.is_in_pit_lane = page[graphics::in_pit_lane] != 0;
}

// The player's place in the list of positions. An old version of the game does not say whose they are.
std::size_t place_of_player(const Page& page) {
    const CarId own = page[graphics::players_car];
    // Both possible beginnings of the list are searched, and the first that holds the player's id
    // decides. An id still at its default is not accepted as a match; without a match, place 0 is
    // taken.
    for (const auto& ids : graphics::car_ids) {
        const auto owners = page[ids];
        const auto* found = std::ranges::find(owners, own);
        if (own != CarId{} && found != owners.end()) return static_cast<std::size_t>(found - owners.begin());
    }
    return 0;
}

// Where the others are is all that the game says of them.
void fill_standings(TelemetryData& frame, const Page& page) {
    SessionOpponents& standings = frame.opponents;
    const std::int32_t cars = page[graphics::cars];
    standings.player_position = std::max(page[graphics::position], 1);
    standings.player_best_lap_time_ms = when_positive(page[graphics::best_lap]);
    standings.total_cars = std::max(cars, 1);
    const auto positions = page.fields().as_published(graphics::car_positions);
    const std::size_t own = place_of_player(page);
    if (cars != 0) frame.player_world_position = positions[own];
    // The page has room for 60 positions, so a greater count must not lead the loop past them. The
    // id is the place in the list: with 20 cars and the player at place 4, the others are 0 to 3
    // and 5 to 19.
    for (std::int32_t i = 0; i < std::min(cars, static_cast<std::int32_t>(graphics::most_cars)); ++i)
        if (const auto place = static_cast<std::size_t>(i); place != own)
            standings.opponents.push_back({.id = i, .world_position = positions[place]});
    // A gap needs somebody at its other end: the leader gets none ahead, and the last of 20 none
    // behind.
    if (standings.player_position >= 2 && cars >= 2)
        standings.gap_to_ahead = when_positive(page[graphics::gap_ahead]);
    if (standings.player_position < cars) standings.gap_to_behind = when_positive(page[graphics::gap_behind]);
}

// A red flag and the rarer ones have no like in the frame.
std::uint8_t flag_of(std::int32_t code) {
    using namespace flag_status;
    constexpr std::array flags{none, white, green, none, blue, yellow, black, none, chequered};
    // A negative code becomes a very large index here, so the one comparison below turns away
    // codes on both sides of the table.
    const auto index = static_cast<std::size_t>(code);
    return index < flags.size() ? flags[index] : none;
}

}

Told<Wheels> CoreTemps::update(const Wheels& published) {
    constexpr float noise = 0.5F;
    // The first values stay the reference for good. Movement is measured from them and not from
    // the frame before, so a slow warming is noticed as well.
    if (!first_) first_ = published;
    if (moves_ < moves_of_the_living) {
        bool moved = false;
        // One wheel is enough. From 70.0, the readings 70.6, 70.7 and 70.8 make three moves, and
        // the third is already passed on; a 70.4 between them starts the count again. Once 3 is
        // reached, the count is no longer touched.
        for (std::size_t i = 0; i < 4; ++i) moved |= std::fabs(published[i] - (*first_)[i]) > noise;
        moves_ = moved ? moves_ + 1 : 0;
        if (moves_ == moves_of_the_living)
            target.info("[AC_EVO] Core tyre temp is live (moved from {}); passing it through to coaching",
                        *first_);
    }
    if (moves_ < moves_of_the_living) return {};
    return published;
}

float SteeringDegrees::update(std::int32_t published, float by_input) {
    constexpr int patience = 3000, farthest = 1000;
    if (is_alive_) return static_cast<float>(published);
    if (!first_) first_ = published;
    // Frame 3000 is the last that can prove the field alive. It also writes the line below, which
    // therefore comes once; later frames leave here.
    if (++frames_ > patience) return by_input;
    const bool is_angle = published >= -farthest && published <= farthest;
    // The difference is taken in 64 bits because that of two 32-bit numbers may not fit in 32.
    // With a first value of 0, the readings 2, 3 and 5 in a row bring the field to life, and 5 is
    // returned. A value beyond 1000 either way is no angle and breaks the row.
    moves_ = is_angle && std::abs(std::int64_t{published} - *first_) >= 2 ? moves_ + 1 : 0;
    if (moves_ == moves_of_the_living) {
        is_alive_ = true;
        target.info(
            "[AC_EVO] steer_degrees is live ({} deg); preferring it over the nominal scale (normalized "
            "steerAngle {:.3f} = {:.1f} deg)",
            published, by_input / physics_page::steering_lock, by_input);
        return static_cast<float>(published);
    }
    if (frames_ == patience)
        target.info(
            "[AC_EVO] steer_degrees has not moved off {} in {} packets; treating it as dead and keeping the "
            "nominal scale (CVX-3712)",
            *first_, frames_);
    return by_input;
}

SessionContext session_context(const Pages& pages) {
    constexpr std::int32_t full_yellow = 5;
    const Page &page = pages.graphics, &physics = pages.physics;
    SessionContext session;
    session.session_type = type_of_session(pages);
    session.session_ending = is_ending(page[graphics::phase]);
    const auto left = static_cast<float>(page[graphics::time_left]);
    const bool is_race_by_time =
        session.session_type == session_type::race && pages.statics[statics::is_by_time] != 0;
    // In a race by time, -250 ms means that the time is up and becomes 0. Elsewhere a value that
    // is not positive means that there is no such limit to tell.
    session.time_remaining_ms = is_race_by_time ? std::max(left, 0.0F) : when_positive(left);
    session.total_race_laps = race_laps(page[graphics::race_laps]);
    session.flag_status = flag_of(page[graphics::flag]);
    session.global_yellow = page[graphics::yellow_flag] == full_yellow;
    const float road = physics[physics_page::road_temp], air = physics[physics_page::air_temp];
    // A physics reading of 0 or less counts as not given, and the value from another page takes
    // its place.
    session.track_temp = whole_degrees(road > 0 ? road : pages.statics[statics::road_temp]);
    session.ambient_temp = whole_degrees(air > 0 ? air : page[graphics::air_temp]);
    return session;
}

// The same memory has to come back with each frame of a car; with a new one, tyres and steering
// must prove themselves again.
TelemetryData car_frame(const Pages& pages, CarMemory& memory) {
    TelemetryData frame;
    fill_controls(frame, pages, memory.steering);
    fill_wheels(frame, pages, memory.core_temps);
    fill_damage(frame, pages);
    fill_lap(frame, pages);
    fill_standings(frame, pages.graphics);
    return frame;
}

}
