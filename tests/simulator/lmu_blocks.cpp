/*
 * Writes each moment of the simulated session into three memory blocks: the motion of the cars,
 * the standings and the car the camera follows. `publish` is the way in. It fills the motion
 * outside a pause and the standings when they are due, lets `retouch` change the result, and only
 * then publishes all three. A car keeps its index as its id, while the rows close up when another
 * car leaves. Sector times, version and the time of the last standings live on between calls, so
 * what is written depends on the calls before.
 */
#include "lmu_blocks.h"

#include "circuit.h"
#include "race_timing.h"
#include "telemetry/lmu/buffers.h"

#include <cmath>

namespace simulator {
namespace {

using namespace telemetry::lmu;

constexpr double kelvin = 273.15, kpa_per_psi = 6.894757;

// What other programs read of a car
constexpr telemetry::Field<double> difference_to_best{696};  // s
constexpr telemetry::Utf8Text track{96, 64};
constexpr telemetry::Field<double> wheel_rotation{40}, wheel_load{104};  // rad/s, N
constexpr telemetry::Field<std::uint8_t> wheel_radius{179};              // cm
// This one is counted from the start of the standings block, while `track` is counted from a car's
// row and the wheel fields from a wheel's.
constexpr telemetry::Utf8Text player_name{128, 32};

// The columns are the car's axes: to its left, up, and out of its back.
Rotation orientation_of(double direction) {
    // At direction 0 the third column is (0, 0, -1): the back points to -z, so the car looks along
    // +z. After a quarter turn it looks along +x.
    const double x = std::sin(direction), z = std::cos(direction);
    return {{{-z, 0, -x}, {0, 1, 0}, {x, 0, -z}}};
}

// The first match wins, so the order ranks the phases: an ended session hides a stoppage, and that
// hides a yellow. Practice and qualifying are green from the outset. A race waits for
// `has_started`, and a single car not standing on the grid turns the grid walk into the formation
// lap.
std::uint8_t phase_of(const Moment& moment) {
    if (moment.is_over) return session_over;
    if (moment.is_stopped) return session_stopped;
    if (yellow_phase_of(moment.caution) > 0) return full_course_yellow;
    if (moment.kind != Kind::race || moment.has_started) return green_flag;
    return std::ranges::all_of(moment.cars, stands_on_grid) ? grid_walk : formation_lap;
}

}

LmuCar lmu_car(std::size_t car) {
    constexpr std::array<std::string_view, 3> teams{"Porsche Penske Motorsport", "Inter Europol Competition",
                                                    "Team WRT"};
    constexpr std::array<std::string_view, 3> suffixes{"LMDh", "LMP2", "LMGT3"},
        classes{"Hyper", "LMP2", "GT3"};
    // Car 4 gives 4 % 3 = 1, thus the second entry of each table, so the three tables must keep
    // the same order.
    const std::size_t kind = car % 3;
    const std::string team(teams[kind]);
    return {.vehicle = team + " 2025 #" + std::to_string(driver_of(static_cast<int>(car)).number) + ":"
                       + std::string(suffixes[kind]),
            .car_class = std::string(classes[kind]),
            .team = team};
}

LmuBlocks::LmuBlocks(const std::string& folder)
    : motion(folder, "$rFactor2SMMP_Telemetry$", motion::size),
      scoring(folder, "$rFactor2SMMP_Scoring$", scoring::size),
      camera(folder, "$rFactor2SMMP_Graphics$", camera::size) {}

// Only the standings go on in a pause.
void LmuBlocks::publish(const Moment& moment, Screen screen, int session) {
    // The tolerance is for times that do not subtract exactly: 0.3 - 0.1 is a hair below 0.2 in a
    // double and would put the standings off to the next call.
    constexpr double between_standings = 0.2, rounding = 1e-6;
    ++version_;
    // A clock that runs back makes them due at once; otherwise they would stand still until the
    // old time was reached again.
    const bool is_due =
        !scored_at_ || moment.time < *scored_at_ || moment.time - *scored_at_ >= between_standings - rounding;
    if (is_due || screen != Screen::driving) set_standings(moment, screen, session);
    if (screen != Screen::pause) {
        motion.set(version_begin, version_);
        motion.set(version_end, version_);
        std::size_t rows = 0;
        // `rows` grows only for cars still there, so the rows have no gaps: with car 1 of three
        // gone, car 2 stands in row 1.
        for (std::size_t car = 0; car < moment.cars.size(); ++car)
            if (!moment.cars[car].has_left) set_motion(moment, car, rows++);
        motion.set(motion::count, static_cast<std::int32_t>(rows));
    }
    camera.set(version_begin, version_);
    camera.set(version_end, version_);
    // The index of the car, which is the id in its rows, not the number of a row.
    camera.set(camera::car, moment.player);
    if (retouch) retouch();
    motion.publish();
    scoring.publish();
    camera.publish();
}

void LmuBlocks::set_standings(const Moment& moment, Screen screen, int session) {
    scored_at_ = moment.time;
    scoring.set(version_begin, version_);
    scoring.set(version_end, version_);
    set_session(moment, session);
    set_flags(moment);
    // The player's car must be among `moment.cars`, so a moment without cars cannot be written.
    const CarState& own = moment.cars[static_cast<std::size_t>(moment.player)];
    scoring.set(scoring::in_real_time, screen == Screen::driving && own.stage != Stage::garage);
    // These two replace the phase that `set_session` has just written, so they must stay behind
    // it.
    if (screen == Screen::menu) scoring.set(scoring::phase, before_session);
    if (screen == Screen::pause) scoring.set(scoring::phase, paused);
    std::size_t rows = 0;
    for (std::size_t car = 0; car < moment.cars.size(); ++car)
        if (!moment.cars[car].has_left) set_standing(moment, car, rows++);
    scoring.set(scoring::count, static_cast<std::int32_t>(rows));
}

// A yellow flag in its sector alone, where nobody else slows down
void LmuBlocks::set_flags(const Moment& moment) {
    const std::int8_t shown = moment.flag == TrackFlag::yellow ? 1 : 0;
    scoring.set(scoring::sector_flags, {0, shown, 0});
    scoring.set(scoring::yellow, yellow_phase_of(moment.caution));
}

void LmuBlocks::set_session(const Moment& moment, int session) {
    // Session 6 of a race gives 10 + 6 % 4 = 12; after every four the numbers come round again, so
    // no kind runs into the next.
    constexpr std::array<std::int32_t, 3> first_of_kind{1, 5, 10};
    scoring.set(scoring::track, "Circuit de Spa-Francorchamps");
    scoring.set(scoring::session, first_of_kind[static_cast<std::size_t>(moment.kind)] + session % 4);
    scoring.set(player_name, driver_of(moment.player).name());
    scoring.set(scoring::now, moment.time);
    scoring.set(scoring::end, moment.time + moment.time_left);
    // Without a race there is no number of laps to reach, so the largest 32-bit value stands in
    // its place.
    scoring.set(scoring::max_laps, moment.kind == Kind::race ? moment.laps : 0x7FFF'FFFF);
    scoring.set(scoring::lap_length, circuit().length());
    scoring.set(scoring::phase, phase_of(moment));
    scoring.set(scoring::ambient_temp, 22);
    scoring.set(scoring::track_temp, 30);
    scoring.set(scoring::wind_x, 3);
    scoring.set(scoring::rain, moment.choices.rain / 5);
    scoring.set(scoring::wetness, moment.choices.on_road() / 5);
}

void LmuBlocks::set_standing(const Moment& moment, std::size_t index, std::size_t at) {
    const CarState& car = moment.cars[index];
    SectorTimes& sectors = sectors_[index];
    // `last_sector` holds just the latest sector, so the first one has to be remembered here until
    // the lap is over.
    if (car.sector == 0) sectors = {};
    const LapClock clock = clock_from_green(moment, car);
    const double run_up = moment.time - car.lap_time - clock.began_at;  // to the line, on a race's first lap
    // With the light at 100 s, the line crossed at 104 s and now 150 s, the run-up is 150 - 46 -
    // 100 = 4 s, and a first sector of 40 s is shown as 44 s.
    if (car.sector == 1) sectors.first = car.last_sector.value_or(0) + run_up;
    if (car.sector == 2) sectors.second = car.last_sector.value_or(0);
    const LmuCar about = lmu_car(index);

    WrittenFields row = scoring.row(scoring::cars, at);
    row.set(scoring::id, static_cast<std::int32_t>(index));
    row.set(scoring::driver, driver_in(moment, static_cast<int>(index)).name());
    row.set(scoring::vehicle, about.vehicle);
    row.set(scoring::car_class, about.car_class);
    // While the player only watches, his own car counts as driven by the computer too.
    const bool is_driven_here = static_cast<int>(index) == moment.player && !moment.is_watched;
    row.set(scoring::is_player, is_driven_here);
    constexpr std::int8_t here = 0, by_computer = 1, elsewhere = 2;
    row.set(scoring::control, !is_driven_here ? by_computer : moment.team_mate_drives ? elsewhere : here);
    row.set(scoring::laps, static_cast<std::int16_t>(car.lines_crossed));
    // Sectors 0, 1 and 2 become 1, 2 and 0.
    row.set(scoring::sector, static_cast<std::int8_t>((car.sector + 1) % 3));
    row.set(scoring::finish, car.penalty == Penalty::disqualified ? disqualified
                             : car.has_finished                   ? finished
                                                                  : still_racing);
    // Relies on the order of `Penalty`: whatever is declared between these two counts as owed.
    const bool owes = car.penalty >= Penalty::drive_through && car.penalty <= Penalty::seconds;
    row.set(scoring::penalties, owes);
    row.set(scoring::path_lateral, car.is_off_road ? 12 : 0);
    // The added length keeps the distance from going negative just behind the line: on a lap of
    // 7000 m, 0.6 - 1.6 + 7000 gives 6999.
    row.set(scoring::lap_distance,
            std::fmod(car.metres - distance_line + circuit().length(), circuit().length()));
    row.set(scoring::best_lap, clock.best_lap.value_or(-1));
    row.set(scoring::last_lap, clock.last_lap.value_or(-1));
    // The difference of the two lap times is the run-up of a race's first lap, which belongs to
    // its first sector: 40 + 134 - 130 = 44 s. On other laps it adds nothing if both clocks agree.
    const double last_sector_1 =
        car.last_lap_sectors[0] + clock.last_lap.value_or(0) - car.last_lap.value_or(0);
    row.set(scoring::last_sector_1, last_sector_1);
    row.set(scoring::last_sectors_1_2, last_sector_1 + car.last_lap_sectors[1]);
    row.set(scoring::sector_1, sectors.first);
    // Stays 0 until the second sector is complete, rather than showing the first one alone.
    row.set(scoring::sectors_1_2, sectors.second > 0 ? sectors.first + sectors.second : 0);
    row.set(scoring::lap_start, clock.began_at);
    row.set(scoring::lap_time, moment.time - clock.began_at);
    row.set(scoring::pit_stops, static_cast<std::int16_t>(car.pit_stops));
    row.set(scoring::in_pits, car.place != Place::track);
    row.set(scoring::in_garage, car.stage == Stage::garage);
    // Indexed by the value of `Place`, so a new place needs an entry at the same position.
    constexpr std::array<std::uint8_t, 5> pit_states{0, 2, 2, 3, 4};
    row.set(scoring::pit_state, pit_states[static_cast<std::size_t>(car.place)]);
    row.set(scoring::place, static_cast<std::uint8_t>(car.position));
    const bool leads = car.position == 1;
    // The leader is left out because there is no position 0 to look up.
    row.set(scoring::behind_next, leads ? 0 : seconds_behind(car, at_position(moment, car.position - 1)));
    row.set(scoring::behind_leader, leads ? 0 : seconds_behind(car, at_position(moment, 1)));
    const CarState& leader = at_position(moment, 1);
    // Only whole laps count: 10.2 against 8.9 laps is 1.3, shown as 1. The lower bound keeps a car
    // that is ahead by distance from a negative number.
    const double laps = leader.completed_laps - car.completed_laps + leader.lap_fraction - car.lap_fraction;
    row.set(scoring::laps_behind_leader, static_cast<std::int32_t>(std::max(laps, 0.0)));
    row.set(scoring::position, car.coordinates);
    row.set(scoring::velocity, {0, 0, -car.speed});
    row.set(scoring::orientation, orientation_of(car.direction));
    row.set(scoring::counting, car.lap_is_lost ? 1 : 2);
}

void LmuBlocks::set_motion(const Moment& moment, std::size_t index, std::size_t at) {
    const CarState& car = moment.cars[index];
    WrittenFields row = motion.row(motion::cars, at);
    row.set(motion::id, static_cast<std::int32_t>(index));
    row.set(motion::time, moment.time);
    row.set(motion::laps, car.lines_crossed);
    row.set(motion::lap_start, clock_from_green(moment, car).began_at);
    row.set(motion::vehicle, lmu_car(index).vehicle);
    row.set(track, "Circuit de Spa-Francorchamps");
    row.set(motion::position, car.coordinates);
    row.set(motion::velocity, {0, 0, -car.speed});
    // In the car's own axes, left and back are positive, so both rightward and forward
    // acceleration change sign, as does the speed above.
    row.set(motion::acceleration, {-car.to_right, 0, -car.forward});
    row.set(motion::orientation, orientation_of(car.direction));
    row.set(motion::gear, car.gear);
    row.set(motion::rpm, car.rpm);
    row.set(motion::max_rpm, 9250);
    row.set(motion::water_temp, car.water_temp);
    row.set(motion::overheating, car.water_temp > 115);
    // Damage of 0.2 rounds to 0 dents, 0.5 to 1 and 1 to 2.
    row.set(motion::dents, {static_cast<std::uint8_t>(std::lround(2 * car.front_damage))});
    row.set(motion::oil_temp, 102);
    row.set(motion::throttle, car.throttle);
    row.set(motion::applied_throttle, car.throttle);
    row.set(motion::brake, car.brake);
    row.set(motion::steering_range, 480);
    // Half of the steering range above, so full lock to one side is 1; the two numbers must change
    // together.
    row.set(motion::applied_steering, car.wheel_angle / 240);
    row.set(motion::fuel, car.fuel);
    row.set(motion::tank, 120);
    row.set(motion::compound, moment.choices.wets > 0 ? "Wet" : "Medium");
    row.set(motion::pit_limiter, car.place != Place::track);
    row.set(motion::rear_brake_bias, 0.43);
    // Without a best lap this is 0, the same as being level with it.
    row.set(difference_to_best, car.to_best.value_or(0));
    if (lmu_car(index).car_class == "Hyper") {
        row.set(motion::battery, 0.5);
        // Throttle is asked first, so a car on both pedals drives; with neither pressed far enough
        // the motor idles.
        row.set(motion::motor, car.throttle > 0.9 ? drives : car.brake > 0.1 ? recovers : idle);
    }
    row.set(motion::abs_acts, car.abs_works);
    row.set(motion::tc_acts, car.tc_works);
    set_wheels(row, car);
}

void LmuBlocks::set_wheels(WrittenFields car_motion, const CarState& car) {
    namespace wheel = motion::wheel;
    constexpr std::uint8_t radius = 34;
    for (std::size_t i = 0; i < 4; ++i) {
        WrittenFields row = car_motion.row(motion::wheels, i);
        // The block wants kelvin: a tyre of 90 degrees is written as 363.15.
        const double tyre = car.tyre_temp[i] + kelvin;
        row.set(wheel::deflection, 0.04);
        row.set(wheel::ride_height, i < 2 ? 0.055 : 0.07);
        row.set(wheel::brake_temp, car.brake_temp[i] + kelvin);
        // From psi to kPa: 26 psi become about 179.3.
        row.set(wheel::pressure, car.tyre_pressure[i] * kpa_per_psi);
        row.set(wheel::surface_temp, {tyre, tyre, tyre});
        row.set(wheel::inner_temp, {tyre, tyre, tyre});
        row.set(wheel::tread_left, 1 - car.tyre_wear);
        row.set(wheel::longitudinal_ground, car.speed);
        // The radius is in cm, hence 0.01: at 34 m/s a wheel turns at 34 / 0.34 = 100 rad/s,
        // negative when rolling forward.
        row.set(wheel_rotation, -car.speed / (0.01 * radius));
        row.set(wheel_radius, radius);
        row.set(wheel_load, 3200);
    }
}

}
