/*
 * Runs a simulated game and the real reader in one process for the tests. Each step moves the game
 * time and the manual clock by the same amount, publishes the moment as shared memory pages and as
 * broadcast records, and then lets the reader read a frame. Call connect first, since it creates
 * the reader that step uses. Tests change the public fields between steps to alter what is
 * published.
 */
#pragma once
#include "simulator/acc_broadcast.h"
#include "simulator/acc_pages.h"
#include "telemetry/acc/reader.h"

#include <gtest/gtest.h>

#include <atomic>
#include <functional>
#include <thread>

// The stand-in game and the real reader on one clock, so that minutes of driving take a moment.
struct StandInGame {
    explicit StandInGame(const simulator::Plan& plan, const std::string& password = {},
                         const simulator::AccTrack& track = simulator::acc_spa)
        : drive(simulator::game_of("acc").plan(plan)), pages(folder, {}, track), broadcast(0, password) {
        broadcast.track = track;
        options.shared_memory_folder = folder;
        options.acc_broadcasting_port = broadcast.port();
    }

    // Connecting takes its time on the real clock; the game goes on meanwhile.
    tl::expected<void, telemetry::TelemetryError> connect() {
        reader = telemetry::acc::make_reader(options, clock);
        std::atomic<bool> is_done = false;
        // The reader waits in real time for answers, so another thread has to keep publishing.
        // Game time stands still meanwhile, and the thread is joined before anything else touches
        // the game.
        std::thread game([&] {
            while (!is_done) {
                publish();
                std::this_thread::sleep_for(std::chrono::milliseconds(20));
            }
        });
        auto connected = reader->connect();
        is_done = true;
        game.join();
        return connected;
    }

    void publish() {
        const simulator::Moment moment = moment_at(time);
        pages.publish(moment, screen, session);
        if (!is_broadcasting) return;
        broadcast.answer();
        broadcast.send(moment, session);
    }

    // The game's next moment, and what the reader makes of it.
    tl::expected<telemetry::TelemetryData, telemetry::TelemetryError> step(double seconds = 0.1) {
        time += seconds;
        clock.advance(std::chrono::duration_cast<std::chrono::nanoseconds>(Seconds(seconds)));
        publish();
        return reader->read_frame();
    }
    // Returns the last frame that could be read, or an empty one if none could; errors on the way
    // are dropped.
    telemetry::TelemetryData after(double seconds) {
        telemetry::TelemetryData last;
        // Ten times 0.1 adds up to slightly less than 1 in a double, so after(1) takes eleven
        // steps.
        for (double passed = 0; passed < seconds; passed += 0.1)
            if (auto frame = step()) last = *std::move(frame);
        return last;
    }

    simulator::Drive drive;
    std::function<simulator::Moment(double)> moment_at = [this](double at) { return drive.at(at); };
    // Has to stand before the pages, which are constructed with it.
    std::string folder = testing::TempDir() + "game";
    simulator::AccPages pages;
    simulator::AccBroadcast broadcast;
    telemetry::ReaderOptions options;
    ManualClock clock;
    std::unique_ptr<telemetry::TelemetryReader> reader;
    double time = 0;
    int session = 0;
    simulator::Screen screen = simulator::Screen::driving;
    bool is_broadcasting = true;
};
