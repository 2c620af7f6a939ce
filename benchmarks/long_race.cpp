// Does the program grow? A race of 24 hours with everything on, as fast as the machine allows: about half an
// hour for each edition. HOURS=2 takes a quick look.
#include "app/answer_as_child.h"
#include "app/start_subsystems.h"
#include "settings/settings_store.h"
#include "simulator/game.h"
#include "simulator/tcp_client.h"
#include "simulator/voice_model.h"
#include "telemetry/game_connection.h"

#include <benchmark/benchmark.h>
#include <malloc.h>
#include <sys/wait.h>
#include <unistd.h>

#include <cstdlib>
#include <fstream>

namespace {

using namespace std::chrono_literals;

// Simulated seconds in one frame. It has to agree with the 33 ms by which the manual clock moves
// at each tick, or the race and the program's own sense of time would drift apart.
constexpr double frame_s = 0.033;

// The second number in statm is the resident part, counted in pages, hence the factor of the page
// size. If the file can't be read, both numbers stay 0 and so does the result.
double resident_mb() {
    std::ifstream file("/proc/self/statm");
    double total = 0, resident = 0;
    file >> total >> resident;
    return resident * static_cast<double>(sysconf(_SC_PAGESIZE)) / 1e6;
}

// Large blocks come straight from mmap and are missing from uordblks, so hblkhd is added. Unlike
// the resident size, this figure leaves out memory that was freed but not yet given back to the
// system, which tells a leak from a fragmented heap.
double allocated_mb() {
    const auto memory = mallinfo2();
    return static_cast<double>(memory.uordblks + memory.hblkhd) / 1e6;
}

// A page in stream software, which takes whatever comes.
void watch_stream(const std::stop_token& stop, std::uint16_t port) {
    // The outer loop connects anew, 100 ms after a connection failed or broke off; the inner one
    // reads until skip() fails. A stop is only noticed between two reads.
    while (!stop.stop_requested()) {
        const simulator::TcpClient page(port);
        if (page.is_connected() && page.join_stream())
            while (!stop.stop_requested() && page.skip(2000)) {}
        std::this_thread::sleep_for(100ms);
    }
}

class LongRace {
public:
    // The constructor brings up the whole program in order: folders, voice model and log first,
    // then windows and subsystems, then the settings, and last the game. 24 hours give 24 * 26 =
    // 624 laps.
    LongRace(names::Edition edition, int hours)
        : drive_({.kind = simulator::Kind::race,
                  .cars = 60,
                  .laps = hours * 26,
                  .habits = simulator::Habits{.mistakes = {{.metres = 360, .size = 30, .last_lap = 12}}},
                  .by_time = true}),
          game_(simulator::acc({})) {
        const auto folders = app::create_app_folders(edition).value();
        simulator::write_voice_model(folders.data / "models/supertonic");
        const auto logs = app::start_logging(folders, edition).value();
        // Never taken apart: its threads run until the process ends.
        state_ = new app::AppState{
            .edition = edition, .folders = folders, .logs = logs, .progress = {}, .clock = clock_};
        // The loop is kept here instead of being run on a thread: the returned jthread is empty,
        // and connect() and drive() tick the loop themselves. It must have been handed over before
        // connect() is called, which uses loop_ without a check.
        state_->run_loop = [this](auto loop) {
            loop_ = std::move(loop);
            return std::jthread();
        };
        if (!state_->windows.start({.pages = &no_pages_}) || !start_subsystems(*state_)) std::abort();
        auto& settings = state_->modules.get<settings::SettingsStore>();
        if (!settings.change(turn_everything_on)) std::abort();
        for (const auto& start : state_->with_windows) start();
        connect();
        // The port is read after the settings have been changed and the server is switched on.
        if (edition == names::Edition::broadcast)
            page_ = std::jthread(watch_stream, settings.get()->ui.overlay_server.port);
    }

    // Within a step the order matters: the game shows its frame, the clock moves, and then the
    // loop ticks and finds both. Nothing sleeps, so an hour is about 109,000 ticks in a row. The
    // time goes on from where connect() left it.
    void drive(double seconds) {
        for (const double end = time_ + seconds; time_ < end; time_ += frame_s) {
            publish();
            clock_.advance(33ms);
            loop_->tick();
            if (++ticks_ % 30 == 0) drop_what_is_for_windows();
        }
    }

private:
    // The posted stop is what makes run() come back; without it the race would hang here. Called
    // every 30 ticks, about once in a simulated second (30 * 0.033 = 0.99), so that work meant for
    // windows doesn't pile up and look like growth.
    void drop_what_is_for_windows() {
        state_->windows.post([this] { state_->windows.stop(); });
        state_->windows.run();
    }

    static void turn_everything_on(settings::Config& config) {
        for (auto& [number, level] : config.coaching.levels) level = {.enabled = true, .intensity = "high"};
        config.haptic.enabled = true;
        config.setup_engineer.auto_apply_enabled = true;
        config.ui.overlay_server.enabled = true;
        config.commentary.speak_aloud = true;
        config.commentary.banter = settings::BanterLevel::high;
    }

    void publish() {
        const auto& happenings = drive_.happenings();
        // told_ remembers how far the list has been announced, so nothing is told twice. This
        // relies on the list being in order of time: with events at 5, 9 and 20 s and time_ at
        // 9.5, the first two are told and the third waits.
        for (; told_ < happenings.size() && happenings[told_].at <= time_; ++told_)
            game_->announce(happenings[told_]);
        game_->publish(drive_.at(time_), simulator::Screen::driving);
    }

    // A reader looks for a moment whether the game's blocks move.
    void connect() {
        // While this thread lives, time_ and told_ belong to it, and the caller touches only the
        // clock and the loop. At the end of connect() the jthread is stopped and joined, so
        // drive() has them to itself again.
        const std::jthread game([this](const std::stop_token& stop) {
            for (; !stop.stop_requested(); time_ += frame_s) {
                publish();
                std::this_thread::sleep_for(10ms);
            }
        });
        const auto& connection = state_->modules.get<telemetry::GameConnection>();
        for (int tick = 0; !connection.last_frame.get()->frame; ++tick) {
            // Each turn sleeps 10 ms of real time, so the program gets about 30 seconds to find
            // the game.
            if (tick > 3000) std::abort();
            clock_.advance(33ms);
            loop_->tick();
            std::this_thread::sleep_for(10ms);
        }
    }

    simulator::Drive drive_;
    std::unique_ptr<simulator::Game> game_;
    ManualClock clock_;
    shell::AssetSet no_pages_;
    app::AppState* state_ = nullptr;
    std::unique_ptr<loop::TelemetryLoop> loop_;
    std::jthread page_;
    double time_ = 0;
    std::size_t told_ = 0;
    int ticks_ = 0;
};

// In a process of its own, whose threads are at work until it ends.
void run_race(names::Edition edition, int hours) {
    // The copy of the descriptor has to be made before stdout is turned to /dev/null; it still
    // leads to the old output, so the report is seen while the program's own output is not.
    FILE* report = fdopen(dup(STDOUT_FILENO), "w");
    if (!report || !std::freopen("/dev/null", "w", stdout) || !std::freopen("/dev/null", "w", stderr))
        std::abort();
    // Set before the race is built, since SDL looks at these variables when its audio starts.
    for (const auto& [name, value] : {std::pair("SDL_AUDIODRIVER", "disk"),  // which plays at any speed
                                      {"SDL_DISKAUDIOFILE", "/dev/null"},
                                      {"SDL_DISKAUDIODELAY", "0"}})
        setenv(name, value, 1);
    LongRace race(edition, hours);
    for (int hour = 1; hour <= hours; ++hour) {
        race.drive(3600);
        std::this_thread::sleep_for(2s);  // the other threads finish what they have
        fmt::print(report, "{:2} h: {:.1f} MB allocated, {:.0f} MB resident\n", hour, allocated_mb(),
                   resident_mb());
        std::fflush(report);
    }
    // Ends the process without destructors, which would have to wait for threads that are still at
    // work. It doesn't flush streams either, so each line of the report is flushed when it is
    // printed.
    _exit(0);
}

void memory_after_each_hour(benchmark::State& state, names::Edition edition) {
    const char* hours = std::getenv("HOURS");
    for (auto _ : state) {
        // Each edition starts from the memory of a fresh child, untouched by the race before it.
        // run_race() ends in _exit, so the child doesn't come back into this loop. The status is
        // nonzero after an abort as well as after an exit with an error.
        const pid_t race = fork();
        if (race == 0) run_race(edition, hours ? std::atoi(hours) : 24);
        int status = 0;
        if (waitpid(race, &status, 0) != race || status != 0) state.SkipWithError("the race was broken off");
    }
}
BENCHMARK_CAPTURE(memory_after_each_hour, coaching, names::Edition::coaching)
    ->Iterations(1)
    ->Unit(benchmark::kSecond);
BENCHMARK_CAPTURE(memory_after_each_hour, broadcast, names::Edition::broadcast)
    ->Iterations(1)
    ->Unit(benchmark::kSecond);

}
