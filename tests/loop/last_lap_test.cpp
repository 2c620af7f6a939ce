/*
 * Replays a race by time with six cars for three games and checks which lines the cockpit speaks
 * on the last lap. Each moment of the simulated drive is changed before it is handed on: the tank
 * empties along a straight line, and one rival is put right behind the driver and later right
 * ahead. The spoken lines are then held against the same changed moments.
 */
#include "has_pattern.h"
#include "loop/cockpit.h"
#include "simulator/circuit.h"

#include <gmock/gmock.h>

#include <cmath>

namespace {

using namespace simulator;
using testing::Contains;
using testing::ElementsAre;
using testing::Not;

const CarState& own(const Moment& moment) { return moment.cars[static_cast<std::size_t>(moment.player)]; }

// s on the road to the nearest other car
double nearest(const Moment& moment) {
    // The remainder brings the difference of two lap fractions into -0.5 to 0.5, so cars on either
    // side of the line count as close: 0.98 and 0.01 are 0.03 of a lap apart, which is 4.2 s.
    constexpr double lap_s = 140;
    double nearest = lap_s;
    for (const CarState& car : moment.cars)
        if (&car != &own(moment))
            nearest = std::min(
                nearest, lap_s * std::fabs(std::remainder(car.lap_fraction - own(moment).lap_fraction, 1.0)));
    return nearest;
}

struct RaceByTime : testing::TestWithParam<const char*> {
    Cockpit cockpit{6};
    LockStep game{GetParam(), {.cars = 6, .laps = 2, .seed = 2, .by_time = true}};

    // The car behind follows closely all through the last lap, and is past in the end.
    static void attack(Moment& moment) {
        CarState &driver = moment.cars[4], &rival = moment.cars[5];
        const double driven = driver.completed_laps + driver.lap_fraction;
        if (driven < 1.02 || driver.has_finished) return;
        const bool is_past = driven > 1.6;
        rival.completed_laps = driver.completed_laps;
        // The cap keeps the rival on the driver's lap: at 0.997 a lead of 0.005 would give a
        // fraction of 1.002.
        rival.lap_fraction = std::min(driver.lap_fraction + (is_past ? 0.005 : -0.005), 0.9999);
        rival.metres = rival.lap_fraction * spa().length();
        driver.position = is_past ? 6 : 5;
        rival.position = is_past ? 5 : 6;
    }
};

// The tank holds enough for the last lap, and hardly more.
TEST_P(RaceByTime, is_told_of_to_its_end_and_nobody_is_called_in_on_the_last_lap) {
    std::optional<double> thirst;  // l a lap, as the first one has shown it
    game.moment_at = [&](double at) {
        Moment moment = game.drive.at(at);
        CarState& car = moment.cars[4];
        const double driven = car.completed_laps + car.lap_fraction;
        // At 2.9 l a lap this leaves 3.6 l at the start of the last lap and 0.7 l at its end.
        car.fuel = 2.9 * (2.25 - driven);
        if (driven > 1.1 && !thirst) thirst = cockpit.coaching_state.fuel.get()->per_lap();
        attack(moment);
        return moment;
    };
    std::vector<std::string> on_last_lap, result;
    for (const Cockpit::Line& line : cockpit.replay(game)) {
        // This applies fuel and attack once more, so a line is judged by the moment that it was
        // spoken in.
        const Moment moment = game.moment_at(line.at);
        if (own(moment).has_finished)
            result.push_back(line.category);
        else if (own(moment).completed_laps == 1)
            on_last_lap.push_back(line.text);
        if (nearest(moment) >= 5) continue;
        EXPECT_THAT(line.text, Not(HasPattern("[Nn]obody near|All clear|Clear road"))) << line.at;
    }
    EXPECT_NEAR(thirst.value(), 2.9, 0.05);
    EXPECT_THAT(on_last_lap, Not(Contains(HasPattern("[Bb]ox"))));
    EXPECT_THAT(on_last_lap, Contains(HasPattern("P6")));
    EXPECT_THAT(result, ElementsAre("race_result"));
}

INSTANTIATE_TEST_SUITE_P(, RaceByTime, testing::Values("ac", "iracing", "raceroom"),
                         [](const auto& game) { return std::string(game.param); });

}
