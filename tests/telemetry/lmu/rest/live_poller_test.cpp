/*
 * Tests the poll of the game's web interface during a drive, first alone and then behind the
 * reader. Alone, it runs one cycle at a time: a heartbeat tells it whether somebody drives,
 * answers go to a shared exchange, and the generation there ties them to one car and session. With
 * the reader, the poll runs on threads of its own, so those tests step the game's clock by hand
 * but wait for the threads in real time. Both halves check that values expire and that a finished
 * poll leaves nothing behind.
 */
#include "telemetry/lmu/rest/live_poller.h"

#include "base/log.h"
#include "simulator/lmu_rest.h"
#include "telemetry/lmu/buffers.h"
#include "telemetry/lmu/rest/rest_side.h"
#include "telemetry/lmu/stand_in_game.h"
#include "telemetry/told.h"

#include <gtest/gtest.h>

using namespace telemetry;
using namespace telemetry::lmu;
using namespace std::chrono_literals;
using Pages = std::vector<std::string>;

namespace {

// The poll in steps of a hand-moved clock, against the game's web interface of a race in its third lap.
struct LmuPoll : testing::Test {
    LogCapture log;
    ManualClock clock;
    simulator::Drive drive{{.cars = 6, .laps = 5}};
    simulator::LmuRest game{0};
    Garage garage;
    LiveExchange exchange;
    Heartbeat heartbeat{.driver = "nobody", .lap = 3, .slot = 4, .phase = green_flag, .in_real_time = true};
    // The order of the members matters from here on: the generation comes from the garage, and the
    // poller needs it along with the game's port, the exchange and the clock.
    std::uint64_t generation = garage.sit_down("Blue 7", "Hyper", 10)->generation;
    std::unique_ptr<LivePoller> poller = make_poller(false);

    LmuPoll() {
        game.show(drive.at(400), simulator::Screen::driving, 0);
        // The exchange must carry the poller's own generation, since a different one tells the
        // poll that its session has ended.
        exchange.state.lock()->generation = generation;
    }
    std::unique_ptr<LivePoller> make_poller(bool is_spectator) {
        return std::make_unique<LivePoller>(RestClient(game.port()), garage, exchange, clock,
                                            GarageVisit{"Blue 7", generation}, is_spectator);
    }
    bool cycle(std::chrono::milliseconds later = 250ms) {
        clock.advance(later);
        // Stamped with the new time on each call, so the heartbeat is fresh however far the clock
        // has moved.
        heartbeat.at = clock.now();
        *exchange.heartbeat.lock() = heartbeat;
        return poller->cycle();
    }
    LiveValues values() { return exchange.state.lock()->at(clock.now()); }
};

TEST_F(LmuPoll, asks_page_after_page_and_publishes_what_they_say) {
    // Nine cycles bring only seven requests: once each page has been asked for, none is due again
    // within these 2.25 s.
    for (int i = 0; i < 9; ++i) EXPECT_TRUE(cycle());
    EXPECT_EQ(game.asked(), (Pages{"watch/standings", "garage/getVehicleCondition", "garage/brakeinfo",
                                   "garage/PitMenu/receivePitMenu", "strategy/usage", "sessions/weather",
                                   "garage/UIScreen/CarSetupOverview"}));
    const LiveValues read = values();
    EXPECT_EQ(read.standings->size(), 6U);
    EXPECT_NEAR(*read.energy_per_lap, 0.055, 1e-5);
    EXPECT_GT(*read.energy, 0.7);
    EXPECT_NEAR((*read.discs)[0], 1,
                1e-6);  // the garage knows nothing of them yet: their first reading is new
    EXPECT_EQ(read.suspension_damage, Wheels{});
    EXPECT_EQ((*read.weather)[2][4]->sky, 2);
    EXPECT_EQ(garage.loaded("Blue 7")->brake_balance->text, "57.0:43.0");
    EXPECT_TRUE(garage.loaded("Blue 7")->settings->contains("VM_BRAKE_BALANCE"));

    cycle(5s);
    cycle();
    // A new lap is what makes the usage page due again; the standings and the car's condition came
    // back with time alone.
    ++heartbeat.lap;
    cycle();
    cycle(23s);
    const Pages asked = game.asked();
    // The first seven requests were checked above, so only the later ones are compared.
    EXPECT_EQ(Pages(asked.begin() + 7, asked.end()),
              (Pages{"watch/standings", "garage/getVehicleCondition", "strategy/usage", "watch/standings"}));
    clock.advance(31s);
    // Energy is dropped when it has not been renewed for 31 s, while the standings outlast it.
    EXPECT_FALSE(values().energy);
    EXPECT_EQ(values().standings->size(), 6U);
}

TEST_F(LmuPoll, is_silent_unless_somebody_drives) {
    struct Case {
        std::string_view gate;
        std::function<void(Heartbeat&)> change;
    };
    const std::vector<Case> cases{
        {"GamePhase(8)", [](Heartbeat& beat) { beat.phase = session_over; }},
        {"NotRealtime", [](Heartbeat& beat) { beat.in_real_time = false; }},
        {"InGarage", [](Heartbeat& beat) { beat.in_garage = true; }},
        {"InPits", [](Heartbeat& beat) { beat.in_pits = true; }},
        {"WrongMode", [](Heartbeat& beat) { beat.is_spectator = true; }},
    };
    // Called directly, because cycle() would supply the very heartbeat that is to be missing.
    EXPECT_TRUE(poller->cycle());
    EXPECT_TRUE(log.has("live poller gate: NoHeartbeat"));
    for (const Case& each : cases) {
        const Heartbeat before = heartbeat;
        // Each case spoils one condition of an otherwise good heartbeat, which is restored
        // afterwards, so the logged gate can only stem from that change.
        each.change(heartbeat);
        cycle();
        EXPECT_TRUE(log.has(fmt::format("live poller gate: {}", each.gate))) << each.gate;
        heartbeat = before;
    }
    EXPECT_TRUE(game.asked().empty());
    cycle();
    EXPECT_TRUE(log.has("live poller gate: open"));
    // The heartbeat is left 501 ms old and the poller called directly, so it counts as stale and
    // the single request made while the gate was open stays the only one.
    clock.advance(501ms);
    poller->cycle();
    EXPECT_TRUE(log.has("live poller gate: Stale"));
    EXPECT_EQ(game.asked().size(), 1U);
}

TEST_F(LmuPoll, of_a_spectator_asks_for_standings_only) {
    poller = make_poller(true);
    // The heartbeat has to agree with the poller's mode, otherwise the gate reports WrongMode and
    // nothing is asked.
    heartbeat.is_spectator = true;
    for (int i = 0; i < 5; ++i) cycle();
    EXPECT_EQ(game.asked(), Pages{"watch/standings"});
}

TEST_F(LmuPoll, waits_longer_after_each_failure_and_gives_up_after_three_time_outs) {
    game.answer("*", {.body = "<html>"});
    cycle();
    // The first failure bars requests for two seconds: nothing at 1999 ms, the second request at
    // 2001 ms. That one fails too, and another 3999 ms are not enough for a third.
    cycle(1999ms);
    cycle(2ms);
    cycle(3999ms);
    EXPECT_EQ(game.asked().size(), 2U);
    EXPECT_TRUE(log.has("[LMU_API] watch/standings failed: body did not parse"));
    game.answer("*", {.status = 503});
    cycle(60s);
    EXPECT_TRUE(log.has("failed: is unavailable"));
    game.answer("*", {.body = "[]", .after = 5s});
    // Steps of 60 s outlast any wait from earlier failures, so each of the three cycles really
    // asks and times out. The third ends the poll.
    EXPECT_TRUE(cycle(60s));
    EXPECT_TRUE(cycle(60s));
    EXPECT_FALSE(cycle(60s));
    EXPECT_TRUE(log.has("live poller stopped for this session after 3 timeouts in a row"));
}

// Whatever the pages say, nothing but their own values is lost.
TEST_F(LmuPoll, lives_with_answers_of_another_shape) {
    for (const char* odd : {"null", "7", R"("text")", "[]", "{}", "[[[]]]", R"([{"a":[{"b":null}]}])"}) {
        game.answer("*", {.body = odd});
        // Steps of 31 s let older values expire and pages fall due again, so each shape gets to
        // more than one of them.
        for (int i = 0; i < 7; ++i) EXPECT_TRUE(cycle(31s)) << odd;
    }
    const LiveValues read = values();
    EXPECT_FALSE(read.energy || read.energy_per_lap || read.tyres || read.discs);
}

TEST_F(LmuPoll, ends_with_its_session) {
    EXPECT_TRUE(cycle());
    // Session 11 gives the same car a new generation. The poll still holds the old one and ends by
    // itself at its next cycle.
    const auto next = garage.sit_down("Blue 7", "Hyper", 11);
    exchange.state.lock()->generation = next->generation;
    EXPECT_FALSE(cycle());
    EXPECT_TRUE(log.has(fmt::format("live poller stopped: session {} ended", generation)));
}

// ---- with the reader --------------------------------------------------------------------------------------

struct LmuWithRest : testing::Test {
    LogCapture log;
    Guarded<std::pair<std::string, std::string>> model;  // outlives the game, whose threads write it
    LmuGame game{{.cars = 6, .laps = 5}};

    LmuWithRest() {
        // The folder is read without a check, so this relies on being called only when it is
        // known.
        const auto note_model = [this](const LoadedCar& car) { *model.lock() = {car.name, *car.folder}; };
        game.options.lmu_rest = std::make_shared<RestSide>(
            RestSide::Settings{.port = game.rest.port(), .note_model = note_model}, game.clock);
        EXPECT_TRUE(game.connect());
    }
    void drive(double seconds) {
        for (double passed = 0; passed < seconds; passed += 0.1) frame = game.step().value();
    }
    // On the real clock, while the game's stands still
    bool comes(const std::function<bool()>& condition) {
        // The limit keeps a failing test from hanging. The condition is evaluated once more after
        // the loop, so one that drives moves the game a further step and must still hold then.
        const auto end = std::chrono::steady_clock::now() + 20s;
        while (!condition() && std::chrono::steady_clock::now() < end) std::this_thread::sleep_for(5ms);
        return condition();
    }
    bool is_logged(std::string_view text) {
        return comes([&] { return log.has(text); });
    }
    TelemetryData frame;
};

TEST_F(LmuWithRest, starts_after_three_seconds_and_adds_to_the_frames) {
    // At 2.9 s the car has not been driven long enough; the next 0.3 s pass the three-second mark.
    drive(2.9);
    EXPECT_FALSE(log.has("live poller started"));
    drive(0.3);
    EXPECT_TRUE(is_logged("[LMU_API] live poller started for Inter Europol Competition"));
    EXPECT_TRUE(
        comes([&] { return game.rest.asked().size() == 10; }));  // seven of the poll, three of the garage
    EXPECT_TRUE(is_logged("[LMU_API] garage setup for"));
    EXPECT_TRUE(
        comes([&] { return *model.lock() == std::pair(frame.car, std::string("Porsche_963_2023")); }));
    drive(0.5);  // the reader does not wait for a busy garage, but asks again with the next frame
    EXPECT_EQ(frame.opponents.player_car_number, std::to_string(simulator::driver_of(4).number));
    EXPECT_TRUE(frame.opponents.opponents[0].team_name);
    EXPECT_GT(frame.session.ve_fraction, 0.9F);
    // The garage gives 165 kPa and the frame carries psi: 165 * 0.145038 is about 23.93.
    EXPECT_FLOAT_EQ(told(frame.cold_tyre_pressure)[0], 165 * 0.145038F);
    EXPECT_NEAR(frame.pad_life[0], 0.99, 1e-6);

    game.blocks.retouch = [&] { game.blocks.scoring.row(scoring::cars, 4).set(scoring::in_pits, 1); };
    drive(0.1);
    EXPECT_TRUE(is_logged("[LMU_API] live poller gate: InPits"));
    drive(4);
    // The pits only close the gate of the running poll. Four more seconds would be enough to start
    // another, and none may appear.
    EXPECT_EQ(log.count("live poller started"), 1U);
}

TEST_F(LmuWithRest, asks_for_a_spectator_too_but_not_for_a_garage) {
    game.blocks.retouch = [&] { game.blocks.scoring.row(scoring::cars, 4).set(scoring::is_player, 0); };
    drive(3.3);
    EXPECT_TRUE(is_logged("spectator true)"));
    EXPECT_TRUE(comes([&] {
        // Driving inside the condition is necessary: answers arrive in real time, but only a new
        // step puts them into a frame.
        drive(0.1);
        return frame.opponents.opponents[0].car_number.has_value();
    }));
    EXPECT_FALSE(frame.session.ve_fraction);
    // A spectator has no car of his own to leave out, so all six are opponents.
    EXPECT_EQ(frame.opponents.opponents.size(), 6U);
    EXPECT_EQ(game.rest.asked().front(), "watch/standings");
    EXPECT_FALSE(log.has("garage/summary"));
}

TEST_F(LmuWithRest, goes_on_without_a_server_that_no_longer_answers) {
    drive(3.2);
    ASSERT_TRUE(comes([&] {
        drive(0.1);
        return frame.session.ve_fraction.has_value();
    }));
    game.rest.answer("*", {.after = 10s});
    drive(1);
    // One second after the server falls silent, the last known energy is still in the frames; it
    // disappears only with age, after the 30 s further down.
    EXPECT_TRUE(frame.session.ve_fraction);
    ASSERT_TRUE(comes([&] {
        drive(0.1);
        return log.has("live poller stopped for this session after 3 timeouts in a row");
    }));
    drive(30);
    EXPECT_FALSE(frame.session.ve_fraction);
    EXPECT_GT(frame.speed, 0);
    // A poll that gave up is not started again for this session, although the car keeps driving.
    EXPECT_EQ(log.count("live poller started"), 1U);
}

// The answer to a question about the old car comes when another one is driven.
TEST_F(LmuWithRest, a_late_answer_is_for_nobody) {
    drive(3.2);
    ASSERT_TRUE(comes([&] {
        drive(0.1);
        return frame.session.ve_fraction.has_value();
    }));
    game.rest.answer("*", {.body = R"([{"slotID":4,"player":true,"veFraction":0.123}])", .after = 700ms});
    const std::size_t asked = game.rest.asked().size();
    // Six seconds make the standings due again, and the wait below ensures that the slow request
    // is under way before the car changes.
    drive(6);
    ASSERT_TRUE(comes([&] { return game.rest.asked().size() > asked; }));
    game.blocks.retouch = [&] {
        game.blocks.motion.row(motion::cars, 4).set(motion::vehicle, "Another car");
    };
    // The new car's poll gets no energy from the 404 answers, so any value in the frames could
    // only be the old car's 0.123.
    game.rest.answer("*", {.status = 404});
    drive(0.1);
    EXPECT_FALSE(frame.session.ve_fraction);
    drive(3.3);  // by now the new car has a poll of its own
    EXPECT_TRUE(is_logged("live poller stopped: session"));
    drive(0.1);
    EXPECT_FALSE(frame.session.ve_fraction);
}

}
