/*
 * Works out a whole session in advance and then answers what every car does at a given moment. The
 * constructor lays out the laps of each car, settles when each one finishes and lists what happens
 * on the way; afterwards `at` only reads that, so moments can be asked for in whatever order. A
 * moment is put together per car from the lap it is on: the speed profile gives place and speed,
 * and stint, controls, tyres and times build on these in a fixed order. With a safety car there
 * are two clocks, the planned one, on which the laps are kept, and the one that is seen.
 */
#include "drive.h"

#include "circuit.h"
#include "consumption.h"
#include "speed_profile.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <numbers>
#include <utility>

namespace simulator {
namespace {

constexpr double g = 9.81;

// Sectors are thirds of the lap, counted from 0: on 6000 m they end at 2000, 4000 and 6000, so the
// last one ends at the line.
double sector_end(int sector) { return circuit().length() * (sector + 1) / 3; }

// The first car takes the name of the second. No car has the index -1, so at first this matches
// none.
std::pair<int, int> namesakes{-1, -1};

// Rounds to the nearest, since a product just below a whole number would lose a millisecond if it
// were cut off.
int milliseconds(double seconds) { return static_cast<int>(std::lround(seconds * 1000)); }

// Only for a car known to be in the lane. Speed is looked at first: one that stands is in its box,
// even within the 20 m behind the entry or before the exit.
Place place_in_pit(double metres, double speed) {
    constexpr double to_speed_limit = 20;
    if (speed == 0) return Place::box;
    if (metres >= pit_entry() && metres < pit_entry() + to_speed_limit) return Place::pit_entry;
    if (metres < pit_exit && metres >= pit_exit - to_speed_limit) return Place::pit_exit;
    return Place::pit_lane;
}

void fill_place(CarState& car) {
    const Circuit::Point point = circuit().at(car.metres);
    car.coordinates = {point.x, point.y, point.z};
    // Wrapped to between -π and π. The velocity below can take the unwrapped angle, as sine and
    // cosine are the same for both.
    car.direction = std::remainder(point.direction, 2 * std::numbers::pi);
    car.velocity = {std::sin(point.direction) * car.speed, 0, std::cos(point.direction) * car.speed};
    // Speed squared times curvature: 50 m/s in a bend of 100 m radius (0.01) gives 25 m/s²,
    // negative in a left turn.
    car.to_right = car.speed * car.speed * point.curvature;
    car.wheel_angle = wheel_angle(point.curvature);
}

// Needs `fill_place` before it: it moves the coordinates sideways from the centre line, along the
// direction set there.
void fill_controls(CarState& car, const Controls& controls) {
    car.throttle = controls.throttle;
    car.brake = controls.brake;
    car.blip = controls.blip;
    // In neutral the gear shows 0, while the engine speed is still reckoned from the gear in
    // `controls`.
    car.gear = controls.in_neutral ? 0 : controls.gear;
    car.rpm = rpm_in(controls.gear, car.speed);
    // The right-hand side of a direction d is (cos d, -sin d) in x and z: whoever heads along z (d
    // = 0) is moved towards x.
    car.coordinates[0] += std::cos(car.direction) * controls.to_right;
    car.coordinates[2] -= std::sin(car.direction) * controls.to_right;
}

// Reads the stint, the sideways acceleration and the brake, so it comes after all that sets them.
void fill_tyres(CarState& car) {
    // Rises from 0 towards 1: 63 % after 0.6 laps, 96 % after two. The tyres thus go from 60 to 85
    // °C and from 24.4 to 27 psi.
    const double warmth = 1 - std::exp(-car.laps_in_stint / 0.6);
    const double load = car.to_right / g;  // a right turn leans on the wheels to the left
    for (std::size_t wheel = 0; wheel < 4; ++wheel) {
        // Even indices are the wheels on the left. At 2 g to the right they are 4 °C warmer and
        // the others 4 °C cooler.
        const double outside = wheel % 2 == 0 ? load : -load;
        car.tyre_temp[wheel] = 60 + 25 * warmth + 2 * outside;
        car.tyre_pressure[wheel] = 24.4 + 2.6 * warmth;
        car.brake_temp[wheel] = (wheel < 2 ? 380 : 320) + 150 * car.brake;
    }
    car.tyre_wear = 0.008 * car.laps_in_stint;
}

}

// Holds one pair only: another call replaces it.
void share_name(int car, int with) { namesakes = {car, with}; }

Driver driver_of(int car) {
    constexpr std::array first{"Aino",  "Bruno", "Chloé",   "Dario", "Elif",  "Finn", "Greta",
                               "Hugo",  "Inês",  "Jonas",   "Kaja",  "Luca",  "Mila", "Noah",
                               "Oskar", "Petra", "Quentin", "Rosa",  "Søren", "Tomás"};
    constexpr std::array last{"Almeida", "Bergström", "Castelli", "Dubois",  "Eriksen", "Fontana", "García",
                              "Huber",   "Ivanova",   "Jansen",   "Keller",  "Laurent", "Müller",  "Novák",
                              "Olsen",   "Petrov",    "Quadri",   "Richter", "Santos",  "Takala"};
    // Taken from the car itself and not from its namesake, so that two drivers of one name still
    // differ by number: car 4 has 19.
    const int number = 7 + 3 * car;
    // Both lists have 20 names. The last name moves on by one after each round of them, so car 20
    // is Aino Bergström and not a second Aino Almeida; without a shared name, no full name comes
    // twice among the first 400 cars.
    const auto i = static_cast<std::size_t>(car == namesakes.first ? namesakes.second : car);
    return {first[i % first.size()], last[(i + i / first.size()) % last.size()], number};
}

// The team mate has a name of his own but keeps the number, which belongs to the car.
Driver driver_in(const Moment& moment, int car) {
    const Driver driver = driver_of(car);
    const bool is_team_mate = moment.team_mate_drives && car == moment.player;
    return is_team_mate ? Driver{"Max", "Mertens", driver.number} : driver;
}

// The order matters: `finish_race` needs the laps, `note_happenings` needs the finishes, and
// `hold_up` moves to the seen clock what the others have reckoned on the planned one.
Drive::Drive(const Plan& plan) : plan_(plan), cars_(static_cast<std::size_t>(plan.cars)) {
    constexpr double first_comes = 3, run_up = 33;  // s
    // Outside a race the plan's own `until_green` is replaced, which has to be done before the
    // grid is made from the plan.
    if (plan.kind != Kind::race) plan_.until_green = plan.time_trial ? run_up : first_comes;
    const Grid grid(plan_);
    start_ = grid.green();
    std::optional<Player> driver;
    // A player's car with a driver does not crash. Its crashes go before the laps are planned, as
    // `plan_car` is given this same plan.
    if (plan.habits) {
        driver.emplace(*plan.habits, plan.seed);
        std::erase_if(plan_.crashes, [&](const Plan::Crash& crash) { return crash.car == plan.player(); });
    }
    // Assigns only the `CarPlan` part of each car; `finish` and `last` are filled in by
    // `finish_race`.
    for (int car = 0; car < plan.cars; ++car)
        static_cast<CarPlan&>(cars_[static_cast<std::size_t>(car)]) =
            plan_car(plan_, grid, car, driver && car == plan.player() ? &*driver : nullptr, passes_);
    finish_race();
    note_happenings();
    if (plan_.safety_car) hold_up(*plan_.safety_car);
}

// Moves the end and the happenings to the seen clock. `flags_` stays as it is, because `flag_at`
// is asked with planned times.
void Drive::hold_up(const SafetyCar& safety_car) {
    end_ = safety_car.seen(end_);
    for (Happening& happening : happenings_) {
        const double planned = std::exchange(happening.at, safety_car.seen(happening.at));
        if (!happening.time_ms) continue;
        // A lap or sector is measured anew between its two seen ends: if its end comes 30 s later
        // and its beginning does not, 140 s become 170 s.
        const double began = safety_car.seen(planned - *happening.time_ms / 1000.0);
        happening.time_ms = milliseconds(happening.at - began);
    }
}

// In a race the first one ends it for all: they finish when they next come to the line.
void Drive::finish_race() {
    constexpr double until_end = 5, in_garage = 60;  // s
    const bool race = plan_.kind == Kind::race, in_runs = !race && !plan_.runs.empty();
    // Index of the lap with which the planned distance is complete. `completed` counts the laps
    // before it: of 20 laps it is the one with 19. The car must have such a lap.
    const auto last_lap = [&](const Car& car) {
        return static_cast<std::size_t>(std::ranges::find(car.laps, plan_.laps - 1, &Lap::completed)
                                        - car.laps.begin());
    };
    first_finish_ = std::numeric_limits<double>::max();
    for (const Car& car : cars_)
        if (race) first_finish_ = std::min(first_finish_, car.laps[last_lap(car)].end());
    // From this moment on, whoever comes to the line has finished: the first one's finish or, if
    // the clock decides, the moment it reaches 0.
    const double flag_from = plan_.ends_by_clock ? first_finish_ - seconds_beyond_time() : first_finish_;
    for (Car& car : cars_) {
        // The first lap that ends at the flag or later. A lapped car therefore finishes with fewer
        // laps than the first one.
        const auto finish =
            std::ranges::find_if(car.laps, [&](const Lap& lap) { return lap.end() >= flag_from; });
        car.last = race      ? static_cast<std::size_t>(finish - car.laps.begin())
                   : in_runs ? car.laps.size() - 1
                             : last_lap(car);
        const Lap& last = car.laps[car.last];
        // With runs, a car is done 60 s after it has come to its stop on its last lap; otherwise
        // at the end of the lap.
        car.finish = in_runs ? last.time_at(*last.profile->stop) + in_garage : last.end();
        // A car that stands for good has no real finish and must not put off the end of the drive.
        if (car.finish < stands_for_good) end_ = std::max(end_, car.finish + until_end);
        // Last in the loop, because it resizes `car.laps` and `last` refers into that.
        if (race && std::ranges::count(plan_.brake_at_flag, &car - cars_.data()) > 0) brake_behind_line(car);
    }
    // Outside a race nobody ends it for the others: it is over when the last car is done.
    if (!race) first_finish_ = end_ - until_end;
}

// The moment at which the car comes to its stop. 3.4 laps into the race is cut to 3, which finds
// the lap with 3 completed; the place on it comes from its profile, or is the line if that has no
// stop. The lap must exist.
double Drive::time_of(const Plan::Crash& crash) const {
    const std::vector<Lap>& laps = cars_.at(static_cast<std::size_t>(crash.car)).laps;
    const auto lap = std::ranges::find(laps, static_cast<int>(crash.laps), &Lap::completed);
    return lap->time_at(lap->profile->stop.value_or(0));
}

// Replaces what follows the finish by one lap of hard braking, with an entry for every metre from
// the line on.
void Drive::brake_behind_line(Car& car) {
    constexpr double braking = 12, crawl = 8;  // m/s², m/s
    const double speed = car.laps[car.last].profile->speed.back();
    SpeedProfile slow{.speed = {speed}, .time = {0}};
    for (double metres = 1; metres <= circuit().length(); ++metres) {
        // v² = v0² - 2as: from 60 m/s, 34.6 m/s are left after 100 m. From about 148 m on it
        // crawls at 8 m/s, which also keeps the root from a negative number and the time per metre
        // finite.
        slow.speed.push_back(std::sqrt(std::max(speed * speed - 2 * braking * metres, crawl * crawl)));
        slow.time.push_back(slow.time.back() + 1 / slow.speed.back());
    }
    // Leaves exactly one lap behind the last one, whether there were more or none.
    car.laps.resize(car.last + 2);
    car.laps.back().profile = std::make_shared<const SpeedProfile>(std::move(slow));
    car.laps.back().pace = 1;
}

// A race by time goes on for so much of the first one's last lap.
double Drive::seconds_beyond_time() const {
    // From the clock's 0 to the finish of the first one: with a flying lap of 140 s and one lap
    // after zero, 1.6 × 140 = 224 s.
    return (0.6 + plan_.laps_after_zero) * speed_profiles().flying.duration();
}

CarState Drive::state_of(const Car& car, double time) const {
    // The laps are in order of their ends. A time right at an end belongs to the next lap already;
    // after all of them the last lap is kept.
    const auto next = std::ranges::upper_bound(car.laps, time, {}, &Lap::end);
    const Lap& lap = next == car.laps.end() ? car.laps.back() : *next;
    const SpeedProfile::At at = lap.at(time);
    // `pace` stretches the time of the profile, so speed is divided by it and acceleration by its
    // square: at 1.25, 50 m/s become 40 and 10 m/s² become 6.4.
    CarState state{.completed_laps = lap.completed,
                   .lines_crossed = lap.lines_crossed,
                   .stage = lap.stage_at(time),
                   .metres = at.metres,
                   .lap_fraction = at.metres / circuit().length(),
                   .has_finished = time >= car.finish,
                   .finish_time = car.finish,
                   .lap_time = std::max(0.0, time - lap.clock_start()),
                   .speed = at.speed / lap.pace,
                   .forward = at.acceleration / (lap.pace * lap.pace)};
    while (state.sector < 2 && state.metres >= sector_end(state.sector)) ++state.sector;
    if (state.stage == Stage::formation && time >= start_) state.stage = Stage::lap;
    // Whole laps still to come, plus the rest of this one: with `until_timed` 1, at 1000 m of
    // 6000, it is 11000 m.
    if (!lap.is_timed() && state.stage != Stage::in_lap)
        state.run_up = circuit().length() * (1 + lap.until_timed) - state.metres;
    if ((lap.ends_in_lane && at.metres >= pit_entry()) || (lap.begins_in_lane && at.metres < pit_exit))
        state.place = place_in_pit(at.metres, at.speed);
    // Comes after the stage is settled, which it reads, and before the tyres, which read the
    // stint.
    fill_stint(state, car, lap, time);

    fill_place(state);
    bool pushes_on = false;  // the throttle is still on its way
    // Some profiles have controls for each metre; for the others they are derived from speed,
    // acceleration and steering.
    if (const std::vector<Controls>& controls = lap.profile->controls; controls.empty()) {
        fill_controls(state, controls_for(state.speed, state.forward, state.wheel_angle));
    } else {
        constexpr std::size_t a_moment = 5;  // m
        const std::size_t metre = std::min(static_cast<std::size_t>(at.metres), controls.size() - 1);
        fill_controls(state, controls[metre]);
        // Compared with 5 m earlier, or with the first metre near the line.
        pushes_on = controls[metre - std::min(metre, a_moment)].throttle < state.throttle;
    }
    // Before the tyres, so that a brake held in the box does not heat them.
    if (state.place == Place::box) state.throttle = state.brake = 0;
    state.abs_works = state.brake > 0.75 && state.speed > 10;
    // On real laps it cuts in for moments, two thirds of a second at most. Here: before an upshift.
    state.tc_works = state.throttle == 1 && !pushes_on && state.gear <= 3 && state.rpm > 0.95 * shift_rpm;
    fill_tyres(state);
    fill_times(state, car, lap);
    return state;
}

// With runs, the stint is counted from the garage; otherwise from the last stop, or from where the
// car set off.
void Drive::fill_stint(CarState& state, const Car& car, const Lap& lap, double time) const {
    constexpr double spare_laps = 1.5;
    double until_refuelled = 0;  // laps
    if (plan_.kind != Kind::race && !plan_.runs.empty()) {
        constexpr int out_and_in = 2;
        // On an out lap the car has set off from its stop and not from the line: from 300 m of
        // 6000, at 900 m, it has done -0.05 + 0.15 = 0.1 laps.
        const double since = lap.stop && state.stage == Stage::out_lap
                                 ? -*lap.profile->stop / circuit().length()
                                 : lap.since_garage;
        state.laps_in_stint = state.stage == Stage::garage ? 0 : since + state.lap_fraction;
        // Each run starts with fuel for the longest: with runs of 3 and 5 laps, for 7, and the
        // spare ones.
        until_refuelled = std::ranges::max(plan_.runs) + out_and_in - state.laps_in_stint;
    } else {
        const int number = lap.completed + 1;
        // Stops on earlier laps, found in a sorted list, and the one at the end of this lap as
        // soon as the box is reached.
        const auto stops =
            static_cast<std::size_t>(std::ranges::lower_bound(car.stops, number) - car.stops.begin())
            + (lap.ends_in_lane && time >= lap.time_at(pit_box()));
        // Laps since the line of the first timed lap, negative before it: -1 completed,
        // `until_timed` 1 and half a lap make -1.5.
        const auto driven_at = [](const Lap& at, double fraction) {
            return at.completed - (at.completed < 0 ? at.until_timed : 0) + fraction;
        };
        const double driven = driven_at(lap, state.lap_fraction);
        const Lap& first = car.laps.front();
        const double began =
            first.stop == Stage::grid ? driven_at(first, *first.profile->stop / circuit().length()) : -1;
        state.pit_stops = static_cast<int>(stops);
        // A stop is booked under the number of the lap it ends. In the box before the line, 7.98
        // laps less 8 would be negative, hence the 0.
        state.laps_in_stint =
            stops > 0 ? std::max(0.0, driven - car.stops[stops - 1]) : std::max(0.0, driven - began);
        until_refuelled = (stops < car.stops.size() ? car.stops[stops] : plan_.laps) - driven;
    }
    // Enough to the next stop or the end, with 1.5 laps to spare: 10 laps to go at Spa make 2.9 ×
    // 11.5 = 33.35 l.
    state.fuel = std::max(0.5, fuel_per_lap() * (until_refuelled + spare_laps));
}

void Drive::fill_times(CarState& state, const Car& car, const Lap& lap) {
    // The first sector begins with the lap's clock, which need not start at the line.
    const auto sector_time = [](const Lap& driven, int sector) {
        const double from = sector == 0 ? driven.clock_start() : driven.time_at(sector_end(sector - 1));
        return (sector == 2 ? driven.end() : driven.time_at(sector_end(sector))) - from;
    };
    // `best`, `best_but_first` and `last` are indices into the car's laps, with 0 for none.
    if (lap.best > 0) {
        const Lap& best = car.laps[lap.best];
        state.best_lap = best.duration();
        // Against the best lap at the same metre, not at the same time: 40.5 s here and 40 s there
        // make 0.5 behind.
        state.to_best = state.lap_time - (best.time_at(state.metres) - best.clock_start());
    }
    if (lap.best_but_first > 0) state.best_but_first = car.laps[lap.best_but_first].duration();
    if (lap.completed > 0) state.first_lap_end = std::ranges::find(car.laps, 0, &Lap::completed)->end();
    if (lap.last > 0) {
        const Lap& last = car.laps[lap.last];
        state.last_lap = last.duration();
        for (int sector = 0; sector < 3; ++sector)
            state.last_lap_sectors[static_cast<std::size_t>(sector)] = sector_time(last, sector);
    }
    const auto is_round = [](const Lap& each) {
        return each.is_timed() || (each.stop == Stage::garage && each.begins_in_lane);
    };
    // The index comes from the address, so `lap` must be an element of `car.laps` and not a copy.
    if (const auto index = static_cast<std::size_t>(&lap - car.laps.data());
        index > 0 && is_round(car.laps[index - 1])) {
        state.last_round = car.laps[index - 1].duration();
        // No sector of this lap is done yet, so the latest is the third of the lap before.
        if (state.sector == 0) state.last_sector = sector_time(car.laps[index - 1], 2);
        if (state.sector == 0) state.last_split = state.last_round;
    }
    if (!is_round(lap) || state.sector == 0) return;
    for (int sector = 0; sector < state.sector; ++sector)
        state.lap_sectors[static_cast<std::size_t>(sector)] = sector_time(lap, sector);
    state.last_sector = sector_time(lap, state.sector - 1);
    state.last_split = lap.time_at(sector_end(state.sector - 1)) - lap.clock_start();
}

// Race: who has come farthest, and of those who have finished, who did so first. Otherwise: the best lap.
std::vector<int> Drive::positions(double time) const {
    // Smaller is better. Without a timed lap a car has the largest number and comes behind all
    // that have one.
    const auto merit = [&](const Car& car) {
        if (plan_.kind != Kind::race) {
            double best = std::numeric_limits<double>::max();
            for (std::size_t lap = 1; lap <= car.last && car.laps[lap].end() <= time; ++lap)
                if (car.laps[lap].is_timed()) best = std::min(best, car.laps[lap].duration());
            return std::pair(best, 0.0);
        }
        // Counts like the line below: at the end of the lap with index 10 both give -10. Among
        // those with as many laps, the earlier finish wins.
        if (time >= car.finish) return std::pair(-static_cast<double>(car.last), car.finish);
        const auto lap = std::ranges::upper_bound(car.laps, time, {}, &Lap::end);
        const double metres = lap->at(time).metres;
        return std::pair(-static_cast<double>(lap - car.laps.begin() - 1) - metres / circuit().length(), 0.0);
    };
    // The car's index comes last in the comparison, so equal merit always gives the same order.
    std::vector<std::pair<std::pair<double, double>, std::size_t>> order;
    for (std::size_t car = 0; car < cars_.size(); ++car) order.emplace_back(merit(cars_[car]), car);
    std::ranges::sort(order);
    std::vector<int> positions(cars_.size());
    for (std::size_t place = 0; place < order.size(); ++place)
        positions[order[place].second] = static_cast<int>(place) + 1;
    return positions;
}

// The last change up to this time counts, which relies on `flags_` being sorted.
TrackFlag Drive::flag_at(double time) const {
    TrackFlag flag = TrackFlag::none;
    for (const Happening& change : flags_)
        if (change.at <= time) flag = *change.flag;
    return flag;
}

Moment Drive::at(double time) const {
    if (!plan_.safety_car) return planned(time);
    // Looks up the planned time that belongs to the seen one, then lets the safety car adapt the
    // finished moment.
    Moment moment = planned(plan_.safety_car->planned(time));
    plan_.safety_car->hold_up(moment);
    return moment;
}

Moment Drive::planned(double time) const {
    constexpr double spare_time = 300;  // of a race over laps
    constexpr double until_taken_away = 60;
    const bool race = plan_.kind == Kind::race, by_time = race && plan_.by_time;
    // Where the clock reaches 0: before the first one's finish in a race by time, 300 s behind it
    // in one over laps.
    const double last = first_finish_ + (by_time ? -seconds_beyond_time() : race ? spare_time : 0);
    // The clock stands still until the green light.
    const double time_left = last - std::max(time, start_);
    Moment moment{.time = time,
                  .time_left = by_time ? time_left : std::max(0.0, time_left),
                  .kind = plan_.kind,
                  .laps = plan_.laps,
                  .by_time = by_time,
                  .laps_after_zero = plan_.laps_after_zero,
                  .standing_start = plan_.standing_start,
                  .is_time_trial = plan_.time_trial,
                  .until_start = std::max(0.0, start_ - time),
                  .started_at = start_,
                  .has_started = time >= start_,
                  .is_over = time >= first_finish_,
                  .flag = flag_at(time),
                  .player = plan_.player()};
    const std::vector<int> places = positions(time);
    for (std::size_t car = 0; car < cars_.size(); ++car) {
        moment.cars.push_back(state_of(cars_[car], time));
        moment.cars.back().position = places[car];
    }
    // Stints count from 1, so a `team_mates_stint` of 0 never matches.
    const int stint = moment.cars[static_cast<std::size_t>(moment.player)].pit_stops + 1;
    moment.team_mate_drives = stint == plan_.team_mates_stint;
    // After the positions are set, since `leave` moves the others up.
    for (const Plan::Crash& crash : plan_.crashes)
        if (!crash.stands && time > time_of(crash) + until_taken_away)
            moment.leave(static_cast<std::size_t>(crash.car));
    return moment;
}

void Drive::note_laps(std::size_t index) {
    using enum Happening::What;
    const Car& car = cars_[index];
    const int number = static_cast<int>(index);
    for (std::size_t i = 1; i <= car.last; ++i) {
        const Lap& driven = car.laps[i];
        // Only timed laps that are done before the drive ends.
        if (!driven.is_timed() || driven.end() > end_) continue;
        const int lap_number = driven.completed + 1;
        double from = driven.clock_start();
        for (int sector = 0; sector < 3; ++sector) {
            const double end = sector == 2 ? driven.end() : driven.time_at(sector_end(sector));
            // Each time is rounded by itself: three sectors of 30.0004 s give 90000 ms together,
            // their lap 90001.
            happenings_.push_back({.what = Happening::What::sector,
                                   .at = end,
                                   .car = number,
                                   .lap = lap_number,
                                   .sector = sector + 1,
                                   .time_ms = milliseconds(end - from)});
            from = end;
        }
        happenings_.push_back({.what = Happening::What::lap,
                               .at = driven.end(),
                               .car = number,
                               .lap = lap_number,
                               .time_ms = milliseconds(driven.duration())});
        // The stop comes before the end of its lap but is added after it; `note_happenings` sorts
        // later.
        if (std::ranges::binary_search(car.stops, lap_number))
            happenings_.push_back(
                {.what = pit_stop, .at = driven.time_at(pit_box()), .car = number, .lap = lap_number});
    }
}

// Compares the order every 0.25 s, so a pass is noted up to that much late, and one undone between
// two looks is not seen.
void Drive::note_passes() {
    constexpr double step = 0.25;
    std::vector<int> before = positions(start_);
    for (double time = start_ + step; time < first_finish_; time += step) {
        const std::vector<int> now = positions(time);
        if (now == before) continue;
        // One happening for each pair that has changed places: from third to first makes two, both
        // with position 1.
        for (std::size_t car = 0; car < now.size(); ++car)
            for (std::size_t other = 0; other < now.size(); ++other)
                if (before[car] > before[other] && now[car] < now[other])
                    happenings_.push_back({.what = Happening::What::pass,
                                           .at = time,
                                           .car = static_cast<int>(car),
                                           .passed_car = static_cast<int>(other),
                                           .position = now[car]});
        before = now;
    }
}

// The happenings are in their order by now.
void Drive::note_best_laps() {
    std::vector<Happening> all;
    std::optional<int> best;
    for (const Happening& happening : happenings_) {
        all.push_back(happening);
        // Without a best so far the lap is compared with its own time plus 1, so the first one
        // counts. An equal time does not.
        if (happening.what != Happening::What::lap
            || *happening.time_ms >= best.value_or(*happening.time_ms + 1))
            continue;
        best = happening.time_ms;
        all.push_back(happening);
        all.back().what = Happening::What::best_lap;
    }
    happenings_ = std::move(all);
}

void Drive::note_happenings() {
    const auto flag = [&](double at, TrackFlag shown) {
        happenings_.push_back({.what = Happening::What::flag, .at = at, .flag = shown});
    };
    for (std::size_t car = 0; car < cars_.size(); ++car) note_laps(car);
    flag(start_, TrackFlag::green);
    flag(start_ + 10, TrackFlag::none);
    if (plan_.kind == Kind::race) {
        note_passes();
        // The yellow flag comes 2.4 flying laps after the start, which a shorter race would not
        // reach.
        if (plan_.laps >= 3) {
            const double accident = start_ + 2.4 * speed_profiles().flying.duration();
            flag(accident, TrackFlag::yellow);
            flag(accident + 15, TrackFlag::none);
        }
        for (const Plan::Crash& crash : plan_.crashes)
            happenings_.push_back(
                {.what = Happening::What::accident, .at = time_of(crash), .car = crash.car});
    }
    flag(first_finish_, TrackFlag::chequered);
    // Stable, so that at the same moment a third sector stays before its lap.
    std::ranges::stable_sort(happenings_, {}, &Happening::at);
    // Must follow the sorting, on which `flag_at` relies.
    std::ranges::copy_if(happenings_, std::back_inserter(flags_),
                         [](const Happening& happening) { return happening.flag.has_value(); });
    note_best_laps();
}

void Moment::leave(std::size_t car) {
    // Leaving a second time, or with an index beyond the field, changes nothing; otherwise the
    // others would move up twice.
    if (car >= cars.size() || std::exchange(cars[car].has_left, true)) return;
    // When the fifth of 20 leaves, 6 to 20 become 5 to 19 and it gets 20, so each position is
    // still held once.
    const int position = cars[car].position;
    for (CarState& other : cars)
        if (other.position > position) --other.position;
    cars[car].position = static_cast<int>(cars.size());
}

// Goes towards what the rain leaves and stops there. From dry it takes 100 s in a steady rain of
// any strength; from 2 back to 0 it takes 250 s.
double water_after(double seconds, double water, double rain) {
    constexpr double wetting = 0.01, drying = 0.008;  // 1/s
    return rain > water ? std::min(water + wetting * rain * seconds, rain)
                        : std::max(water - drying * seconds, rain);
}

// Adds to the values that are there, so once per moment; `at` gives each new moment without it.
void Moment::fit_wets() {
    constexpr double cooler = 25, higher_psi = 3.5;
    choices.wets = 1;
    CarState& car = cars[static_cast<std::size_t>(player)];
    for (double& temperature : car.tyre_temp) temperature -= cooler;
    for (double& pressure : car.tyre_pressure) pressure += higher_psi;
}

Moment Moment::with_z_down() const {
    Moment turned = *this;
    for (CarState& car : turned.cars) {
        car.coordinates[2] *= -1;
        car.velocity[2] *= -1;
        // Turning z over keeps the sine and negates the cosine, which is π - d: heading along z
        // (0) becomes π. Wrapped again, as -π/2 would give 3π/2.
        car.direction = std::remainder(std::numbers::pi - car.direction, 2 * std::numbers::pi);
    }
    return turned;
}

}
