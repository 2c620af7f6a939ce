/*
 * Keeps what differs from game to game in one table and answers questions from it. `cars_of` finds
 * the row or falls back to the defaults of `GameCars`, and `grip_range_of` goes through it, so a
 * game without a row has no range.
 */
#include "driving/readings/game_cars.h"

#include <algorithm>
#include <array>
#include <utility>

namespace driving {
namespace {

using names::CarClass;
using names::GameKind;

constexpr BrakeTemperatures with_rear(AxleBrakeTemperatures rear) { return {usual_brakes.front, rear}; }

// Cold is 120 instead of 150 and the optimum starts at 140 instead of 250; the upper limits stay
// the usual ones.
constexpr AxleBrakeTemperatures early_rear = [] {
    AxleBrakeTemperatures rear = usual_brakes.rear;
    rear.cold = 120;
    rear.optimal_min = 140;
    return rear;
}();

bool is_gt(CarClass car) {
    using enum CarClass;
    return car == gt3 || car == gt4 || car == gte || car == cup;
}

// A field that a row leaves out keeps its default from `GameCars`, so a game without brake limits
// has to say nullopt.
constexpr std::array<std::pair<GameKind, GameCars>, 6> games{{
    {GameKind::ACC,
     {.takes_usual_pressure = [](CarClass) { return true; },
      .takes_usual_rain_pressure = true,
      .gt_tyres = GameCars::GtTyres{.gt3 = {65, 96}, .gt4 = {62, 104}, .rain = {16, 80}},
      .repair_time_is_known = true}},
    {GameKind::AC, {.takes_usual_pressure = [](CarClass car) { return car == CarClass::gt3; }}},
    {GameKind::ACEvo, {.brakes = with_rear(early_rear)}},
    {GameKind::LMU, {.brakes = with_rear(usual_brakes.front)}},
    {GameKind::F1,
     {.brakes = std::nullopt, .have_intermediates = true, .front_wing_is_changed_with_tyres = true}},
    {GameKind::AMS2, {.takes_usual_pressure = is_gt}},
}};

}

const GameCars& cars_of(GameKind game) {
    // Static, because a reference to it is returned.
    static constexpr GameCars as_usual;
    const auto row = std::ranges::find(games, game, &std::pair<GameKind, GameCars>::first);
    return row == games.end() ? as_usual : row->second;
}

CarClass car_class_of(const telemetry::TelemetryData& frame, GameKind game) {
    return names::car_class(game, frame.car, frame.vehicle_class);
}

std::optional<GripRange> grip_range_of(GameKind game, CarClass car_class, bool on_rain_tyres) {
    const auto& tyres = cars_of(game).gt_tyres;
    // Other classes get none, even on rain tyres in a game that has a range for them.
    if (!tyres || (car_class != CarClass::gt3 && car_class != CarClass::gt4)) return std::nullopt;
    if (on_rain_tyres) return tyres->rain;
    return car_class == CarClass::gt3 ? tyres->gt3 : tyres->gt4;
}

}
