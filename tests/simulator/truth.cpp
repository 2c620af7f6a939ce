#include "truth.h"

#include "consumption.h"
#include "speed_profile.h"

#include <fmt/format.h>

#include <array>
#include <cmath>

namespace simulator {
namespace {

std::string neighbours_of(const Moment& moment, const CarState& own) {
    const double lap_s = speed_profiles().flying.duration();
    std::array<const CarState*, 2> near{};  // ahead, behind
    std::array gaps{lap_s, lap_s};
    for (const CarState& car : moment.cars) {
        if (&car == &own || car.has_left || car.place != Place::track) continue;
        const double gap = std::remainder(car.lap_fraction - own.lap_fraction, 1.0) * lap_s;
        const std::size_t side = gap < 0;
        if (std::fabs(gap) >= gaps[side]) continue;
        gaps[side] = std::fabs(gap);
        near[side] = &car;
    }
    std::string text;
    for (const std::size_t side : {0, 1})
        if (near[side]) text += fmt::format(", P{} {}{:.1f}", near[side]->position, "+-"[side], gaps[side]);
    return text;
}

}

std::string truth_of(const Moment& moment) {
    constexpr std::array stages{"in the garage", "on the out lap", "",
                                "on the in lap", "on the grid",    "on the formation lap"};
    constexpr std::array places{"", "at the pit entry", "in the pit lane", "in the box", "at the pit exit"};
    constexpr std::array flags{"", "green", "yellow", "chequered"};
    const CarState& car = moment.cars[static_cast<std::size_t>(moment.player)];
    std::string text = fmt::format("lap {}, {:.0f} m, P{} of {}{}, fuel for {:.1f} laps, {:.0f} s left",
                                   car.completed_laps + 1, car.metres, car.position, moment.cars.size(),
                                   neighbours_of(moment, car), car.fuel / fuel_per_lap(), moment.time_left);
    const auto add = [&](bool holds, std::string_view what) {
        if (holds && !what.empty()) text.append(", ").append(what);
    };
    add(true, stages[static_cast<std::size_t>(car.stage)]);
    add(true, places[static_cast<std::size_t>(car.place)]);
    add(true, flags[static_cast<std::size_t>(moment.flag)]);
    constexpr std::array cautions{"", "virtual safety car", "safety car, pits closed",
                                  "safety car, pits open", "last lap behind the safety car"};
    add(true, cautions[static_cast<std::size_t>(moment.caution)]);
    constexpr std::array penalties{"",          "owes a drive-through", "owes a stop", "has a time penalty",
                                   "lost best", "disqualified"};
    add(true, penalties[static_cast<std::size_t>(car.penalty)]);
    add(car.lap_is_lost, "lap lost");
    add(car.is_off_road, "off the road");
    add(car.front_damage > 0, fmt::format("damage {:.1f}", car.front_damage));
    add(car.speed < 1, "stands");
    add(car.has_finished, "home");
    add(moment.choices.rain > 0, fmt::format("rain {}", moment.choices.rain));
    add(moment.choices.on_road() > 0, fmt::format("road {:.1f} wet", moment.choices.on_road() / 5));
    add(moment.choices.wets > 0, "on wets");
    return text;
}

}
