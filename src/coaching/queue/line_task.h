#pragma once
#include "base/guarded.h"
#include "base/result.h"
#include "coaching/queue/message_queue.h"

#include <functional>
#include <optional>
#include <string>

// The way of a chosen line to the driver's ear:
//
//     queue.next_message(now);
//     if (auto line = hand_over(queue, voice_id))
//         pool.run("line", [=] { speak_line(*line, shared_queue, speak, clock); });
//     if (queue.take_interrupt()) stop what is playing
namespace coaching {

struct SpokenLine {
    std::uint64_t line_id = 0;
    std::string text, language, voice;
    Sound sound;         // of the text, made before; absent: it is still to be made
    Sound said_first;    // made before: feedback that is played right before the line
    double pause_s = 0;  // of silence before it
    std::uint64_t number = 0;
    std::uint64_t epoch = 0;  // VoiceLink::delivery_epoch: another one by now means that it must not be heard
    std::vector<InCarRow> in_car_rows;
};

// The line that is to be heard now, once: none while another one is on its way or playing.
[[nodiscard]] std::optional<SpokenLine> hand_over(MessageQueue& queue, std::string_view voice_id);

// Turns text into sound and plays it. The error says why the line was not heard.
using Speak = std::function<Result<>(const SpokenLine& line)>;

// The work of one line, on a thread that may wait. Whatever happens, the next line follows.
void speak_line(const SpokenLine& line, Guarded<MessageQueue>& queue, const Speak& speak, const Clock& clock);

}
