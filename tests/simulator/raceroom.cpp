#include "circuit.h"
#include "floats.h"
#include "game.h"
#include "published_block.h"
#include "telemetry/raceroom/page.h"

namespace simulator {
namespace {

namespace raceroom = telemetry::raceroom;
namespace page = raceroom::page;
using raceroom::Whole;

constexpr double rad_of_rpm = 0.104719755;
constexpr Whole frj_cup = 253, aquila = 252;

float seconds(std::optional<double> time) { return as_float(time.value_or(-1)); }
Whole published_sector(int sector) { return (sector + 1) % 3; }

Whole pit_state_of(Place place) {
    using namespace raceroom;
    constexpr std::array states{no_stop, entering, entering, stopped, leaving};
    return states[static_cast<std::size_t>(place)];
}

// RaceRoom Racing Experience
class RaceRoom final : public Game {
public:
    explicit RaceRoom(const Outlets& outlets)
        : page_(outlets.folder, std::string(raceroom::page_name), raceroom::page_size) {
        page_.set(page::major_version, 2);
        page_.set(page::driver_data_size, raceroom::driver_size);
        page_.set(page::track, "Spa-Francorchamps");
        page_.set(page::layout, "Grand Prix");
        page_.set(page::layout_length, as_float(spa().length()));
        page_.set(page::car, outlets.car.empty() ? "Aquila CR1 Sports GT" : outlets.car);
        page_.set(page::player_class, frj_cup);
        page_.set(page::max_engine_speed, as_float(9250 * rad_of_rpm));
        page_.set(page::steering_lock, 480);
        page_.set(page::fuel_capacity, 120);
        page_.set(page::fuel_per_lap, 2.9F);
        page_.set(page::rear_brake_bias, 0.43F);
        page_.set(page::tyre_grip, all_wheels(1));
        page_.set(page::tyre_type, -1);
        page_.set(page::tyre_subtype, 3);
        for (const auto& condition : {page::engine, page::transmission, page::aerodynamics, page::suspension})
            page_.set(condition, 1);
    }

    void publish(const Moment& moment, Screen screen) override {
        page_.set(page::is_in_menus, screen == Screen::menu);
        page_.set(page::is_paused, screen == Screen::pause);
        page_.set(page::is_in_replay, screen == Screen::replay);
        page_.set(page::session_iteration, session_);
        if (screen == Screen::driving) {
            set_session(moment);
            set_lap(moment.cars[static_cast<std::size_t>(moment.player)]);
            set_car(moment.cars[static_cast<std::size_t>(moment.player)]);
            for (std::size_t i = 0; i < moment.cars.size(); ++i) set_driver(i, moment.cars[i]);
            set_player(moment.player);
        }
        page_.publish();
    }
    void announce(const Happening&) override {}
    void begin_session() override { ++session_; }

private:
    void set_session(const Moment& moment) {
        page_.set(page::simulation_time, moment.time);
        page_.set(page::session_type, static_cast<Whole>(moment.kind));
        page_.set(page::session_phase, moment.is_over       ? raceroom::chequered_flag
                                       : moment.has_started ? raceroom::green_flag
                                                            : raceroom::formation);
        page_.set(page::session_laps, moment.kind == Kind::race ? moment.laps : -1);
        page_.set(page::session_duration, as_float(moment.time + moment.time_left));
        page_.set(page::session_time_left, as_float(moment.time_left));
        page_.set(page::yellow_flag, moment.flag == TrackFlag::yellow);
        page_.set(page::cars, static_cast<Whole>(moment.cars.size()));
    }

    void set_player(int player) {
        const Driver driver = driver_of(player);
        page_.set(page::player_name, driver.first_name + " " + driver.last_name);
        page_.set(page::player_number, driver.number);
        page_.set(page::player_slot, player);
    }

    void set_lap(const CarState& car) {
        page_.set(page::player_position, car.position);
        page_.set(page::player_class_position, car.position);
        page_.set(page::completed_laps, std::max(car.completed_laps, 0));
        page_.set(page::lap_is_valid, 1);
        page_.set(page::sector, published_sector(car.sector));
        page_.set(page::sector_times[static_cast<std::size_t>(car.sector)], seconds(car.last_sector));
        page_.set(page::lap_distance, as_float(car.metres));
        page_.set(page::best_lap, seconds(car.best_lap));
        page_.set(page::last_lap, seconds(car.last_lap));
        page_.set(page::lap_time, car.completed_laps < 0 ? -1 : as_float(car.lap_time));
        page_.set(page::is_in_pit_lane, car.place != Place::track);
        page_.set(page::pit_state, pit_state_of(car.place));
    }

    void set_car(const CarState& car) {
        constexpr double kpa_of_psi = 6.89476;
        page_.set(page::position, car.coordinates);
        page_.set(page::velocity, car.velocity);
        page_.set(page::local_velocity, {0, 0, -car.speed});
        page_.set(page::local_acceleration, {car.to_right, 0, -car.forward});
        page_.set(page::acceleration, {as_float(-car.to_right), 0, as_float(-car.forward)});
        page_.set(page::speed, as_float(car.speed));
        page_.set(page::engine_speed, as_float(car.rpm * rad_of_rpm));
        page_.set(page::gear, car.gear);
        page_.set(page::fuel, as_float(car.fuel));
        page_.set(page::throttle, as_float(car.throttle));
        page_.set(page::brake, as_float(car.brake));
        page_.set(page::steering, as_float(car.wheel_angle / 240));
        page_.set(page::tyre_speed, all_wheels(as_float(car.speed)));
        page_.set(page::tyre_condition, all_wheels(as_float(1 - car.tyre_wear)));
        std::array<float, 4> pressure{};
        std::array<std::array<float, 6>, 4> tyres{};
        std::array<std::array<float, 4>, 4> brakes{};
        for (std::size_t i = 0; i < 4; ++i) {
            pressure[i] = as_float(car.tyre_pressure[i] * kpa_of_psi);
            tyres[i].fill(as_float(car.tyre_temp[i]));
            brakes[i].fill(as_float(car.brake_temp[i]));
        }
        page_.set(page::tyre_pressure, pressure);
        page_.set(page::tyre_temps, tyres);
        page_.set(page::brake_temps, brakes);
    }

    void set_driver(std::size_t index, const CarState& car) {
        namespace d = raceroom::driver;
        constexpr Whole engine_on = 3;
        const Driver driver = driver_of(static_cast<int>(index));
        WrittenFields entry = page_.row(page::drivers, index);
        entry.set(d::name, driver.first_name + " " + driver.last_name);
        entry.set(d::number, driver.number);
        entry.set(d::car_class, frj_cup);
        entry.set(d::model, aquila);
        entry.set(d::team, -1);
        entry.set(d::slot, static_cast<Whole>(index));
        entry.set(d::position, car.position);
        entry.set(d::class_position, car.position);
        entry.set(d::lap_distance, as_float(car.metres));
        entry.set(d::world_position, floats(car.coordinates));
        entry.set(d::sector, published_sector(car.sector));
        entry.set(d::completed_laps, std::max(car.completed_laps, 0));
        entry.set(d::lap_is_valid, 1);
        entry.set(d::lap_time, as_float(car.lap_time));
        entry.set(d::last_sectors, floats(car.last_lap_sectors));
        entry.set(d::gap_to_front, -1);
        entry.set(d::gap_to_behind, -1);
        entry.set(d::is_in_pit_lane, car.place != Place::track);
        entry.set(d::pit_stops, car.pit_stops);
        entry.set(d::speed, as_float(car.speed));
        entry.set(d::tyre_subtype, 3);
        entry.set(d::engine_state, car.place == Place::box ? 0 : engine_on);
    }

    PublishedBlock page_;
    Whole session_ = 1;
};

}

std::unique_ptr<Game> raceroom(const Outlets& outlets) { return std::make_unique<RaceRoom>(outlets); }

}
