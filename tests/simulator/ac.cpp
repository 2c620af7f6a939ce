#include "circuit.h"
#include "floats.h"
#include "game.h"
#include "late.h"
#include "physics_page.h"
#include "race_timing.h"
#include "telemetry/ac/pages.h"

#include <fmt/core.h>

#include <cmath>

namespace simulator {
namespace {

namespace ac = telemetry::ac;
namespace physics = telemetry::physics_page;
namespace graphics = ac::graphics;
namespace statics = ac::statics;
using Text = telemetry::Utf16Text;
using Number = telemetry::Field<float>;
using Whole = telemetry::Field<std::int32_t>;

std::int32_t milliseconds(std::optional<double> seconds) {
    return static_cast<std::int32_t>(std::lround(seconds.value_or(0) * 1000));
}

std::u16string as_text(std::int32_t time) {
    return time == 0 ? u"-:--:---"
                     : utf16(fmt::format("{}:{:02}:{:03}", time / 60'000, time / 1000 % 60, time % 1000));
}

std::int32_t status_of(Screen screen) {
    constexpr std::array codes{ac::status_off, ac::status_live, ac::status_pause, ac::status_replay};
    return codes[static_cast<std::size_t>(screen)];
}

// What the lap counter shows some frames after the line, all at once.
struct Counted {
    std::int32_t laps = 0, sector = 0, last_sector = 0;  // ms
    bool operator==(const Counted&) const = default;
};

// Assetto Corsa
class Ac final : public Game {
public:
    explicit Ac(const Outlets& outlets)
        : physics_(outlets.folder, "acpmf_physics", physics::size),
          graphics_(outlets.folder, "acpmf_graphics", graphics::size),
          statics_(outlets.folder, "acpmf_static", statics::size) {
        const Driver driver = driver_of(0);
        constexpr Text first_name{200, 33}, surname{266, 33};
        constexpr Whole sessions{60};
        constexpr telemetry::Field<telemetry::Wheels> tyre_radius{436};
        statics_.set(statics::memory_version, u"1.7");
        statics_.set(statics::game_version, u"1.16.3");
        statics_.set(sessions, 1);
        statics_.set(statics::car, utf16(outlets.car.empty() ? "ks_porsche_911_gt3_r_2016" : outlets.car));
        statics_.set(statics::track, utf16(outlets.track));
        statics_.set(first_name, utf16(driver.first_name));
        statics_.set(surname, utf16(driver.last_name));
        statics_.set(statics::sectors, 3);
        statics_.set(statics::max_rpm, 9250);
        statics_.set(statics::tank, 120);
        statics_.set(statics::max_suspension_travel, all_wheels(0.12F));
        statics_.set(tyre_radius, all_wheels(0.33F));
        statics_.set(statics::track_length, as_float(circuit().length()));
    }

    // Outside of driving, the pages stand still.
    void publish(const Moment& driven, Screen screen) override {
        const Moment moment = driven.with_z_down();
        graphics_.set(graphics::status, status_of(screen));
        if (screen == Screen::driving) {
            const CarState car = own_car(moment);
            packet_ += 2;
            graphics_.set(graphics::packet, packet_);
            set_session(moment, car);
            set_lap(moment, car);
            set_car(car, moment.time);
            statics_.set(statics::cars, static_cast<std::int32_t>(moment.cars.size()));
            statics_.set(statics::one_more_lap, moment.laps_after_zero > 0);
            statics_.publish();
        }
        graphics_.publish();
    }
    void announce(const Happening&) override {}
    void begin_session() override { best_ = 0; }

private:
    // Five seconds behind the finish of a race the game puts the car into its box.
    static CarState own_car(const Moment& moment) {
        CarState car = moment.cars[static_cast<std::size_t>(moment.player)];
        if (moment.kind != Kind::race || moment.time < car.finish_time + 5) return car;
        car.place = Place::box;
        car.metres = garage_box;
        car.lap_fraction = garage_box / circuit().length();
        car.speed = car.forward = car.to_right = car.throttle = car.brake = 0;
        car.velocity = {};
        return car;
    }
    void set_session(const Moment& moment, const CarState& car) {
        const bool race = moment.kind == Kind::race, by_laps = race && !moment.by_time;
        graphics_.set(graphics::session_type, static_cast<std::int32_t>(moment.kind));
        // Without a limit it counts from 0 down.
        graphics_.set(graphics::session_time_left,
                      as_float((by_laps ? -moment.time : moment.time_left) * 1000));
        graphics_.set(graphics::race_laps, by_laps ? moment.laps : 0);
        const bool finished = race ? car.has_finished && car.place != Place::box
                                   : moment.kind == Kind::qualifying && moment.is_over;
        using enum Penalty;
        const bool owes = car.penalty != none && car.penalty != no_best_lap;
        graphics_.set(graphics::flag, finished                           ? 5
                                      : car.penalty == disqualified      ? 3
                                      : owes                             ? 6
                                      : is_being_lapped(moment, car)     ? 1
                                      : moment.flag == TrackFlag::yellow ? 2
                                                                         : 0);
        graphics_.set(graphics::penalty_time, car.penalty == seconds ? 5 : 0);
        graphics_.set(graphics::tyre_compound, u"Soft");
        graphics_.set(graphics::surface_grip, 0.98F);
        graphics_.set(graphics::wind_speed, 10.8F);  // km/h
        graphics_.set(graphics::wind_direction, 90);
    }
    // At the line the place turns first, then the clock, then the counter.
    void set_lap(const Moment& moment, const CarState& car) {
        constexpr Text time_text{12, 15}, last_text{42, 15}, best_text{72, 15};
        constexpr double clock_turns = 0.01;  // s behind the line
        graphics_.set(graphics::lap_fraction, as_float(car.lap_fraction));
        graphics_.set(graphics::position, car.position);
        graphics_.set(graphics::car_position, floats(car.coordinates));
        graphics_.set(graphics::in_pit, car.place == Place::box);
        graphics_.set(graphics::in_pit_lane, car.place != Place::track);

        const bool waits = car.completed_laps < 0 && !(moment.kind == Kind::race && moment.has_started);
        const bool is_late = car.last_round && car.lap_time < clock_turns;
        const std::int32_t time = waits ? 0 : milliseconds(car.lap_time + (is_late ? *car.last_round : 0));
        graphics_.set(graphics::current_lap_time, time);
        graphics_.set(time_text, as_text(time));
        if (!is_late) {
            const std::int32_t last = milliseconds(car.last_round);
            if (last > 0 && (best_ == 0 || last < best_)) best_ = last;
            graphics_.set(graphics::last_lap_time, last);
            graphics_.set(last_text, as_text(last));
            graphics_.set(graphics::best_lap_time, best_);
            graphics_.set(best_text, as_text(best_));
        }
        const Counted& counted =
            counted_.step({car.lines_crossed, car.sector, milliseconds(car.last_sector)}, moment.time);
        graphics_.set(graphics::completed_laps, counted.laps);
        graphics_.set(graphics::sector, counted.sector);
        graphics_.set(graphics::last_sector_time, counted.last_sector);
    }
    // The game writes nothing behind byte 592.
    void set_car(const CarState& car, double time) {
        set_physics(physics_, car, {.packet = packet_});
        physics_.set(physics::clutch, 1);  // the pedal is released
        physics_.set(physics::wheel_load, all_wheels(3500));
        physics_.set(physics::tyre_wear, all_wheels(as_float(100 * (1 - car.tyre_wear))));
        physics_.set(physics::ride_height, {0.055F, 0.07F});
        for (const auto& layer :
             {physics::tyre_temp_inner, physics::tyre_temp_middle, physics::tyre_temp_outer})
            physics_.set(layer, floats(car.tyre_temp));
        physics_.set(physics::traction_control, 0.08F);  // the slip that they allow
        physics_.set(physics::abs, 0.1F);
        physics_.set(physics::max_rpm, 9250);
        const bool cuts = !lap_was_lost_.step(car.lap_is_lost, time) && car.lap_is_lost;
        physics_.set(physics::wheels_off_track, car.is_off_road || cuts ? 4 : 0);
        physics_.publish();
    }

    PublishedBlock physics_, graphics_, statics_;
    std::int32_t packet_ = 0, best_ = 0;
    Late<Counted> counted_{0.04};
    Late<bool> lap_was_lost_{1};
};

}

std::unique_ptr<Game> ac(const Outlets& outlets) { return std::make_unique<Ac>(outlets); }

}
