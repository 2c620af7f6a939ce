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
//     const auto line = hand_over(queue, voice_id);
//     if (queue.take_interrupt()) stop what is playing
//     if (line) pool.run("line", [=] { speak_line(*line, shared_queue, speaker, clock); });
namespace coaching {

struct SpokenLine {
    std::uint64_t line_id = 0;
    std::string text, language, voice;
    Sound sound;           // of the text, made before; absent: it is still to be made
    Sound said_first;      // made before: feedback that is played right before the line
    float expression = 0;  // how much livelier than usual it is spoken
    std::uint64_t number = 0;
    std::uint64_t epoch = 0;  // VoiceLink::delivery_epoch: another one by now means that it must not be heard
    std::vector<InCarRow> in_car_rows;
};

// The line that is to be heard now, once: none while another one is on its way or playing.
[[nodiscard]] std::optional<SpokenLine> hand_over(MessageQueue& queue, std::string_view voice_id);

// The voice, in two steps: between them the queue is asked whether the line is still wanted.
struct Speaker {
    std::function<Result<Sound>(const SpokenLine& line)> synthesize;  // the error `no_voice`: it is read
    // Never waits. `played` learns whether the sound began. False: there is no audio output any more.
    std::function<bool(const Sound& sound, std::optional<Sender<bool>> played)> play;
    std::chrono::milliseconds longest_wait_for_answer{3000};
};

// The work of one line, on a thread that may wait. Whatever happens, the next line follows.
void speak_line(const SpokenLine& line, Guarded<MessageQueue>& queue, const Speaker& speaker,
                const Clock& clock);

}
