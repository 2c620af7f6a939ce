/*
 * Registers the commands for speech and audio devices. Speech goes one of two ways: announce hands
 * the text to the voice, while speak_text_direct makes a clip and plays it itself. Stopping and
 * switching devices are messages sent with tell. Most bodies use the pool; the change of device
 * uses the settings queue, because it also writes the settings.
 */
#include "base/text.h"
#include "base/texts.h"
#include "commands/all.h"
#include "settings/settings_store.h"
#include "voice/announce.h"
#include "voice/output/player.h"
#include "voice/persona_names.h"

namespace commands {
namespace {

using platform::AudioDirection;
using voice::AudioDevices;
using voice::not_spoken;
using voice::Voice;

struct AudioSwitch {
    bool enabled = false;
};
constexpr auto description(Of<AudioSwitch>) { return record("AudioSwitch", field<&AudioSwitch::enabled>()); }

struct OutputDevice {
    std::string device;
};
constexpr auto description(Of<OutputDevice>) {
    return record("OutputDevice", field<&OutputDevice::device>());
}

struct TextToSpeak {
    std::string text;
};
constexpr auto description(Of<TextToSpeak>) { return record("TextToSpeak", field<&TextToSpeak::text>()); }

struct VoicePreview {
    std::string voice_id, text;
    std::optional<std::string> lang;
};
constexpr auto description(Of<VoicePreview>) {
    return record("VoicePreview", field<&VoicePreview::voice_id>("voiceId"), field<&VoicePreview::text>(),
                  field<&VoicePreview::lang>());
}

// The ids are answered in the same order, so the page can pair names with ids by position.
struct VoicesToName {
    std::vector<std::string> ids;
    std::string lang;
};
constexpr auto description(Of<VoicesToName>) {
    return record("VoicesToName", field<&VoicesToName::ids>(), field<&VoicesToName::lang>());
}

// Answers with a translated sentence and not with the audio, whose size only goes to the log.
// Voice and language are left to announce.
Result<std::string> speak_text(const TextToSpeak& asked, Voice& voice, const Texts& texts) {
    log_info("Synthesizing TTS for response ({} chars) - using streaming mode", character_count(asked.text));
    const auto clip = announce(voice, {.text = asked.text});
    if (!clip) return not_spoken(clip.error());
    log_info("TTS synthesis complete ({} bytes PCM16)", (*clip)->size());
    return texts.translate("cmd.speech_complete");
}

// Goes past announce: the clip is made in English whatever the page's language, and the answer is
// that of the playing itself.
Result<> speak_text_direct(const TextToSpeak& asked, Voice& voice, AudioDevices& devices,
                           const Clock& clock) {
    // Cut to 50 characters, so a long text does not fill the log.
    log_info("Synthesizing and playing TTS for: {}...", first_characters(asked.text, 50));
    const auto clip = make_speech(voice, {.text = asked.text, .language = std::string(Texts::english)});
    if (!clip) return not_spoken(clip.error());
    log_info("TTS audio generated ({} bytes)", (*clip)->size());
    return play_pcm_direct(devices, clock, *clip);
}

// Answers the length of the clip in seconds. The preview asks to interrupt, so it need not wait
// for speech that is already under way.
Result<double> test_voice_preview(const VoicePreview& asked, Voice& voice) {
    log_info("Testing voice preview: voice={}", asked.voice_id);
    const auto clip = announce(
        voice, {.text = asked.text, .voice = asked.voice_id, .language = asked.lang, .interrupt = true});
    // Each case returns, so the clip is there once this statement is passed. Known codes get a
    // fixed wording for the page, and the rest keep their own text.
    if (!clip) switch (clip.error().code) {
            case voice::engine_busy: return fail("Failed to lock TTS engine");
            case voice::no_engine: return fail("TTS engine not loaded. Download models first.");
            case voice::synthesis_failed: return fail("Failed to generate TTS: {}", clip.error().text);
            // The text goes in as an argument and not as the format, so braces in it do no harm.
            default: return fail("{}", clip.error().text);
        }
    const double seconds = voice::seconds_of(**clip);
    log_info("Voice preview sent to audio thread ({} bytes PCM, {:.1f}s)", (*clip)->size(), seconds);
    return seconds;
}

Result<> stop_voice_preview(const Voice& voice) {
    log_info("Stopping voice preview");
    return voice.tell(voice::Stop());
}

// With the same device it is the "Rescan" of the page.
Result<> set_audio_output_device(const OutputDevice& asked, settings::SettingsStore& settings,
                                 AudioDevices& devices, const Voice& voice) {
    // Kept and not returned at once: if saving fails, the device is still switched for this run
    // and the page hears of the failure at the end. If the switch fails too, TRY returns that
    // error instead.
    const Result<> saved =
        settings.change([&](settings::Config& config) { config.audio.output_device = asked.device; });
    devices.reset();
    TRY(voice.tell(voice::SwitchDevice{asked.device}));
    return saved;
}

// Loads nothing itself. It succeeds when the engine is already there and fails with a translated
// text when it is not.
Result<> load_tts(Voice& voice, const Texts& texts) {
    log_info("Loading TTS model...");
    // The lock lasts only for the test, so it is free again when the text is translated.
    if (!*voice.engine.lock()) return fail("{}", texts.translate("tts.not_initialized"));
    log_info("TTS model already loaded (native engine)");
    return {};
}

void unload_tts(Voice& voice) {
    log_info("Unloading TTS model...");
    voice.unload();
    log_info("TTS model unloaded");
}

// Does the same as unload_tts; the log lines tell which of the two was called.
void shutdown_tts_engine(Voice& voice) {
    log_info("Shutting down TTS engine (called before app restart/update)");
    voice.unload();
    log_info("TTS engine shutdown complete");
}

std::vector<std::string> localize_voice_names(const VoicesToName& asked) {
    // Keeps what stands before the first "-" or "_": "pt-BR" and "pt_BR" both give "pt". Without a
    // separator the position is npos, and substr keeps the whole text.
    const std::string language = asked.lang.substr(0, asked.lang.find_first_of("-_"));
    std::vector<std::string> names;
    // An id without a persona name stands for itself, so the answer has as many entries as the
    // request.
    for (const std::string& id : asked.ids)
        names.push_back(voice::voice_persona_name(id, language).value_or(id));
    return names;
}

}

void add_voice(Commands& commands) {
    commands.add(In::pool, "get_voice_status", [](const Voice& voice) { return voice.status(); });
    commands.add<AudioSwitch>(In::pool, "set_audio_enabled", [](const AudioSwitch& asked, Voice& voice) {
        return voice.set_enabled(asked.enabled);
    });
    commands.add(In::pool, "load_tts", load_tts);
    commands.add(In::pool, "unload_tts", unload_tts);
    commands.add(In::pool, "shutdown_tts_engine", shutdown_tts_engine);
    commands.add(In::pool, "reload_tts_engine", [](Voice& voice) { return voice.reload(); });

    commands.add<TextToSpeak>(In::pool, "speak_text", speak_text);
    commands.add<TextToSpeak>(In::pool, "speak_text_direct", speak_text_direct);
    commands.add<VoicePreview>(In::pool, "test_voice_preview", test_voice_preview);
    // Only sends a message, so it need not queue behind the speech commands in the pool.
    commands.add(In::order, "stop_voice_preview", stop_voice_preview);
    commands.add<VoicesToName>(In::order, "localize_voice_names", localize_voice_names);

    commands.add(In::pool, "get_audio_output_devices",
                 [](AudioDevices& devices) { return devices.list(AudioDirection::output); });
    commands.add(In::pool, "get_audio_input_devices",
                 [](AudioDevices& devices) { return devices.list(AudioDirection::input); });
    commands.add(In::pool, "has_audio_output", [](AudioDevices& devices) { return devices.has_output(); });
    // Shares its queue with save_config and update_config, so that two changes of the settings do
    // not run at once.
    commands.add<OutputDevice>(In::settings, "set_audio_output_device", set_audio_output_device);
}

}
