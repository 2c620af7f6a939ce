#include "base/log.h"
#include "base/record/json.h"
#include "base/threads.h"
#include "names/games.h"
#include "settings/exchange.h"
#include "settings/temporary_settings.h"

#include <benchmark/benchmark.h>

#include <algorithm>

// With the largest file of normal use: nine games, each with a layout for itself and for its three kinds of
// session, and the monitor of every overlay.
namespace settings {
namespace {

Config large() {
    Config config;
    for (OverlayConfig& overlay : config.ui.overlays.all) {
        overlay.monitor = "DELL U2723QE";
        overlay.x = 1234.5;
    }
    for (const names::Game& game : names::games)
        for (const char* session : {"", ":practice", ":qualifying", ":race"})
            config.ui.overlays_per_game[std::string(game.id) + session] = config.ui.overlays;
    return config;
}

struct Started : TemporarySettings {
    LogCapture quiet;
    std::unique_ptr<SettingsStore> store;
    Started() {
        write_file(SettingsFile::text_of(large()).value());
        store = start();
    }
};

void load(benchmark::State& state) {
    Started started;
    SettingsFile file(started.path, started.secrets, started.clock);
    for (auto _ : state) benchmark::DoNotOptimize(file.load());
    state.counters["bytes"] = static_cast<double>(started.file().size());
}
BENCHMARK(load)->Unit(benchmark::kMillisecond);

void answer_get_config(benchmark::State& state) {
    Started started;
    std::size_t size = 0;
    for (auto _ : state) size = to_json(get_config(*started.store)).size();
    state.counters["bytes"] = static_cast<double>(size);
}
BENCHMARK(answer_get_config)->Unit(benchmark::kMillisecond);

void update(benchmark::State& state) {
    Started started;
    for (auto _ : state)
        benchmark::DoNotOptimize(update_config(*started.store, {R"({"audio":{"volume":0.5}})"}));
}
BENCHMARK(update)->Unit(benchmark::kMillisecond);

// What a tick of the telemetry loop pays for its settings while somebody moves a slider without pause.
void read_in_a_tick(benchmark::State& state) {
    Started started;
    const auto writer = start_thread("writer", [&](const std::stop_token& stop) {
        for (int i = 0; !stop.stop_requested(); ++i)
            (void)started.store->change(
                [&](Config& config) { config.audio.volume = static_cast<float>(i % 100) / 100; });
    });
    std::vector<double> ticks;
    for (auto _ : state) {
        const auto begin = std::chrono::steady_clock::now();
        for (int stage = 0; stage < 23; ++stage) benchmark::DoNotOptimize(started.store->get()->audio.volume);
        ticks.push_back(seconds_between(begin, std::chrono::steady_clock::now()) * 1e6);
    }
    std::ranges::sort(ticks);
    // Beyond that, a busy machine shows its own pauses.
    state.counters["one_in_ten_thousand_us"] = ticks[ticks.size() - 1 - ticks.size() / 10'000];
}
BENCHMARK(read_in_a_tick)->Unit(benchmark::kMicrosecond);

}
}
