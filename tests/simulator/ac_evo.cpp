#include "circuit.h"
#include "floats.h"
#include "game.h"
#include "physics_page.h"
#include "telemetry/ac_evo/pages.h"
#include "telemetry/shared/physics_page.h"

#include <cmath>

namespace simulator {
namespace {

namespace evo = telemetry::ac_evo;
namespace graphics = evo::graphics;
namespace statics = evo::statics;

std::int32_t milliseconds(std::optional<double> seconds) {
    return static_cast<std::int32_t>(std::lround(seconds.value_or(0) * 1000));
}

// Assetto Corsa EVO
class AcEvo final : public Game {
public:
    explicit AcEvo(const Outlets& outlets)
        : physics_(outlets.folder, "acevo_pmf_physics", telemetry::physics_page::size),
          graphics_(outlets.folder, "acevo_pmf_graphics", graphics::size),
          statics_(outlets.folder, "acevo_pmf_static", statics::size) {
        physics_.set(telemetry::physics_page::max_rpm, 9250);
        statics_.set(statics::memory_version, "1.0");
        statics_.set(statics::game_version, "0.8.3");
        statics_.set(statics::names_its_end, 1);
        statics_.set(statics::track, "Spa");
        statics_.set(statics::layout, "Grand Prix");
        statics_.set(statics::track_length, as_float(spa().length()));
        graphics_.set(graphics::tyre_compound, "Slick Medium");
        graphics_.set(graphics::tank, 120);
        graphics_.set(graphics::players_car, {4711, 1});
        graphics_.set(graphics::car_names[0], "Porsche");
        graphics_.set(graphics::car_names[2], "992 GT3 R");
    }

    // Outside of driving, the pages stand still.
    void publish(const Moment& driven, Screen screen) override {
        const Moment moment = driven.with_z_down();
        constexpr std::array codes{evo::status_off, evo::status_live, evo::status_pause, evo::status_replay};
        graphics_.set(graphics::status, codes[static_cast<std::size_t>(screen)]);
        if (screen == Screen::driving) {
            const CarState& car = moment.cars[static_cast<std::size_t>(moment.player)];
            graphics_.set(graphics::packet, ++packet_);
            set_session(moment, car);
            set_car(car);
            publish_physics(physics_, car, packet_);
        }
        graphics_.publish();
        statics_.publish();
    }
    void announce(const Happening&) override {}
    void begin_session() override {}

private:
    void set_session(const Moment& moment, const CarState& car) {
        constexpr std::array names{"Practice", "Qualifying", "Race"};
        statics_.set(statics::session_name, names[static_cast<std::size_t>(moment.kind)]);
        graphics_.set(graphics::shown_car, {4711, 1});
        graphics_.set(graphics::phase, car.has_finished ? "ended" : "running");
        graphics_.set(graphics::is_waiting, car.has_finished);
        graphics_.set(graphics::clock, static_cast<std::int32_t>(moment.time));
        graphics_.set(graphics::time_left, milliseconds(moment.time_left));
        graphics_.set(graphics::race_laps, moment.kind == Kind::race ? moment.laps : 0);
        graphics_.set(graphics::cars, static_cast<std::int32_t>(moment.cars.size()));
        std::array<telemetry::Vec3, graphics::most_cars> positions{};
        std::size_t next = 1;
        for (std::size_t i = 0; i < std::min(moment.cars.size(), graphics::most_cars); ++i)
            positions[static_cast<int>(i) == moment.player ? 0 : next++] = floats(moment.cars[i].coordinates);
        graphics_.set(graphics::car_positions, positions);
    }

    void set_car(const CarState& car) {
        graphics_.set(graphics::steering_degrees, static_cast<std::int32_t>(std::lround(car.wheel_angle)));
        graphics_.set(graphics::lap_time, car.completed_laps < 0 ? 0 : milliseconds(car.lap_time));
        graphics_.set(graphics::last_lap, milliseconds(car.last_lap));
        graphics_.set(graphics::fuel, as_float(car.fuel));
        graphics_.set(graphics::lap_fraction, as_float(car.lap_fraction));
        graphics_.set(graphics::completed_laps, std::max(car.completed_laps, 0));
        graphics_.set(graphics::position, car.position);
        graphics_.set(graphics::in_pit, car.place == Place::box);
        graphics_.set(graphics::in_pit_lane, car.place != Place::track);
        graphics_.set(graphics::lap_is_valid, 1);
        graphics_.set(graphics::lateral_g, as_float(-car.to_right / 9.81));
        graphics_.set(graphics::longitudinal_g, as_float(car.forward / 9.81));
        for (std::size_t i = 0; i < 4; ++i) {
            const float temp = as_float(car.tyre_temp[i]);
            graphics_.row(graphics::wheels, i).set(evo::wheel::tread, {temp, temp, temp});
        }
    }

    PublishedBlock physics_, graphics_, statics_;
    std::int32_t packet_ = 0;
};

}

std::unique_ptr<Game> ac_evo(const Outlets& outlets) { return std::make_unique<AcEvo>(outlets); }

}
