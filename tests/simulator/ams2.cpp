#include "circuit.h"
#include "floats.h"
#include "game.h"
#include "published_block.h"
#include "telemetry/ams2/page.h"
#include "telemetry/shared/units.h"

namespace simulator {
namespace {

namespace ams2 = telemetry::ams2;
namespace page = ams2::page;
using ams2::Count, ams2::PerCar;

Count game_state_of(Screen screen) {
    constexpr Count front_end = 1, replay = 7;
    constexpr std::array<Count, 4> states{front_end, ams2::playing, ams2::paused, replay};
    return states[static_cast<std::size_t>(screen)];
}

Count pit_mode_of(Place place) {
    constexpr std::array<Count, 5> modes{ams2::no_pit, ams2::driving_in, ams2::driving_in, ams2::in_pit,
                                         ams2::driving_out};
    return modes[static_cast<std::size_t>(place)];
}

// Automobilista 2
class Ams2 final : public Game {
public:
    explicit Ams2(const Outlets& outlets)
        : page_(outlets.folder, std::string(ams2::page_name), ams2::page_size) {
        page_.set(page::version, ams2::known_version);
        page_.set(page::car, "Porsche 992 GT3 R");
        page_.set(page::car_class, "GT3 Gen2");
        page_.set(page::track, "Spa-Francorchamps");
        page_.set(page::track_variation, "Grand Prix");
        page_.set(page::track_length, as_float(spa().length()));
        page_.set(page::max_rpm, 9250);
        page_.set(page::fuel_capacity, 120);
        page_.set(page::tyre_compound, "Slick");
        page_.set(page::brake_bias, 0.43F);
        page_.set(page::air_temp, 22);
        page_.set(page::track_temp, 30);
        page_.set(page::cloud_brightness, 0.8F);
    }

    void publish(const Moment& moment, Screen screen) override {
        page_.set(page::game_state, game_state_of(screen));
        if (screen == Screen::driving) {
            set_session(moment);
            set_player(moment.cars[static_cast<std::size_t>(moment.player)]);
            set_cars(moment);
        }
        page_.set(page::sequence, sequence_ += 2);
        page_.publish();
    }
    void announce(const Happening&) override {}
    void begin_session() override {}

private:
    void set_session(const Moment& moment) {
        constexpr std::array<Count, 3> states{1, 3, 5};
        constexpr Count yellow = 6;
        page_.set(page::session_state, states[static_cast<std::size_t>(moment.kind)]);
        page_.set(page::race_state, moment.is_over       ? ams2::finished
                                    : moment.has_started ? ams2::racing
                                                         : ams2::not_started);
        page_.set(page::laps_in_event, static_cast<Count>(moment.kind == Kind::race ? moment.laps : 0));
        page_.set(page::time_left, as_float(moment.time_left));
        page_.set(page::flag, moment.flag == TrackFlag::yellow ? yellow : 0);
        page_.set(page::viewed_car, moment.player);
    }

    void set_player(const CarState& car) {
        constexpr double steering_lock = 270;
        page_.set(page::lap_time, car.completed_laps < 0 ? -1 : as_float(car.lap_time));
        page_.set(page::last_lap, as_float(car.last_lap.value_or(-1)));
        telemetry::Vec3 sectors{-1, -1, -1};
        if (car.last_sector)
            sectors[static_cast<std::size_t>((car.sector + 2) % 3)] = as_float(*car.last_sector);
        page_.set(page::sector_times, sectors);
        page_.set(page::pit_mode, pit_mode_of(car.place));
        page_.set(page::car_flags, car.place == Place::box ? Count{0} : Count{ams2::engine_runs});
        page_.set(page::water_temp, 88);
        page_.set(page::fuel_level, as_float(car.fuel / 120));
        page_.set(page::speed, as_float(car.speed));
        page_.set(page::rpm, as_float(car.rpm));
        page_.set(page::throttle, as_float(car.throttle));
        page_.set(page::brake, as_float(car.brake));
        page_.set(page::steering, as_float(car.wheel_angle / steering_lock));
        page_.set(page::gear, car.gear);
        page_.set(page::heading, as_float(-car.direction));
        page_.set(page::local_velocity, {0, 0, as_float(-car.speed)});
        page_.set(page::local_acceleration, {as_float(-car.to_right), 0, as_float(-car.forward)});
        page_.set(page::tyre_pressure,
                  telemetry::times(floats(car.tyre_pressure), 1 / telemetry::psi_of_kpa));
        page_.set(page::tyre_wear, all_wheels(as_float(car.tyre_wear)));
        page_.set(page::brake_temp, floats(car.brake_temp));
        page_.set(page::suspension_travel, all_wheels(0.04F));
        page_.set(page::ride_height, all_wheels(6));
        for (const auto& tread : {page::tread_left, page::tread_centre, page::tread_right})
            page_.set(tread, floats(car.tyre_temp));
    }

    void set_cars(const Moment& moment) {
        PerCar<float> best{}, last{}, speeds{};
        PerCar<Count> pit_modes{};
        PerCar<telemetry::Vec3> orientations{};
        const std::size_t count = std::min(moment.cars.size(), ams2::most_cars);
        for (std::size_t i = 0; i < count; ++i) {
            const CarState& car = moment.cars[i];
            set_participant(i, car);
            best[i] = as_float(car.best_lap.value_or(-1));
            last[i] = as_float(car.last_lap.value_or(-1));
            speeds[i] = as_float(car.speed);
            pit_modes[i] = pit_mode_of(car.place);
            orientations[i][0] = as_float(-car.direction);
        }
        page_.set(page::cars, static_cast<std::int32_t>(count));
        page_.set(page::fastest_laps, best);
        page_.set(page::last_laps, last);
        page_.set(page::pit_modes, pit_modes);
        page_.set(page::orientations, orientations);
        page_.set(page::speeds, speeds);  // the last orientation ends in the first of them
    }

    void set_participant(std::size_t index, const CarState& car) {
        namespace p = ams2::participant;
        const Driver driver = driver_of(static_cast<int>(index));
        WrittenFields entry = page_.row(page::participants, index);
        entry.set(p::is_active, 1);
        entry.set(p::name, driver.first_name + " " + driver.last_name);
        entry.set(p::position, floats(car.coordinates));
        entry.set(p::lap_distance, as_float(car.metres));
        entry.set(p::race_position, static_cast<Count>(car.position));
        entry.set(p::lap, static_cast<Count>(std::max(car.completed_laps, 0) + 1));
        entry.set(p::sector, car.sector);
        page_.row(page::car_names, index).set(telemetry::Utf8Text{0, 64}, "Porsche 992 GT3 R");
    }

    PublishedBlock page_;
    Count sequence_ = 0;
};

}

std::unique_ptr<Game> ams2(const Outlets& outlets) { return std::make_unique<Ams2>(outlets); }

}
