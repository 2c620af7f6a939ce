/*
 * Plays Automobilista 2 by filling its one page of shared memory. The constructor writes what
 * stays the same for the whole run. `publish` then writes the game state for each frame and, only
 * while driving, the session, the player's car and the table of all cars, before it raises the
 * sequence number and hands the page out. The free functions at the top turn a CarState into pit
 * modes, race states and the question whether its lap is timed; the player's fields and the table
 * both use them, so that the two agree. Last laps pass through a delay per car, which is state
 * kept between frames.
 */
#include "circuit.h"
#include "floats.h"
#include "game.h"
#include "late.h"
#include "published_block.h"
#include "race_timing.h"
#include "telemetry/ams2/page.h"
#include "telemetry/shared/units.h"

#include <algorithm>

namespace simulator {
namespace {

namespace ams2 = telemetry::ams2;
namespace page = ams2::page;
using ams2::Count, ams2::PerCar, telemetry::Field, telemetry::Vec3, telemetry::Wheels;

// What the program has no use for
namespace only {
constexpr Field<Count> build{4};
constexpr Field<std::int32_t> sectors{6708}, gears{6880};
constexpr Field<float> best_lap{6716}, throttle{6428}, brake{6432}, steering{6436};
constexpr Field<std::array<Count, 4>> tyre_flags{6992};
constexpr Field<Wheels> wheel_rotation{7040};   // rad/s; below 0: forward
constexpr Field<float> session_length{20'576};  // s
}

struct Model {
    std::string_view name, car_class;
};
// Dealt out in turn by `model_of`: even cars get the first, odd ones the second.
constexpr std::array<Model, 2> models{{{"Porsche 992 GT3 R", "GT3 Gen2"}, {"Ginetta G55 GT4", "GT4"}}};

// Two different marks for "none": the first in the player's own fields, the second in the tables
// of all cars.
constexpr float no_time = -1, no_time_of_others = -123;

// The clock of a race runs from the green for everybody, also for who still comes up to the line.
bool is_timed(const CarState& car, const Moment& moment) {
    // In a race the lap clock depends on the start alone, not on the stage of the car. Elsewhere
    // only a flying lap or an in lap is timed, so an out lap has no time.
    if (moment.kind == Kind::race) return moment.has_started;
    return car.stage == Stage::lap || car.stage == Stage::in_lap;
}
// `run_up` is what is left to drive before the first crossing of the line; it is over at 0.
bool is_on_his_way_to_the_line(const CarState& car) { return car.run_up > 0; }

// The stage goes before the place. A car on its out lap is leaving the garage for as long as it is
// off the track; without that line it would get the mode of a car after a pit stop. What remains
// is looked up by Place, whose order the table must follow.
Count pit_mode_of(const CarState& car) {
    if (car.stage == Stage::garage) return ams2::in_garage;
    if (car.stage == Stage::out_lap && car.place != Place::track) return ams2::leaving_garage;
    constexpr std::array<Count, 5> modes{ams2::no_pit, ams2::driving_in, ams2::driving_in, ams2::in_pit,
                                         ams2::driving_out};
    return modes[static_cast<std::size_t>(car.place)];
}

// Behind the end of a practice all have finished, those in the garage, too.
Count race_state_of(const CarState& car, const Moment& moment) {
    // Comes first, so that a disqualified car does not turn into a finished one when the session
    // ends.
    if (car.penalty == Penalty::disqualified) return ams2::disqualified;
    if (car.has_finished || (moment.kind != Kind::race && moment.is_over)) return ams2::finished;
    // Outside a race it takes a lap in the stint: on the first out lap a car is still "not
    // started".
    const bool has_begun = moment.kind == Kind::race ? moment.has_started : car.laps_in_stint > 0;
    return has_begun ? ams2::racing : ams2::not_started;
}

// Automobilista 2
class Ams2 final : public Game {
public:
    // No later method writes these fields again, so whatever can change during a run belongs into
    // `publish`. The length is asked of `circuit()`, which lays out the track at its first call;
    // the track must have been chosen before this object is made.
    explicit Ams2(const Outlets& outlets)
        : page_(outlets.folder, std::string(ams2::page_name), ams2::page_size) {
        page_.set(page::version, ams2::known_version);
        page_.set(only::build, 2586);
        page_.set(page::track, "Spa-Francorchamps");
        page_.set(page::track_variation, "Grand Prix");
        page_.set(page::track_length, as_float(circuit().length()));
        page_.set(only::sectors, 3);
        page_.set(page::max_rpm, 9250);
        page_.set(only::gears, gears);
        page_.set(page::fuel_capacity, 120);
        page_.set(page::brake_bias, 0.43F);
        page_.set(page::air_temp, 22);
        page_.set(page::track_temp, 30);
        page_.set(page::cloud_brightness, 0.8F);
        constexpr Count on_the_car = 7;
        page_.set(only::tyre_flags, {on_the_car, on_the_car, on_the_car, on_the_car});
    }

    // Paused or in a replay only the game state and the sequence number change, and the rest of
    // the page keeps the last driving frame. The states are listed in the order of Screen.
    void publish(const Moment& moment, Screen screen) override {
        constexpr Count front_end = 1, replay = 6;
        const CarState& player = moment.cars[static_cast<std::size_t>(moment.player)];
        // In the garage, or while another car is watched, the session runs on but the player
        // counts as being in a menu.
        const bool is_out_of_car = player.stage == Stage::garage || moment.is_watched;
        const Count at_the_wheel = is_out_of_car ? ams2::time_running_in_menu : ams2::playing;
        const std::array<Count, 4> states{front_end, at_the_wheel, ams2::paused, replay};
        page_.set(page::game_state, states[static_cast<std::size_t>(screen)]);
        if (screen == Screen::driving) {
            set_session(moment);
            set_player(player, moment);
            set_cars(moment);
        }
        // Both are set anew by `set_session` and `set_cars` as soon as driving goes on.
        if (screen == Screen::menu) {
            page_.set(page::viewed_car, -1);
            page_.set(page::cars, -1);
        }
        // Steps by two from 0, so each published number is even; it moves on every screen, also
        // when nothing else has changed.
        page_.set(page::sequence, sequence_ += 2);
        page_.publish();
    }
    void announce(const Happening&) override {}
    void begin_session() override {}

private:
    void set_session(const Moment& moment) {
        page_.set(page::rain, as_float(moment.choices.rain / 5));
        page_.set(page::tyre_compound, moment.choices.wets > 0 ? "Wet" : "Slick");
        // Indexed by Kind, so its order matters here.
        constexpr std::array<Count, 3> states{1, 3, 5};
        constexpr Count formation_lap = 4, time_attack = 6, blue = 2, last_lap = 4, yellow = 6, black = 10,
                        chequered = 11;
        const CarState& player = moment.cars[static_cast<std::size_t>(moment.player)];
        const bool is_race = moment.kind == Kind::race;
        // The formation lap is a session of its own, from the grid on.
        const bool is_before_it = player.stage == Stage::grid && player.run_up > circuit().length();
        // On the grid with more than a lap still to go before the line, the formation lap lies
        // ahead. With 7004 m at Spa, a run-up of 7100 m is the formation lap and one of 100 m
        // already the session itself. This goes before the time trial and the kind.
        page_.set(page::session_state, player.stage == Stage::formation || is_before_it ? formation_lap
                                       : moment.is_time_trial
                                           ? time_attack
                                           : states[static_cast<std::size_t>(moment.kind)]);
        page_.set(page::race_state, race_state_of(player, moment));
        // 0 stands for "not a race over laps"; the time left and the last-lap flag below test for
        // it.
        const int laps = is_race && !moment.by_time ? moment.laps : 0;
        page_.set(page::laps_in_event, static_cast<Count>(laps));
        page_.set(page::laps_after_zero, moment.laps_after_zero);
        const int laps_left = laps - std::max(player.completed_laps, 0);
        // One field for laps and time: laps are told as negative numbers, one further down. After
        // 3 of 10 laps 7 are left, which gives -8. A positive value is seconds, and a timed
        // session that has run out gives -1.
        page_.set(page::time_left, laps > 0               ? as_float(-1 - laps_left)
                                   : moment.time_left > 0 ? as_float(moment.time_left)
                                                          : -1);
        constexpr Count drive_through = 5, stop_and_go = 6;
        page_.set(page::pit_schedule, player.penalty == Penalty::drive_through ? drive_through
                                      : player.penalty == Penalty::stop_and_go ? stop_and_go
                                                                               : 0);
        // The first match wins, from black down to the last lap. The chequered flag goes to
        // finishers behind the first place only. The last-lap flag needs a race over laps: with 9
        // of 10 done, `laps_left` is 1.
        page_.set(page::flag, player.penalty == Penalty::disqualified              ? black
                              : moment.flag == TrackFlag::yellow                   ? yellow
                              : player.has_finished && player.position > 1         ? chequered
                              : is_being_lapped(moment, player)                    ? blue
                              : laps > 0 && laps_left == 1 && !player.has_finished ? last_lap
                                                                                   : 0);
        page_.set(page::yellow_flag, yellow_phase_of(moment.caution));
        page_.set(page::viewed_car, moment.player);
    }

    // Called from `set_player`. After the finish the clock stops at the last lap's time instead of
    // running on.
    void set_lap(const CarState& car, const Moment& moment) {
        const bool is_timed = simulator::is_timed(car, moment);
        const auto lap_time = car.has_finished ? car.last_lap.value_or(0) : car.lap_time;
        page_.set(page::lap_time, is_timed ? as_float(lap_time) : no_time);
        // A lap counts as invalid for three reasons: it has no clock, it has not reached the line
        // yet, or it was lost by cutting or the like.
        page_.set(page::lap_is_invalid, !is_timed || is_on_his_way_to_the_line(car) || car.lap_is_lost);
        page_.set(page::last_lap,
                  last_lap_of(static_cast<std::size_t>(moment.player), moment).value_or(no_time));
        page_.set(only::best_lap, as_float(car.best_lap.value_or(no_time)));
        // That of the present sector runs, those behind it are still the last lap's.
        Vec3 sectors{no_time, no_time, no_time};
        double driven = 0;
        // Without a timed lap, or before the line, the loop does not run and all three stay at -1.
        for (int i = 0; i < 3 && is_timed && !is_on_his_way_to_the_line(car); ++i) {
            const auto sector = static_cast<std::size_t>(i);
            // In the second sector, with 40 s for the first and 65 s on the lap clock, this gives
            // 40, then 65 - 40 = 25, then the third sector of the last lap. `driven` must hold
            // just the sectors already done when the present one is reached, so the loop has to go
            // upwards.
            const double time = i < car.sector    ? car.lap_sectors[sector]
                                : i == car.sector ? car.lap_time - driven
                                                  : car.last_lap_sectors[sector];
            driven += time;
            // A sector without a time yet stays at -1 instead of showing 0.
            if (time > 0) sectors[sector] = as_float(time);
        }
        page_.set(page::sector_times, sectors);
    }

    void set_player(const CarState& car, const Moment& moment) {
        // Steering is a share of the lock: 135 degrees at the wheel give 0.5.
        constexpr double steering_lock = 270, radius = 0.33;
        set_lap(car, moment);
        const Model& model = model_of(moment.player);
        page_.set(page::car, model.name);
        page_.set(page::car_class, model.car_class);
        page_.set(page::pit_mode, pit_mode_of(car));
        // Two bits in one field: the engine is off only in the box, and traction control shows
        // while it works.
        page_.set(page::car_flags, (car.place == Place::box ? Count{0} : Count{ams2::engine_runs})
                                       | (car.tc_works ? Count{ams2::traction_control_on} : Count{0}));
        page_.set(page::abs_acts, car.abs_works);
        constexpr std::int32_t grass = 7;
        const std::int32_t ground = car.is_off_road ? grass : 0;
        page_.set(page::terrain, {ground, ground, ground, ground});
        page_.set(page::aero_damage, as_float(car.front_damage));
        page_.set(page::water_temp, as_float(car.water_temp));
        page_.set(page::oil_temp, 102);
        // A share of the 120 that the constructor gives as capacity; the two must change together.
        page_.set(page::fuel_level, as_float(car.fuel / 120));
        page_.set(page::speed, as_float(car.speed));
        page_.set(page::rpm, as_float(car.rpm));
        page_.set(page::throttle, as_float(car.throttle));
        page_.set(only::throttle, as_float(car.throttle));
        page_.set(page::brake, as_float(car.brake));
        page_.set(only::brake, as_float(car.brake));
        page_.set(page::steering, as_float(car.wheel_angle / steering_lock));
        page_.set(only::steering, as_float(car.wheel_angle / steering_lock));
        page_.set(page::gear, car.gear);
        page_.set(page::turbo_boost, as_float(7'700 + 90'000 * car.throttle));  // Pa
        page_.set(page::heading, as_float(-car.direction));
        // Driving forward is negative on the third axis, for speed and acceleration alike, and a
        // pull to the right is negative on the first.
        page_.set(page::local_velocity, {0, 0, as_float(-car.speed)});
        page_.set(page::local_acceleration, {as_float(-car.to_right), 0, as_float(-car.forward)});
        // At 66 m/s a wheel of 0.33 m radius turns at 200 rad/s, told as -200.
        page_.set(only::wheel_rotation, all_wheels(as_float(-car.speed / radius)));
        page_.set(page::slip_speed, all_wheels(as_float(0.1 * std::fabs(car.to_right))));  // m/s
        page_.set(page::tyre_pressure,
                  telemetry::times(floats(car.tyre_pressure), 1 / telemetry::psi_of_kpa));
        page_.set(page::tyre_wear, all_wheels(as_float(car.tyre_wear)));
        page_.set(page::brake_temp, floats(car.brake_temp));
        page_.set(page::suspension_travel, all_wheels(0.04F));
        page_.set(page::ride_height, {5.5, 5.5, 7, 7});
        // Back in the garage after a run the treads read 0. Before the first run they show their
        // temperatures, since no laps have been driven in the stint.
        const bool is_back = car.stage == Stage::garage && car.laps_in_stint > 0;
        for (const auto& tread : {page::tread_left, page::tread_centre, page::tread_right})
            page_.set(tread, is_back ? Wheels{} : floats(car.tyre_temp));
    }

    void set_cars(const Moment& moment) {
        PerCar<float> best{}, last{}, speeds{};
        PerCar<Count> pit_modes{}, race_states{};
        PerCar<std::uint8_t> invalid{};
        PerCar<Vec3> orientations{};
        // One row is held back for the safety car, which follows straight behind the last car.
        // Cars beyond that limit are left out.
        const std::size_t count = std::min(moment.cars.size(), ams2::most_cars - 1);
        for (std::size_t i = 0; i < count; ++i) {
            const CarState& car = moment.cars[i];
            set_participant(i, car, moment);
            best[i] = as_float(car.best_lap.value_or(no_time_of_others));
            last[i] = last_lap_of(i, moment).value_or(no_time_of_others);
            speeds[i] = as_float(car.speed);
            pit_modes[i] = pit_mode_of(car);
            race_states[i] = race_state_of(car, moment);
            // Unlike the player's own field, this does not mark a lost lap.
            invalid[i] = !is_timed(car, moment) || is_on_his_way_to_the_line(car);
            orientations[i][0] = as_float(-car.direction);
        }
        // It has no CarState, so its entries in the arrays are filled by hand at index `count`,
        // before the arrays are written below.
        set_safety_car(count);
        best[count] = last[count] = no_time_of_others;
        pit_modes[count] = ams2::in_pit;
        race_states[count] = ams2::not_started;
        invalid[count] = 1;
        page_.set(page::cars, static_cast<std::int32_t>(count) + 1);
        page_.set(page::fastest_laps, best);
        page_.set(page::last_laps, last);
        page_.set(page::laps_are_invalid, invalid);
        page_.set(page::pit_modes, pit_modes);
        page_.set(page::race_states, race_states);
        // Must be written before the speeds; the other way round its end would overwrite the speed
        // of car 0.
        page_.set(page::orientations, orientations);
        page_.set(page::speeds, speeds);  // the last orientation ends in the first of them
    }

    void set_participant(std::size_t index, const CarState& car, const Moment& moment) {
        namespace p = ams2::participant;
        const Driver driver = driver_of(static_cast<int>(index));
        const int laps = std::max(car.completed_laps, 0);
        // Not before the line in a race or a time trial, nor for who has not been out yet
        const bool has_place = moment.kind == Kind::race || moment.is_time_trial
                                   ? !is_on_his_way_to_the_line(car)
                                   : car.stage != Stage::garage || car.laps_in_stint > 0;
        // Row `index` is the same car here, in the tables of names and classes and in the arrays
        // of `set_cars`.
        WrittenFields entry = page_.row(page::participants, index);
        entry.set(p::is_active, !car.has_left);
        entry.set(p::name, driver.name());
        entry.set(p::position, floats(car.coordinates));
        entry.set(p::lap_distance, has_place ? as_float(car.metres) : 0);
        entry.set(p::race_position, static_cast<Count>(car.position));
        // Negative laps before the start are told as 0, and the present lap is one more, so lap 1
        // is shown from the grid on.
        entry.set(p::laps_done, static_cast<Count>(laps));
        entry.set(p::lap, static_cast<Count>(laps + 1));
        // In a race the sector is told even before the line, where the distance above is still 0.
        entry.set(p::sector, has_place || moment.kind == Kind::race ? car.sector : 0);
        set_model(index, model_of(static_cast<int>(index)));
    }

    // It stands in the pit lane, and is one of the participants.
    void set_safety_car(std::size_t index) {
        namespace p = ams2::participant;
        WrittenFields entry = page_.row(page::participants, index);
        entry.set(p::is_active, 1);
        entry.set(p::name, "Safety Car");
        // Last of all: behind 20 cars it has index 20 and position 21.
        entry.set(p::race_position, static_cast<Count>(index) + 1);
        entry.set(p::lap, 1);
        set_model(index, {"Mercedes-AMG SC", ams2::safety_cars_class});
    }

    // Name and class lie in two tables of their own, apart from the participant's row, each text
    // with room for 64 bytes.
    void set_model(std::size_t index, const Model& model) {
        constexpr telemetry::Utf8Text text{0, 64};
        page_.row(page::car_names, index).set(text, model.name);
        page_.row(page::car_classes, index).set(text, model.car_class);
    }
    static const Model& model_of(int car) { return models[static_cast<std::size_t>(car) % models.size()]; }

    // It comes a few hundredths behind the new lap.
    std::optional<float> last_lap_of(std::size_t car, const Moment& moment) {
        // Needs a car below `ams2::most_cars`, the size of `last_laps_`. The player's delay is
        // stepped twice a frame, from `set_lap` and from `set_cars`, both with the same lap and
        // time.
        const std::optional<double> time = last_laps_[car].step(moment.cars[car].last_lap, moment.time);
        return time ? std::optional(as_float(*time)) : std::nullopt;
    }

    PublishedBlock page_;
    Count sequence_ = 0;
    std::vector<Late<std::optional<double>>> last_laps_ =
        std::vector(ams2::most_cars, Late<std::optional<double>>(0.03));
};

}

// The class is hidden in this file; this is the only way to make one.
std::unique_ptr<Game> ams2(const Outlets& outlets) { return std::make_unique<Ams2>(outlets); }

}
