/*
 * Turns a text into a clip and sends it to the audio thread. make_speech takes a copy of the
 * engine, fills in from the settings what the announcement leaves open, and synthesizes; announce
 * adds the sending. Busy, missing, failed synthesis and lost output each get a code of their own,
 * which callers and not_spoken go by.
 */
#include "voice/announce.h"

#include "base/texts.h"
#include "settings/settings.h"

namespace voice {

namespace {

// The lock ends with this function and the copy does the synthesis, so a long text does not keep
// others from the slot. No lock in time means busy; a lock on an empty slot means that no engine
// is loaded.
Result<TtsEngine> copy_of_engine(Voice& voice, bool wait) {
    const auto slot = wait ? voice.engine.try_lock_for(longest_wait_for_engine) : voice.engine.try_lock();
    if (!slot) return fail_with(engine_busy, "TTS engine busy");
    if (!*slot) return fail_with(no_engine, "TTS not loaded");
    return **slot;
}

void interject(Voice& voice, const Texts& texts, std::string_view key) {
    std::ignore =
        announce(voice, {.text = texts.translate(key), .language = texts.language(), .interrupt = true});
}

}

Result<Clip> make_speech(Voice& voice, const Announcement& announcement) {
    const TtsEngine engine = TRY(copy_of_engine(voice, announcement.wait_for_engine));
    const auto settings = voice.parts.settings();
    auto clip = engine.synthesize({.text = announcement.text,
                                   .voice = announcement.voice.value_or(settings->audio.voice_pack),
                                   .language = announcement.language.value_or(settings->audio.voice_language),
                                   .speed = announcement.speed,
                                   .expression = announcement.expression});
    if (!clip) clip.error().code = synthesis_failed;
    return clip;
}

Result<Clip> announce(Voice& voice, const Announcement& announcement) {
    const Clip clip = TRY(make_speech(voice, announcement));
    if (!send_speech(voice.parts.audio, clip, announcement.interrupt, {}, announcement.again_if_cut))
        return fail_with(output_gone, std::string(audio_thread_gone));
    return clip;
}

tl::unexpected<Error> not_spoken(const Error& error) {
    if (error.code == synthesis_failed) return fail("TTS synthesis failed: {}", error.text);
    if (error.code == output_gone) return fail("Failed to send audio: {}", error.text);
    return fail("{}", error.text);
}

void speak_coaching_paused(Voice& voice, const Texts& texts) {
    interject(voice, texts, "perf.coaching_paused");
}

void speak_coaching_resumed(Voice& voice, const Texts& texts) {
    interject(voice, texts, "perf.coaching_resumed");
}

}
