/*
 * Turns each simulated moment into three named pages: physics, graphics and static. The
 * constructor writes the fixed values; publish then works through session, cars, lap, gaps, car
 * and wheels, but only while driving. Physics goes out at the end of set_wheels and so stays
 * untouched on other screens, while graphics and static are published on each call to carry the
 * status. Between calls the object remembers a packet count, the time the car left the garage and
 * a delayed lap count.
 */
#include "circuit.h"
#include "floats.h"
#include "game.h"
#include "late.h"
#include "physics_page.h"
#include "race_timing.h"
#include "telemetry/ac_evo/pages.h"

#include <cmath>

namespace simulator {
namespace {

namespace evo = telemetry::ac_evo;
namespace physics = telemetry::physics_page;
namespace graphics = evo::graphics;
namespace statics = evo::statics;
using Byte = telemetry::Field<std::uint8_t>;
using Word = telemetry::Field<std::int16_t>;
using Whole = telemetry::Field<std::int32_t>;
using Number = telemetry::Field<float>;

// A missing time becomes 0, so a reader can't tell it from a time of zero. It rounds rather than
// cuts off: 83.4567 s becomes 83457.
std::int32_t milliseconds(std::optional<double> seconds) {
    return static_cast<std::int32_t>(std::lround(seconds.value_or(0) * 1000));
}

// The first number is 4711 plus the index in moment.cars, so car 3 is 4714. The list of owners and
// the player's own id both come from here, which is what lets a reader match them.
evo::CarId id_of(std::size_t car) { return {4711 + car, 1}; }

// Assetto Corsa EVO
class AcEvo final : public Game {
public:
    explicit AcEvo(const Outlets& outlets)
        : physics_(outlets.folder, "acevo_pmf_physics", physics::size),
          graphics_(outlets.folder, "acevo_pmf_graphics", graphics::size),
          statics_(outlets.folder, "acevo_pmf_static", statics::size) {
        statics_.set(statics::memory_version, "1.0");
        statics_.set(statics::game_version, "0.8.3");
        statics_.set(statics::track, "Spa");
        statics_.set(statics::layout, "Grand Prix");
        statics_.set(statics::track_length, as_float(circuit().length()));
        graphics_.set(graphics::tank, 120);
        // Slots 0 and 1 get the driver's names in set_cars; this one is set once and falls back to
        // a default when no car is named.
        graphics_.set(graphics::car_names[2], outlets.car.empty() ? "992 GT3 R" : outlets.car);
        graphics_.set(Whole{2412}, gears);
    }

    // Outside of driving, the pages stand still.
    void publish(const Moment& driven, Screen screen) override {
        const Moment moment = driven.with_z_down();
        // Indexed by the Screen value, so the order must follow that enum.
        constexpr std::array codes{evo::status_off, evo::status_live, evo::status_pause, evo::status_replay};
        graphics_.set(graphics::status, codes[static_cast<std::size_t>(screen)]);
        if (screen == Screen::driving) {
            const CarState& car = moment.cars[static_cast<std::size_t>(moment.player)];
            // Counted up before set_car, which hands the same packet_ to the physics page, so both
            // pages carry one number.
            graphics_.set(graphics::packet, ++packet_);
            set_session(moment, car);
            set_cars(moment);
            set_lap(moment, car);
            set_gaps(moment, car);
            set_car(car);
            // Has to stay behind set_car, since it ends by publishing the physics page that
            // set_car has filled.
            set_wheels(car);
        }
        graphics_.publish();
        statics_.publish();
    }
    void announce(const Happening&) override {}
    void begin_session() override {}

private:
    void set_session(const Moment& moment, const CarState& car) {
        constexpr std::array names{"Practice", "Qualifying", "Race"};
        // Both tables are indexed by Kind and have to keep its order; the codes don't rise with
        // it, practice being 2 and a race 1.
        constexpr std::array codes{2, 0, 1};
        constexpr Byte by_time{85}, is_last_lap{2421};
        constexpr Whole end_flag{2564};
        constexpr int chequered = 8, black = 6, yellow = 5, blue = 4;
        constexpr double until_results = 5;  // s behind the finish
        const auto kind = static_cast<std::size_t>(moment.kind);
        const bool race = moment.kind == Kind::race, by_laps = race && !moment.by_time;
        // A car that finishes at 100 s has its results once the clock is past 105 s. Until then
        // the phase stays at Session, even when the race is over.
        const bool has_results = car.has_finished && moment.time > car.finish_time + until_results;
        graphics_.set(graphics::tyre_compound, moment.choices.wets > 0 ? "Wet" : "Slick Medium");
        statics_.set(statics::session_name, names[kind]);
        statics_.set(statics::session_index, codes[kind]);
        statics_.set(by_time, race && moment.by_time);
        graphics_.set(graphics::phase, has_results ? "Ended" : "Session");
        graphics_.set(graphics::is_waiting, has_results);
        graphics_.set(graphics::clock, static_cast<std::int32_t>(moment.time));
        graphics_.set(graphics::time_left, std::max(milliseconds(moment.time_left), 0));
        graphics_.set(graphics::race_laps, by_laps ? moment.laps : 0);
        // The first match wins: chequered hides black, black hides blue, and blue hides yellow. 0
        // stands for no flag.
        graphics_.set(graphics::flag, moment.is_over                         ? chequered
                                      : car.penalty == Penalty::disqualified ? black
                                      : is_being_lapped(moment, car)         ? blue
                                      : moment.flag == TrackFlag::yellow     ? yellow
                                                                             : 0);
        graphics_.set(end_flag, moment.is_over);
        // In a race of 10 laps this turns true at 9 completed laps and false again at 10. In a
        // race by time it stays false.
        graphics_.set(is_last_lap, by_laps && car.completed_laps == moment.laps - 1);
    }

    // Only where they are, and whose each place is.
    void set_cars(const Moment& moment) {
        constexpr telemetry::Field<std::array<evo::CarId, graphics::most_cars>> ids{3940};
        const std::size_t cars = std::min(moment.cars.size(), graphics::most_cars);
        // Slot i of both arrays belongs to the same car. They start out empty and are written
        // whole, so slots beyond the last car don't keep a car from an earlier moment.
        std::array<telemetry::Vec3, graphics::most_cars> positions{};
        std::array<evo::CarId, graphics::most_cars> owners{};
        for (std::size_t i = 0; i < cars; ++i) {
            positions[i] = floats(moment.cars[i].coordinates);
            owners[i] = id_of(i);
        }
        // nobodys is one past the last listed id: with 20 cars the owners are 4711 to 4730 and it
        // is 4731, which matches none of them. A watched car is thus the one shown, but not the
        // player's.
        const evo::CarId own = id_of(static_cast<std::size_t>(moment.player)), nobodys = id_of(cars);
        const Driver driver = driver_of(moment.player);
        graphics_.set(graphics::players_car, moment.is_watched ? nobodys : own);
        graphics_.set(graphics::shown_car, own);
        graphics_.set(graphics::car_names[0], driver.first_name);
        graphics_.set(graphics::car_names[1], driver.last_name);
        graphics_.set(graphics::cars, static_cast<std::int32_t>(moment.cars.size()));
        graphics_.set(graphics::car_positions, positions);
        graphics_.set(ids, owners);
    }

    void set_gaps(const Moment& moment, const CarState& car) {
        // The leader has nobody ahead and the last car nobody behind; these tests keep at_position
        // from being asked for a place that doesn't exist. Outside a race both gaps are 0.
        const bool race = moment.kind == Kind::race,
                   is_last = car.position == static_cast<int>(moment.cars.size());
        const auto to = [&](int position) { return at_position(moment, position); };
        graphics_.set(graphics::gap_ahead,
                      race && car.position > 1 ? as_float(seconds_behind(car, to(car.position - 1))) : 0);
        // The arguments swap sides here, as it is now the other car that trails this one.
        graphics_.set(graphics::gap_behind,
                      race && !is_last ? as_float(seconds_behind(to(car.position + 1), car)) : 0);
    }

    // At the line the clock begins anew. The number of laps follows seconds later, and stays behind an out
    // lap; after a visit to the garage it comes again.
    void set_lap(const Moment& moment, const CarState& car) {
        constexpr Whole location{1388};
        constexpr std::array locations{4, 2, 1, 1, 3};
        const bool in_garage = car.stage == Stage::garage,
                   goes_out = in_garage || car.stage == Stage::out_lap;
        // In the garage this moves along with the clock, so on the out lap it holds the last
        // moment inside. The second test covers a first update that finds the car elsewhere, and
        // ensures there is a value to read below.
        if (in_garage || !went_out_at_) went_out_at_ = moment.time;
        // With 4 lines crossed and 3 laps completed, an out lap gives garages 4 - 3 + 1 = 2 and
        // the number 2; a timed lap gives garages 1 and the number 3. The inner limit keeps a low
        // garages from adding laps, the outer one keeps the number from falling below 0.
        const int garages = car.lines_crossed - car.completed_laps + goes_out;
        const int number = std::max(car.completed_laps - std::max(garages - 1, 0), 0);
        // A race takes the completed laps as they are, without the correction for garages.
        graphics_.set(graphics::completed_laps, moment.kind == Kind::race
                                                    ? laps_.step(std::max(car.completed_laps, 0), moment.time)
                                                    : laps_.step(number, moment.time));
        // On an out lap the time runs from leaving the garage, not from the line. A car with a
        // negative lap count shows 0 until the start.
        graphics_.set(graphics::lap_time,
                      milliseconds(goes_out ? moment.time - *went_out_at_
                                   : car.completed_laps < 0 && !moment.has_started ? 0
                                                                                   : car.lap_time));
        graphics_.set(graphics::lap_is_valid, !in_garage && !car.lap_is_lost);
        // Without a last lap the earlier value is left on the page, whereas the best lap and the
        // delta are overwritten with 0.
        if (car.last_lap) graphics_.set(graphics::last_lap, milliseconds(car.last_lap));
        graphics_.set(graphics::best_lap, milliseconds(car.best_lap));
        graphics_.set(graphics::delta_to_best, milliseconds(car.to_best));
        graphics_.set(graphics::lap_fraction, as_float(car.lap_fraction));
        graphics_.set(graphics::position, car.position);
        graphics_.set(graphics::in_pit, car.place == Place::box);
        graphics_.set(graphics::in_pit_lane, car.place != Place::track);
        graphics_.set(location, locations[static_cast<std::size_t>(car.place)]);
    }

    void set_car(const CarState& car) {
        constexpr double kmh = 3.6, g = 9.81, max_rpm = 9250;
        graphics_.set(telemetry::Field<std::uint16_t>{40}, static_cast<std::uint16_t>(car.rpm));
        graphics_.set(Byte{45}, car.tc_works);
        graphics_.set(Byte{46}, car.abs_works);
        // The cast cuts off: 50.5 m/s is 181.8 km/h and goes out as 181.
        graphics_.set(Word{58}, static_cast<std::int16_t>(car.speed * kmh));
        // Shifted by one, so gear 1 goes out as 2.
        graphics_.set(Word{68}, static_cast<std::int16_t>(car.gear + 1));
        graphics_.set(Number{72}, as_float(car.rpm / max_rpm));
        graphics_.set(Number{76}, as_float(car.throttle));
        graphics_.set(Number{80}, as_float(car.brake));
        graphics_.set(graphics::air_temp, 22);
        graphics_.set(graphics::steering_degrees, static_cast<std::int32_t>(std::lround(car.wheel_angle)));
        // The page counts the other way round: 9.81 to the right becomes -1.
        graphics_.set(graphics::lateral_g, as_float(-car.to_right / g));
        graphics_.set(graphics::longitudinal_g, as_float(car.forward / g));
        graphics_.set(graphics::fuel, as_float(car.fuel));
        graphics_.set(graphics::tc_level, 4);
        graphics_.set(graphics::abs_level, 3);
        graphics_.set(graphics::engine_map, 1);
        graphics_.set(graphics::oil_temp, 102);

        graphics_.set(graphics::damage, {as_float(car.front_damage)});
        set_physics(physics_, car, {.packet = packet_, .lost_part = 1});
        physics_.set(physics::max_rpm, max_rpm);
        physics_.set(physics::traction_control, car.tc_works ? 0.3F : 0);
        physics_.set(physics::abs, car.abs_works ? 0.4F : 0);
        physics_.set(physics::traction_control_acts, car.tc_works);
        physics_.set(physics::abs_acts, car.abs_works);
        physics_.set(physics::water_temp, as_float(car.water_temp));
        physics_.set(physics::wheels_off_track, car.is_off_road ? 4 : 0);
        physics_.set(physics::engine_runs, car.place != Place::box);
    }

    void set_wheels(const CarState& car) {
        const Slip slip = slip_of(car);
        physics_.set(physics::wheel_load, all_wheels(3500));
        physics_.set(physics::tyre_wear, all_wheels(as_float(car.tyre_wear)));
        physics_.set(physics::ride_height, {0.055F, 0.07F});
        physics_.set(physics::slip_ratio, slip.ratio);
        physics_.set(physics::slip_angle, slip.angle);
        physics_.set(physics::pad_life, all_wheels(0.98F));
        physics_.set(physics::disc_life, all_wheels(0.99F));
        // The car has one temperature per tyre, so the three layers get the same values, as do the
        // three parts of the tread below.
        for (const auto& layer :
             {physics::tyre_temp_inner, physics::tyre_temp_middle, physics::tyre_temp_outer})
            physics_.set(layer, floats(car.tyre_temp));
        physics_.publish();
        for (std::size_t i = 0; i < 4; ++i) {
            const float temp = as_float(car.tyre_temp[i]);
            graphics_.row(graphics::wheels, i).set(evo::wheel::tread, {temp, temp, temp});
        }
    }

    PublishedBlock physics_, graphics_, statics_;
    // Counts driving updates only, so it stands still on the other screens.
    std::int32_t packet_ = 0;
    std::optional<double> went_out_at_;  // s
    Late<std::int32_t> laps_{3.5};
};

}

std::unique_ptr<Game> ac_evo(const Outlets& outlets) { return std::make_unique<AcEvo>(outlets); }

}
