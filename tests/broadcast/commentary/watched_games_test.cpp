/*
 * Runs whole simulated sessions through the reader of each game and checks that starts, finishers
 * and results are called once and in the right order. watch connects a game and makes it the
 * source of the race's frames, so each step of the race also moves the game on. The tests then
 * compare what was said with what the simulated drive says has happened.
 */
#include "broadcast/commentary/made_up_race.h"
#include "telemetry/stand_in/lock_step.h"

#include <gtest/gtest.h>

// The games themselves, through their readers, while the camera cuts from car to car.
namespace commentary {
namespace {

struct Watched : MadeUpRace {
    std::optional<LockStep> game;

    void watch(std::string_view id, const simulator::Plan& plan) {
        game.emplace(id, plan);
        game->only_watch(3);
        ASSERT_TRUE(game->connect());
        race.tick.game = game->kind;
        next_frame = [this] {
            // A step that yields no frame leaves the last one in place.
            if (auto frame = game->step(0.033)) race.frame = *std::move(frame);
        };
    }
    [[nodiscard]] std::ptrdiff_t count(std::string_view variant) const {
        return std::ranges::count_if(
            said, [&](const Line& line) { return line.speaker == Speaker::lead && line.variant == variant; });
    }
    // The names of those who have come home by now, in their order
    [[nodiscard]] std::vector<std::string> home() const {
        std::vector<std::string> drivers;
        // The drive also lists what is still to come, so anything later than the game's time is
        // left out. A car is home when its lap number equals the laps of the race.
        for (const simulator::Happening& told : game->drive.happenings())
            if (told.what == simulator::Happening::What::lap && told.lap == game->drive.at(0).laps
                && told.at <= game->time)
                drivers.push_back(simulator::driver_of(*told.car).last_name);
        return drivers;
    }
};

struct WatchedRace : Watched, testing::WithParamInterface<std::string> {};

TEST_P(WatchedRace, has_one_start_its_finishers_in_their_order_and_one_result) {
    watch(GetParam(), {.cars = 5, .laps = 1, .until_green = 30});
    while (count("finisher") == 0 && game->time < game->drive.end()) run_until(now() + 0.1);
    ASSERT_FALSE(home().empty()) << "he had not crossed the line";
    run_until(now() + 60);
    EXPECT_EQ(count("race_start"), 1);
    EXPECT_EQ(count("race_finish"), 1);
    // The position is kept from one place to the next, so a name counts only in the same line as
    // the one before it or in a later one. It does not move past a match, as one line may name
    // several finishers.
    std::size_t line = 0;
    for (std::size_t place = 0; place < 3; ++place) {
        const auto names_him = [&](const Line& each) {
            return each.variant == "finisher" && each.text.find(home().at(place)) != each.text.npos;
        };
        while (line < said.size() && !names_him(said[line])) ++line;
        EXPECT_LT(line, said.size()) << home()[place] << " behind who came home before him";
    }
}

TEST_P(WatchedRace, has_a_result_that_names_who_has_stopped) {
    constexpr int stops = 1;
    // Car 1 crashes and never comes home, yet the result has to name its driver. The wait goes on
    // for up to 120 s after the drive ends.
    watch(GetParam(), {.cars = 5, .laps = 1, .until_green = 30, .crashes = {{stops, 0.4, {}}}});
    while (count("race_finish") == 0 && game->time < game->drive.end() + 120) run_until(now() + 0.1);
    const std::string name = simulator::driver_of(stops).last_name;
    EXPECT_TRUE(std::ranges::any_of(said, [&](const Line& line) {
        return line.variant == "race_finish" && line.text.find(name) != line.text.npos;
    }));
}

// The game's id becomes the end of the test's name, so ids must be unique and free of characters
// that a test name cannot hold.
INSTANTIATE_TEST_SUITE_P(, WatchedRace, testing::Values<std::string>("raceroom", "iracing", "ams2", "f1"),
                         [](const auto& game) { return game.param; });

TEST_F(Watched, a_qualifying_begins_once) {
    constexpr double first_leaves = 10;  // s
    watch("ams2", {.kind = simulator::Kind::qualifying, .cars = 3, .laps = 1});
    // The old function is captured before it is replaced, so the new one can call it without
    // calling itself. This has to follow watch, which creates the game.
    game->moment_at = [cut = game->moment_at](double at) {
        simulator::Moment moment = cut(at);
        for (simulator::CarState& car : moment.cars)
            if (at < first_leaves || &car == &moment.cars[0])  // who never drives
                car.speed = car.laps_in_stint = 0;
        return moment;
    };
    bool has_begun = false;
    while (now() < 90) {
        run_until(now() + 0.1);
        const bool is_running = race.frame.session.session_phase == telemetry::session_phase::running;
        // Once set, has_begun stays set, so the check below fails as soon as the phase falls back
        // from running.
        has_begun |= is_running;
        ASSERT_EQ(is_running, has_begun) << "the car in the picture has not driven, the others have";
    }
    EXPECT_EQ(count("session_start"), 1);
}

}
}
