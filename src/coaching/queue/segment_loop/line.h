#pragma once
#include "coaching/queue/reference_times.h"

#include <optional>
#include <string>
#include <vector>

namespace coaching {

// Speech that was made before its turn: 16-bit samples, two channels, 44,100 frames a second.
using Sound = std::shared_ptr<const std::string>;
[[nodiscard]] inline double sound_seconds(const std::string& sound) {
    return static_cast<double>(sound.size()) / 176'400;
}

struct PreparedSpeech {
    bool requested = false;
    Sound sound;  // absent: not made yet
};

// One of the sentences that a text may be said with.
struct Wording {
    std::string key;
    std::size_t number = 0;
};

// Feedback that was not heard in its place moves to a later straight, and from there once more when an
// explanation takes up that straight.
enum class Deferral : std::uint8_t { none, straight, displaced };

// What a line of the loop carries beside its text.
struct LoopLine {
    int level = 0;                         // of coaching; 0: that of its category
    std::optional<ApproachTarget> target;  // absent: it belongs to no corner
    std::optional<int> gear_call;          // said in front of an instruction, when there is time
    std::string why_key;                   // the sentence that explains it, for drivers who want to know
    std::string evidence;              // what it rests on: "corner=.. cause=..", for the log and the store
    bool on_straight = false;          // must fit into the straight
    std::string short_text;            // for a straight that is too short
    std::optional<double> verdict_at;  // when the loop knew what it says
    // Feedback is of no use behind the next corner. It may be said together with what the loop has to say
    // before that one.
    std::optional<LapPlace> deadline;
    std::int16_t deadline_segment = 0;
    std::optional<LapPlace> hold;  // not before
    bool for_safety = false;       // about a lift that may spin the car

    // Kept by the queue
    Deferral deferral = Deferral::none;
    std::vector<Wording> wordings;  // that its text is made of; empty: it came with a text
    PreparedSpeech speech;          // of its text
};

}
