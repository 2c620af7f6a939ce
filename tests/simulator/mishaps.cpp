/*
 * Lays mishaps over a finished drive without driving it again. Spins and garage visits become
 * stretches in time order, each built from the car as the earlier ones left it, and from then on
 * the player's car is read from the plan at a shifted time, with its lap times and counts
 * corrected. A moment is thus made in layers: the plan, the player's own car, new positions in a
 * race, and last the mishaps that merely set a value.
 */
#include "mishaps.h"

#include "circuit.h"
#include "speed_profile.h"

#include <algorithm>
#include <array>
#include <cmath>

namespace simulator {
namespace {

// The constructor does not refuse a kind that is missing here: it would have no effect. A new kind
// needs its name here and a branch in `at`, or in `is_way_of_its_own`.
constexpr std::array<std::string_view, 8> known{"spin",    "garage", "off",  "cut",
                                                "penalty", "damage", "heat", "puncture"};

bool is_way_of_its_own(const Mishap& mishap) { return mishap.what == "spin" || mishap.what == "garage"; }

}

bool Mishaps::knows(std::string_view what) { return std::ranges::find(known, what) != known.end(); }

Mishaps::Mishaps(const Drive& drive, std::vector<Mishap> mishaps)
    : drive_(drive), mishaps_(std::move(mishaps)) {
    // Both loops over time rely on this order: `own_car` takes the last stretch that has begun,
    // and `at` stops at the first mishap still to come.
    std::ranges::sort(mishaps_, {}, &Mishap::at);
    for (const Mishap& mishap : mishaps_) {
        if (!is_way_of_its_own(mishap)) continue;
        const Stretch* last = stretches_.empty() ? nullptr : &stretches_.back();
        // Where in the plan he is when it happens. After a spin of 10 s at 100 he goes on at 110
        // from 100 in the plan, so a second one at 200 finds him at 100 + 200 - 110 = 190.
        const double planned_at = last ? last->goes_on_at + mishap.at - last->until : mishap.at;
        Stretch stretch{.from = mishap.at,
                        .until = mishap.at + mishap.value,
                        .goes_on_at = planned_at,
                        .in_garage = mishap.what == "garage",
                        .before = own_car(mishap.at)};
        stretch.sector = stretch.before.sector;
        if (stretch.in_garage) {
            // The plan has its own time for leaving the garage, so he takes that up again and
            // skips the driving before it. The laps and lines in between are kept, to be taken off
            // his counts later.
            stretch.goes_on_at = goes_out_after(planned_at);
            const CarState there = planned(stretch.goes_on_at);
            const CarState here = planned(planned_at);
            stretch.laps_left_out = there.completed_laps - here.completed_laps;
            stretch.lines_left_out = there.lines_crossed - here.lines_crossed;
        }
        stretches_.push_back(stretch);
    }
}

CarState Mishaps::planned(double time) const {
    const Moment moment = drive_.at(time);
    return moment.cars[static_cast<std::size_t>(moment.player)];
}

// In steps of half a second: first to the next stay in the garage, then to its end. If he is in
// there already, it is the end of that stay. Without another stay it runs to the end of the drive.
double Mishaps::goes_out_after(double time) const {
    constexpr double step = 0.5;
    const auto is_in_garage = [&](double at) { return planned(at).stage == Stage::garage; };
    while (time < drive_.end() && !is_in_garage(time)) time += step;
    while (time < drive_.end() && is_in_garage(time)) time += step;
    return time;
}

// The car while it stands, made from its state at the start of the stretch. The lap time runs on.
void Mishaps::stand(CarState& car, const Stretch& stretch, double time) {
    constexpr double g = 9.81, spins_for = 1.2;
    car = stretch.before;
    const double passed = time - stretch.from;
    car.lap_time += passed;
    if (stretch.in_garage) {
        car.stage = Stage::garage;
        car.place = Place::box;
        car.metres = garage_box;
        car.lap_fraction = garage_box / circuit().length();
        const Circuit::Point box = circuit().at(garage_box);
        car.coordinates = {box.x, box.y, box.z};
        car.sector = 0;
        car.laps_in_stint = 0;
    }
    // The share of the speed that a spin has left, gone after 1.2 s: 0.75 at 0.3 s, 0.25 at 0.9 s.
    // The push to the side changes its direction at half. In the garage it is 0 from the start.
    const double left = stretch.in_garage ? 0 : std::max(1 - passed / spins_for, 0.0);
    car.speed *= left;
    for (double& part : car.velocity) part *= left;
    car.forward = left > 0 ? -1.2 * g : 0;
    car.to_right = left > 0.5 ? 1.5 * g : left > 0 ? -1.5 * g : 0;
    car.throttle = 0;
    car.brake = stretch.in_garage ? 0 : 1;
    car.gear = 1;
    car.rpm = 1500;
    car.tc_works = car.abs_works = false;
}

CarState Mishaps::own_car(double time) const {
    const Stretch* last = nullptr;
    for (const Stretch& stretch : stretches_)
        if (time >= stretch.from) last = &stretch;
    if (!last) return planned(time);
    CarState car;
    if (time < last->until) {
        stand(car, *last, time);
        return car;
    }
    // Behind the stretch the plan goes on, late by all that he stood. What follows puts the lost
    // time and the skipped laps into the planned values, stretch by stretch.
    car = planned(last->goes_on_at + time - last->until);
    for (const Stretch& stretch : stretches_) {
        if (&stretch > last) break;
        car.completed_laps -= stretch.laps_left_out;
        car.lines_crossed -= stretch.lines_left_out;
        const CarState& before = stretch.before;
        // Tells which times hold the loss: with 0 the lap under way, with 1 the one just
        // completed, and later neither. On the lap of the mishap the last and best laps stay as
        // they were before it.
        const int laps_since = car.completed_laps - before.completed_laps;
        if (laps_since == 0) car.last_lap = before.last_lap;
        if (laps_since == 0) car.best_lap = before.best_lap;
        if (stretch.in_garage) continue;
        const double lost = stretch.until - stretch.from;
        const auto sector = static_cast<std::size_t>(stretch.sector);
        if (laps_since == 0) {
            car.lap_time += lost;
            if (car.to_best) *car.to_best += lost;
            if (car.sector > stretch.sector) car.lap_sectors[sector] += lost;
            // The last sector has the loss only right after the sector of the spin, but a split
            // counts from the line, so each later one has it.
            if (car.sector == stretch.sector + 1 && car.last_sector) *car.last_sector += lost;
            if (car.sector > stretch.sector && car.last_split) *car.last_split += lost;
        } else if (laps_since == 1) {
            if (car.last_lap) *car.last_lap += lost;
            if (car.last_round) *car.last_round += lost;
            // The plan may have made this lap his best, without the loss.
            if (before.best_lap) car.best_lap = before.best_lap;
            car.last_lap_sectors[sector] += lost;
            if (car.sector == 0 && stretch.sector == 2 && car.last_sector) *car.last_sector += lost;
            if (car.sector == 0 && car.last_split) *car.last_split += lost;
        }
        if (before.completed_laps == 0 && car.first_lap_end) *car.first_lap_end += lost;
        car.finish_time += lost;
    }
    return car;
}

// Who has come farthest, or was home first
void Mishaps::place(Moment& moment) const {
    // The lowest comes first. Home after 5 laps at 430 s is (-5000000, 430), ahead of 4 laps at
    // 425 s, and both are ahead of a car still under way with 4.5 laps, which is (0, -4.5).
    const auto merit = [](const CarState& car) {
        return car.has_finished ? std::pair(-1e6 * car.completed_laps, car.finish_time)
                                : std::pair(0.0, -car.completed_laps - car.lap_fraction);
    };
    std::vector<CarState*> order;
    for (CarState& car : moment.cars) order.push_back(&car);
    std::ranges::stable_sort(order, {}, [&](const CarState* car) { return merit(*car); });
    for (std::size_t place = 0; place < order.size(); ++place)
        order[place]->position = static_cast<int>(place) + 1;
}

Moment Mishaps::at(double time) const {
    Moment moment = drive_.at(time);
    CarState& car = moment.cars[static_cast<std::size_t>(moment.player)];
    if (!stretches_.empty() && time >= stretches_.front().from) {
        // `own_car` brings the position from another time of the plan. Outside a race the one of
        // this moment stays; in a race all are placed anew, as his loss moves others up.
        const int position = car.position;
        car = own_car(time);
        car.position = position;
        if (moment.kind == Kind::race) place(moment);
    }
    for (const Mishap& mishap : mishaps_) {
        if (time < mishap.at) break;
        const bool lasts = time < mishap.at + mishap.value;
        if (mishap.what == "off") car.is_off_road = lasts;
        // The lap stays lost until he crosses the next line. Both counts are his own, not the
        // plan's, and a lap that the plan had lost already remains so.
        if (mishap.what == "cut") car.lap_is_lost |= own_car(mishap.at).lines_crossed == car.lines_crossed;
        if (mishap.what == "penalty") car.penalty = static_cast<Penalty>(static_cast<int>(mishap.value));
        if (mishap.what == "damage") car.front_damage = mishap.value;
        if (mishap.what == "heat") car.water_temp = mishap.value;
        if (mishap.what == "puncture") car.tyre_pressure[0] = 4;
    }
    return moment;
}

}
