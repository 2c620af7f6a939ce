/*
 * Turns each simulated moment into the shared memory page that RaceRoom offers to other programs.
 * The constructor writes what holds for the whole run; publish() then adds the state of the screen
 * and, only while somebody drives, the session, the player's lap and car and a row for each car
 * still there, before it hands the page over in one go. Between calls the page keeps its bytes,
 * and the class keeps the running sector sums and the count of sessions. A value that does not
 * apply is mostly written as -1.
 */
#include "circuit.h"
#include "consumption.h"
#include "floats.h"
#include "game.h"
#include "published_block.h"
#include "race_timing.h"
#include "telemetry/raceroom/page.h"

#include <map>
#include <utility>

namespace simulator {
namespace {

namespace raceroom = telemetry::raceroom;
namespace page = raceroom::page;
using raceroom::Whole;

// 2 pi / 60, for the page takes radians per second: 9250 rpm become about 968.7.
constexpr double rad_of_rpm = 0.104719755;
constexpr Whole frj_cup = 253, aquila = 252;

// What other programs read
constexpr telemetry::Field<Whole> all_drivers_offset{8};
constexpr telemetry::Field<std::array<Whole, 4>> penalties_by_kind{1004};  // and their time
constexpr telemetry::Field<std::array<Whole, 5>> drivers_penalties{232};

// A time that does not exist yet becomes -1.
float seconds(std::optional<double> time) { return as_float(time.value_or(-1)); }
// Sectors 0, 1 and 2 go out as 1, 2 and 0: the page counts from 1 and has 0 for the last one.
Whole published_sector(int sector) { return (sector + 1) % 3; }

// Each from the start of the lap; -1 where none was driven
telemetry::Vec3 sums(const std::array<double, 3>& sectors) {
    // Without a third sector the lap is not complete, and none of it is shown. Sectors of 40, 50
    // and 30 s give 40, 90 and 120.
    if (sectors[2] <= 0) return {-1, -1, -1};
    return {as_float(sectors[0]), as_float(sectors[0] + sectors[1]),
            as_float(sectors[0] + sectors[1] + sectors[2])};
}

// The first crossing counts in practice alone.
Whole laps_done(Kind kind, const CarState& car) {
    // Elsewhere a count below zero, before the first lap has begun, is shown as 0.
    return kind == Kind::practice ? car.lines_crossed : std::max(car.completed_laps, 0);
}

// The order matters: the end outranks everything, and sessions other than races are green from the
// beginning. Before the start of a race, one car that has left its place on the grid is enough to
// turn the grid walk into the formation lap.
Whole phase_of(const Moment& moment) {
    if (moment.is_over) return raceroom::chequered_flag;
    if (moment.kind != Kind::race || moment.has_started) return raceroom::green_flag;
    return std::ranges::all_of(moment.cars, stands_on_grid) ? raceroom::grid_walk : raceroom::formation;
}

// Disqualification is asked for first, so it also holds for a car that has finished.
Whole finish_status_of(const CarState& car) {
    constexpr Whole disqualified = 5;
    if (car.penalty == Penalty::disqualified) return disqualified;
    return car.has_finished ? raceroom::finished : raceroom::still_racing;
}

Whole pit_state_of(Place place) {
    using namespace raceroom;
    // Indexed by the number of the Place, so this list has to follow the order of that
    // enumeration. The second and third places are both shown as entering.
    constexpr std::array states{no_stop, entering, entering, stopped, leaving};
    return states[static_cast<std::size_t>(place)];
}

// RaceRoom Racing Experience
class RaceRoom final : public Game {
public:
    // These values are written once and stay, since publish() never clears the page. Some are only
    // a beginning: the pit window, the penalties, traction control and aerodynamics are
    // overwritten later.
    explicit RaceRoom(const Outlets& outlets)
        : page_(outlets.folder, std::string(raceroom::page_name), raceroom::page_size) {
        page_.set(page::major_version, 3);
        page_.set(page::minor_version, 5);
        // Readers find the cars through this offset. It points to the field with their number,
        // which publish() fills.
        page_.set(all_drivers_offset, static_cast<Whole>(page::cars.offset));
        page_.set(page::driver_data_size, raceroom::driver_size);
        page_.set(page::track, "Spa-Francorchamps");
        page_.set(page::layout, "Grand Prix");
        page_.set(page::layout_length, as_float(circuit().length()));
        page_.set(page::car, outlets.car.empty() ? "Aquila CR1 Sports GT" : outlets.car);
        page_.set(page::player_class, frj_cup);
        page_.set(page::max_engine_speed, as_float(9250 * rad_of_rpm));
        page_.set(page::steering_lock, 480);
        page_.set(page::fuel_capacity, 120);
        page_.set(page::fuel_per_lap, static_cast<float>(fuel_per_lap()));
        page_.set(page::rear_brake_bias, 0.43F);
        page_.set(page::tyre_grip, all_wheels(1));
        page_.set(page::tyre_type, -1);
        page_.set(page::tyre_subtype, 3);
        page_.set(page::abs_level, 4);
        page_.set(page::traction_control_level, 3);
        page_.set(page::traction_control, 1);
        page_.set(penalties_by_kind, {-1, -1, -1, -1});
        page_.set(page::pit_window_begin, -1);
        page_.set(page::pit_window_end, -1);
        for (const auto& condition : {page::engine, page::transmission, page::aerodynamics, page::suspension})
            page_.set(condition, 1);
    }

    // On any screen but the driving one the page keeps the last values that were driven; only the
    // screen flags and the session's number are renewed.
    void publish(const Moment& moment, Screen screen) override {
        page_.set(page::is_in_menus, screen == Screen::menu);
        page_.set(page::is_paused, screen == Screen::pause);
        page_.set(page::is_in_replay, screen == Screen::replay);
        // A new session is counted at the first publish after begin_session(), because only the
        // moment tells its kind. Each kind has its own count from 1: practice, race, race gives 1,
        // 1, 2.
        if (std::exchange(begins_, false)) ++iterations_[moment.kind];
        page_.set(page::session_iteration, iterations_[moment.kind]);
        if (screen == Screen::driving) {
            set_session(moment);
            set_lap(moment);
            set_car(moment.cars[static_cast<std::size_t>(moment.player)]);
            // Cars that have left take no row, and the others close up: if car 1 of 0, 1 and 2 is
            // gone, cars 0 and 2 fill rows 0 and 1. Rows behind the last one keep old contents, so
            // readers must go by the number set below.
            std::size_t rows = 0;
            for (std::size_t i = 0; i < moment.cars.size(); ++i)
                if (!moment.cars[i].has_left) set_driver(moment, i, rows++);
            page_.set(page::cars, static_cast<Whole>(rows));
            set_player(moment.player, moment.is_watched);
        }
        // Outside the condition, so that a change to the menu, a pause or a replay reaches the
        // readers too.
        page_.publish();
    }
    void announce(const Happening&) override {}
    void begin_session() override { begins_ = true; }

private:
    void set_session(const Moment& moment) {
        page_.set(page::simulation_time, moment.time);
        // The number of the Kind goes out as it is, so the enumeration has to keep the page's
        // numbering.
        page_.set(page::session_type, static_cast<Whole>(moment.kind));
        page_.set(page::session_phase, phase_of(moment));
        const bool by_laps = moment.kind == Kind::race && !moment.by_time;
        // Only a race can go by laps; practice and the like go by time whatever by_time says.
        page_.set(page::session_length, by_laps                      ? raceroom::by_laps
                                        : moment.laps_after_zero > 0 ? raceroom::by_time_and_a_lap
                                                                     : raceroom::by_time);
        page_.set(page::session_laps, by_laps ? moment.laps : -1);
        // The whole length, not the rest: 600 s gone and 3000 s left make 3600.
        page_.set(page::session_duration, by_laps ? -1 : as_float(moment.time + moment.time_left));
        page_.set(page::session_time_left,
                  moment.time_left > 0 && !by_laps ? as_float(moment.time_left) : -1);
        if (moment.by_time) set_pit_window(moment);
        page_.set(page::yellow_flag, moment.flag == TrackFlag::yellow);
        // Relies on the order of Caution: what comes after virtual_car makes all three sectors
        // yellow, while the virtual car itself does not.
        const Whole everywhere = moment.caution > Caution::virtual_car;
        page_.set(page::sector_yellows, {everywhere, everywhere, everywhere});
        page_.set(page::blue_flag,
                  is_being_lapped(moment, moment.cars[static_cast<std::size_t>(moment.player)]));
    }

    // Races by time ask for a stop in their middle third.
    void set_pit_window(const Moment& moment) {
        // Before the start this is 0 instead of a negative time.
        const double driven = std::max(moment.time - moment.started_at, 0.0);
        const double third = (driven + moment.time_left) / 3 / 60;  // min
        // In whole minutes. A race of 50 min has a third of 16.67, so the window goes from minute
        // 16 up to, but not including, minute 34 (33 + 1).
        const auto begin = static_cast<Whole>(third), end = static_cast<Whole>(2 * third) + 1;
        const bool is_open = driven >= begin * 60 && driven < end * 60;
        // Any stop counts, also one before the window, and outranks whether it is open.
        const bool is_done = moment.cars[static_cast<std::size_t>(moment.player)].pit_stops > 0;
        page_.set(page::pit_window_begin, begin);
        page_.set(page::pit_window_end, end);
        page_.set(page::pit_window, is_done   ? raceroom::stop_done
                                    : is_open ? raceroom::window_open
                                              : raceroom::window_closed);
    }

    void set_player(int player, bool is_watched) {
        const Driver driver = driver_of(player);
        page_.set(page::player_name, driver.name());
        page_.set(page::player_number, driver.number);
        // The index among all cars, not the row. set_driver() writes the same number as the slot
        // of each row, and by it readers find the player's own.
        page_.set(page::player_slot, player);
        page_.set(page::control, is_watched ? raceroom::by_somebody_else : raceroom::by_driver);
    }

    void set_lap(const Moment& moment) {
        const CarState& car = moment.cars[static_cast<std::size_t>(moment.player)];
        page_.set(page::player_position, car.position);
        page_.set(page::player_class_position, car.position);
        page_.set(page::completed_laps, laps_done(moment.kind, car));
        page_.set(page::finish_status, finish_status_of(car));
        page_.set(page::lap_is_valid, !car.lap_is_lost);
        set_penalties(car.penalty);
        page_.set(page::sector, published_sector(car.sector));
        page_.set(page::last_sectors, sums(car.last_lap_sectors));
        if (car.sector == 1)
            sectors_ = {seconds(car.last_sector), -1, -1};  // until then those of the lap before
        // Built on the first sum, which a publish in sector 1 has left here, so repeated calls in
        // sector 2 add nothing twice. After 40 and 50 s the sums are 40, 90 and -1.
        if (car.sector == 2) sectors_[1] = sectors_[0] + seconds(car.last_sector);
        page_.set(page::sectors, sectors_);
        page_.set(page::lap_distance, as_float(car.metres));
        page_.set(page::best_lap, seconds(car.best_lap));
        page_.set(page::last_lap, seconds(car.last_lap));
        // Not -1 here, which could be a true gain of one second.
        page_.set(page::delta_to_best, as_float(car.to_best.value_or(-1000)));
        // No lap time is shown in the garage, on the out lap or before the first lap has begun.
        const bool is_timed =
            car.completed_laps >= 0 && car.stage != Stage::garage && car.stage != Stage::out_lap;
        page_.set(page::lap_time, is_timed ? as_float(car.lap_time) : -1);
        page_.set(page::is_in_pit_lane, car.place != Place::track);
        page_.set(page::pit_state, pit_state_of(car.place));
    }

    // How many there are, and of each kind its seconds
    void set_penalties(Penalty penalty) {
        // Here -1 means no such penalty. A drive-through has 0 instead, as it is there but has no
        // seconds of its own.
        constexpr Whole none = -1, seconds = 10;
        const auto of = [&](Penalty kind, Whole time) { return penalty == kind ? time : none; };
        page_.set(penalties_by_kind, {of(Penalty::drive_through, 0), of(Penalty::stop_and_go, seconds), none,
                                      of(Penalty::seconds, seconds)});
        // Relies on the order of Penalty: the kinds from drive_through to seconds count as one
        // penalty.
        page_.set(page::penalties, penalty >= Penalty::drive_through && penalty <= Penalty::seconds);
    }

    void set_car(const CarState& car) {
        constexpr double kpa_of_psi = 6.89476;
        page_.set(page::position, car.coordinates);
        page_.set(page::velocity, car.velocity);
        // Forward is negative z in the car's own axes.
        page_.set(page::local_velocity, {0, 0, -car.speed});
        page_.set(page::local_acceleration, {car.to_right, 0, -car.forward});
        // Sideways has the opposite sign to local_acceleration above; forward is negative in both.
        page_.set(page::acceleration, {as_float(-car.to_right), 0, as_float(-car.forward)});
        page_.set(page::speed, as_float(car.speed));
        page_.set(page::engine_speed, as_float(car.rpm * rad_of_rpm));
        page_.set(page::gear, car.gear);
        page_.set(page::fuel, as_float(car.fuel));
        page_.set(page::throttle, as_float(car.throttle));
        page_.set(page::brake, as_float(car.brake));
        // Half of the steering lock of 480 set in the constructor, so that full lock is 1 to
        // either side: an angle of 120 gives 0.5.
        page_.set(page::steering, as_float(car.wheel_angle / 240));
        page_.set(page::abs, car.abs_works ? 5 : 1);
        constexpr Whole tarmac = 1, grass = 2;
        const Whole ground = car.is_off_road ? grass : tarmac;
        page_.set(page::surfaces, {ground, ground, ground, ground});
        // The page shows what is left, not what is lost: damage of 0.25 gives 0.75. Tyre wear is
        // turned round in the same way.
        page_.set(page::aerodynamics, as_float(1 - car.front_damage));
        page_.set(page::water_temp, as_float(car.water_temp));
        page_.set(page::oil_temp, 102);
        page_.set(page::suspension_deflection, {0.04, 0.04, 0.04, 0.04});
        page_.set(page::ride_height, {0.055, 0.055, 0.07, 0.07});
        page_.set(page::traction_control, car.tc_works ? 5 : 1);
        page_.set(page::is_in_garage, car.stage == Stage::garage);
        page_.set(page::tyre_speed, all_wheels(as_float(car.speed)));
        page_.set(page::tyre_condition, all_wheels(as_float(1 - car.tyre_wear)));
        std::array<float, 4> pressure{};
        std::array<std::array<float, 6>, 4> tyres{};
        std::array<std::array<float, 4>, 4> brakes{};
        for (std::size_t i = 0; i < 4; ++i) {
            // The car has psi, the page takes kPa: 27 psi become about 186.2.
            pressure[i] = as_float(car.tyre_pressure[i] * kpa_of_psi);
            // The present ones, then the best, a cold and a hot one
            const float tyre = as_float(car.tyre_temp[i]);
            // There is one temperature for each tyre, so it stands for all three present readings.
            tyres[i] = {tyre, tyre, tyre, 85, 60, 110};
            brakes[i] = {as_float(car.brake_temp[i]), 450, 150, 750};
        }
        page_.set(page::tyre_pressure, pressure);
        page_.set(page::tyre_temps, tyres);
        page_.set(page::brake_temps, brakes);
    }

    // Index is the car's place in the moment, at its row on the page. They differ once a car
    // further up has left.
    void set_driver(const Moment& moment, std::size_t index, std::size_t at) {
        namespace d = raceroom::driver;
        constexpr Whole engine_on = 3;
        const CarState& car = moment.cars[index];
        const Driver driver = driver_of(static_cast<int>(index));
        // The time that one needs to reach other at usual speed, never below 0. Gaps exist in
        // races only; otherwise it is -1.
        const auto behind = [&](const CarState& one, const CarState& other) {
            return moment.kind == Kind::race ? as_float(std::max(seconds_behind(one, other), 0.0)) : -1;
        };
        // A view into the page, so each set below goes straight into the bytes that are published
        // next.
        WrittenFields entry = page_.row(page::drivers, at);
        entry.set(d::name, driver.name());
        entry.set(d::number, driver.number);
        entry.set(d::car_class, frj_cup);
        entry.set(d::model, aquila);
        entry.set(d::team, -1);
        entry.set(d::slot, static_cast<Whole>(index));
        entry.set(d::finish_status, finish_status_of(car));
        entry.set(d::position, car.position);
        entry.set(d::class_position, car.position);
        entry.set(d::lap_distance, as_float(car.metres));
        entry.set(d::world_position, floats(car.coordinates));
        entry.set(d::sector, published_sector(car.sector));
        entry.set(d::completed_laps, laps_done(moment.kind, car));
        entry.set(d::lap_is_valid, 1);
        entry.set(d::lap_time, as_float(car.lap_time));
        entry.set(d::last_sectors, sums(car.last_lap_sectors));
        const float best = seconds(car.best_lap);
        // Only the time of the best lap is known, so it is split into equal thirds and summed: 120
        // s give 40, 80 and 120.
        entry.set(d::best_sectors,
                  best > 0 ? telemetry::Vec3{best / 3, 2 * best / 3, best} : telemetry::Vec3{-1, -1, -1});
        const bool is_last = car.position == static_cast<int>(moment.cars.size());
        // The leader has nobody in front and the last car nobody behind. Both are sorted out
        // before at_position() is asked, which needs a car in the position it looks for.
        entry.set(d::gap_to_front,
                  car.position == 1 ? -1 : behind(car, at_position(moment, car.position - 1)));
        entry.set(d::gap_to_behind, is_last ? -1 : behind(at_position(moment, car.position + 1), car));
        // Only sessions by time ask for a stop, and a single one settles it.
        entry.set(d::mandatory_stop, !moment.by_time     ? -1
                                     : car.pit_stops > 0 ? raceroom::has_served
                                                         : raceroom::owes_two_tyres);
        entry.set(drivers_penalties, {-1, -1, -1, -1, -1});
        entry.set(d::is_in_pit_lane, car.place != Place::track);
        entry.set(d::pit_stops, car.pit_stops);
        entry.set(d::speed, as_float(car.speed));
        entry.set(d::tyre_subtype, 3);
        entry.set(d::engine_state, car.place == Place::box ? 0 : engine_on);
    }

    PublishedBlock page_;
    std::map<Kind, Whole> iterations_;  // how many sessions of that kind there were
    // True from the beginning, so the first session is counted even without begin_session().
    bool begins_ = true;
    // Kept between calls, since the car tells only its last sector and not the sums of the lap.
    telemetry::Vec3 sectors_{-1, -1, -1};
};

}

// The caller owns the game. Making it throws if the memory block cannot be opened, and its end
// removes the block.
std::unique_ptr<Game> raceroom(const Outlets& outlets) { return std::make_unique<RaceRoom>(outlets); }

}
