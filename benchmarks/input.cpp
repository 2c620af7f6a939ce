/*
 * Times three stretches of input handling with Google Benchmark: the filling of one block of
 * haptic sound, the haptic engine's share of a telemetry tick, and the way from a button event to
 * its callback. The first drives a mixer directly through shared state that it writes itself. The
 * other two begin with a settings store that Started opens, and change it before they build the
 * engine or the processor.
 */
#include "base/log.h"
#include "input/buttons/action_bindings.h"
#include "input/buttons/input_processor.h"
#include "input/haptics/engine.h"
#include "input/haptics/mixer.h"
#include "platform/audio_device.h"
#include "settings/temporary_settings.h"
#include "telemetry/frame_tick.h"

#include <benchmark/benchmark.h>
#include <semaphore>

namespace input {
namespace {

// One block has 16.7 ms. Three outputs with all nine effects sounding; with the argument 1, another thread
// changes and rebuilds them without pause.
void haptic_block_of_three_outputs(benchmark::State& state) {
    const ManualClock clock;
    const SystemClock watch;
    Guarded<HapticShared> shared({.last_telemetry = clock.now(), .global_intensity = 0.7F, .enabled = true});
    HapticMixer mixer(shared, clock);
    const auto specs = haptic_output_specs({.outputs = {{"1", "seat"}, {"2", "brake"}, {"3", "throttle"}}});
    mixer.rebuild(specs);
    // With the argument 0 the loop ends at once and the thread is idle; with 1, every hundredth
    // pass rebuilds and the other 99 adjust. Declared after the mixer and specs, so it is stopped
    // and joined before they go.
    const std::jthread settings([&](const std::stop_token& stop) {
        for (int i = 1; state.range(0) == 1 && !stop.stop_requested(); ++i)
            i % 100 == 0 ? mixer.rebuild(specs) : mixer.adjust(specs);
    });
    std::array<std::int16_t, 2 * haptic_block> samples{};
    double slowest = 0;
    for (int block = 0; auto _ : state) {
        // Alternates 1, 0, 1, so block 1 writes 90 and 4 where block 2 writes 50 and 3: no block
        // sees the snapshot of the one before.
        const auto tick = static_cast<float>(++block % 2);
        shared.lock()->snapshot = {{-0.3F, 0, 0, 0},
                                   {50 + 40 * tick, 45, 40, 42},
                                   tick,
                                   7500,
                                   8000,
                                   3 + block % 2,
                                   1,
                                   1,
                                   200,
                                   2,
                                   -1.5F,
                                   5,
                                   true,
                                   true};
        // Only fill lies between the two clock readings, while the benchmark's own time also takes
        // in the writing of the snapshot. The maximum shows a single late block that an average
        // would hide.
        const Instant start = watch.now();
        mixer.fill(samples);
        slowest = std::max(slowest, seconds_between(start, watch.now()));
    }
    state.counters["slowest_ms"] = slowest * 1000;
}
BENCHMARK(haptic_block_of_three_outputs)->Arg(0)->Arg(1)->Unit(benchmark::kMillisecond);

// The base is built first, then the log capture, then the store, so whatever start() logs is
// already captured.
struct Started : settings::TemporarySettings {
    LogCapture quiet;
    std::unique_ptr<settings::SettingsStore> store = start();
};

void haptic_share_of_a_tick(benchmark::State& state) {
    Started started;
    std::ignore = started.store->change([](settings::Config& config) { config.haptic.enabled = true; });
    const HapticEngine engine(*started.store, platform::system_audio(), started.clock);
    const telemetry::Step step = engine.step();
    const telemetry::FrameTick tick{std::make_shared<telemetry::TelemetryData>(), started.store->get()};
    for (auto _ : state) step.frame(tick);
}
BENCHMARK(haptic_share_of_a_tick)->Unit(benchmark::kMicrosecond);

void from_a_key_to_its_action(benchmark::State& state) {
    Started started;
    const Button key = settings::KeyboardButton{0x78, "F9"};
    std::ignore = save_action_binding(*started.store, "PositionOverlays", key);
    std::binary_semaphore fired(0);
    InputProcessor processor(*started.store, [&](const Fired&) { fired.release(); });
    // Presses and releases alternate, beginning with a press. Each event has to fire the callback,
    // or acquire would wait forever; waiting every time also keeps the semaphore's count at one or
    // below.
    for (bool pressed = false; auto _ : state) {
        processor.send({key, pressed = !pressed});
        fired.acquire();
    }
}
// Real time, because a thread blocked in acquire uses no CPU time.
BENCHMARK(from_a_key_to_its_action)->Unit(benchmark::kMicrosecond)->UseRealTime()->Iterations(2000);

}
}
