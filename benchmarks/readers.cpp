// What one frame costs the loop, of its 33 ms.
#include "base/log.h"
#include "base/record/json_tree.h"
#include "simulator/acc_broadcast.h"
#include "simulator/acc_pages.h"
#include "simulator/lmu.h"
#include "telemetry/acc/reader.h"
#include "telemetry/iracing/session_text.h"
#include "telemetry/lmu/rest/rest_side.h"
#include "telemetry/stand_in/lock_step.h"

#include <benchmark/benchmark.h>

#include <algorithm>
#include <filesystem>
#include <thread>

namespace {

using simulator::Screen;

// 60 cars, and a reader that has been with them for a while
struct Game {
    // connect() needs a game that moves, so a thread publishes while it runs. The thread is joined
    // when the constructor ends; from then on time, clock and pages belong to the benchmark alone.
    // The options are complete before the reader is made from them.
    explicit Game(bool spectator) {
        options.spectator_mode = spectator;
        options.shared_memory_folder = folder;
        options.acc_broadcasting_port = broadcast.port();
        reader = telemetry::acc::make_reader(options, clock);
        std::jthread game([&](const std::stop_token& stop) {
            while (!stop.stop_requested()) {
                publish();
                broadcast.send(drive.at(time), 0);
                std::this_thread::sleep_for(std::chrono::milliseconds(20));
            }
        });
        if (!reader->connect()) std::abort();
    }
    // Runs before the members are destroyed; on Linux a removed file stays usable for whoever
    // still has it open or mapped.
    ~Game() { std::filesystem::remove_all(folder); }

    // The race and the reader's clock move by the same 33 ms, so to the reader the frames come at
    // their normal rate however fast the benchmark runs.
    void publish() {
        time += 0.033;
        clock.advance(std::chrono::milliseconds(33));
        pages.publish(drive.at(time), Screen::driving, 0);
        broadcast.answer();
    }

    LogCapture log;
    simulator::Drive drive{{.cars = 60, .laps = 50}};
    // Declared before the pages, which are built from it.
    std::string folder = std::filesystem::temp_directory_path() / "benchmark_readers";
    simulator::AccPages pages{folder};
    simulator::AccBroadcast broadcast{0, ""};
    ManualClock clock;
    telemetry::ReaderOptions options;
    std::unique_ptr<telemetry::TelemetryReader> reader;
    double time = 0;
};

// What comes in before a frame. The game sends all cars ten times a second, at once or a third with every
// frame.
enum class Mail { all_cars_every_third_frame, a_third_every_frame };

void send(Game& game, Mail mail, int frame) {
    const simulator::Moment moment = game.drive.at(game.time);
    if (mail == Mail::all_cars_every_third_frame) {
        if (frame % 3 == 0) game.broadcast.send(moment, 0);
        return;
    }
    if (frame % 3 == 0) game.broadcast.send_session(moment, 0);
    // Frame 4 gives 4 % 3 = 1 and so cars 20 to 39; three frames cover all 60. The session goes
    // out with the first third only.
    for (int car = frame % 3 * 20; car < frame % 3 * 20 + 20; ++car) game.broadcast.send_car(moment, car);
}

// Median and 99th percentile: the loop has to live with the slow frames too.
template <class Publish>
void time_frames(benchmark::State& state, telemetry::TelemetryReader& reader, Publish publish) {
    std::vector<double> microseconds;
    for (auto _ : state) {
        // The game's side runs before the clock is started, so only read_frame() is timed.
        // Benchmarks that use this function must be registered with UseManualTime, or the time set
        // here is ignored.
        publish();
        const auto start = std::chrono::steady_clock::now();
        benchmark::DoNotOptimize(reader.read_frame());
        const std::chrono::duration<double> passed = std::chrono::steady_clock::now() - start;
        state.SetIterationTime(passed.count());
        microseconds.push_back(passed.count() * 1e6);
    }
    std::ranges::sort(microseconds);
    // After sorting, of 10,000 frames the median is at index 5000 and the 99th percentile at 9900;
    // the last one is the slowest.
    state.counters["median_us"] = microseconds[microseconds.size() / 2];
    state.counters["p99_us"] = microseconds[microseconds.size() * 99 / 100];
    state.counters["max_us"] = microseconds.back();
}

void read_frames(benchmark::State& state, bool spectator, Mail mail) {
    Game game(spectator);
    int frame = 0;
    // The new frame and its datagrams are both there before the reader is asked. The count starts
    // at 0, so the first frame brings mail in either mode.
    time_frames(state, *game.reader, [&] {
        game.publish();
        send(game, mail, frame++);
    });
}

// Any other game, with as many cars as it may have.
void frames_of(benchmark::State& state, const char* game_id, int cars) {
    const LogCapture log;
    LockStep game(game_id, {.cars = cars, .laps = 50});
    if (!game.connect()) std::abort();
    time_frames(state, *game.active->reader, [&] { game.go_on(0.033); });
}

// Le Mans Ultimate with what its web interface tells, in whatever way it answers.
void lmu_frames(benchmark::State& state, void (*answer)(simulator::LmuRest& rest)) {
    using telemetry::lmu::RestSide;
    const LogCapture log;
    LockStep game("lmu", {.cars = 104, .laps = 50});
    // The cast holds because this LockStep was made with the id "lmu".
    simulator::LmuRest& rest = static_cast<simulator::Lmu&>(*game.game).rest;
    // Has to be set before connect(), which is when the options are put to use. The web side goes
    // to the port of the simulated server and runs on the game's clock.
    game.options.lmu_rest = std::make_shared<RestSide>(RestSide::Settings{.port = rest.port()}, game.clock);
    if (!game.connect()) std::abort();
    answer(rest);
    // The simulated clock is moved first, then real time is given, since the answers travel over a
    // real connection however fast the clock goes.
    game.after(3.5);
    std::this_thread::sleep_for(std::chrono::seconds(2));  // until the first pages have been read
    time_frames(state, *game.active->reader, [&] { game.go_on(0.033); });
    state.counters["pages"] = static_cast<double>(rest.asked().size());
    // Shows whether the cars really got their numbers from the web pages; without it, a run where
    // nothing was joined would merely look fast. The extra step is taken after the timing.
    state.counters["numbered_cars"] = static_cast<double>(std::ranges::count_if(
        game.step()->opponents.opponents, [](const auto& car) { return car.car_number.has_value(); }));
}

void lmu_joined_by_slot(benchmark::State& state) {
    lmu_frames(state, [](simulator::LmuRest&) {});
}
void lmu_joined_by_name(benchmark::State& state) {
    // The rows carry a name and a number but no slot, so the name is all there is to match on: car
    // 7 gets the number "7".
    lmu_frames(state, [](simulator::LmuRest& rest) {
        Json rows = Json::array();
        for (int car = 0; car < 104; ++car)
            rows.push_back({{"driverName", simulator::driver_of(car).first_name + " "
                                               + simulator::driver_of(car).last_name},
                            {"carNumber", std::to_string(car)}});
        rest.answer("watch/standings", {.body = rows.dump()});
    });
}
void lmu_with_a_slow_server(benchmark::State& state) {
    lmu_frames(state, [](simulator::LmuRest& rest) {
        // Every page answers after 1.4 seconds with an empty list. A reader that waited for it
        // would show this in the slowest frames.
        rest.answer("*", {.body = "[]", .after = std::chrono::milliseconds(1400)});
    });
}

// iRacing writes its text anew whenever a car ends a lap, and the reader reads it within a frame.
void iracing_session_text(benchmark::State& state) {
    std::string text = "DriverInfo:\n Drivers:\n";
    for (int car = 0; car < 60; ++car) {
        text += fmt::format(
            " - CarIdx: {0}\n   UserName: Ann Other\n   TeamName: Others\n   CarNumber: \"{0}\"\n", car);
        // Fills each car with 120 lines besides the named fields, 7200 in all, so that the text
        // has the bulk the parser must get through.
        for (int i = 0; i < 120; ++i) text += fmt::format("   CarDesignStr{}: 4,ff0000,00ff00\n", i);
        text += "   IsSpectator: 0\n";
    }
    // A view into the text, which must not change from here on.
    const auto bytes = std::as_bytes(std::span(text));
    for (auto _ : state) benchmark::DoNotOptimize(telemetry::iracing::parse_session_text(bytes).value());
    state.counters["bytes"] = static_cast<double>(text.size());
}

void acc_driver(benchmark::State& state) { read_frames(state, false, Mail::all_cars_every_third_frame); }
void acc_spectator(benchmark::State& state) { read_frames(state, true, Mail::all_cars_every_third_frame); }
void acc_driver_with_20_datagrams_waiting(benchmark::State& state) {
    read_frames(state, false, Mail::a_third_every_frame);
}

// 10,000 frames are 330 simulated seconds. The number is fixed so that the percentiles of all
// readers rest on equally many frames.
BENCHMARK(acc_driver)->UseManualTime()->Iterations(10'000);
BENCHMARK(acc_spectator)->UseManualTime()->Iterations(10'000);
BENCHMARK(acc_driver_with_20_datagrams_waiting)->UseManualTime()->Iterations(10'000);
BENCHMARK_CAPTURE(frames_of, iracing, "iracing", 60)->UseManualTime()->Iterations(10'000);
BENCHMARK_CAPTURE(frames_of, ac, "ac", 20)->UseManualTime()->Iterations(10'000);
BENCHMARK_CAPTURE(frames_of, f1, "f1", 22)->UseManualTime()->Iterations(10'000);
BENCHMARK_CAPTURE(frames_of, ams2, "ams2", 32)->UseManualTime()->Iterations(10'000);
BENCHMARK_CAPTURE(frames_of, raceroom, "raceroom", 60)->UseManualTime()->Iterations(10'000);
BENCHMARK_CAPTURE(frames_of, forza, "forza", 1)->UseManualTime()->Iterations(10'000);
BENCHMARK_CAPTURE(frames_of, ac_evo, "ac_evo", 60)->UseManualTime()->Iterations(10'000);
BENCHMARK(lmu_joined_by_slot)->UseManualTime()->Iterations(10'000);
BENCHMARK(lmu_joined_by_name)->UseManualTime()->Iterations(10'000);
BENCHMARK(lmu_with_a_slow_server)->UseManualTime()->Iterations(10'000);
BENCHMARK(iracing_session_text)->Unit(benchmark::kMillisecond);

}
