#include "names/track_identity.h"
#include "stand_in/lock_step.h"

#include <gtest/gtest.h>

#include <cmath>
#include <set>

// The same two laps of Spa in every game: whatever the simulator, the program sees the same drive.
using simulator::Happening;
using telemetry::TelemetryData;

namespace {

struct Row {
    std::string_view game, track;
};

struct InEveryGame : testing::TestWithParam<Row> {};

TEST_P(InEveryGame, two_laps_of_spa_look_the_same) {
    LockStep game(GetParam().game, {.cars = 12, .laps = 2});
    const auto start = std::chrono::steady_clock::now();
    ASSERT_TRUE(game.connect());
    EXPECT_LT(std::chrono::steady_clock::now() - start, std::chrono::seconds(3));

    const auto player = static_cast<std::size_t>(game.drive.at(0).player);
    std::set<std::int32_t> lap_times;
    float fastest = 0, slowest = 1000;
    TelemetryData before;
    int lap = -2;
    while (game.time < game.drive.end()) {
        const auto read = game.step();
        ASSERT_TRUE(read) << read.error().text() << " at " << game.time;
        lap_times.insert(read->last_lap_time_ms);
        const simulator::CarState truth = game.drive.at(game.time).cars[player];
        ASSERT_NEAR(read->distance, truth.metres, 1) << game.time;
        ASSERT_NEAR(read->speed, truth.speed * 3.6, 1) << game.time;
        fastest = std::max(fastest, read->speed);
        slowest = std::min(slowest, read->speed);
        if (truth.completed_laps == lap) {
            ASSERT_GT(read->distance, before.distance) << game.time;
        }
        lap = truth.completed_laps;
        before = *read;
    }
    EXPECT_GT(fastest, 250);
    EXPECT_NEAR(slowest, 62, 1.5);
    EXPECT_EQ(resolve_track_alias(before.track, before.track_layout).key, GetParam().track);

    for (const Happening& happening : game.drive.happenings()) {
        if (happening.what != Happening::What::lap || *happening.car != static_cast<int>(player)) continue;
        const auto near = lap_times.lower_bound(*happening.time_ms - 1);
        ASSERT_NE(near, lap_times.end());
        EXPECT_LE(*near, *happening.time_ms + 1);
    }
}

INSTANTIATE_TEST_SUITE_P(Game, InEveryGame, testing::Values(Row{"acc", "spa"}),
                         [](const auto& row) { return std::string(row.param.game); });

}
