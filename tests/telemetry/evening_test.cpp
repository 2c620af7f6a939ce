/*
 * Plays a simulated game through the reader into DriveStory and holds the laps and sessions that
 * the story tells against what the simulator knows to have happened. drive() moves the game on and
 * fills frame, laps and sessions_begun; timed() and truth() turn the two sides into lists of
 * seconds. begin() brings in another plan but keeps the connection and the story, so the change of
 * session reaches them as it would in a real evening. The one test runs for three games.
 */
#include "telemetry/frame/session_codes.h"
#include "telemetry/stand_in/lock_step.h"
#include "telemetry/story/drive_story.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <vector>

// A practice in two runs and a race behind it, from the grid to the flag, as each game shows them: the
// program is told the same story.
using simulator::Happening, simulator::Kind, simulator::Plan;
using telemetry::DrivenLap, telemetry::TelemetryData;

namespace {

struct Evening : testing::TestWithParam<std::string_view> {
    static constexpr double tick = 0.1;

    void SetUp() override { ASSERT_TRUE(game.connect()); }

    // The clock returns to 0 with the new plan, so drive() counts its times from the start of that
    // plan. The story is left as it is, for the test wants to see it notice the new session.
    void begin(const Plan& plan) {
        game.drive = simulator::Drive(plan);
        game.time = 0;
        game.announced = 0;
        game.game->begin_session();
        laps.clear();
        sessions_begun = 0;
    }
    // Until the game's clock shows this, s
    void drive(double until) {
        // step() has to move game.time even when it yields no frame: nothing else in the loop
        // does, and continue would spin for ever.
        while (game.time < until) {
            auto read = game.step(tick);
            if (!read) continue;  // it is in its menus
            frame = *std::move(read);
            const telemetry::DriveEvents events = story.step(frame, game.clock.now());
            sessions_begun += events.session_begins;
            if (events.lap) laps.push_back(*events.lap);
        }
    }
    [[nodiscard]] int player() const { return game.drive.at(0).player; }
    // The laps of the driver that have a time, s; the way into the pits has one, too
    [[nodiscard]] std::vector<double> truth() const {
        std::vector<double> times;
        for (const Happening& each : game.drive.happenings())
            if (each.what == Happening::What::lap && each.car == player())
                times.push_back(*each.time_ms / 1000.0);
        return times;
    }
    [[nodiscard]] std::vector<double> timed() const {
        std::vector<double> times;
        for (const DrivenLap& lap : laps)
            if (!lap.was_out_lap && !lap.visited_pit_lane) times.push_back(lap.lap_time);
        return times;
    }

    LockStep game{GetParam(), {.kind = Kind::practice, .cars = 4, .runs = {2, 1}}};
    telemetry::DriveStory story;
    TelemetryData frame;
    std::vector<DrivenLap> laps;
    int sessions_begun = 0;
};

TEST_P(Evening, is_a_practice_in_two_runs_and_a_race_from_its_grid) {
    drive(game.drive.end());
    EXPECT_EQ(sessions_begun, 0) << "the garage begins no other session";
    EXPECT_EQ(timed().size(), 3U) << "two and one, each from line to line";
    // truth() has the way into the pits as well, so the lists can't be compared one to one. Each
    // timed lap needs a true one within 0.01 s.
    for (const double time : timed())
        EXPECT_TRUE(std::ranges::any_of(truth(), [&](double each) { return std::fabs(each - time) < 0.01; }))
            << time;

    begin({.kind = Kind::race, .cars = 4, .laps = 3, .formation_lap = true});
    drive(5);
    EXPECT_EQ(sessions_begun, 1);
    EXPECT_EQ(frame.session.kind(), telemetry::SessionKind::race) << "on the grid";
    EXPECT_EQ(frame.game_session_status, telemetry::GameSessionStatus::Active);
    drive(game.drive.end());
    EXPECT_EQ(sessions_begun, 1) << "the green light begins no other one";
    EXPECT_EQ(laps.size(), 3U);
    const simulator::CarState own = game.drive.at(game.time).cars[static_cast<std::size_t>(player())];
    EXPECT_EQ(frame.signs.has_finished, own.has_finished);
    EXPECT_EQ(frame.opponents.player_position, own.position);
}

INSTANTIATE_TEST_SUITE_P(Game, Evening, testing::Values("iracing", "lmu", "raceroom"),
                         [](const auto& game) { return std::string(game.param); });

}
