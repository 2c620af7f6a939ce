#include "circuit.h"
#include "floats.h"
#include "game.h"
#include "physics_page.h"
#include "telemetry/ac/pages.h"

#include <cmath>

namespace simulator {
namespace {

namespace ac = telemetry::ac;
namespace graphics = ac::graphics;
namespace statics = ac::statics;

std::int32_t milliseconds(std::optional<double> seconds) {
    return static_cast<std::int32_t>(std::lround(seconds.value_or(0) * 1000));
}

std::int32_t status_of(Screen screen) {
    constexpr std::array codes{ac::status_off, ac::status_live, ac::status_pause, ac::status_replay};
    return codes[static_cast<std::size_t>(screen)];
}

// Assetto Corsa
class Ac final : public Game {
public:
    explicit Ac(const Outlets& outlets)
        : physics_(outlets.folder, "acpmf_physics", telemetry::physics_page::size),
          graphics_(outlets.folder, "acpmf_graphics", graphics::size),
          statics_(outlets.folder, "acpmf_static", statics::size) {
        statics_.set(statics::memory_version, u"1.7");
        statics_.set(statics::game_version, u"1.16.3");
        statics_.set(statics::car, utf16(outlets.car.empty() ? "ks_porsche_911_gt3_r_2016" : outlets.car));
        statics_.set(statics::track, std::u16string(outlets.track.begin(), outlets.track.end()));
        statics_.set(statics::sectors, 3);
        statics_.set(statics::max_rpm, 9250);
        statics_.set(statics::tank, 120);
        statics_.set(statics::max_suspension_travel, all_wheels(0.12F));
        statics_.set(statics::track_length, as_float(spa().length()));
        statics_.publish();
    }

    // Outside of driving, the pages stand still.
    void publish(const Moment& driven, Screen screen) override {
        const Moment moment = driven.with_z_down();
        graphics_.set(graphics::status, status_of(screen));
        if (screen == Screen::driving) {
            graphics_.set(graphics::packet, ++packet_);
            set_session(moment);
            const CarState& car = moment.cars[static_cast<std::size_t>(moment.player)];
            set_car(car);
            publish_physics(physics_, car, packet_);
        }
        graphics_.publish();
    }
    void announce(const Happening&) override {}
    void begin_session() override {}

private:
    void set_session(const Moment& moment) {
        graphics_.set(graphics::session_type, static_cast<std::int32_t>(moment.kind));
        graphics_.set(graphics::session_time_left, as_float(moment.time_left * 1000));
        graphics_.set(graphics::race_laps, moment.kind == Kind::race ? moment.laps : 0);
        graphics_.set(graphics::flag, moment.flag == TrackFlag::yellow ? 2 : 0);
        graphics_.set(graphics::tyre_compound, u"Soft");
        graphics_.set(graphics::surface_grip, 0.98F);
        graphics_.set(graphics::wind_speed, 3);
    }
    void set_car(const CarState& car) {
        graphics_.set(graphics::completed_laps, std::max(car.completed_laps, 0));
        graphics_.set(graphics::position, car.position);
        graphics_.set(graphics::current_lap_time, car.completed_laps < 0 ? 0 : milliseconds(car.lap_time));
        graphics_.set(graphics::last_lap_time, milliseconds(car.last_lap));
        graphics_.set(graphics::sector, car.sector);
        graphics_.set(graphics::last_sector_time, milliseconds(car.last_sector));
        graphics_.set(graphics::lap_fraction, as_float(car.lap_fraction));
        graphics_.set(graphics::car_position, floats(car.coordinates));
        graphics_.set(graphics::in_pit, car.place == Place::box);
        graphics_.set(graphics::in_pit_lane, car.place != Place::track);
    }

    PublishedBlock physics_, graphics_, statics_;
    std::int32_t packet_ = 0;
};

}

std::unique_ptr<Game> ac(const Outlets& outlets) { return std::make_unique<Ac>(outlets); }

}
