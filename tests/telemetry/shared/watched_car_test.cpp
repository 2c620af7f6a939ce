#include "telemetry/stand_in/lock_step.h"

#include <gtest/gtest.h>

// In these games the driver can look on from his garage, and the game tells of the car in the picture.
namespace {

using telemetry::GameSessionStatus, telemetry::TelemetryData;

struct WatchedCar : testing::TestWithParam<const char*> {
    // None while the game tells of no car of the driver's
    std::optional<TelemetryData> next() {
        const auto read = game.step();
        const bool is_own = read && read->game_session_status != GameSessionStatus::MenuOrInactive;
        return is_own ? std::optional(*read) : std::nullopt;
    }
    LockStep game{GetParam(), {.kind = simulator::Kind::practice, .cars = 4, .runs = {2}}};
};

TEST_P(WatchedCar, is_not_the_drivers_own) {
    ASSERT_TRUE(game.connect());
    game.after(200);
    const auto before = next();
    ASSERT_TRUE(before);
    const auto own_car = std::exchange(game.moment_at, [&](double at) {
        simulator::Moment moment = game.drive.at(at);
        moment.player = (moment.player + 1) % static_cast<int>(moment.cars.size());
        moment.is_watched = true;
        return moment;
    });
    for (int i = 0; i < 10; ++i) std::ignore = next();  // a game may tell of it a moment later
    for (int i = 0; i < 100; ++i) ASSERT_FALSE(next()) << i;
    EXPECT_TRUE(game.step() || game.active->reader->is_paused()) << "the session goes on";
    game.moment_at = own_car;
    std::ignore = next();  // likewise: LMU's standings come five times a second
    const auto after = next();
    ASSERT_TRUE(after);
    EXPECT_EQ(after->lap_number, before->lap_number);
    EXPECT_EQ(after->signs.session, before->signs.session);
    EXPECT_EQ(after->signs.laps_from_line, before->signs.laps_from_line);
    EXPECT_EQ(after->signs.times_gone_back, before->signs.times_gone_back);
}

TEST(WatchedCars, are_shown_where_the_program_watches_too) {
    for (const char* id : {"raceroom", "ams2", "lmu"}) {
        LockStep game(id, {.cars = 4, .laps = 1});
        game.only_watch();
        ASSERT_TRUE(game.connect());
        EXPECT_EQ(game.after(60).game_session_status, GameSessionStatus::Active) << id;
    }
}

INSTANTIATE_TEST_SUITE_P(Games, WatchedCar, testing::Values("ac_evo", "raceroom", "ams2", "lmu"),
                         [](const auto& game) { return std::string(game.param); });

}
