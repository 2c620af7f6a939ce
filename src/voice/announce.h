#pragma once
#include "voice/voice.h"

class Texts;

// For all who speak outside the coaching queue. Synthesis takes its time: not for the loop.
//
//     const auto spoken = announce(voice, {.text = answer, .interrupt = true});
//     if (!spoken && spoken.error().code == engine_busy) ...
namespace voice {

// The code of an error.
enum Unspoken : std::uint8_t { engine_busy = 1, no_engine, synthesis_failed, output_gone };

constexpr std::chrono::seconds longest_wait_for_engine{15};

struct Announcement {
    std::string text;
    std::optional<std::string> voice, language;  // none: as in the settings
    float speed = 1.1F, expression = 0;
    bool interrupt = false;        // in place of what is playing, not behind it
    bool wait_for_engine = false;  // while the coach is making a line
    bool again_if_cut = false;     // he has asked for it
};

[[nodiscard]] Result<Clip> make_speech(Voice& voice, const Announcement& announcement);
// Makes the speech and sends it to the audio thread; answers when it has been sent.
[[nodiscard]] Result<Clip> announce(Voice& voice, const Announcement& announcement);
// Their error, with what it was that failed.
[[nodiscard]] tl::unexpected<Error> not_spoken(const Error& error);

// They say nothing when the engine is busy or missing.
void speak_coaching_paused(Voice& voice, const Texts& texts);
void speak_coaching_resumed(Voice& voice, const Texts& texts);

}
