#pragma once
#include "arguments.h"
#include "drive.h"

namespace simulator {

// --kind race --cars 20 --laps 5 --seed 1 --until-green 40 --scatter 1 --plant KIND,METRES,SIZE,FROM[-TO] ...
// The player's car keeps the pace of the field, unless one of the last two asks for its driver.
inline Plan plan_from(Arguments& arguments, Plan plan = {}) {
    const std::string kind = arguments.text("--kind", std::string(name_of(plan.kind)));
    if (!named<Kind>(kind)) Arguments::refuse(kind);
    plan.kind = *named<Kind>(kind);
    plan.cars = arguments.number("--cars", plan.cars);
    plan.laps = arguments.number("--laps", plan.laps);
    plan.seed = arguments.number("--seed", plan.seed);
    plan.until_green = arguments.number("--until-green", plan.until_green);
    if (plan.cars < 1 || plan.laps < 1) Arguments::refuse("a race without cars or laps");

    if (!plan.habits && !arguments.has("--scatter") && !arguments.has("--plant")) return plan;
    plan.habits = Habits{.scatter = arguments.number("--scatter", Habits().scatter)};
    while (arguments.has("--plant")) {
        const std::string text = arguments.text("--plant", "");
        const auto mistake = mistake_from(text);
        if (!mistake) Arguments::refuse(text);
        plan.habits->mistakes.push_back(*mistake);
    }
    return plan;
}

}
