#include "app/answer_as_child.h"
#include "app/start_subsystems.h"
#include "commands/all.h"
#include "commands/run.h"
#include "settings/settings_store.h"
#include "simulator/game.h"
#include "simulator/tcp_client.h"
#include "simulator/voice_model.h"
#include "telemetry/game_connection.h"

#include <gtest/gtest.h>
#include <unistd.h>

#include <cstdlib>

using namespace std::chrono_literals;

namespace app {
namespace {

std::chrono::seconds how_long() {
    const char* seconds = std::getenv("SECONDS_TOGETHER");
    return std::chrono::seconds(seconds ? std::atoi(seconds) : 5);
}

// Comes and goes, as if the driver restarted it again and again.
void play(const std::stop_token& stop) {
    const simulator::Drive drive(
        {.kind = simulator::Kind::race, .cars = 20, .laps = 40, .until_green = 2, .by_time = true});
    constexpr double speed_up = 20, frame_s = 1.0 / 60;
    for (double time = 0; !stop.stop_requested();) {
        const auto game = simulator::acc({});
        for (int frame = 0; frame < 180 && !stop.stop_requested(); ++frame, time += speed_up * frame_s) {
            game->publish(drive.at(std::min(time, drive.end())), simulator::Screen::driving);
            std::this_thread::sleep_for(std::chrono::duration<double>(frame_s));
        }
        std::this_thread::sleep_for(200ms);
    }
}

// A page in stream software. Only the broadcast edition serves it.
void watch_stream(const std::stop_token& stop, std::uint16_t port) {
    while (!stop.stop_requested()) {
        const simulator::TcpClient page(port);
        if (page.is_connected() && page.join_stream())
            for (int part = 0; part < 100 && !stop.stop_requested() && page.skip(2000);) ++part;
        std::this_thread::sleep_for(50ms);
    }
}

// What the pages ask without knowing anything yet. Answers come from whichever thread has them.
void ask_everything(commands::Runner& runner, const std::vector<std::string_view>& questions,
                    std::atomic<int>& answers) {
    const auto answered = [&answers](const std::string&) { ++answers; };
    for (const std::string_view question : questions)
        runner.run({"main", std::string(question), "{}", answered, answered});
}

std::vector<std::string_view> questions_among(const commands::Commands& commands) {
    std::vector<std::string_view> questions;
    for (const commands::Command& command : commands.all())
        if (command.arguments == &records::type_of<commands::NoArguments> && command.name.starts_with("get_")
            && command.in != commands::In::window)
            questions.push_back(command.name);
    return questions;
}

// Turns on and off what has threads, files or devices of its own.
void change_settings(settings::SettingsStore& store, int round) {
    const bool on = round % 2 == 0;
    ASSERT_TRUE(store.change([&](settings::Config& config) {
        config.audio.enabled = round % 5 != 4;
        config.audio.volume = on ? 0.5F : 0.7F;
        config.coaching.enabled = round % 7 != 6;
        for (auto& [number, level] : config.coaching.levels) level.enabled = true;
        config.coaching.auto_throttle_performance = on;
        config.haptic.enabled = on;
        config.setup_engineer.auto_apply_enabled = on;
        config.ui.overlay_server.enabled = true;
    }));
}

// The whole program but its windows. Under the thread sanitizer this finds what no room's own tests can.
void run_together(names::Edition edition) {
    const auto folders = create_app_folders(edition).value();
    simulator::write_voice_model(folders.data / "models/supertonic");
    // Never taken apart: its threads run until the process ends.
    AppState& state = *new AppState{.edition = edition,
                                    .folders = folders,
                                    .logs = log_files(folders, edition, SystemClock().wall_now()),
                                    .progress = {}};
    ASSERT_TRUE(start_subsystems(state));
    commands::Commands all = commands::all_commands();
    const auto questions = questions_among(all);
    ASSERT_GT(questions.size(), 20);
    auto& runner = state.start<commands::Runner>(
        std::move(all), state.modules, [](auto) {}, state.clock);
    for (const auto& start : state.with_windows) start();

    const std::jthread game(play);
    std::atomic<int> answers = 0;
    int asked = 0;
    bool has_driven = false;
    const auto& connection = state.modules.get<telemetry::GameConnection>();
    auto& settings = state.modules.get<settings::SettingsStore>();
    std::jthread page;
    if (edition == names::Edition::broadcast)
        page = std::jthread(watch_stream, settings.get()->ui.overlay_server.port);
    const auto start = std::chrono::steady_clock::now();
    const auto goes_on = [&] {  // a race is found after some seconds
        return std::chrono::steady_clock::now() < start + (has_driven ? how_long() : 60s);
    };
    for (int round = 0; goes_on(); ++round) {
        change_settings(settings, round);
        ask_everything(runner, questions, answers);
        asked += static_cast<int>(questions.size());
        has_driven |= connection.last_frame.get()->frame != nullptr;
        std::this_thread::sleep_for(100ms);
    }
    while (answers < asked) std::this_thread::sleep_for(10ms);
    EXPECT_TRUE(has_driven);
}

class Together : public testing::TestWithParam<names::Edition> {};

// In a process of its own, which ends as the program does: with its threads at work.
TEST_P(Together, everything_works_at_once) {
    GTEST_FLAG_SET(death_test_style, "threadsafe");
    EXPECT_EXIT(
        {
            run_together(GetParam());
            _exit(HasFailure());
        },
        testing::ExitedWithCode(0), "");
}

INSTANTIATE_TEST_SUITE_P(Editions, Together,
                         testing::Values(names::Edition::coaching, names::Edition::broadcast));

}
}
