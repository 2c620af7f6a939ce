/*
 * Measures three costs around the telemetry loop: a tick with 60 cars and empty hooks, turning
 * such a frame into JSON, and finding the running games among 500 more processes. race_frame()
 * builds the frame for the first two, and FastReader hands it to the loop in place of a game. The
 * replaced operator new counts allocations in the whole program, and one_tick() compares the count
 * before and after its ticks. Time in the loop is a manual clock that moves 33 ms after each tick,
 * so a million ticks need no waiting.
 */
#include "base/log.h"
#include "base/record/json.h"
#include "driving/coaching_state.h"
#include "loop/telemetry_loop.h"
#include "telemetry/frame/session_codes.h"
#include "telemetry/game_detection.h"

#include <benchmark/benchmark.h>
#include <malloc.h>
#include <unistd.h>

#include <algorithm>
#include <atomic>
#include <csignal>
#include <cstdlib>
#include <new>

using telemetry::TelemetryData;

// Atomic, since other threads may allocate too. It is initialized at compile time, so allocations
// made before main() can be counted as well.
static std::atomic<std::uint64_t> allocations = 0;
// The standard array form calls this one, so arrays are counted too. Forms for over-aligned types
// are not replaced and don't show up in the count.
[[gnu::noinline]] void* operator new(std::size_t size) {
    ++allocations;
    if (void* memory = std::malloc(size)) return memory;
    throw std::bad_alloc();
}
[[gnu::noinline]] void operator delete(void* memory) noexcept { std::free(memory); }
// The compiler may call the form with a size when it knows the type, so both forms must match the
// malloc above.
[[gnu::noinline]] void operator delete(void* memory, std::size_t) noexcept { std::free(memory); }

namespace {

// The player counts as one of the cars, so 60 cars give 59 opponents, with ids 1 to 59. With one
// car the list stays empty.
TelemetryData race_frame(int cars) {
    TelemetryData frame{.lap_number = 4, .speed = 180};
    frame.track = "Spa-Francorchamps";
    frame.car = "Porsche 992 GT3 R";
    frame.session.session_type = telemetry::session_type::race;
    frame.session.session_phase = telemetry::session_phase::running;
    frame.opponents.player_position = 12;
    frame.opponents.total_cars = cars;
    for (int i = 1; i < cars; ++i) {
        telemetry::OpponentData car{
            .id = i, .name = "Somebody With A Name", .lap_number = 4, .lap_distance = 0.3F};
        car.race_position = i;
        car.world_position = telemetry::Vec3{100, 20, 300};
        car.car_class = "GT3";
        car.team_name = "A Team Of Drivers";
        car.last_lap_time_ms = 138'000;
        frame.opponents.opponents.push_back(car);
    }
    return frame;
}

struct FastReader final : telemetry::TelemetryReader {
    TelemetryData frame = race_frame(60);
    tl::expected<void, telemetry::TelemetryError> connect() override { return {}; }
    tl::expected<TelemetryData, telemetry::TelemetryError> read_frame() override {
        // Successive frames differ, so the loop is not handed the very same frame again. The frame
        // is returned as a copy, and making that copy is part of the measured tick.
        frame.distance += 1;
        return frame;
    }
    void disconnect() override {}
    [[nodiscard]] std::string_view game_name() const override { return "Fast"; }
};

// One tick with 60 cars and nothing behind the steps: what the loop itself takes of its 33 ms.
void one_tick(benchmark::State& state) {
    const LogCapture quiet;
    ManualClock clock;
    Profiler profiler(clock, 83'000);
    telemetry::GameConnection connection;
    // The reader is put in place by hand under its lock, so the loop starts with an active game.
    connection.reader.lock()->emplace(
        telemetry::ActiveReader{.reader = std::make_unique<FastReader>(), .game = names::GameKind::ACC});
    Guarded<telemetry::PacketMonitor> monitor;
    auto config = std::make_shared<const settings::Config>();
    const Texts texts(1);
    coaching::CoachingLog coaching_log;
    coaching::VoiceLink voice;
    const auto tips = make_channel<coaching::TipEvent>();
    Guarded<coaching::MessageQueue> queue(std::in_place, texts, coaching_log, voice, tips.first);
    const driving::CoachingState coaching_state;
    BlockingPool pool;
    // The loop gets references to the objects above and the settings hook captures config by
    // reference, so all of them are declared before it and outlive it. The hooks do nothing, which
    // leaves the loop's own work.
    loop::TelemetryLoop loop({.clock = clock,
                              .profiler = profiler,
                              .connection = connection,
                              .packet_monitor = monitor,
                              .settings = [&] { return config; },
                              .change_settings = [](auto) {},
                              .emit = [](std::string_view, const std::string&) {},
                              .connector = loop::Connector(pool, {}),
                              .silence = loop::Silence(pool, [](names::GameKind) { return true; }),
                              .coach = loop::Coach({.profiler = profiler,
                                                    .queue = queue,
                                                    .texts = texts,
                                                    .log = coaching_log,
                                                    .coaching_state = coaching_state,
                                                    .speak = [](const coaching::SpokenLine&) {}}),
                              .steps = {},
                              .windows = {.hide_all = [] {},
                                          .restore = [] {},
                                          .layout_ready = [](bool) {},
                                          .show_layout = [](const std::string&) {}}});
    std::vector<float> microseconds;
    // Reserved before the allocations are first read, or the growth of this vector would be
    // counted as the loop's.
    microseconds.reserve(static_cast<std::size_t>(state.max_iterations));
    const std::uint64_t allocated = allocations;
    std::size_t memory = 0;
    for (auto _ : state) {
        const auto start = std::chrono::steady_clock::now();
        loop.tick();
        const std::chrono::duration<double> time = std::chrono::steady_clock::now() - start;
        // Only the tick is reported; storing the time and moving the clock stay outside.
        state.SetIterationTime(time.count());
        microseconds.push_back(static_cast<float>(time.count() * 1e6));
        clock.advance(std::chrono::milliseconds(33));
        // The heap after 100,000 ticks is the baseline, so what is set up in the first ticks
        // doesn't count as growth. The size passes this number just once.
        if (microseconds.size() == 100'000) memory = mallinfo2().uordblks;
    }
    state.counters["allocations"] =
        static_cast<double>(allocations - allocated) / static_cast<double>(state.iterations());
    // Of the last 900,000 ticks; the captured log keeps a line for each thousand.
    state.counters["grown_kb"] =
        (static_cast<double>(mallinfo2().uordblks) - static_cast<double>(memory)) / 1024;
    // The picks below need sorted times: of 1,000,000 ticks the median is at index 500,000 and the
    // 99th percentile at 990,000.
    std::ranges::sort(microseconds);
    state.counters["median_us"] = microseconds[microseconds.size() / 2];
    state.counters["p99_us"] = microseconds[microseconds.size() * 99 / 100];
}
BENCHMARK(one_tick)->UseManualTime()->Iterations(1'000'000)->Unit(benchmark::kMicrosecond);

void json_of_a_frame(benchmark::State& state) {
    const TelemetryData frame = race_frame(60);
    for (auto _ : state) benchmark::DoNotOptimize(to_json(frame));
}
BENCHMARK(json_of_a_frame)->Unit(benchmark::kMicrosecond);

void which_game_runs_among_500_programs(benchmark::State& state) {
    std::vector<pid_t> others(500);
    for (pid_t& other : others)
        if (other = fork(); other == 0) {
            pause();
            _exit(0);
        }
    for (auto _ : state) benchmark::DoNotOptimize(telemetry::running_games(telemetry::look_for_games({})));
    // A failed fork leaves -1 in the list, and kill(-1) would go to every process the user may
    // signal, so only real ids are used.
    for (const pid_t other : others)
        if (other > 0) kill(other, SIGKILL);
}
BENCHMARK(which_game_runs_among_500_programs)->Unit(benchmark::kMillisecond);

}
