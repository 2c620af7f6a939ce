/*
 * Drives the camera commands of a whole Studio against a Game that only logs what reaches it. A
 * command is answered at once while a worker carries it out later, so the tests compare answers
 * directly but await effects in the log through logs(). The clock is moved by hand, which lets
 * them check a time limit to the millisecond. A test without connect() has no reader at all, which
 * is a different case from a reader that can't be steered.
 */
#include "broadcast/studio.h"
#include "simulator/tcp_client.h"

#include <gmock/gmock.h>

namespace broadcast {
namespace {

using namespace std::chrono_literals;
using telemetry::SpectatorState;
using telemetry::TelemetryError;

// Writes what it is told into the log.
struct Game final : telemetry::TelemetryReader, telemetry::SpectatorControls {
    bool can_be_steered = true;

    Done connect() override { return {}; }
    tl::expected<telemetry::TelemetryData, TelemetryError> read_frame() override { return {}; }
    void disconnect() override {}
    [[nodiscard]] std::string_view game_name() const override { return "Game"; }
    // A null pointer stands for a game that is connected but offers no camera control.
    [[nodiscard]] SpectatorControls* spectator() override { return can_be_steered ? this : nullptr; }

    [[nodiscard]] SpectatorState spectator_state() const override { return {}; }
    // The full stop keeps this line apart from the next method's: "game: car 8." is not found in
    // "game: car 8 from set1/Cam2". The comma lets one return both log and report success.
    Done set_camera_focus(std::uint16_t car) override { return log_info("game: car {}.", car), Done(); }
    Done focus_car_with_camera(std::uint16_t car, const std::string& set,
                               const std::string& camera) override {
        return log_info("game: car {} from {}/{}", car, set, camera), Done();
    }
    Done set_camera(const std::string&, const std::string&) override { return {}; }
    Done request_instant_replay(const telemetry::InstantReplay& replay) override {
        return log_info("game: replay of car {}", replay.initial_car_index), Done();
    }
    Done set_hud_page(const std::string&) override { return {}; }
};

struct Camera : testing::Test, Studio {
    Camera() { server.start_overlay_server(); }

    // Puts a new reader in the place of an earlier one, so a test can change the game halfway
    // through.
    void connect(bool can_be_steered = true) {
        auto reader = std::make_unique<Game>();
        reader->can_be_steered = can_be_steered;
        game.reader.lock()->emplace(telemetry::ActiveReader{std::move(reader), names::GameKind::ACC});
    }
    // Waits for the worker to write the text. It suits only what must appear; that something is
    // absent has to be asked of the log directly.
    bool logs(std::string_view text) const {
        return comes_true([&] { return log.has(text); });
    }
};

TEST_F(Camera, a_command_is_answered_at_once_and_its_fate_is_logged) {
    EXPECT_EQ(to_json(camera.focus({7})), R"({"success":true,"message":"Focused on car 7"})");
    // The missing reader does not change the answer above; only the log tells of it.
    EXPECT_TRUE(logs("[CAMERA CONTROL] No telemetry reader connected"));

    connect();
    // A camera set without a camera is not enough, so this becomes a plain focus on car 8. Only
    // the next call, with both, reaches focus_car_with_camera.
    std::ignore = camera.focus({8, "set1"});
    std::ignore = camera.focus({9, "set1", "Cam2"});
    EXPECT_TRUE(logs("game: car 8.") && logs("game: car 9 from set1/Cam2"));

    connect(false);
    EXPECT_TRUE(camera.set_hud_page({"TV\nHUD"}).success && camera.replay({0, 1000}).success);
    // The line break in the page's name is logged as a space, so a request can't begin a log line
    // of its own.
    EXPECT_TRUE(logs("HUD page command sent: TV HUD"));
    EXPECT_TRUE(logs("Command failed: Feature not supported: HUD page control not supported for this game"));
    EXPECT_TRUE(logs("Instant replay not supported for this game"));

    camera.stop_processor();
    EXPECT_EQ(camera.set_camera({"set1", "Cam1"}).message, "Camera control not available");
}

TEST_F(Camera, a_replay_must_be_one_that_the_game_would_play) {
    const std::string invalid = "Invalid replay time or duration";
    // Each request begins with start and duration in ms. A duration of 1 and one of 60'000 are
    // accepted, 0.5 and 60'000.5 are not. A start of -1 is invalid, but -0.0 is not less than
    // zero, so it passes that check and fails at the buffer from 1000 to 5000.
    const std::pair<ReplayRequest, std::string> cases[] = {
        {{-1, 1000}, invalid},
        {{2000, 0.5F}, invalid},
        {{2000, 60'000.5F}, invalid},
        {{1000, 1}, "Replay requested: 1000ms for 1ms"},
        {{5000, 60'000}, "Replay requested: 5000ms for 60000ms"},
        {{-0.0F, 1000}, "Replay rejected: start_session_time -0ms outside buffer [1000, 5000]ms"}};
    game.spectator_state.set(std::optional(SpectatorState{.replay_window = {{1000, 5000}}}));
    for (const auto& [request, message] : cases) {
        EXPECT_EQ(camera.replay(request).message, message);
        // Longer than an accepted replay blocks the next one, so that each case is judged on its
        // own numbers.
        clock.advance(2s);
    }
    EXPECT_THAT(
        to_json(camera.replay({5001, 1000})),
        testing::EndsWith(R"("error":"replay_out_of_buffer","window":{"lower":1000.0,"upper":5000.0}})"));
    // This replaces the whole state, including the window, so only the running replay can be the
    // reason for the refusal.
    game.spectator_state.set(std::optional(SpectatorState{.is_replay_playing = true}));
    EXPECT_EQ(camera.replay({2000, 1000}).error, "replay_already_playing");
}

TEST_F(Camera, a_replay_blocks_the_next_until_the_game_has_had_time_to_start_it) {
    connect();
    EXPECT_TRUE(camera.replay({60'000, 15'000, 71'000, 5}).success);
    // One millisecond short of the limit: at 1499 the next replay is refused, at 1500 it is
    // accepted.
    clock.advance(1499ms);
    EXPECT_EQ(camera.replay({0, 1000}).message, "A replay was just requested, wait for it to start");
    EXPECT_TRUE(logs("game: replay of car 5"));

    // Taking the pending replay changes the tracker, so it is done to a copy and the block is
    // still in place for the last check. The end is start plus duration, 60'000 + 15'000.
    ReplayTracker before = *camera.replays.lock();
    const PendingReplay pending = before.take_pending_replay().value();
    EXPECT_EQ(std::tie(pending.end_ms, pending.event_time_ms, pending.car_index),
              std::tuple(75'000, 71'000, 5));
    clock.advance(1ms);
    EXPECT_TRUE(camera.replay({0, 1000}).success);
}

TEST_F(Camera, one_page_directs_until_another_takes_over_or_it_is_closed) {
    EXPECT_EQ(camera.direct({"one"}).page, "one");
    EXPECT_EQ(camera.direct({"two"}).page, "one");
    EXPECT_EQ(camera.direct({"two", true}).page, "two");
    EXPECT_EQ(camera.direct({"one"}).page, "two");
    clock.advance(9s);
    // Asking who directs does not renew the claim: a second later, ten after its last direct call,
    // the page has lost it.
    EXPECT_EQ(camera.director().page, "two");
    clock.advance(1s);
    EXPECT_EQ(camera.director().page, "");
    EXPECT_EQ(camera.direct({"one"}).page, "one");
}

TEST_F(Camera, a_full_queue_holds_up_no_other_request) {
    connect();
    // With the reader locked the worker is stuck on the first command. Cars 0 to 32 are 33
    // commands, so the other 32 fill the queue and the next one has to wait.
    auto busy = game.reader.lock();
    for (std::uint16_t car = 0; car < 33; ++car) std::ignore = camera.focus({car});  // one is with the worker
    const simulator::TcpClient director(port()), producer(port());
    director.send(
        "POST /api/camera/focus HTTP/1.1\r\nContent-Type: application/json\r\nContent-Length: 16\r\n\r\n"
        R"({"car_index":33})");
    producer.send("GET /health HTTP/1.1\r\n\r\n");
    EXPECT_THAT(producer.read_until("}"), testing::HasSubstr("overlay-server"));
    EXPECT_FALSE(log.has("car_index=33"));

    busy.unlock();
    EXPECT_THAT(director.read_until("}"), testing::HasSubstr("Focused on car 33"));
    // Has to be an assertion that ends the test: if the line were missing, find would give npos
    // and the comparison below would hold for the wrong reason.
    ASSERT_TRUE(logs("game: car 33."));
    EXPECT_LT(log.text().find("game: car 32."), log.text().find("game: car 33."));
}

}
}
