// With the stand-in speech model, unless BENCHMARK_SPEECH_MODEL names the folder of a real one: only that
// says how long a driver waits.
#include "ai_coach/answers/session_facts.h"
#include "ai_coach/models/mel_filters.h"
#include "ai_coach/speech/log_mel.h"
#include "ai_coach/speech/microphone.h"
#include "ai_coach/speech/whisper.h"
#include "base/threads.h"
#include "database/driving/sessions_and_laps.h"
#include "driving/step_in_store.h"
#include "platform/replace_file.h"
#include "setups/issues/findings.h"
#include "simulator/frames.h"
#include "simulator/speech_model.h"
#include "telemetry/game_connection.h"
#include "voice/devices.h"

#include <benchmark/benchmark.h>

#include <cstdlib>

namespace {

using namespace ai_coach;
namespace fs = std::filesystem;

// The filters are written to a scratch file first because read_filter_bank() takes a path. Only
// the spectrogram is timed, for 2 and for 30 seconds of sound.
void log_mel_of_seconds(benchmark::State& state) {
    const StoreFolder scratch;
    const fs::path file = fs::path(scratch.path) / "mel_filters.npy";
    if (!platform::replace_file(file, mel_filters_npy())) std::abort();
    const FilterBank bank = read_filter_bank(file).value();
    const auto samples = simulator::tone_of_phrase(2, static_cast<double>(state.range(0)));
    for (auto _ : state) benchmark::DoNotOptimize(log_mel_spectrogram(samples, bank));
}
BENCHMARK(log_mel_of_seconds)->Arg(2)->Arg(30)->Unit(benchmark::kMillisecond);

void recognition(benchmark::State& state) {
    const LogCapture quiet;
    const StoreFolder scratch;
    simulator::write_speech_model(scratch.path);
    const char* real = std::getenv("BENCHMARK_SPEECH_MODEL");
    // The model is opened once, outside the timed loop, so loading it is not part of the answer's
    // time. If it can't be opened, value() fails and the benchmark doesn't go on.
    const WhisperModel model = open_whisper_model(real ? fs::path(real) : fs::path(scratch.path), 4).value();
    const auto samples = simulator::tone_of_phrase(6, 2);
    for (auto _ : state) transcribe_speech(model, samples, {}).value();
}
// Real time is what a driver waits; the CPU time covers the whole process, so work done on other
// threads is counted too.
BENCHMARK(recognition)->UseRealTime()->MeasureProcessCPUTime()->Unit(benchmark::kMillisecond);

void facts_of_60_laps_and_60_cars(benchmark::State& state) {
    const LogCapture quiet;
    StepInStore race;
    // One lap is driven through the real step, frame by frame at 33 ms, so that session, rows and
    // state are filled as in a race. The 60 laps below are written straight to the database, which
    // is far quicker than driving them.
    const auto lap = simulator::lap_as_frames(simulator::Drive({.cars = 60, .laps = 2}), 2);
    for (const auto& frame : lap) {
        race.run(race.next_tick(frame));
        race.clock.advance(std::chrono::milliseconds(33));
    }
    for (std::int32_t number = 3; number < 63; ++number) {
        const auto db = race.store.lock();
        const std::int64_t id =
            create_lap(*db, {race.rows.session.get().value(), number, 180, {}, {lap.back().car}}).value();
        // Three sectors add up to the lap time stored below: for lap 10, 3 * 46,010 ms is 138,030
        // ms, and 138 + 0.003 * 10 is 138.03 s. The database lock is taken anew for each lap and
        // is free again before the measurement.
        for (const std::int32_t sector : {0, 1, 2})
            if (!update_lap_sector(*db, id, {sector, 46'000 + number})) std::abort();
        if (!complete_lap(*db, id, {138 + 0.003 * number})) std::abort();
    }
    const Snapshot<telemetry::LastFrame> last_frame({std::make_shared<telemetry::TelemetryData>(lap.back())});
    const Snapshot<std::optional<setups::Findings>> findings;
    const FactSources sources{race.reader, race.rows, race.coaching_state,
                              last_frame,  findings,  [&] { return race.config; },
                              race.texts,  race.clock};
    // Two results are unwrapped, one inside the other, so a missing answer stops the benchmark
    // rather than being timed as a quick one.
    for (auto _ : state) gather_facts(sources, {VoiceCommand::Kind::corner, 5}).value().value();
}
BENCHMARK(facts_of_60_laps_and_60_cars)->Unit(benchmark::kMillisecond);

// From the press, once it is debounced. 0: the microphone has to be opened first.
void first_sample_with_open_microphone(benchmark::State& state) {
    const LogCapture quiet;
    voice::AudioDevices devices(platform::system_audio());
    auto microphone = Microphone::open(devices, "default");
    if (!microphone) return state.SkipWithError(microphone.error().text.c_str());
    for (auto _ : state) {
        if (state.range(0) == 0) {
            state.PauseTiming();
            // The old microphone is closed before the new one is opened, outside the timing.
            // Assigning alone would open the second while the first was still there.
            microphone->reset();
            state.ResumeTiming();
            microphone = Microphone::open(devices, "default");
        }
        // Records for a millisecond at a time until something has arrived, so the result is no
        // finer than one such round. Sleeping takes hardly any CPU time, hence the real time in
        // the registration.
        do {
            microphone.value()->start_recording();
            std::this_thread::sleep_for(std::chrono::milliseconds(1));
        } while (microphone.value()->stop_recording().samples.empty());
    }
}
BENCHMARK(first_sample_with_open_microphone)
    ->Arg(1)
    ->Arg(0)
    ->Iterations(20)
    ->UseRealTime()
    ->Unit(benchmark::kMillisecond);

}
