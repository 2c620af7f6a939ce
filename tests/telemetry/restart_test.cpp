/*
 * Drives a simulated race in lock step with the reader, restarts it, and checks that the frames no
 * longer carry events of the race before. It runs once for each game id listed at the end.
 */
#include "telemetry/stand_in/lock_step.h"

#include <gtest/gtest.h>

namespace {

struct Restart : testing::TestWithParam<std::string> {};

TEST_P(Restart, has_no_news_of_the_race_before) {
    LockStep game(GetParam(), {.cars = 20, .laps = 3, .until_green = 5});
    game.only_watch();
    ASSERT_TRUE(game.connect());
    telemetry::TelemetryData frame;
    // Steps without a frame leave the last one in place, so the checks below look at the newest
    // frame that came.
    const auto drive_until = [&](double seconds) {
        while (game.time < seconds)
            if (auto read = game.step(0.033)) frame = *std::move(read);
    };
    // There must be old events before the restart, or their absence afterwards would prove
    // nothing.
    drive_until(200);
    EXPECT_FALSE(frame.broadcast_events.empty());

    game.restart();
    drive_until(game.drive.at(0).started_at + 2);
    for (const telemetry::BroadcastEvent& event : frame.broadcast_events)
        if (event.event_type != telemetry::BroadcastEventType::GreenFlag)
            ADD_FAILURE() << static_cast<int>(event.event_type) << " " << event.time_ms << " "
                          << event.driver_name.value_or("") << " " << event.detail.value_or("");
    // The pointer is null where a reader offers no camera, and the replay check is then skipped.
    if (telemetry::SpectatorControls* camera = game.active->reader->spectator()) {
        EXPECT_EQ(camera->spectator_state().replay_window->lower, 0);
    }
}

INSTANTIATE_TEST_SUITE_P(, Restart, testing::Values<std::string>("acc", "lmu"),
                         [](const auto& game) { return game.param; });

}
