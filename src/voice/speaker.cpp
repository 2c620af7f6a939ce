#include "voice/speaker.h"

#include "voice/announce.h"

namespace voice {

coaching::Speaker speaker_of(Voice& voice) {
    const auto synthesize = [&voice](const coaching::SpokenLine& line) -> Result<Clip> {
        const auto slot = voice.engine.try_lock_for(longest_wait_for_engine);
        if (!slot) return fail("TTS engine busy (15s timeout)");
        if (!*slot) {
            const bool is_coming = voice.status().state == VoiceStatus::State::loading;
            return fail_with(is_coming ? coaching::voice_busy : coaching::no_voice,
                             "TTS engine not initialized");
        }
        return (*slot)->synthesize({.text = line.text,
                                    .voice = line.voice,
                                    .language = line.language,
                                    .expression = line.expression});
    };
    const auto play = [&voice](const Clip& sound, std::optional<Sender<bool>> played) {
        return send_speech(voice.parts.audio, sound, false, std::move(played));
    };
    return {synthesize, play};
}

coaching::Synthesize presynthesizer_of(Voice& voice) {
    return [&voice](const coaching::PresynthesisLine& line) -> Result<Clip> {
        const auto slot = voice.engine.try_lock();
        if (!slot) return fail_with(coaching::voice_busy, "TTS engine busy");
        if (!*slot) return fail_with(coaching::no_voice, "TTS engine not initialized");
        return (*slot)->synthesize({.text = line.text, .voice = line.voice, .language = line.language});
    };
}

}
