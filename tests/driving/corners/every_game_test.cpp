#include "driving/corners/detection.h"
#include "telemetry/stand_in/lock_step.h"

#include <gtest/gtest.h>

#include <cstdlib>

namespace {

std::vector<names::CornerDefinition> learned_in(std::string_view id) {
    LockStep game(id, {.cars = 1, .laps = 1});
    // An empty list fails the test by itself: the measure needs at least ten corners, and no other
    // game may be more than two away from it.
    if (!game.connect()) return {};
    std::vector<telemetry::TelemetryData> lap;
    // Starts at -1 so that the loop runs before the first reading. Frames are kept while no lap is
    // completed, and the end of the drive stops the loop if the first lap never ends.
    for (std::int32_t completed = -1; completed < 1 && game.time < game.drive.end();) {
        game.go_on(0.1);
        const auto frame = telemetry_read_frame(*game.active, game.clock.now());
        completed = game.drive.at(game.time).cars[0].completed_laps;
        if (frame && completed == 0) lap.push_back(*frame);
    }
    return driving::detect_corners(driving::in_one_turn(lap));
}

TEST(LearnedCorners, are_the_same_in_every_game) {
    const auto known = learned_in("raceroom");
    ASSERT_GE(known.size(), 10U);
    for (const names::Game& game : names::games) {
        const auto corners = learned_in(game.id);
        EXPECT_LE(std::abs(std::ssize(corners) - std::ssize(known)), 2) << game.id;
        for (const names::CornerDefinition& corner : corners) {
            const auto nearest =
                std::ranges::min_element(known, {}, [&](const names::CornerDefinition& each) {
                    // Widened to signed 64 bits, as the difference of two unsigned distances would
                    // wrap when the known apex comes first on the lap.
                    return std::abs(std::int64_t{each.distance_apex} - corner.distance_apex);
                });
            EXPECT_EQ(corner.direction, nearest->direction) << game.id << " at " << corner.distance_apex;
        }
    }
}

}
