#pragma once
#include "names/track_identity.h"
#include "telemetry/frame/drive_signs.h"
#include "telemetry/frame/session.h"
#include "telemetry/frame/told.h"

#include <array>
#include <cstdint>
#include <optional>
#include <string>
#include <vector>

namespace telemetry {

// What the game is doing, as far as its reader can tell.
enum class GameSessionStatus : std::uint8_t { Active, Paused, MenuOrInactive, Replay, Unknown };
constexpr auto description(Of<GameSessionStatus>) {
    return enumeration("GameSessionStatus", "Active", "Paused", "MenuOrInactive", "Replay", "Unknown");
}

enum class Tyre : std::uint8_t { unknown, dry, intermediate, wet };

// Whose the sectors of a lap are: the game's, thirds of the lap that the reader has made up, or there are
// none. Nobody is told of the second.
enum class Sectors : std::uint8_t { the_games, thirds, none };

// How the hybrid system gives its energy away
enum class HybridMode : std::uint8_t { unknown, off, on, overtake };

// What the driver has to do for it: give time back on the track, come into the pits, in a way that not every
// game tells, or nothing, since it costs him time at the flag, his best lap, or the race.
enum class Penalty : std::uint8_t {
    none,
    slow_down,
    to_serve,
    drive_through,
    stop_and_go,
    added_time,
    best_lap,
    disqualification
};

// How the session has ended for the driver; open as long as he drives, or when the game does not tell
enum class Outcome : std::uint8_t { open, finished, retired, disqualified };

// What the game itself says of the damage: it may send the car in.
enum class Repairs : std::uint8_t { none, would_help, required };

// What the game itself calls cold, right and hot on this car, °C
struct WorkingTemperatures {
    float cold, best, hot;
};

// One frame of live telemetry, in the words that all simulators share. A reader fills what its game provides,
// in these units, and leaves out what it cannot give in them. Only damage, brake wear and some codes keep the
// scale of their game for the pages; a member beside them, which is not in the JSON form, says what they
// mean. The description below gives the order of the JSON form.
//
// Whatever a game's own conventions are, these hold for all of them:
// - `timestamp` moves with every new frame of driving. It stands still with the game, and runs back only
//   where the game itself rewinds or restarts.
// - `g_lat` is negative in a right turn, `g_lon` under braking, `steer_angle` positive to the right, `clutch`
//   0 with the pedal released.
// - Pressures are in psi, and laps count from 1.
// - `brake_bias` is the front share in percent. ACC adds an offset of the car, which stays in the frame.
struct TelemetryData {
    // Time, lap and timing
    double timestamp = 0;                  // time of the frame, s
    float distance = 0;                    // distance driven in the current lap, m
    std::int32_t lap_number = 0;           // current lap number, counting from 1 (completed laps plus one)
    std::int32_t sector_index = 0;         // current sector, counting from 0
    std::int32_t last_sector_time = 0;     // time of the last completed sector, ms
    Sectors sectors = Sectors::the_games;  // not in the JSON form
    bool times_sectors = false;  // `last_sector_time` turns with `sector_index`; not in the JSON form
    bool is_valid_lap = false;   // the current lap still counts (not invalidated by the game)
    bool lap_invalidated_by_rollback = false;  // the current lap was invalidated by a rollback
    std::optional<float> normalized_position;  // position along the lap as a fraction from 0 to 1
    std::int32_t last_lap_time_ms = 0;         // time of the last completed lap, ms
    std::int32_t current_lap_time_ms = 0;      // time so far in the current lap, ms
    Told<std::int32_t> delta_to_best_ms;       // live delta to the best lap, ms; positive: slower
    bool delta_to_best_positive = false;       // slower than the best lap

    // Track, car and class
    std::string track;  // track name
    // layout or configuration of the track, where the game names one
    std::optional<std::string> track_layout;
    // the name under which the game may have told it before
    std::optional<std::string> former_track;
    std::optional<float> track_length;  // m, where the game tells it; not in the JSON form
    std::string car;                    // car model name
    std::string vehicle_class;

    // Speed, engine, pedals and forces
    float speed = 0;             // road speed in km/h
    std::int32_t gear = 0;       // engaged gear: -1 reverse, 0 neutral, 1 and up forward gears
    float brake = 0;             // brake pedal, 0 (released) to 1 (fully pressed)
    float throttle = 0;          // throttle pedal, 0 to 1
    float clutch = 0;            // clutch pedal, 0 to 1
    float rpms = 0;              // rpm
    float max_rpms = 0;          // engine speed limit (red line), rpm
    float shift_rpm = 0;         // engine speed at which to shift up, rpm
    float steer_angle = 0;       // steering-wheel angle in degrees
    float g_lat = 0;             // lateral acceleration in g
    float g_lon = 0;             // longitudinal acceleration in g
    bool speed_limiter = false;  // pit-lane speed limiter engaged
    Told<float> water_temp;      // coolant temperature, °C
    Told<float> oil_temp;        // °C
    Told<float> turbo_pressure;  // turbo boost, bar
    float exhaust_temperature = 0;
    bool engine_overheating = false;  // the game warns that the engine is overheating
    bool is_engine_running = false;

    // Tyres
    Told<Wheels> tyre_core_temp;     // °C
    Told<Wheels> tyre_surface_temp;  // °C
    // per wheel (wheel order) the tread temperatures inner, middle, outer, °C; inner is the side towards the
    // middle of the car
    Told<std::array<Vec3, 4>> tyre_inner_temp;
    Told<Wheels> tyre_pressure;       // hot tyre pressure in psi
    Told<Wheels> cold_tyre_pressure;  // cold (set) tyre pressure in psi
    // For pictures, from 0 (rolls) to 1 (slides), as each game has it. A rule that needs a ratio takes the
    // next one.
    Told<Wheels> wheel_slip;
    // By how much faster than the road the tread moves, as a share of the car's speed: -1 locked, above 0
    // spinning
    Told<Wheels> slip_ratio;
    Told<Wheels> slip_angle;  // rad
    Wheels tyre_lateral_force{};
    Wheels wheel_load{};             // vertical load on the wheel
    Told<Wheels> tyre_wear;          // per cent; 0: new
    Wheels tyre_dirty_level{};       // dirt picked up on the tyre
    std::uint8_t tyre_compound = 0;  // a small code
    std::string tyre_compound_name;
    std::int32_t tyre_age_laps = 0;  // laps driven on the current tyres
    std::int32_t tyre_set = 0;       // number of the tyre set fitted
    // Of the set that is fitted; not in the JSON form
    std::optional<WorkingTemperatures> tyre_working_temps;

    // Brakes
    Told<Wheels> brake_temp;                // brake disc temperature, °C
    Told<float> brake_bias;                 // brake balance to the front axle, in percent
    Wheels brake_pressure{};                // brake pressure at each wheel
    std::int32_t brake_compound_front = 0;  // front brake pad compound, a code
    std::int32_t brake_compound_rear = 0;   // rear brake pad compound, a code
    Wheels pad_life{};                      // as the game has it
    Wheels disc_life{};                     // as the game has it
    // Per cent; not in the JSON form
    Told<Wheels> pads_left, discs_left;
    std::optional<WorkingTemperatures> brake_working_temps;  // not in the JSON form

    // Suspension, chassis and aerodynamics
    Wheels suspension_travel{};              // damper deflection, mm
    bool travel_from_rest = false;           // counted from the car at rest; not in the JSON form
    Told<Wheels> max_suspension_travel;      // mm; 0 at a wheel whose suspension the game does not measure
    Told<std::array<float, 2>> ride_height;  // ride height front then rear, mm
    float kerb_vibration = 0;                // kerb vibration felt by the car
    bool kerb_vibration_published = false;   // this game supplies kerb_vibration
    Vec3 local_velocity{};                   // velocity in the car's own frame, m/s
    // acceleration in the car's own frame, m/s², in the order lateral, vertical, longitudinal
    Vec3 local_acceleration{};
    // orientation of the car as a 3-by-3 rotation matrix, row by row
    std::array<Vec3, 3> orientation_matrix{};
    float front_downforce = 0;
    float rear_downforce = 0;
    float aero_drag = 0;  // aerodynamic drag

    // Damage
    // time of the last impact, s, on the game's clock; 0 when there was none
    double last_impact_time = 0;
    float last_impact_magnitude = 0;  // strength of the last impact
    float damage_total = 0;           // overall car damage
    float car_damage_aero = 0;        // aerodynamic damage
    float car_damage_suspension = 0;  // suspension damage (whole car)
    float car_damage_front = 0;
    float car_damage_rear = 0;
    float car_damage_left = 0;   // damage to the left side
    float car_damage_right = 0;  // damage to the right side
    // What those four say of a part that is lost: 100, or 1 in a game that tells shares. Not in the JSON
    // form.
    float lost_part = 100;
    Wheels suspension_damage{};

    // Fuel
    // l. A game that tells no litres has the share that is left there, only for pages, and a capacity of 1.
    Told<float> fuel, fuel_capacity;
    std::optional<float> share_of_tank;  // in a game that tells no litres
    // laps the remaining fuel lasts: the game's estimate, or for a game without one the fuel divided by the
    // fuel used over the last completed lap; 0 while unknown
    float fuel_estimated_laps = 0;
    Told<float> mfd_fuel_to_add;  // fuel to add at the next stop as set on the car's pit display, l

    // Electronics
    // How hard they work, from 0; 1 in a game that only says that they do. Whether they work at all:
    // `tc_works` and `abs_works`.
    Told<float> tc, abs;
    Told<bool> tc_in_action, abs_in_action;
    Told<std::int32_t> tc_level;   // traction-control setting
    Told<std::int32_t> tc2_level;  // second traction-control setting (power cut)
    Told<std::int32_t> abs_level;
    Told<std::int32_t> engine_map;

    // Energy systems (DRS, hybrid, push-to-pass)
    bool drs_available = false;                    // DRS may be used now
    bool drs_active = false;                       // DRS is open
    float drs_activation_distance = 0;             // distance ahead at which DRS becomes available
    Told<float> ers_store_energy;                  // energy in the hybrid store, as a share of the full one
    std::uint8_t ers_deploy_mode = 0;              // hybrid deployment mode, as the game numbers it
    HybridMode hybrid_mode = HybridMode::unknown;  // not in the JSON form
    float ers_deployed_this_lap = 0;               // hybrid energy deployed in this lap
    // push-to-pass activations left; absent where the game has none
    std::optional<std::int32_t> p2p_activations_remaining;
    bool p2p_active = false;    // push-to-pass is engaged
    Told<bool> shifts_itself;   // the game chooses the gears; not in the JSON form
    float kers_current_kj = 0;  // kinetic energy recovery, kJ

    // Track position and surface
    float path_lateral = 0;          // lateral offset of the car from the track's centre path, m
    float track_edge = 0;            // distance of the track edge from the centre path on the car's side, m
    std::int32_t track_surface = 0;  // kind of surface or place under the car, a code
    bool is_off_track = false;
    float surface_grip = 0;  // grip of the track surface as a factor, 1 being the highest grip
    // position of the car in world coordinates, m, in the order x, y (up), z
    std::optional<Vec3> player_world_position;
    std::optional<float> player_heading;  // heading (yaw) of the car, rad

    // Penalties, race result and pit
    bool is_in_pit = false;  // the car is in its pit box
    bool is_in_pit_lane = false;
    Penalty penalty = Penalty::none;  // the gravest; not in the JSON form
    // ... as the game numbers it, for the pages. 0: none; a new penalty changes it.
    std::uint8_t penalty_type = 0;
    float penalty_time_seconds = 0;  // time penalty to serve, s
    // Not in the JSON form: the last two count all penalties and add their seconds up, where others tell one
    // at a time.
    bool penalties_add_up = false;
    Repairs repairs = Repairs::none;   // not in the JSON form
    Outcome outcome = Outcome::open;   // not in the JSON form
    std::uint8_t finish_status = 0;    // ... as the game numbers it, for the pages; 0: open
    std::int32_t scheduled_stops = 0;  // number of pit stops scheduled for the car

    // Display and driver aids
    float performance_meter = 0;      // the game's own performance meter value
    bool ideal_line_on = false;       // the game's ideal-line aid is shown
    bool setup_menu_visible = false;  // the game shows its setup menu
    bool detached = false;            // a part of the car other than a wheel has come off

    // Session, opponents, events and game state
    SessionContext session;                         // session, weather, flags and pit rules
    SessionOpponents opponents;                     // standings block with the other cars
    std::optional<float> unsmoothed_gap_to_ahead;   // gap to the car ahead before smoothing, s
    std::optional<float> unsmoothed_gap_to_behind;  // gap to the car behind before smoothing, s
    std::vector<BroadcastEvent> broadcast_events;   // race events the game reported; empty when none
    GameSessionStatus game_session_status = GameSessionStatus::Unknown;  // state of the game

    DriveSigns signs;

    // Questions that everybody asks of a frame, answered once
    [[nodiscard]] names::TrackIdentity circuit()
        const;  // and how long a lap is, by the game before any table
    [[nodiscard]] Tyre tyre() const;
    [[nodiscard]] bool on_wet_compound() const;  // or on intermediates
    [[nodiscard]] bool on_intermediates() const;
    [[nodiscard]] bool runs_wet() const;  // where the tyre matters more than the weather
    [[nodiscard]] bool is_wet() const;    // track or tyre
    [[nodiscard]] float wetness() const;  // 0 to 1, blends dry and wet tyre limits
    // The front axle's share of the weight on the springs
    [[nodiscard]] std::optional<double> front_load_share() const;
    [[nodiscard]] Told<bool> tc_works() const;
    [[nodiscard]] Told<bool> abs_works() const;
    [[nodiscard]] std::optional<float> kerb_vibration_opt() const;
    // Not in a pause, a replay or the menus, as far as the game tells it
    [[nodiscard]] bool may_be_driven() const;
    [[nodiscard]] bool is_out_of_car() const;  // in the menus or the garage, or a team-mate drives
    // No corner is that slow: he has spun, or stands.
    [[nodiscard]] bool is_below_cornering_speed() const;
    [[nodiscard]] bool is_finished() const;
    [[nodiscard]] bool owes_penalty() const;  // and has to do something for it
    [[nodiscard]] bool has_to_pit_for_penalty() const;
    // s that the flag adds to his time; endless where the game tells of some, and not how many
    [[nodiscard]] float added_at_flag() const;
    [[nodiscard]] bool before_race_start() const;
    [[nodiscard]] bool in_start_procedure() const;
    [[nodiscard]] bool driver_busy() const;           // hard on the brakes or in a fast corner
    [[nodiscard]] bool is_torn() const;               // the game was writing it
    [[nodiscard]] bool is_empty() const;              // the game has not filled this frame
    [[nodiscard]] double lap_time_tolerance() const;  // s
};
constexpr auto description(Of<TelemetryData>) {
    using T = TelemetryData;
    return record(
        "TelemetryData", field<&T::timestamp>(), field<&T::distance>(), field<&T::speed>(), field<&T::gear>(),
        field<&T::brake>(), field<&T::throttle>(), field<&T::clutch>(), field<&T::lap_number>(),
        field<&T::sector_index>(), field<&T::last_sector_time>(), field<&T::is_valid_lap>(),
        field<&T::lap_invalidated_by_rollback>(), field<&T::tyre_core_temp>(), field<&T::tyre_surface_temp>(),
        field<&T::fuel>(), field<&T::track>(), field<&T::track_layout>(), field<&T::car>(), field<&T::rpms>(),
        field<&T::max_rpms>(), field<&T::shift_rpm>(), field<&T::steer_angle>(), field<&T::tc>(),
        field<&T::abs>(), field<&T::g_lat>(), field<&T::g_lon>(), field<&T::brake_temp>(),
        field<&T::kerb_vibration>(), field<&T::kerb_vibration_published>(), field<&T::normalized_position>(),
        field<&T::suspension_travel>(), field<&T::max_suspension_travel>(), field<&T::tyre_pressure>(),
        field<&T::brake_bias>(), field<&T::wheel_slip>(), field<&T::slip_angle>(), field<&T::path_lateral>(),
        field<&T::track_edge>(), field<&T::track_surface>(), field<&T::last_lap_time_ms>(),
        field<&T::current_lap_time_ms>(), field<&T::is_in_pit>(), field<&T::is_in_pit_lane>(),
        field<&T::last_impact_time>(), field<&T::last_impact_magnitude>(), field<&T::damage_total>(),
        field<&T::drs_available>(), field<&T::drs_active>(), field<&T::drs_activation_distance>(),
        field<&T::ers_store_energy>(), field<&T::ers_deploy_mode>(), field<&T::ers_deployed_this_lap>(),
        field<&T::p2p_activations_remaining>(), field<&T::p2p_active>(), field<&T::tyre_compound>(),
        field<&T::tyre_compound_name>(), field<&T::tyre_wear>(), field<&T::tyre_age_laps>(),
        field<&T::tyre_set>(), field<&T::tc_level>(), field<&T::tc2_level>(), field<&T::abs_level>(),
        field<&T::engine_map>(), field<&T::tc_in_action>(), field<&T::abs_in_action>(),
        field<&T::cold_tyre_pressure>(), field<&T::ride_height>(), field<&T::tyre_dirty_level>(),
        field<&T::penalty_type>(), field<&T::penalty_time_seconds>(), field<&T::car_damage_aero>(),
        field<&T::car_damage_suspension>(), field<&T::car_damage_front>(), field<&T::car_damage_rear>(),
        field<&T::car_damage_left>(), field<&T::car_damage_right>(), field<&T::suspension_damage>(),
        field<&T::is_off_track>(), field<&T::finish_status>(), field<&T::fuel_capacity>(),
        field<&T::engine_overheating>(), field<&T::tyre_inner_temp>(), field<&T::vehicle_class>(),
        field<&T::speed_limiter>(), field<&T::slip_ratio>(), field<&T::tyre_lateral_force>(),
        field<&T::wheel_load>(), field<&T::water_temp>(), field<&T::oil_temp>(), field<&T::turbo_pressure>(),
        field<&T::brake_pressure>(), field<&T::brake_compound_front>(), field<&T::brake_compound_rear>(),
        field<&T::pad_life>(), field<&T::disc_life>(), field<&T::fuel_estimated_laps>(),
        field<&T::delta_to_best_ms>(), field<&T::delta_to_best_positive>(), field<&T::surface_grip>(),
        field<&T::performance_meter>(), field<&T::exhaust_temperature>(), field<&T::front_downforce>(),
        field<&T::rear_downforce>(), field<&T::aero_drag>(), field<&T::kers_current_kj>(),
        field<&T::ideal_line_on>(), field<&T::setup_menu_visible>(), field<&T::local_velocity>(),
        field<&T::local_acceleration>(), field<&T::orientation_matrix>(), field<&T::scheduled_stops>(),
        field<&T::detached>(), field<&T::player_world_position>(), field<&T::player_heading>(),
        field<&T::session>(), field<&T::opponents>(), field<&T::unsmoothed_gap_to_ahead>(),
        field<&T::unsmoothed_gap_to_behind>(), field<&T::broadcast_events>(), field<&T::is_engine_running>(),
        field<&T::mfd_fuel_to_add>(), field<&T::game_session_status>());
}

}
