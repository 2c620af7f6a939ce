/*
 * Turns a Moment of the simulated race into the game's three memory pages. `publish` is the way
 * in. While driving it fills the static page, takes a new packet number, gathers session, lap and
 * positions in the graphics page, and ends with the physics page, which carries the same number.
 * On the other screens it touches the graphics page alone. The free functions ahead of the class
 * translate times, flags, penalties, grip and screens into the codes of the pages. From call to
 * call the class keeps the packet number and the last sector seen.
 */
#include "acc_pages.h"

#include "circuit.h"
#include "consumption.h"
#include "floats.h"
#include "physics_page.h"
#include "race_timing.h"
#include "telemetry/acc/pages.h"

#include <fmt/core.h>

#include <cmath>
#include <limits>

namespace simulator {
namespace {

namespace graphics = telemetry::acc::graphics;
namespace statics = telemetry::acc::statics;
namespace physics = telemetry::physics_page;
using Text = telemetry::Utf16Text;
using Number = telemetry::Field<float>;
using Whole = telemetry::Field<std::int32_t>;

constexpr float tank = 120;

// A missing time becomes the largest 32-bit number. Others are rounded, not cut: 83.4567 s give
// 83457.
std::int32_t milliseconds(std::optional<double> seconds) {
    constexpr std::int32_t none = std::numeric_limits<std::int32_t>::max();
    return seconds ? static_cast<std::int32_t>(std::lround(*seconds * 1000)) : none;
}

// 138.042 s are 138042 ms: 2 minutes, 138 % 60 = 18 seconds and 42 ms, so "2:18:042". Without a
// time the number is worked out, too, but not used.
std::u16string as_text(std::optional<double> seconds) {
    const std::int32_t time = milliseconds(seconds);
    return seconds ? utf16(fmt::format("{}:{:02}:{:03}", time / 60'000, time / 1000 % 60, time % 1000))
                   : u"-:--:---";
}

std::int32_t flag_code(TrackFlag flag) {
    using namespace telemetry::acc;
    if (flag == TrackFlag::yellow) return yellow_flag;
    return flag == TrackFlag::chequered ? chequered_flag : no_flag;
}

// The first match wins: disqualification, another penalty, blue, and last the flag of the track.
// So a car that is being lapped under yellow gets blue. Losing the best lap is a penalty without a
// flag.
std::int32_t flag_for(const Moment& moment, const CarState& car) {
    constexpr std::int32_t penalty_flag = 6;
    using enum Penalty;
    if (car.penalty == disqualified) return telemetry::acc::black_flag;
    if (car.penalty != none && car.penalty != no_best_lap) return penalty_flag;
    return is_being_lapped(moment, car) ? std::int32_t{telemetry::acc::blue_flag} : flag_code(moment.flag);
}

// For cutting
std::int32_t penalty_code(Penalty penalty) {
    // Indexed by the enumerator without a check: the order must follow that of Penalty, and a new
    // penalty needs its code here.
    constexpr std::array codes{0, 1, 2, 14, 6, 5};
    return codes[static_cast<std::size_t>(penalty)];
}

std::int32_t grip_of(double water) {
    enum : std::int32_t { optimum = 2, greasy, damp, wet };
    if (water <= 0) return optimum;
    return water < 0.5 ? greasy : water < 1.5 ? damp : wet;
}

std::int32_t status_of(Screen screen) {
    using namespace telemetry::acc;
    // In the order of Screen, whose value is the index.
    constexpr std::array codes{status_off, status_live, status_pause, status_replay};
    return codes[static_cast<std::size_t>(screen)];
}

}

AccPages::AccPages(const std::string& folder, const std::string& car, const AccTrack& track)
    : car_(utf16(car.empty() ? "porsche_992_gt3_r" : car)),
      track_(track),
      physics_(folder, "acpmf_physics", physics::size),
      graphics_(folder, "acpmf_graphics", graphics::size),
      statics_(folder, "acpmf_static", statics::size) {}

// In its menu the game leaves an empty page behind; paused or in a replay it stops writing.
void AccPages::publish(const Moment& moment, Screen screen, int session) {
    // Clearing comes before the status, or it would wipe that out as well. The packet number
    // stands still here, and the static and physics pages keep what the last driving frame wrote.
    if (screen != Screen::driving) {
        if (screen == Screen::menu) graphics_.clear();
        graphics_.set(graphics::status, status_of(screen));
        graphics_.publish();
        return;
    }
    // The player must be a valid index into the cars; nothing checks it.
    const CarState& car = moment.cars[static_cast<std::size_t>(moment.player)];
    const Driver driver = driver_of(moment.player);
    statics_.set(statics::memory_version, u"1.9");
    statics_.set(statics::game_version, game_version);
    statics_.set(statics::car, car_);
    statics_.set(statics::track, track_.name);
    statics_.set(statics::player_first_name, utf16(driver.first_name));
    statics_.set(statics::player_surname, utf16(driver.last_name));
    statics_.set(Whole{60}, 3);  // sessions of the weekend
    statics_.set(Whole{64}, static_cast<std::int32_t>(moment.cars.size()));
    statics_.set(statics::sectors, 3);
    statics_.set(statics::max_rpm, 9250);
    statics_.set(statics::tank, tank);
    statics_.set(statics::fuel_use_rate, 1);
    statics_.set(statics::tyre_wear_rate, 1);
    statics_.set(Text{688, 33}, u"DHF");  // the dry tyres, and the wet ones
    statics_.set(Text{754, 33}, u"WH");
    statics_.publish();

    // Raised before any page takes it, so that graphics and physics of one frame carry the same
    // number.
    ++packet_;
    graphics_.set(graphics::packet, packet_);
    graphics_.set(graphics::status, status_of(screen));
    set_session(moment, session);
    set_lap(car);
    set_positions(moment);
    graphics_.set(graphics::stint_time_left, static_cast<std::int32_t>(1000 * moment.stint_left.value_or(0)));
    graphics_.publish();
    set_car(car, moment.choices);
}

void AccPages::set_session(const Moment& moment, int session) {
    const Choices& choices = moment.choices;
    constexpr std::int32_t hotlap = 3;
    // A time trial has a code of its own; otherwise the value of Kind is itself the code, so its
    // order matters.
    graphics_.set(graphics::session_type,
                  moment.is_time_trial ? hotlap : static_cast<std::int32_t>(moment.kind));
    graphics_.set(graphics::session_index, session);
    graphics_.set(graphics::session_time_left, static_cast<float>(std::max(moment.time_left, 0.0) * 1000));
    constexpr double afternoon = 14 * 3600, step = 5;  // the time of day, as coarse as in the broadcast
    // Starts at 50400 s and moves in steps of five: at 12.7 s it is 50400 + 2 * 5 = 50410.
    graphics_.set(graphics::clock, static_cast<float>(afternoon + std::floor(moment.time / step) * step));
    const CarState& car = moment.cars[static_cast<std::size_t>(moment.player)];
    graphics_.set(graphics::flag, flag_for(moment, car));
    graphics_.set(graphics::penalty, penalty_code(car.penalty));
    graphics_.set(graphics::penalty_time, car.penalty == Penalty::seconds ? 30 : 0);
    graphics_.set(graphics::global_yellow, moment.flag == TrackFlag::yellow);
    graphics_.set(graphics::tyre_compound, choices.wets > 0 ? u"wet_compound" : u"dry_compound");
    graphics_.set(graphics::setup_menu_visible, car.stage == Stage::garage);
    graphics_.set(graphics::surface_grip, 0.98F);
    graphics_.set(graphics::track_grip, grip_of(choices.on_road()));
    graphics_.set(graphics::rain, static_cast<std::int32_t>(choices.rain));
    graphics_.set(graphics::wind_speed, 3.0F);
    graphics_.set(graphics::wind_direction, 1.5F);
    graphics_.set(graphics::tc_level, static_cast<std::int32_t>(choices.tc));
    graphics_.set(graphics::tc_cut_level, 3);
    graphics_.set(graphics::abs_level, 3);
    graphics_.set(graphics::engine_map, 1);
    graphics_.set(graphics::tyre_set, static_cast<std::int32_t>(choices.tyre_set));
    graphics_.set(graphics::chosen_pressures, all_wheels(as_float(choices.cold)));
}

// `completed_laps` is negative until the first lap begins, hence the lower limit. `sector_` starts
// empty, so the first call tells the race position at once; after that a gained place shows only
// when the sector changes.
void AccPages::set_lap(const CarState& car) {
    const std::int32_t laps = std::max(car.completed_laps, 0);
    graphics_.set(graphics::completed_laps, laps);
    graphics_.set(Whole{172}, laps);  // "number of laps" is no race distance
    // The race position is told at the ends of the sectors alone.
    if (std::exchange(sector_, car.sector) != car.sector) graphics_.set(graphics::position, car.position);
    graphics_.set(graphics::sector, car.sector);
    // Moved to the game's own origin: at Spa a lap fraction of 0 is told as 0.9965, and 0.01 as
    // 0.0065.
    graphics_.set(graphics::lap_fraction, as_float(track_.place(car.lap_fraction)));
    graphics_.set(graphics::lap_is_valid, !car.lap_is_lost);
    graphics_.set(graphics::in_pit, car.place == Place::box);
    graphics_.set(graphics::in_pit_lane, car.place != Place::track);
    graphics_.set(graphics::fuel_per_lap, static_cast<float>(fuel_per_lap()));
    // Reckoned from whole laps of the stint, so it rises in jumps, while the fuel left below
    // follows the tank.
    graphics_.set(graphics::used_fuel, as_float(fuel_per_lap() * car.laps_in_stint));
    graphics_.set(graphics::laps_left_on_fuel, static_cast<float>(car.fuel / fuel_per_lap()));
    set_times(car);
}

void AccPages::set_times(const CarState& car) {
    // Offset in bytes and length in UTF-16 units: 15 units take 30 bytes, which leads from 12 to
    // 42 and on to 72.
    constexpr Text time_text{12, 15}, last_text{42, 15}, best_text{72, 15};
    const bool waits = car.completed_laps < 0 && car.stage != Stage::out_lap;  // for the race to begin
    const double time = waits ? 0 : car.lap_time;
    graphics_.set(graphics::current_lap_time, milliseconds(time));
    graphics_.set(time_text, as_text(time));
    graphics_.set(graphics::last_lap_time, milliseconds(car.last_lap));
    graphics_.set(last_text, as_text(car.last_lap));
    graphics_.set(graphics::best_lap_time, milliseconds(car.best_lap));
    graphics_.set(best_text, as_text(car.best_lap));
    // Size and sign are told apart: -0.25 s become 250 and false. Without a best lap it is 0 and
    // false.
    graphics_.set(graphics::delta_to_best, std::abs(milliseconds(car.to_best.value_or(0))));
    graphics_.set(graphics::delta_is_positive, car.to_best.value_or(0) > 0);
    graphics_.set(graphics::last_sector_time, milliseconds(car.last_split));
}

// Cars that have left are skipped and the rest move up, so a slot is not a car's number; the ids
// in the second array tell whose position it is. If car 1 of three has left, slots 0 and 1 hold
// the ids 1000 and 1002. Both arrays must be filled in step, and slots behind `there` stay zero.
void AccPages::set_positions(const Moment& moment) {
    std::array<telemetry::Vec3, graphics::most_cars> positions{};
    std::array<std::int32_t, graphics::most_cars> indices{};
    std::size_t there = 0;
    for (std::size_t car = 0; car < std::min(moment.cars.size(), graphics::most_cars); ++car) {
        if (moment.cars[car].has_left) continue;
        positions[there] = floats(moment.cars[car].coordinates);
        indices[there++] = acc_car_id(car);
    }
    graphics_.set(graphics::active_cars, static_cast<std::int32_t>(there));
    graphics_.set(graphics::car_positions, positions);
    graphics_.set(graphics::car_indices, indices);
    // The car's id, 1000 plus its number, and not its slot above.
    graphics_.set(graphics::player_car_index, acc_car_id(static_cast<std::size_t>(moment.player)));
}

// Traction control and ABS show in `tc` and `abs` that they work. Wear, treads, ride height, wheel load and
// the damage of the suspension are never told.
void AccPages::set_car(const CarState& car, const Choices& choices) {
    const Slip slip = slip_of(car);
    // Relies on `publish` having raised `packet_` already. The bias is told as a share: 57 becomes
    // 0.57.
    set_physics(
        physics_, car,
        {.packet = packet_, .brake_bias = as_float(choices.bias / 100), .air_temp = as_float(choices.air)});
    physics_.set(physics::traction_control, car.tc_works ? 0.3F : 0);
    physics_.set(physics::abs, car.abs_works ? 0.4F : 0);
    physics_.set(physics::slip_ratio, slip.ratio);
    physics_.set(physics::slip_angle, slip.angle);
    physics_.set(physics::water_temp, as_float(car.water_temp));
    physics_.set(physics::brake_pressure, all_wheels(as_float(car.brake)));
    physics_.set(physics::pad_life, all_wheels(29));
    physics_.set(physics::disc_life, all_wheels(32));
    physics_.set(physics::engine_runs, car.place != Place::box);
    physics_.publish();
}

}
