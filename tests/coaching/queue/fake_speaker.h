/*
 * Stands in for synthesis and audio output: the words travel as the first bytes of the sound and
 * are read back when it is played, so a test sees what would be heard.
 */
#pragma once
#include "coaching/queue/line_task.h"

namespace coaching {

// A voice whose sound begins with the text, and lasts 60 ms a letter.
inline Result<Sound> sound_of_text(const std::string& text) {
    std::string sound = text;
    // Pads with zero bytes, which also end the text: "Hi." becomes 3 * 2646 * 4 = 31752 bytes.
    sound.resize(text.size() * 2646 * 4);
    return std::make_shared<const std::string>(std::move(sound));
}

inline std::string text_of_sound(std::string_view sound) {
    std::string text;
    // Jumps from the end of one text over the zeros to the next, so joined sounds give their texts
    // with a space between.
    for (std::size_t at = 0; at != sound.npos; at = sound.find_first_not_of('\0', sound.find('\0', at)))
        text.append(text.empty() ? "" : " ").append(sound.data() + at);
    return text;
}

// Its output takes everything at once.
inline Speaker fake_speaker(std::function<void(const std::string& text)> hear) {
    return {.synthesize = [](const SpokenLine& line) { return sound_of_text(line.text); },
            .play =
                [hear = std::move(hear)](const Sound& sound, const std::optional<Sender<bool>>& played) {
                    hear(text_of_sound(*sound));
                    if (played) played->send(true);
                    return true;
                }};
}

}
