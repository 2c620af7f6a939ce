#include "driving/standings/race_place.h"
#include "driving/standings/standings.h"
#include "telemetry/acc/stand_in_game.h"

namespace {

// At two tracks the clock and the lap's number turn before the place on the lap does.
TEST(RacePlace, has_both_rivals_across_the_line) {
    StandInGame game({.cars = 8, .laps = 2}, "", simulator::acc_silverstone);
    ASSERT_TRUE(game.connect());
    driving::Standings standings;
    while (!game.drive.at(game.time).is_over) {
        const auto frame = game.step(0.05);
        ASSERT_TRUE(frame);
        if (game.drive.at(game.time).time < 30) continue;
        const auto place = driving::race_place(standings.step(*frame, 5891, game.time));
        ASSERT_TRUE(place.ahead && place.behind) << game.time;
        ASSERT_LT(std::max(place.ahead->gap, place.behind->gap), 20) << game.time;
    }
}

}
