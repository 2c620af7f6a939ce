#pragma once
#include "base/guarded.h"
#include "base/result.h"
#include "coaching/queue/message_queue.h"

#include <functional>
#include <optional>
#include <string>
#include <string_view>

// The speech of a segment loop's line is made while it is prepared or waits, so that it can start the instant
// the car is in the right place:
//
//     if (auto line = next_presynthesis_line(queue, voice_id))
//         pool.run("presynthesis", [=] { presynthesize_line(*line, shared_queue, synthesize); });
namespace coaching {

struct PresynthesisLine {
    std::uint64_t line_id = 0;
    std::string text, language, voice;
};

// None while a line is played or prepared, or something more important waits.
[[nodiscard]] std::optional<PresynthesisLine> next_presynthesis_line(MessageQueue& queue,
                                                                     std::string_view voice_id);

// Turns text into sound; see Sound for its form. It must not wait for a voice that is busy with another line.
using Synthesize = std::function<Result<Sound>(const PresynthesisLine& line)>;
// As the code of its error. A busy voice is asked again on a later tick.
enum NoSpeech : std::uint8_t { voice_busy = 1, no_voice };

// On a thread that may wait. The line may have gone or changed its words by the time that its speech is
// ready.
void presynthesize_line(const PresynthesisLine& line, Guarded<MessageQueue>& queue,
                        const Synthesize& synthesize);

}
