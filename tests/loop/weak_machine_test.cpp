/*
 * Drives simulated laps through the telemetry loop on a clock that is moved by hand, and delays
 * every second frame to play a computer that cannot keep up. The driving step emits throttle
 * changes and announces pauses, and both end up as words in one list, in the order in which they
 * came. The tests compare that list with what the coach said, with the laps in the store and with
 * the time of the drive. The driving step must be built before the loop, which takes its step.
 */
#include "base/log.h"
#include "base/record/json.h"
#include "driving/step/coaching_throttle.h"
#include "driving/step_in_store.h"
#include "loop/telemetry_loop.h"
#include "simulator/frames.h"

#include <gmock/gmock.h>

namespace {

using namespace std::chrono_literals;
using telemetry::TelemetryError;
using testing::ElementsAre;

// Holds a reference to the fixture's frame and returns a copy of it at each read, so whatever
// drive_until writes there is what the next tick gets. The frame has to outlive the reader.
struct FrameReader final : telemetry::TelemetryReader {
    explicit FrameReader(const telemetry::TelemetryData& frame) : frame(frame) {}
    const telemetry::TelemetryData& frame;

    tl::expected<void, TelemetryError> connect() override { return {}; }
    tl::expected<telemetry::TelemetryData, TelemetryError> read_frame() override { return frame; }
    void disconnect() override {}
    [[nodiscard]] std::string_view game_name() const override { return "Assetto Corsa Competizione"; }
};

// The real loop, driving step, queue and store, on a computer whose frames come as the test says.
struct WeakMachine : testing::Test, StepInStore {
    LogCapture log;
    bool is_weak = true;
    simulator::Drive drive{{.kind = simulator::Kind::practice, .cars = 1, .laps = 3}};
    double time = 0;
    telemetry::TelemetryData frame;
    std::vector<std::string> told, spoken;  // of the throttle; by the coach
    std::vector<double> told_at;

    telemetry::GameConnection connection;
    Guarded<telemetry::PacketMonitor> monitor;
    driving::DrivingStep watched_step{
        {.clock = clock,
         .profiler = profiler,
         .store = store,
         .reader = reader,
         .samples = sample_writer,
         .pool = pool,
         .queue = queue,
         .texts = texts,
         .sections = sections,
         .home = folder.path,
         .rows = rows,
         .coaching_state = coaching_state,
         .emit = [this](std::string_view event, const std::string& json) { hear(event, json); },
         .is_weak_machine = [this] { return is_weak; },
         .announce_pause = [this](bool begins) { told.emplace_back(begins ? "quiet" : "back"); }}};
    loop::TelemetryLoop loop{
        {.clock = clock,
         .profiler = profiler,
         .connection = connection,
         .packet_monitor = monitor,
         .settings = [this] { return config; },
         .change_settings = [](auto) {},
         .emit = [](std::string_view, const std::string&) {},
         .connector = loop::Connector(pool, {}),
         .silence = loop::Silence(pool, [](names::GameKind) { return true; }),
         .coach = loop::Coach({.profiler = profiler,
                               .queue = queue,
                               .texts = texts,
                               .log = coaching_log,
                               .coaching_state = coaching_state,
                               .speak = [this](const coaching::SpokenLine& line) { say(line.text); }}),
         .steps = {.driving = watched_step.step()}}};

    WeakMachine() {
        // The loop asks for its settings through a function that returns this pointer, so the
        // switch and the game are in place before the first tick. The reader is put into the
        // connection directly, and a drive begins as if the game had been found already.
        config->coaching.auto_throttle_performance = true;
        config->telemetry.selected_game = "acc";
        connection.reader.lock()->emplace(telemetry::ActiveReader{
            .reader = std::make_unique<FrameReader>(frame), .game = names::GameKind::ACC});
    }

    void hear(std::string_view event, const std::string& json) {
        if (event != "coaching-throttle-changed") return;
        const auto change = from_json<driving::ThrottleChange>(json).value();
        told.push_back(change.coaching_paused ? "pause" : std::to_string(change.throttle_level));
        // Only throttle events get a time. The words of announce_pause go into told alone, so the
        // two lists do not share their indices as soon as a pause was announced.
        told_at.push_back(time);
    }
    void say(const std::string& text) {
        spoken.push_back(text);
        voice.line_in_flight = false;
        voice.idle = true;
    }

    // Every second frame is late by that much: 110 ms make a jitter of 55, and a score of 45.
    void drive_until(const std::function<bool()>& is_done, std::chrono::milliseconds late) {
        for (int i = 0; !is_done(); ++i) {
            // A failed ASSERT leaves only this helper and not the test that called it. It ends the
            // wait when the drive has run out before the condition came true.
            ASSERT_LT(time, drive.end());
            frame = simulator::frame_of(drive.at(time));
            loop.tick();
            // The clock stands still until the other threads are done, so what they do for this
            // frame belongs to the same moment in each run of the test.
            wait_for_other_threads();
            const auto wait = 33ms + (i % 2) * late;
            clock.advance(wait);
            time += Seconds(wait).count();
        }
    }
    void struggle_until_throttled() {
        drive_until([&] { return !told.empty(); }, 110ms);
        // Twenty more seconds of the same trouble show that the first answer is also the last:
        // whatever else the throttle did in that time would be in the list.
        drive_until([&, end = time + 20] { return time > end; }, 110ms);
    }
    std::ptrdiff_t timed_laps() {
        return std::ssize(
            store.lock()->rows<std::int64_t>("SELECT lap_id FROM laps WHERE lap_time > 0").value());
    }
};

TEST_F(WeakMachine, pauses_the_coach_records_the_lap_and_comes_back_step_by_step) {
    struggle_until_throttled();
    EXPECT_NEAR(monitor.lock()->snapshot().stability_score, 45, 0.1);
    drive_until([&, before = timed_laps()] { return timed_laps() > before; }, 110ms);
    EXPECT_THAT(told, ElementsAre("pause", "quiet"));
    EXPECT_THAT(spoken, testing::Contains(texts.translate("session.performance_low")));

    drive_until([&] { return told.back() == "1"; }, 0ms);
    ASSERT_THAT(told, ElementsAre("pause", "quiet", "4", "back", "2", "1"));
    // These are the steps from 4 to 2 and from 2 to 1. told_at holds the times of "pause", "4",
    // "2" and "1", because "quiet" and "back" have none, so index 1 is the "4" that stands third
    // in told.
    EXPECT_NEAR(told_at[2] - told_at[1], 10, 0.1);
    EXPECT_NEAR(told_at[3] - told_at[2], 10, 0.1);
}

TEST_F(WeakMachine, a_strong_one_only_says_less) {
    is_weak = false;
    struggle_until_throttled();
    EXPECT_THAT(told, ElementsAre("4"));
    EXPECT_THAT(spoken, testing::Not(testing::Contains(texts.translate("session.performance_low"))));
}

TEST_F(WeakMachine, in_a_race_it_only_says_less) {
    drive = simulator::Drive({.kind = simulator::Kind::race, .cars = 2, .laps = 3});
    struggle_until_throttled();
    EXPECT_THAT(told, ElementsAre("4"));
}

TEST_F(WeakMachine, a_pause_ends_with_the_switch_and_with_a_mode_of_the_drivers_own) {
    struggle_until_throttled();
    const auto change = [&](auto edit) {
        // The settings are copied and the pointer exchanged, so whoever still holds the old ones
        // sees no change in the middle of a tick. One second of driving is then enough for the new
        // ones to be heard, while the frames are still late. Thus switching back on brings the
        // second "pause" at once, and the full mode ends it with "1".
        config = std::make_shared<settings::Config>(*config);
        edit(*config);
        drive_until([&, end = time + 1] { return time > end; }, 110ms);
    };
    change([](auto& now) { now.coaching.auto_throttle_performance = false; });
    change([](auto& now) { now.coaching.auto_throttle_performance = true; });
    change([](auto& now) { now.system.performance_mode = settings::PerformanceMode::full; });
    EXPECT_THAT(told, ElementsAre("pause", "quiet", "1", "pause", "1"));
}

}
