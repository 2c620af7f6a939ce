/*
 * Lays out beforehand every lap a car drives in a session, as a chain in which each lap starts
 * when the one before ends. plan_car() is the way in: it takes the laps up to the line from the
 * grid, from the runs out of the garage or from a flying approach, then adds the laps of the plan
 * with their stops and crashes. A Grid is built first, since it settles when the race goes green
 * for all cars. count_laps() comes last, because its numbers depend on the finished chain. Time 0
 * is the session's begin, so a first lap may start before it.
 */
#include "lap_plan.h"

#include "circuit.h"
#include "drive.h"

#include <array>
#include <cmath>
#include <functional>
#include <random>

namespace simulator {
namespace {

// In metres from the line at the lap's begin: the first place stands 12 m before the lap's end,
// the fourth 36 m.
double slot_of(int place) { return circuit().length() - 12 - 8 * place; }

using Profile = std::shared_ptr<const SpeedProfile>;

// The pointer has no owner and frees nothing, so a profile that goes away earlier would leave it
// dangling.
Profile usual(const SpeedProfile& profile) {  // lives as long as the program
    return {std::shared_ptr<const SpeedProfile>(), &profile};
}

// Works on a copy, so that the profile shared by other laps keeps its own stop.
Profile standing(SpeedProfile profile, double seconds) {
    profile.stop_length = seconds;
    return std::make_shared<const SpeedProfile>(std::move(profile));
}

// Fills in what each lap knows of those before it. The list must not be empty, and the caller sets
// the first lap's own numbers.
void count_laps(std::vector<Lap>& laps, const Plan& plan) {
    const bool is_race = plan.kind == Kind::race;
    const auto is_held_up = [&](const Lap& lap) {
        return plan.safety_car && lap.end() > plan.safety_car->from
               && lap.start < plan.safety_car->planned(plan.safety_car->until);
    };
    for (std::size_t i = 1; i < laps.size(); ++i) {
        const Lap& before = laps[i - 1];
        Lap& lap = laps[i];
        // Until a timed lap comes the count stays at -1; that lap itself gets 0, and only the laps
        // after it count up.
        const bool first = before.completed < 0, timed = before.is_timed() && !first;
        lap.completed = first ? (lap.is_timed() ? 0 : -1) : before.completed + timed;
        lap.lines_crossed = is_race ? std::max(lap.completed, 0) : before.lines_crossed + 1;
        lap.since_garage = before.stop == Stage::garage ? !before.ends_in_lane : before.since_garage + 1;
        // last and the best laps are indices into laps, where 0 means none yet. On equal times the
        // earlier lap stays the best.
        lap.last = timed ? i - 1 : before.last;
        const auto better = [&](std::size_t best) {
            return best == 0 || before.duration() < laps[best].duration() ? i - 1 : best;
        };
        const bool may_be_best = timed && !is_held_up(before);
        lap.best = may_be_best ? better(before.best) : before.best;
        lap.best_but_first =
            may_be_best && before.completed > 0 ? better(before.best_but_first) : before.best_but_first;
    }
    // Runs backwards, as each lap needs the number of its successor: 0 if that one is timed, else
    // one more than it has.
    for (std::size_t i = laps.size() - 1; i > 0; --i)
        laps[i - 1].until_timed = laps[i].is_timed() ? 0 : laps[i].until_timed + 1;
}

// Every fourth car stops once, in the middle. In a race that outlasts the tank all do, again and again.
std::vector<int> stops_of(const Plan& plan, int car) {
    // The laps come in ascending order, which the binary search in plan_car() needs. In a race of
    // 20 laps car 0 stops in lap 10 and car 4 in lap 11. In one of 70 laps the long stint holds,
    // and car 1 stops in laps 29 and 59. A repaired car stops in lap 1 only, whatever else is
    // planned.
    constexpr int laps_on_a_tank = 40, long_stint = 30;
    if (plan.kind != Kind::race || plan.laps < 3) return {};
    if (std::ranges::count(plan.repaired, car) > 0) return {1};
    if (!plan.has_stops) return {};
    if (plan.stint == 0 && plan.laps <= laps_on_a_tank)
        return car % 4 == 0 ? std::vector{plan.laps / 2 + car / 4 % 2} : std::vector<int>();
    const int stint = plan.stint > 0 ? plan.stint : long_stint;
    std::vector<int> stops;
    for (int lap = std::max(stint - car % 4, 1); lap < plan.laps; lap += stint) stops.push_back(lap);
    return stops;
}

Profile with_standstill(double at, double seconds) {
    const SpeedLimit free = [](double) { return top_speed; };
    // The limit is zero at exactly one position, so the caller rounds down to a whole metre. The
    // stop is in the middle one of three laps, which lets the car cross the line at speed on both
    // sides.
    const SpeedLimit stops = [=](double metres) { return metres == at ? 0 : top_speed; };
    return standing(drive_laps(std::array{free, stops, free})[1], seconds);
}

const Plan::Crash* crash_on(const Plan& plan, int car, int lap) {
    const auto found = std::ranges::find_if(plan.crashes, [&](const Plan::Crash& crash) {
        // The whole part of crash.laps is the number of laps done before it: 2.5 means halfway
        // round lap 3.
        return crash.car == car && static_cast<int>(crash.laps) == lap - 1;
    });
    return found == plan.crashes.end() ? nullptr : &*found;
}

// Out of the garage and back into it, once for each run.
std::vector<Lap> laps_of_runs(const Plan& plan, int car, const std::function<Profile()>& flying,
                              const std::function<double()>& pace, const SpeedProfiles& profiles) {
    constexpr double first_leaves = 5, between_runs = 30;  // s
    const double next_leaves = plan.habits ? 7 : 2;        // a driver who practises has the road to himself
    const double easy = plan.habits ? 1.1 : 1;             // nobody hurries home
    std::vector<Lap> laps;
    // The first lap starts early enough for the car to reach its stop at time 0. With the garage
    // before the line this lap also brings the car in, and an out lap must follow; behind the line
    // it also leads out, and an in lap must come before the next one.
    const auto stand = [&](double seconds) {
        const SpeedProfile& way = plan.garage_before_line ? profiles.into_pit : profiles.through_garage;
        laps.push_back({.profile = standing(way, seconds),
                        .start = laps.empty() ? -easy * way.time_at(*way.stop) : laps.back().end(),
                        .pace = easy,
                        .stage = Stage::out_lap,
                        .stop = Stage::garage,
                        .begins_in_lane = !plan.garage_before_line,
                        .ends_in_lane = plan.garage_before_line});
    };
    // The reference is good only until the next lap is added, as the vector may move.
    const auto drive = [&](Profile profile, Stage stage) -> Lap& {
        return laps.emplace_back(
            Lap{.profile = std::move(profile), .start = laps.back().end(), .stage = stage});
    };
    stand(first_leaves + next_leaves * car);
    laps[0].green = 0;  // its clock runs from the session's begin
    for (std::size_t run = 0; run < plan.runs.size(); ++run) {
        if (plan.garage_before_line) {
            Lap& out = drive(usual(profiles.out), Stage::out_lap);
            out.begins_in_lane = true;
            out.pace = easy;
        }
        for (int lap = 0; lap < plan.runs[run]; ++lap) drive(flying(), Stage::lap).pace = pace();
        if (!plan.garage_before_line) {
            Lap& in = drive(usual(profiles.into_lane), Stage::in_lap);
            in.ends_in_lane = true;
            in.pace = easy;
        }
        stand(run + 1 < plan.runs.size() ? between_runs : stands_for_good);
    }
    return laps;
}

}

Stage Lap::stage_at(double time) const {
    if (!stop) return stage;
    // One lap can pass through three stages: the way to the stop, the stop and the rest. Pace
    // stretches the standing time too, so 10 s at a pace of 1.1 last 11 s.
    const double arrival = start + pace * profile->time[static_cast<std::size_t>(*profile->stop)];
    if (time < arrival) return stop == Stage::garage ? Stage::in_lap : Stage::formation;
    return time <= arrival + pace * profile->stop_length ? *stop : stage;
}

// Behind the formation lap the race begins on the move, or the field comes to stand on the grid once more.
Grid::Grid(const Plan& plan)
    : formation_lap_(plan.formation_lap && plan.kind == Kind::race),
      standing_start_(plan.standing_start),
      green_from_(plan.green_from),
      on_grid_(plan.on_grid),
      green_(plan.until_green) {
    constexpr double last_one_stands = 5;  // s
    if (!formation_lap_) return;
    // from() reads green_, so it needs a value for this trial. With 0 nobody waits for the start,
    // and the arrival of the last car, or the leader's passing of the green point, then gives the
    // real time.
    green_ = 0;
    const Way way = from(standing_start_ ? plan.cars - 1 : 0);
    green_ = standing_start_ ? way.laps.back().time_at(*way.laps.back().profile->stop) + last_one_stands
                             : way.laps.back().time_at(green_from_ * circuit().length());
}

Grid::Way Grid::from(int place) const {
    constexpr double formation_speed = 28, one_after_the_other = 0.5;  // m/s, s
    const double slot = slot_of(place), length = circuit().length();
    const auto limit = [=](bool stops, double slow_until) -> SpeedLimit {
        return [=](double metres) {
            if (stops && metres == slot) return 0.0;
            return metres < slow_until ? formation_speed : top_speed;
        };
    };
    const SpeedLimit free = limit(false, 0);
    Way way;
    const auto stand = [&](const SpeedProfile& profile, double until) {
        // The first lap is set back so that the car reaches its slot at time 0. A car that arrives
        // after until does not stand at all.
        const double before = way.laps.empty() ? -profile.time_at(slot) : way.laps.back().end();
        const double arrival = before + profile.time_at(slot);
        way.laps.push_back({.profile = standing(profile, std::max(until - arrival, 0.0)),
                            .start = before,
                            .stage = Stage::formation,
                            .stop = Stage::grid});
    };
    if (!formation_lap_) {
        const auto laps = drive_laps(std::array{limit(true, 0), free, free});
        stand(laps[0], green_);
        way.first = std::make_shared<const SpeedProfile>(laps[1]);
    } else {
        // The cars leave the grid half a second apart, the fifth place 2 s after the first. On a
        // rolling start first stays empty, and plan_car() takes a usual flying lap instead.
        const auto laps = drive_laps(
            std::array{limit(true, length),
                       limit(standing_start_, standing_start_ ? slot : green_from_ * length), free, free});
        stand(laps[0], on_grid_ + one_after_the_other * place);
        if (standing_start_) {
            stand(laps[1], green_);
            way.first = std::make_shared<const SpeedProfile>(laps[2]);
        } else {
            way.laps.push_back({.profile = std::make_shared<const SpeedProfile>(laps[1]),
                                .start = way.laps.back().end(),
                                .stage = Stage::formation});
        }
    }
    for (Lap& lap : way.laps) lap.completed = -1;
    // Once the lights are green the rest of this lap, from slot to line, already belongs to the
    // race.
    if (standing_start_) {
        way.laps.back().stage = Stage::lap;
        way.laps.back().green = green_;
    }
    return way;
}

CarPlan plan_car(const Plan& plan, const Grid& grid, int car, Player* driver, std::vector<Pass>& passes) {
    // A driver has cars around him that drive as he does.
    const SpeedProfiles& profiles = plan.habits ? usual_laps() : speed_profiles();
    const bool race = plan.kind == Kind::race;
    CarPlan result{.stops = stops_of(plan, car)};
    std::vector<Lap>& laps = result.laps;
    // Each car has its own row of random numbers, the same in every run with the same seed. One
    // draw more or less changes all later laps of the car.
    std::mt19937 random(plan.seed * 1000 + static_cast<std::uint32_t>(car));
    const auto pace = [&] {  // no two laps take the same time
        const double noise = (static_cast<double>(random()) / std::mt19937::max() * 2 - 1) * 0.003;
        const double own = car == plan.player() ? plan.players_pace : 1;
        return driver ? 1 : own * (1 + 0.002 * car + noise);
    };
    // The driver's lap 0 is the approach to the line. Where the garage or the grid replaces it,
    // the count begins at 1.
    int driven = 0;
    const auto flying = [&] {
        if (!driver) return usual(profiles.flying);
        return std::make_shared<const SpeedProfile>(driver->drive(driven++, passes));
    };
    if (!race && !plan.runs.empty()) {
        driven = 1;
        laps = laps_of_runs(plan, car, flying, pace, profiles);
        count_laps(laps, plan);
        return result;
    }

    // Every third pair starts the wrong way round: the faster car has to pass.
    const auto place_of = [&](int which) {
        // Cars 4 and 5 change places, then 10 and 11. The last car stays where it is if its
        // partner does not exist.
        const bool swapped = race && which / 2 % 3 == 2 && (which ^ 1) < plan.cars;
        return swapped ? which ^ 1 : which;
    };
    const int place = place_of(car);
    Profile first;
    if (race && (plan.formation_lap || plan.standing_start)) {
        Grid::Way way = grid.from(place);
        laps = std::move(way.laps);
        first = std::move(way.first);
        driven = 1;
        if (driver && first) driver->start_at(first->speed[0]);
        if (plan.habits && first)
            first = std::make_shared<const SpeedProfile>(held_to(profiles.flying, *first));
    } else {
        const Profile to_the_line = flying();
        const double crosses_line = grid.green() + place * (race ? 0.7 : 5);
        laps.push_back({.profile = to_the_line,
                        .start = crosses_line - to_the_line->duration(),
                        .stage = race ? Stage::formation : Stage::out_lap,
                        .green = race ? std::nullopt : std::optional(0.0),
                        .completed = -1});
    }

    // He would pass half of a field that stayed as close as on the grid, and be passed by the other half.
    constexpr double strings_out = 0.004;
    // A higher pace is slower: three places behind the player adds 0.012 to the first lap, three
    // ahead takes as much off.
    const double first_laps =
        plan.habits && race && !driver ? strings_out * (place - place_of(plan.player())) : 0;
    constexpr int after_the_end = 2;
    for (int lap = 1; lap <= plan.laps + after_the_end; ++lap) {
        const bool is_easy = car == plan.player() && std::ranges::count(plan.easy_laps, lap) > 0;
        const double own_pace = (pace() + (lap == 1 ? first_laps : 0)) * (is_easy ? 1.25 : 1);
        const bool comes_in = std::ranges::binary_search(result.stops, lap);
        const bool comes_out = std::ranges::binary_search(result.stops, lap - 1);
        const bool is_first = lap == 1 && first && !driver;
        const Plan::Crash* crash = race ? crash_on(plan, car, lap) : nullptr;
        // The order decides: a stop goes before a crash in the same lap, and both go before the
        // start from the grid.
        Profile profile = comes_in    ? usual(profiles.into_pit)
                          : comes_out ? usual(profiles.out)
                          : crash
                              ? with_standstill(std::floor(std::fmod(crash->laps, 1) * circuit().length()),
                                                crash->stands.value_or(stands_for_good))
                          : is_first ? first
                                     : flying();
        // A car that stops or crashes in lap 1 still comes from the grid, so the start's profile
        // has to go into this lap too.
        if (is_first && profile != first)
            profile = std::make_shared<const SpeedProfile>(held_to(*first, *profile));
        laps.push_back({.profile = std::move(profile),
                        .start = laps.back().end(),
                        .pace = own_pace,
                        .begins_in_lane = comes_out,
                        .ends_in_lane = comes_in,
                        .green = lap == 1 && race ? laps.back().green : std::nullopt});
    }
    count_laps(laps, plan);
    return result;
}

}
