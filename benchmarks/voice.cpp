// What stands between a line and the driver's ear. VOICE_MODEL names the folder of a real model; without it
// the stand-in speaks.
#include "simulator/voice_model.h"
#include "voice/engine.h"
#include "voice/output/audio_thread.h"
#include "voice/text/model_text.h"

#include <benchmark/benchmark.h>

#include <cstdlib>

namespace {

using namespace voice;
using platform::AudioDirection;

// Full of what has to be turned into words first: a corner's short name, units, a signed decimal,
// a lap time, a place and a degree sign.
const std::string line =
    "T3: brake 20m later and carry 145 km/h, you lose +0.35s there. Last lap 1:23.4, P3, tyres at 27.5 PSI "
    "and 85°C. Push on!";
const SystemClock clock_;
const auto folder = std::filesystem::temp_directory_path() / "voice-benchmark";

// Without a cache folder nothing is kept, so each call of synthesize has to do the work.
TtsEngine load_engine(std::optional<std::filesystem::path> cache) {
    const char* real = std::getenv("VOICE_MODEL");
    if (!real) simulator::write_voice_model(folder);
    return TtsEngine::load(real ? real : folder, std::move(cache)).value();
}

// Each byte is 1, so each 16-bit sample is 257. It must not be 0: Listener recognises speech by a
// sample that is not silent.
Clip tone(std::size_t frames) { return std::make_shared<std::string>(frames * frame_bytes, '\1'); }

void normalise_and_prepare(benchmark::State& state) {
    for (auto _ : state) benchmark::DoNotOptimize(prepare_text(normalize_for_speech(line, "en"), "en"));
}
BENCHMARK(normalise_and_prepare)->Unit(benchmark::kMicrosecond);

void fetch_512_frames(benchmark::State& state) {
    ClipQueue queue(clock_, 2, 0.8F);
    // Eight clips of 1,000 blocks are just enough for the 8,000 fetches that are set below. More
    // iterations would time an empty queue.
    const Clip clip = tone(512 * 1000);
    for (int i = 0; i < 8; ++i) queue.append(clip);
    std::vector<std::int16_t> block(1024);
    for (auto _ : state) queue.fetch(block);
}
BENCHMARK(fetch_512_frames)->Iterations(8000)->Unit(benchmark::kMicrosecond);

void open_the_stream_again(benchmark::State& state) {
    AudioDevices devices(platform::system_audio());
    for (auto _ : state) {
        // Only reinit is timed. Opening a fresh player and closing it are kept out, and the clock
        // has to run again at the end of the pass.
        state.PauseTiming();
        std::optional player = VoicePlayer::open(devices, clock_, {}).value();
        state.ResumeTiming();
        benchmark::DoNotOptimize(player->reinit({}));
        state.PauseTiming();
        player.reset();
        state.ResumeTiming();
    }
}
BENCHMARK(open_the_stream_again)->Iterations(10)->Unit(benchmark::kMillisecond);

// The machine's own, but it tells when the first sample is fetched.
struct Listener : platform::AudioSystem {
    platform::AudioSystem& real = platform::system_audio();
    std::atomic<bool> heard = false;

    Result<> start() override { return real.start(); }
    void restart() override { real.restart(); }
    bool has_sound_server() override { return real.has_sound_server(); }
    std::vector<platform::AudioDeviceInfo> devices(AudioDirection way) override { return real.devices(way); }
    std::optional<platform::AudioDeviceInfo> default_device(AudioDirection) override { return {}; }
    Opened open_input(const std::optional<std::string>&, platform::AudioFormat, Listen) override {
        return {};
    }
    Opened open_output(const std::optional<std::string>& name, platform::AudioFormat format,
                       Fill fill) override {
        // The callback holds a pointer to this listener and runs on the audio side, so the
        // listener has to outlive the stream.
        return real.open_output(name, format, [this, fill](std::span<std::int16_t> samples) {
            fill(samples);
            // exchange returns the old value, so the waiting thread is woken by the first block
            // that is not silent and not by those after it.
            if (samples[0] != 0 && !heard.exchange(true)) heard.notify_one();
        });
    }
};

void prepared_line_to_first_sample(benchmark::State& state) {
    // Declared first and so destroyed last, after the devices and the thread that use it.
    Listener listener;
    AudioDevices devices(listener);
    std::atomic<bool> idle;
    auto [audio, commands] = make_channel<AudioCommand>();
    const auto thread = start_audio_thread({devices, clock_, idle, folder, "M13"}, std::move(commands));
    for (auto _ : state) {
        // Reset before the line is sent. The other way round, a quick audio thread could set it
        // first, the reset would wipe that out, and the wait would not end.
        listener.heard = false;
        send_speech(audio, tone(1), false);
        listener.heard.wait(false);
    }
}
// The waiting thread sleeps, so its processor time would say next to nothing; the wall clock
// counts.
BENCHMARK(prepared_line_to_first_sample)->Iterations(20)->UseRealTime()->Unit(benchmark::kMillisecond);

void speak(benchmark::State& state, const TtsEngine& engine, const Utterance& utterance) {
    // One synthesis before the clock starts. It tells how long the speech is and, where the engine
    // has a cache, fills it, so that cache_hit times hits alone.
    const double seconds = seconds_of(*engine.synthesize(utterance).value());
    for (auto _ : state) benchmark::DoNotOptimize(engine.synthesize(utterance));
    state.counters["speech_s"] = seconds;
    // The flags turn seconds of speech per second of work upside down: 0.5 s of work for 5 s of
    // speech shows as 0.1.
    state.counters["work_per_second_of_speech"] = {
        seconds, benchmark::Counter::kIsIterationInvariantRate | benchmark::Counter::kInvert};
}

void cache_hit(benchmark::State& state) {
    speak(state, load_engine(folder / "cache"), {line + " " + line, "M13"});
}
BENCHMARK(cache_hit)->Unit(benchmark::kMillisecond);

void synthesis(benchmark::State& state) { speak(state, load_engine({}), {line, "M13"}); }
BENCHMARK(synthesis)->UseRealTime()->Unit(benchmark::kMillisecond);

}
