#include "drive.h"

#include "circuit.h"
#include "speed_profile.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <numbers>
#include <random>

namespace simulator {
namespace {

constexpr double g = 9.81;

double sector_end(int sector) { return spa().length() * (sector + 1) / 3; }

int milliseconds(double seconds) { return static_cast<int>(std::lround(seconds * 1000)); }

Place place_in_pit(double metres, double speed) {
    constexpr double to_speed_limit = 20;
    if (speed == 0) return Place::box;
    if (metres >= pit_entry && metres < pit_entry + to_speed_limit) return Place::pit_entry;
    if (metres < pit_exit && metres >= pit_exit - to_speed_limit) return Place::pit_exit;
    return Place::pit_lane;
}

void fill_place(CarState& car) {
    const Circuit::Point point = spa().at(car.metres);
    car.coordinates = {point.x, point.y, point.z};
    car.direction = std::remainder(point.direction, 2 * std::numbers::pi);
    car.velocity = {std::sin(point.direction) * car.speed, 0, std::cos(point.direction) * car.speed};
    car.to_right = car.speed * car.speed * point.curvature;
    car.wheel_angle = wheel_angle(point.curvature);
}

void fill_pedals(CarState& car) {
    const double wanted = car.forward + drag(car.speed);
    car.throttle = std::clamp(wanted / best_acceleration(car.speed), 0.0, 1.0);
    car.brake = std::clamp(-wanted / best_braking(car.speed), 0.0, 1.0);
    if (car.place == Place::box) car.throttle = car.brake = 0;
    car.gear = gear_for(car.speed);
}

void fill_controls(CarState& car, const Controls& controls) {
    car.throttle = controls.throttle;
    car.brake = controls.brake;
    car.gear = controls.gear;
    car.coordinates[0] += std::cos(car.direction) * controls.to_right;
    car.coordinates[2] -= std::sin(car.direction) * controls.to_right;
}

void fill_tyres(CarState& car) {
    const double warmth = 1 - std::exp(-car.laps_in_stint / 0.6);
    const double load = car.to_right / g;  // a right turn leans on the wheels to the left
    for (std::size_t wheel = 0; wheel < 4; ++wheel) {
        const double outside = wheel % 2 == 0 ? load : -load;
        car.tyre_temp[wheel] = 60 + 25 * warmth + 2 * outside;
        car.tyre_pressure[wheel] = 24.4 + 2.6 * warmth;
        car.brake_temp[wheel] = (wheel < 2 ? 380 : 320) + 150 * car.brake;
    }
    car.tyre_wear = 0.008 * car.laps_in_stint;
}

}

Driver driver_of(int car) {
    constexpr std::array first{"Aino",  "Bruno", "Chloé",   "Dario", "Elif",  "Finn", "Greta",
                               "Hugo",  "Inês",  "Jonas",   "Kaja",  "Luca",  "Mila", "Noah",
                               "Oskar", "Petra", "Quentin", "Rosa",  "Søren", "Tomás"};
    constexpr std::array last{"Almeida", "Bergström", "Castelli", "Dubois",  "Eriksen", "Fontana", "García",
                              "Huber",   "Ivanova",   "Jansen",   "Keller",  "Laurent", "Müller",  "Novák",
                              "Olsen",   "Petrov",    "Quadri",   "Richter", "Santos",  "Takala"};
    const auto i = static_cast<std::size_t>(car);
    return {first[i % first.size()], last[(i + i / first.size()) % last.size()], 7 + 3 * car};
}

double Drive::Lap::time_at(double metres) const { return start + pace * profile->time_at(metres); }
double Drive::Lap::duration() const { return pace * profile->duration(); }
double Drive::Lap::end() const { return start + duration(); }

Drive::Drive(const Plan& plan) : plan_(plan), cars_(static_cast<std::size_t>(plan.cars)) {
    start_ = plan.kind == Kind::race ? plan.until_green : 3;
    for (std::size_t car = 0; car < cars_.size(); ++car) plan_laps(car);
    finish_race();
    note_happenings();
}

// Every fourth car stops once, in the middle. In a race that outlasts the tank all do, again and again.
std::vector<std::size_t> Drive::stops_of(std::size_t car) const {
    constexpr std::size_t laps_on_a_tank = 40, stint = 30;
    const auto laps = static_cast<std::size_t>(plan_.laps);
    if (plan_.kind != Kind::race || laps < 3) return {};
    if (laps <= laps_on_a_tank)
        return car % 4 == 0 ? std::vector{laps / 2 + car / 4 % 2} : std::vector<std::size_t>();
    std::vector<std::size_t> stops;
    for (std::size_t lap = stint - car % 4; lap < laps; lap += stint) stops.push_back(lap);
    return stops;
}

void Drive::plan_laps(std::size_t index) {
    const SpeedProfiles& profiles = speed_profiles();
    const bool race = plan_.kind == Kind::race;
    // Every third pair starts the wrong way round: the faster car has to pass.
    const bool swapped = race && index / 2 % 3 == 2 && (index ^ 1) < cars_.size();
    const auto place = static_cast<double>(swapped ? index ^ 1 : index);
    Car& car = cars_[index];
    const auto laps = static_cast<std::size_t>(plan_.laps);
    car.stops = stops_of(index);

    std::mt19937 random(plan_.seed * 1000 + static_cast<std::uint32_t>(index));
    const double crosses_line = start_ + place * (race ? 0.7 : 5);
    std::optional<Player> driver;
    if (plan_.habits && static_cast<int>(index) == player()) driver.emplace(*plan_.habits, plan_.seed);
    const auto flying = [&](std::size_t lap) {
        if (!driver) return &profiles.flying;
        driven_.push_back(
            std::make_shared<const SpeedProfile>(driver->drive(static_cast<int>(lap), passes_)));
        return driven_.back().get();
    };
    const SpeedProfile* to_the_line = flying(0);
    car.laps.push_back({to_the_line, crosses_line - to_the_line->duration(), 1});
    constexpr std::size_t after_the_end = 2;
    for (std::size_t lap = 1; lap <= laps + after_the_end; ++lap) {
        const double noise = (static_cast<double>(random()) / std::mt19937::max() * 2 - 1) * 0.003;
        const bool comes_in = std::ranges::binary_search(car.stops, lap);
        const bool comes_out = std::ranges::binary_search(car.stops, lap - 1);
        const SpeedProfile* profile = comes_in ? &profiles.into_pit : comes_out ? &profiles.out : flying(lap);
        const double pace = driver ? 1 : 1 + 0.002 * static_cast<double>(index) + noise;
        const Lap& before = car.laps.back();
        const bool was_best =
            lap > 1
            && (before.best_before == 0 || before.duration() < car.laps[before.best_before].duration());
        car.laps.push_back({profile, before.end(), pace, was_best ? lap - 1 : before.best_before});
    }
}

// In a race the first one ends it for all: they finish when they next come to the line.
void Drive::finish_race() {
    const auto last_lap = static_cast<std::size_t>(plan_.laps);
    first_finish_ = cars_[0].laps[last_lap].end();
    for (const Car& car : cars_) first_finish_ = std::min(first_finish_, car.laps[last_lap].end());
    for (Car& car : cars_) {
        const auto lap =
            std::ranges::find_if(car.laps, [&](const Lap& each) { return each.end() >= first_finish_; });
        car.finished_laps =
            plan_.kind == Kind::race ? static_cast<std::size_t>(lap - car.laps.begin()) : last_lap;
        car.finish = car.laps[car.finished_laps].end();
        end_ = std::max(end_, car.finish + 5);
    }
    if (plan_.kind != Kind::race) first_finish_ = end_ - 5;
}

CarState Drive::state_of(const Car& car, double time) const {
    const auto next = std::ranges::upper_bound(car.laps, time, {}, &Lap::end);
    const auto lap = next == car.laps.end() ? next - 1 : next;
    const auto index = static_cast<std::size_t>(lap - car.laps.begin());
    const SpeedProfile::At at = lap->profile->at(std::max(0.0, time - lap->start) / lap->pace);
    CarState state{.completed_laps = static_cast<int>(index) - 1,
                   .metres = at.metres,
                   .lap_fraction = at.metres / spa().length(),
                   .has_finished = time >= car.finish,
                   .lap_time = time - lap->start,
                   .speed = at.speed / lap->pace,
                   .forward = at.acceleration / (lap->pace * lap->pace)};
    while (state.sector < 2 && state.metres >= sector_end(state.sector)) ++state.sector;

    const bool comes_in = std::ranges::binary_search(car.stops, index);
    const bool comes_out = index > 0 && std::ranges::binary_search(car.stops, index - 1);
    if ((comes_in && at.metres >= pit_entry) || (comes_out && at.metres < pit_exit))
        state.place = place_in_pit(at.metres, at.speed);
    const auto stops =
        static_cast<std::size_t>(std::ranges::lower_bound(car.stops, index) - car.stops.begin())
        + (comes_in && time >= lap->time_at(pit_box));
    state.pit_stops = static_cast<int>(stops);

    const double driven = state.completed_laps + state.lap_fraction;
    state.laps_in_stint =
        stops > 0 ? std::max(0.0, driven - static_cast<double>(car.stops[stops - 1])) : driven + 1;
    constexpr double fuel_per_lap = 2.9, spare_laps = 1.5;
    const double stint_end = stops < car.stops.size() ? static_cast<double>(car.stops[stops]) : plan_.laps;
    state.fuel = std::max(0.5, fuel_per_lap * (stint_end + spare_laps - driven));

    fill_place(state);
    if (const std::vector<Controls>& controls = lap->profile->controls; controls.empty())
        fill_pedals(state);
    else
        fill_controls(state, controls[std::min(static_cast<std::size_t>(at.metres), controls.size() - 1)]);
    state.rpm = rpm_in(state.gear, state.speed);
    fill_tyres(state);
    fill_times(state, car, index);
    return state;
}

void Drive::fill_times(CarState& state, const Car& car, std::size_t lap) {
    const auto sector_time = [&](std::size_t of_lap, int sector) {
        const Lap& driven = car.laps[of_lap];
        const double from = sector == 0 ? driven.start : driven.time_at(sector_end(sector - 1));
        return (sector == 2 ? driven.end() : driven.time_at(sector_end(sector))) - from;
    };
    if (lap >= 2) state.last_lap = car.laps[lap - 1].duration();
    if (const std::size_t best = car.laps[lap].best_before; best > 0) {
        const Lap& driven = car.laps[best];
        state.best_lap = driven.duration();
        state.to_best = state.lap_time - (driven.time_at(state.metres) - driven.start);
    }
    if (lap >= 2)
        for (int sector = 0; sector < 3; ++sector)
            state.last_lap_sectors[static_cast<std::size_t>(sector)] = sector_time(lap - 1, sector);
    if (lap >= 1 && state.sector > 0) state.last_sector = sector_time(lap, state.sector - 1);
    if (lap >= 2 && state.sector == 0) state.last_sector = sector_time(lap - 1, 2);
}

// Race: who has come farthest, and of those who have finished, who did so first. Otherwise: the best lap.
std::vector<int> Drive::positions(double time) const {
    const auto merit = [&](const Car& car) {
        if (plan_.kind != Kind::race) {
            double best = std::numeric_limits<double>::max();
            for (std::size_t lap = 1; lap <= car.finished_laps && car.laps[lap].end() <= time; ++lap)
                best = std::min(best, car.laps[lap].end() - car.laps[lap].start);
            return std::pair(best, 0.0);
        }
        if (time >= car.finish) return std::pair(-static_cast<double>(car.finished_laps), car.finish);
        const auto lap = std::ranges::upper_bound(car.laps, time, {}, &Lap::end);
        const double metres = lap->profile->at(std::max(0.0, time - lap->start) / lap->pace).metres;
        return std::pair(-static_cast<double>(lap - car.laps.begin() - 1) - metres / spa().length(), 0.0);
    };
    std::vector<std::pair<std::pair<double, double>, std::size_t>> order;
    for (std::size_t car = 0; car < cars_.size(); ++car) order.emplace_back(merit(cars_[car]), car);
    std::ranges::sort(order);
    std::vector<int> positions(cars_.size());
    for (std::size_t place = 0; place < order.size(); ++place)
        positions[order[place].second] = static_cast<int>(place) + 1;
    return positions;
}

TrackFlag Drive::flag_at(double time) const {
    TrackFlag flag = TrackFlag::none;
    for (const Happening& change : flags_)
        if (change.at <= time) flag = *change.flag;
    return flag;
}

Moment Drive::at(double time) const {
    constexpr double spare_time = 300;  // of a race over laps
    const double last = plan_.kind == Kind::race ? first_finish_ + spare_time : first_finish_;
    Moment moment{.time = time,
                  .time_left = std::max(0.0, last - std::max(time, start_)),
                  .kind = plan_.kind,
                  .laps = plan_.laps,
                  .until_start = std::max(0.0, start_ - time),
                  .has_started = time >= start_,
                  .is_over = time >= first_finish_,
                  .flag = flag_at(time),
                  .player = player()};
    const std::vector<int> places = positions(time);
    for (std::size_t car = 0; car < cars_.size(); ++car) {
        moment.cars.push_back(state_of(cars_[car], time));
        moment.cars.back().position = places[car];
    }
    return moment;
}

void Drive::note_laps(std::size_t index) {
    using enum Happening::What;
    const Car& car = cars_[index];
    const int number = static_cast<int>(index);
    for (std::size_t lap = 1; lap <= car.finished_laps; ++lap) {
        const Lap& driven = car.laps[lap];
        double from = driven.start;
        for (int sector = 0; sector < 3; ++sector) {
            const double end = sector == 2 ? driven.end() : driven.time_at(sector_end(sector));
            happenings_.push_back({.what = Happening::What::sector,
                                   .at = end,
                                   .car = number,
                                   .lap = static_cast<int>(lap),
                                   .sector = sector + 1,
                                   .time_ms = milliseconds(end - from)});
            from = end;
        }
        happenings_.push_back({.what = Happening::What::lap,
                               .at = driven.end(),
                               .car = number,
                               .lap = static_cast<int>(lap),
                               .time_ms = milliseconds(driven.end() - driven.start)});
        if (std::ranges::binary_search(car.stops, lap))
            happenings_.push_back({.what = pit_stop,
                                   .at = driven.time_at(pit_box),
                                   .car = number,
                                   .lap = static_cast<int>(lap)});
    }
}

void Drive::note_passes() {
    constexpr double step = 0.25;
    std::vector<int> before = positions(start_);
    for (double time = start_ + step; time < first_finish_; time += step) {
        const std::vector<int> now = positions(time);
        if (now == before) continue;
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
        if (plan_.laps >= 3) {
            const double accident = start_ + 2.4 * speed_profiles().flying.duration();
            flag(accident, TrackFlag::yellow);
            flag(accident + 15, TrackFlag::none);
        }
    }
    flag(first_finish_, TrackFlag::chequered);
    std::ranges::stable_sort(happenings_, {}, &Happening::at);
    std::ranges::copy_if(happenings_, std::back_inserter(flags_),
                         [](const Happening& happening) { return happening.flag.has_value(); });
    note_best_laps();
}

Moment Moment::with_z_down() const {
    Moment turned = *this;
    for (CarState& car : turned.cars) {
        car.coordinates[2] *= -1;
        car.velocity[2] *= -1;
        car.direction = std::remainder(std::numbers::pi - car.direction, 2 * std::numbers::pi);
    }
    return turned;
}

}
