#include "telemetry/acc/broadcasting/client.h"

#include "base/log.h"
#include "simulator/acc_broadcast.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

using namespace telemetry::acc::broadcasting;
using simulator::ByteWriter;

namespace {

// A client and a game that talk in turns.
struct AccClient : testing::Test {
    ManualClock clock;
    LogCapture log;
    simulator::Drive drive{{.kind = simulator::Kind::practice, .cars = 3, .laps = 1}};
    simulator::AccBroadcast game{0, "secret"};
    std::unique_ptr<Client> client = *Client::open(game.port(), clock);
    int session = 0;
    double time = 0;

    void talk() {
        game.answer();
        clock.advance(std::chrono::milliseconds(100));
        time += 0.1;
        game.send(drive.at(time), session);
        EXPECT_TRUE(client->update());
        game.answer();
        EXPECT_TRUE(client->update());
    }
    void enrol() {
        EXPECT_TRUE(client->enrol("secret"));
        talk();
        talk();
        ASSERT_TRUE(client->is_registered());
    }
    void announce(int type, const std::string& text) {
        ByteWriter event;
        event.byte(7).byte(type).text(text).number(std::int32_t{1000}).number(std::int32_t{1});
        game.send_to_all(event.bytes);
    }
};

TEST_F(AccClient, is_refused_with_a_wrong_password_which_no_log_shows) {
    EXPECT_TRUE(client->enrol("guess"));
    talk();
    EXPECT_FALSE(client->is_registered());
    EXPECT_TRUE(log.has("ACC Broadcasting registration failed: Wrong password"));
    EXPECT_FALSE(log.has("guess") || log.has("67 75 65 73 73"));
    EXPECT_EQ(game.received.size(), 1U);
}

TEST_F(AccClient, learns_who_drives_and_forgets_it_with_the_session) {
    enrol();
    EXPECT_EQ(client->heard().entries.size(), 3U);
    EXPECT_EQ(client->active_cars().size(), 3U);
    EXPECT_EQ(client->driver_name(simulator::acc_car_id(1)), "Bruno Bergström");
    EXPECT_EQ(client->track()->length, 7004);
    announce(5, "");
    talk();
    EXPECT_EQ(client->heard().events.size(), 1U);

    session = 1;
    game.send(drive.at(time), session);
    EXPECT_TRUE(client->update());
    EXPECT_TRUE(client->heard().events.empty() && client->heard().entries.empty());
    EXPECT_FLOAT_EQ(*client->heard().replay_starts_at, client->heard().session->session_time);
    talk();
    EXPECT_EQ(client->heard().entries.size(), 3U);
}

TEST_F(AccClient, keeps_the_last_fifty_events_and_a_crash_longer_than_laps) {
    enrol();
    announce(4, "crash");
    for (int i = 0; i < 51; ++i) announce(5, std::to_string(i));
    talk();
    ASSERT_EQ(client->heard().events.size(), 50U);
    EXPECT_EQ(client->heard().events.front().message, "crash");
    EXPECT_EQ(client->heard().events.at(1).message, "2");
    EXPECT_EQ(client->heard().events.back().message, "50");
}

TEST_F(AccClient, finds_the_lap_time_in_the_announcement_of_a_best_lap) {
    enrol();
    for (const char* message : {"1:47.203", "Best lap: 12:07.003!", "1:7.2", "\xFF", "0:00.000"})
        announce(6, message);
    announce(5, "1:47.203");
    talk();
    std::vector<std::optional<std::int32_t>> times;
    for (const auto& event : client->heard().events) times.push_back(event.lap_time_ms);
    EXPECT_THAT(times, testing::ElementsAre(107'203, 727'003, std::nullopt, std::nullopt, std::nullopt,
                                            std::nullopt));
}

TEST_F(AccClient, notices_a_silent_game) {
    enrol();
    clock.advance(std::chrono::seconds(6));
    EXPECT_TRUE(client->update());
    EXPECT_TRUE(client->heard().cars.empty() && client->is_registered());
    clock.advance(std::chrono::seconds(4));
    EXPECT_TRUE(client->update());
    EXPECT_FALSE(client->is_registered());
}

TEST_F(AccClient, drops_nonsense_and_stops_complaining_about_it) {
    enrol();
    const ByteWriter cut =
        std::move(ByteWriter().byte(6).number(std::uint16_t{1}).byte(3).number(std::uint16_t{60'000}));
    for (int i = 0; i < 20; ++i) game.send_to_all(cut.bytes);
    for (int i = 0; i < 20; ++i) game.send_to_all(ByteWriter().byte(77).bytes);
    game.send_to_all({});
    EXPECT_TRUE(client->update());
    EXPECT_EQ(client->heard().entries.size(), 3U);
    EXPECT_LE(log.count("Failed to parse EntryListCar message"), 4U);
    EXPECT_LE(log.count("Unknown message type 77"), 4U);
    game.send_to_all(std::vector<std::byte>(3000));
    EXPECT_FALSE(client->update());
    talk();
}

TEST_F(AccClient, blanks_the_hud_and_puts_it_back) {
    client->blanks_hud = true;
    enrol();
    talk();
    EXPECT_EQ(game.hud_page, "Blank");
    clock.advance(std::chrono::seconds(12));  // the game was silent, and the connection counts as lost
    EXPECT_TRUE(client->update());
    EXPECT_FALSE(client->is_registered());
    client.reset();
    game.answer();
    EXPECT_EQ(game.hud_page, "Basic HUD");
}

TEST_F(AccClient, turns_the_camera_when_the_replay_it_asked_for_plays) {
    enrol();
    const auto nobody =
        client->request_instant_replay(0, 1000, Focus{.camera_set = "set1", .camera = "", .car = 2});
    EXPECT_TRUE(nobody);
    game.answer();
    EXPECT_EQ(game.focused_car, simulator::acc_car_id(2));
    talk();
    talk();
    EXPECT_EQ(game.focused_car, 2);
    EXPECT_EQ(game.camera_set, "Drivable");
    EXPECT_TRUE(client->heard().session->is_replay_playing);
}

}
