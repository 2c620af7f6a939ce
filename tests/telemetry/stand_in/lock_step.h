#pragma once
#include "simulator/game.h"
#include "simulator/udp_server.h"
#include "telemetry/reader/active_reader.h"

#include <array>
#include <filesystem>
#include <functional>
#include <memory>
#include <string>
#include <string_view>
#include <thread>

// Any stand-in game and its real reader on one clock, so that minutes of driving take a moment.
struct LockStep {
    LockStep(std::string_view id, const simulator::Plan& plan, const std::string& track = "spa")
        : kind(names::game_id_from_str(id).value()), drive(simulator::game_of(id).plan(plan)) {
        options.shared_memory_folder = folder;
        game = simulator::game_of(id).make({.folder = folder, .track = track});
    }

    // Connecting takes its time on the real clock; the game goes on meanwhile.
    tl::expected<void, telemetry::TelemetryError> connect() {
        go_on(0);
        const std::jthread running([this](const std::stop_token& stop) {
            while (!stop.stop_requested()) {
                go_on(0.02);
                std::this_thread::sleep_for(std::chrono::milliseconds(20));
            }
        });
        auto connected = telemetry::create_telemetry_reader(kind, options, clock);
        if (!connected) return tl::unexpected(std::move(connected).error());
        active = std::move(*connected);
        return {};
    }

    void go_on(double seconds) {
        if (screen == simulator::Screen::driving) time += seconds;
        clock.advance(std::chrono::duration_cast<std::chrono::nanoseconds>(Seconds(seconds)));
        if (!is_publishing) return;
        const auto& happenings = drive.happenings();
        for (; announced < happenings.size() && happenings[announced].at <= time; ++announced)
            game->announce(happenings[announced]);
        game->publish(moment_at(time), screen);
        wait_for_datagrams();
    }

    // Nobody drives here: the program looks on, at each car for so many seconds if not just at the first.
    void only_watch(std::optional<double> shown_for = {}) {
        options.spectator_mode = true;
        moment_at = [this, shown_for](double at) {
            simulator::Moment moment = drive.at(at);
            moment.is_watched = true;
            if (shown_for)
                moment.player = static_cast<int>(at / *shown_for) % static_cast<int>(moment.cars.size());
            return moment;
        };
    }

    // Another session
    void begin(const simulator::Plan& plan) {
        drive = simulator::Drive(of_game().plan(plan));
        begin_anew();
        game->begin_session();
    }
    void restart() {
        begin_anew();
        game->restart();
    }

    [[nodiscard]] simulator::CarState own_car() const {
        const simulator::Moment now = drive.at(time);
        return now.cars[static_cast<std::size_t>(now.player)];
    }
    // Of the driver's timed laps but those into the pits, as the game has them, s
    [[nodiscard]] std::vector<double> lap_times() const {
        std::vector<double> times;
        for (const simulator::Happening& each : drive.happenings()) {
            if (each.what != simulator::Happening::What::lap || each.car != drive.at(0).player) continue;
            const simulator::Moment then = drive.at(each.at - 0.01);
            if (then.cars[static_cast<std::size_t>(then.player)].stage == simulator::Stage::in_lap) continue;
            const bool from_green =
                of_game().first_lap_from_green && then.kind == simulator::Kind::race && each.lap == 1;
            times.push_back(from_green ? each.at - then.started_at : *each.time_ms / 1000.0);
        }
        return times;
    }

    // The game's next moment, and what the reader makes of it.
    tl::expected<telemetry::TelemetryData, telemetry::TelemetryError> step(double seconds = 0.1) {
        go_on(seconds);
        return active->reader->read_frame();
    }
    telemetry::TelemetryData after(double seconds) {
        telemetry::TelemetryData last;
        for (double passed = 0; passed < seconds; passed += 0.1)
            if (auto frame = step()) last = *std::move(frame);
        return last;
    }

    names::GameKind kind;
    simulator::Drive drive;
    std::function<simulator::Moment(double)> moment_at = [this](double at) { return drive.at(at); };
    std::string folder = (std::filesystem::temp_directory_path() / "lock_step").string();
    std::unique_ptr<simulator::Game> game;
    ManualClock clock;
    telemetry::ReaderOptions options;
    std::optional<telemetry::ActiveReader> active;
    simulator::Screen screen = simulator::Screen::driving;
    double time = 0;
    std::size_t announced = 0;
    bool is_publishing = true;

private:
    [[nodiscard]] const simulator::GameOf& of_game() const {
        return simulator::game_of(names::game(kind).id);
    }
    void begin_anew() {
        time = 0;
        announced = 0;
    }
    // A busy system hands them on a while after they were sent, in their order: one of our own comes last.
    void wait_for_datagrams() {
        mailbox_.send({.port = mailbox_.port()}, std::array{std::byte{0}});
        for (int attempts = 0; attempts < 100'000 && !mailbox_.receive(); ++attempts)
            std::this_thread::yield();
    }
    simulator::UdpServer mailbox_{0};
};
