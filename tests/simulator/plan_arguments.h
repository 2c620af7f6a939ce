#pragma once
#include "arguments.h"
#include "base/numbers.h"
#include "base/text.h"
#include "drive.h"

namespace simulator {

inline std::vector<int> numbers_of(Arguments& arguments, const std::string& name) {
    const std::string text = arguments.text(name, "");
    std::vector<int> numbers;
    for (const std::string_view part : split(text, ','))
        if (const auto number = number_from<int>(part)) numbers.push_back(*number);
    return numbers;
}

// --kind race --cars 20 --laps 5 --seed 1 --until-green 40 --scatter 1 --plant KIND,METRES,SIZE,FROM[-TO] ...
// --players-pace 1.3 --easy 4,6 --by-time 1 --laps-after-zero 1 --formation-lap 1 --standing-start 1
// --safety-car FROM,UNTIL[,PITS-CLOSED-FOR] --virtual-safety-car FROM,UNTIL, all in s
// --crash CAR,LAPS[,SECONDS] ... --repaired CAR,... --brake-at-flag CAR,... --stops 0 --share-name CAR,WITH
// --stint LAPS, after which each car stops
// --team-mate 2: another drives the second stint in the player's car
// of a practice: --runs 2,1
// --garage-before-line 1 --time-trial 1
// The player's car keeps the pace of the field, unless --scatter, --plant or --grip asks for its driver.
// --grip LEFT,FROM[-TO]: his tires lose it on these laps. --automatic 1: the game chooses his gears.
// --lever 1: he lifts and takes the clutch to shift up.
inline Plan plan_from(Arguments& arguments, Plan plan = {}) {
    const std::string kind = arguments.text("--kind", std::string(name_of(plan.kind)));
    if (!named<Kind>(kind)) Arguments::refuse(kind);
    plan.kind = *named<Kind>(kind);
    plan.cars = arguments.number("--cars", plan.cars);
    plan.laps = arguments.number("--laps", plan.laps);
    plan.seed = arguments.number("--seed", plan.seed);
    plan.players_pace = arguments.number("--players-pace", plan.players_pace);
    plan.easy_laps = numbers_of(arguments, "--easy");
    plan.repaired = numbers_of(arguments, "--repaired");
    plan.brake_at_flag = numbers_of(arguments, "--brake-at-flag");
    plan.has_stops = arguments.number("--stops", int{plan.has_stops}) != 0;
    plan.stint = arguments.number("--stint", plan.stint);
    plan.team_mates_stint = arguments.number("--team-mate", plan.team_mates_stint);
    while (arguments.has("--crash")) {
        const std::string text = arguments.text("--crash", "");
        const auto parts = split(text, ',');
        const auto car = number_from<int>(parts[0]);
        const auto laps = number_from<double>(parts.size() > 1 ? parts[1] : "");
        if (!car || !laps) Arguments::refuse(text);
        plan.crashes.push_back(
            {*car, *laps, parts.size() > 2 ? number_from<double>(parts[2]) : std::nullopt});
    }
    for (const bool is_virtual : {false, true}) {
        const auto when = numbers_of(arguments, is_virtual ? "--virtual-safety-car" : "--safety-car");
        if (when.size() < 2) continue;
        plan.safety_car =
            SafetyCar{.from = double(when[0]), .until = double(when[1]), .is_virtual = is_virtual};
        if (when.size() > 2) plan.safety_car->pits_closed_for = when[2];
    }
    if (const std::vector<int> pair = numbers_of(arguments, "--share-name"); pair.size() == 2)
        share_name(pair[0], pair[1]);
    plan.until_green = arguments.number("--until-green", plan.until_green);
    plan.formation_lap = arguments.number("--formation-lap", int{plan.formation_lap}) != 0;
    plan.standing_start = arguments.number("--standing-start", int{plan.standing_start}) != 0;
    plan.by_time = arguments.number("--by-time", int{plan.by_time}) != 0;
    plan.laps_after_zero = arguments.number("--laps-after-zero", plan.laps_after_zero);
    plan.time_trial = arguments.number("--time-trial", int{plan.time_trial}) != 0;
    plan.garage_before_line = arguments.number("--garage-before-line", int{plan.garage_before_line}) != 0;
    for (const int laps : numbers_of(arguments, "--runs"))
        if (laps > 0) plan.runs.push_back(laps);
    const auto is_unknown = [&](const Plan::Crash& crash) { return crash.car < 0 || crash.car >= plan.cars; };
    if (std::ranges::any_of(plan.crashes, is_unknown)) Arguments::refuse("a crash of nobody");
    if (plan.cars < 1 || plan.laps < 1) Arguments::refuse("a race without cars or laps");

    if (!plan.habits && !arguments.has("--scatter") && !arguments.has("--plant") && !arguments.has("--grip"))
        return plan;
    plan.habits = Habits{.scatter = arguments.number("--scatter", Habits().scatter),
                         .automatic_gears = arguments.number("--automatic", 0) != 0,
                         .has_lever = arguments.number("--lever", 0) != 0};
    while (arguments.has("--plant")) {
        const std::string text = arguments.text("--plant", "");
        const auto mistake = mistake_from(text);
        if (!mistake) Arguments::refuse(text);
        plan.habits->mistakes.push_back(*mistake);
    }
    if (arguments.has("--grip")) {
        const std::string text = arguments.text("--grip", "");
        const auto grip = grip_from(text);
        if (!grip) Arguments::refuse(text);
        plan.habits->grip = *grip;
    }
    return plan;
}

}
