/*
 * Exercises the poll that waits for a loaded race while the game stands in its monitor and hands
 * the garage over for a setup export. The fixture moves a clock by hand and lets a simulated web
 * interface answer the poller. What the poller finds goes to the desk, and the tests take it from
 * there as an export would. The desk must have seen the shared memory frozen a short while ago for
 * the poll to go on, and a live sighting discards what it holds.
 */
#include "telemetry/lmu/garage/before_the_race.h"

#include "base/log.h"
#include "settings/settings.h"
#include "simulator/lmu_rest.h"
#include "telemetry/lmu/rest/rest_side.h"

#include <gtest/gtest.h>

using namespace telemetry::lmu;
using namespace std::chrono_literals;

namespace {

TEST(LmuRaceGarage, is_the_same_as_long_as_its_setup_would_be) {
    RaceGarage garage{
        .livery = "Blue 7", .track = "Spa", .session = "Race 1", .ambient_temp = 22, .track_temp = 31};
    // The signature joins livery, session, air temperature, track temperature and wetness. The
    // track itself is not in it, so "Spa" appears nowhere. A missing track temperature reads None,
    // and an empty session leaves its place between the bars empty.
    EXPECT_EQ(race_garage_signature(garage), "Blue 7|Race 1|22|Some(31.0)|false");
    garage.track_temp.reset();
    garage.session.clear();
    garage.is_wet = true;
    EXPECT_EQ(race_garage_signature(garage), "Blue 7||22|None|true");
}

// The game has loaded a race and stands in its monitor.
struct LmuBeforeTheRace : testing::Test {
    LogCapture log;
    ManualClock clock;
    simulator::LmuRest game{0};
    Garage garage;
    RaceGarageDesk desk;
    // Declared last and so destroyed first, before the garage, desk and clock it was given. It is
    // optional because the desk has to see the frozen memory before the poll is built, and because
    // one test replaces it.
    std::optional<RaceGaragePoller> poller;

    LmuBeforeTheRace() {
        load(simulator::Kind::race);
        // Only the first sighting answers true, which is the sign to start a poll. The second
        // answers false, so a running poll is not started twice.
        EXPECT_TRUE(desk.see_frozen(clock.now()));
        EXPECT_FALSE(desk.see_frozen(clock.now()));
        poller.emplace(RestClient(game.port()), garage, desk, clock);
    }
    void load(simulator::Kind kind, simulator::Screen screen = simulator::Screen::menu) {
        game.show(simulator::Drive({.kind = kind, .cars = 3, .laps = 3}).at(0), screen, 0);
    }
    bool cycle(std::chrono::milliseconds later = 10s) {
        clock.advance(later);
        // The sighting is renewed at the new time before the poll runs, because a poll whose desk
        // last saw frozen memory 21 s ago ends.
        desk.see_frozen(clock.now());
        return poller->cycle();
    }
    std::size_t answers(std::string_view text) { return log.count(text); }
};

TEST_F(LmuBeforeTheRace, a_garage_is_handed_over_once_it_has_settled) {
    EXPECT_TRUE(cycle());
    // The garage was first seen at 10 s, so at 19.9 s it is still too young; the next 100 ms
    // complete the ten seconds it needs to settle.
    EXPECT_TRUE(cycle(9900ms));
    EXPECT_FALSE(desk.take());
    EXPECT_TRUE(cycle(100ms));
    const auto race = desk.take();
    ASSERT_TRUE(race);
    EXPECT_EQ(race_garage_signature(*race), "Team WRT 2025 #" + std::to_string(simulator::driver_of(2).number)
                                                + ":LMGT3|RACE1|22|Some(31.0)|false");
    EXPECT_TRUE(log.has("[LMU_API] CVX-5829: race garage loaded: Team WRT 2025"));
    EXPECT_TRUE(garage.loaded(race->livery)->cold_pressures);
    EXPECT_EQ(garage.loaded(race->livery)->garage_classes, "WEC_2025 Hypercar");

    // The same race loaded again has its setup, unless that could not be written.
    const auto reload = [&] {
        // One cycle without an available game state counts as a new load. Two more are needed
        // afterwards: one finds the garage, the other comes ten seconds later, when it has
        // settled.
        game.answer("sessions/GetGameState", {.body = R"({"status":"Unavailable"})"});
        EXPECT_TRUE(cycle());
        game.answer_as_usual();
        EXPECT_TRUE(cycle() && cycle());
    };
    reload();
    EXPECT_EQ(answers("was already exported this run"), 1U);
    // A failed export releases the race for another try, but only twice. After the third failure
    // even a reload brings nothing.
    for (int retry = 0; retry < 2; ++retry) {
        desk.export_failed(*race);
        EXPECT_TRUE(cycle() && cycle());
        EXPECT_TRUE(desk.take());
    }
    desk.export_failed(*race);
    reload();
    EXPECT_FALSE(desk.take());
}

TEST_F(LmuBeforeTheRace, a_race_that_turns_wet_is_exported_again) {
    EXPECT_TRUE(cycle() && cycle());
    EXPECT_TRUE(desk.take());
    game.answer("watch/sessionInfo",
                {.body = R"({"session":"race1","trackName":"Spa","raining":0.5,"ambientTemp":-3})"});
    desk.see_live();
    EXPECT_TRUE(cycle() && cycle());
    const auto race = desk.take();
    ASSERT_TRUE(race);
    EXPECT_TRUE(race->is_wet);
    // The page said -3, which is not taken over; 20 stands in its place. Wetness and air
    // temperature are both in the signature, so this counts as a different race.
    EXPECT_EQ(race->ambient_temp, 20);
}

TEST_F(LmuBeforeTheRace, any_other_session_stands_it_down_until_the_next_load) {
    load(simulator::Kind::qualifying);
    EXPECT_TRUE(cycle() && cycle() && cycle());
    EXPECT_EQ(answers("stands down until the next load: the loaded session is QUALIFY1, not a race"), 1U);
    load(simulator::Kind::race);
    // A race on the pages is not enough to wake a poll that stood down. It first has to see the
    // game loading, which the 503 below stands for.
    EXPECT_TRUE(cycle());
    EXPECT_FALSE(desk.take());
    game.answer("sessions/GetGameState", {.status = 503});
    EXPECT_TRUE(cycle());
    EXPECT_TRUE(log.has("LMU is loading a session, the garage poll re-arms"));
    game.answer_as_usual();
    EXPECT_TRUE(cycle() && cycle());
    EXPECT_TRUE(desk.take());
}

TEST_F(LmuBeforeTheRace, ends_when_the_game_goes_on_or_fails) {
    EXPECT_TRUE(cycle());
    // The clock moves without a new sighting by the desk, unlike in cycle(), so the poll takes the
    // game to have gone on.
    clock.advance(21s);
    EXPECT_FALSE(poller->cycle());
    EXPECT_TRUE(desk.see_frozen(clock.now()));  // and may be started again
    poller.emplace(RestClient(game.port()), garage, desk, clock);

    game.answer("garage/UIScreen/CarSetupOverview", {.status = 500});
    EXPECT_TRUE(cycle());
    // The first cycle only notices the garage; the setup page is needed once it has settled, so
    // its HTTP 500 shows in the second.
    EXPECT_FALSE(cycle());
    EXPECT_TRUE(log.has(
        "pre-race garage poll stopped for this run: garage/UIScreen/CarSetupOverview answered HTTP 500"));
    EXPECT_FALSE(desk.see_frozen(clock.now()));
}

TEST_F(LmuBeforeTheRace, nothing_is_handed_over_when_the_blocks_come_alive_meanwhile) {
    EXPECT_TRUE(cycle());
    RaceGarage race{.livery = "Blue 7", .track = "Spa"};
    EXPECT_TRUE(desk.offer(race, clock.now()));
    desk.see_live();
    EXPECT_FALSE(desk.take());
    desk.see_frozen(clock.now());
    // Frozen again is not enough: the race offered before the memory came alive is refused.
    EXPECT_FALSE(desk.offer(race, clock.now()));
}

TEST(LmuHandOff, goes_to_the_export_only_when_setups_may_be_written) {
    LogCapture log;
    ManualClock clock;
    RestSide rest({.port = 1}, clock);
    const auto find_it_frozen = [&](bool may_write) {
        settings::Config config;
        config.setup_engineer.auto_apply_enabled = may_write;
        rest.after_attempt(names::GameKind::LMU, config, telemetry::TelemetryError::Kind::GameNotRunning);
    };
    find_it_frozen(false);
    EXPECT_FALSE(log.has("LMU shared memory is frozen"));
    find_it_frozen(true);
    // The second attempt finds the same frozen memory and must not announce another poll, hence
    // the count of one below.
    find_it_frozen(true);
    EXPECT_EQ(log.count("CVX-5829: LMU shared memory is frozen, polling sessions/GetGameState every 10s for "
                        "a loaded garage"),
              1U);
}

}
