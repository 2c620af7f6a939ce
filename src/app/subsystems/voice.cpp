/*
 * Builds the speech engine and the audio thread and joins them by one channel: the engine keeps
 * the sender, the thread gets the receiver. Both start from a single reading of the settings.
 * After that, a subscription compares each new audio configuration with the last one and sends the
 * thread only what differs.
 */
#include "app/subsystems/voice.h"

#include "platform/folders.h"
#include "voice/output/audio_thread.h"

namespace app {

namespace {

// Shared by both editions.
std::optional<std::filesystem::path> cache_root() {
    const auto data = platform::roaming_data_folder();
    // Without a roaming folder there is no cache path, and both the engine and the audio thread
    // are given none.
    return data ? std::optional(*data / "CorvexLumora/cache/tts") : std::nullopt;
}

// The device is not among them: it has a command of its own, which also looks for new ones.
void tell_changes(const voice::Voice& voice, const settings::AudioConfig& was,
                  const settings::AudioConfig& is) {
    const auto& audio = voice.parts.audio;
    if (is.volume != was.volume) audio.send(voice::SetVolume{is.volume});
    // With always_on set, switching the voice off still sends true, so the broadcast edition
    // cannot be silenced by this setting.
    if (is.enabled != was.enabled) audio.send(voice::SetEnabled{is.enabled || voice.parts.always_on});
    if (is.voice_pack != was.voice_pack) audio.send(voice::UpdateVoice{is.voice_pack});
}

}

Voice::Voice(AppState& state, settings::SettingsStore& settings, std::atomic<bool>& idle,
             std::pair<Sender<voice::AudioCommand>, Receiver<voice::AudioCommand>> audio)
    : voice({.model_folder = state.folders.data / "models/supertonic",
             .cache_root = cache_root(),
             .settings = [&settings] { return settings.get(); },
             .audio = std::move(audio.first),
             .always_on = state.edition == names::Edition::broadcast}) {
    const auto config = settings.get();
    const bool broadcast = voice.parts.always_on, enabled = config->audio.enabled || broadcast;
    if (broadcast) log_info("Running in broadcast mode - TTS/voice coaching disabled");
    if (enabled) {
        // The task holds `this`, so this object must neither move nor end before the load has run.
        state.with_windows.emplace_back(
            [&] { state.pool.run("tts-load", [this] { voice.load_at_start(); }); });
        log_info("[STARTUP] TTS engine loading in background");
    } else {
        log_info("Skipping TTS initialization (Voice Coaching disabled)");
    }

    audio_thread = voice::start_audio_thread(
        {.devices = devices,
         .clock = state.clock,
         .idle = idle,
         .cache_root = voice.parts.cache_root,
         .voice = config->audio.voice_pack,
         .device = broadcast ? config->commentary.audio_device : config->audio.output_device,
         .volume = config->audio.volume,
         .enabled = enabled},
        std::move(audio.second));
    // `known` starts as the configuration that the thread was started with and is replaced at each
    // change, so every comparison is against what the thread was last told. A change outside the
    // audio settings finds both equal and sends nothing.
    following_settings =
        settings.subscribe([this, &settings, known = config->audio](const settings::SettingsChange&) mutable {
            const settings::AudioConfig now = settings.get()->audio;
            tell_changes(voice, std::exchange(known, now), now);
        });
    state.modules.offer(voice, devices);
}

}
