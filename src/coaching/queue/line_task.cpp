#include "coaching/queue/line_task.h"

#include "base/log.h"
#include "base/text.h"
#include "coaching/queue/core_access.h"
#include "coaching/queue/segment_loop/segment_lines.h"

namespace coaching {

namespace {

double pause_before(const CoachingMessage& line, std::string_view voice_id) {
    constexpr std::string_view voice_without_pauses = "M13";
    if (voice_id == voice_without_pauses) return 0;
    if (line.trigger == "lap_personal_best" || line.trigger == "celebration") return 1.5;
    return line.priority == Priority::critical ? 1 : 0;
}

Sound sound_of(const CoachingMessage& line) {
    return line.segment_loop ? line.segment_loop->speech.sound : nullptr;
}

}

std::optional<SpokenLine> hand_over(MessageQueue& message_queue, std::string_view voice_id) {
    QueueCore& queue = core_of(message_queue);
    VoiceLink& voice = *queue.voice;
    if (!queue.current || queue.current->handed_over) return std::nullopt;
    CoachingMessage& line = queue.current->line;
    const std::optional<CoachingMessage>& host = queue.current->host;
    if (line.priority == Priority::critical) queue.interrupt = true;
    if (voice.line_in_flight || !voice.idle || voice_id.empty()) return std::nullopt;

    queue.log->write("PLAYING", fmt::format("[TTS] \"{}\"", line.text));
    if (host) queue.log->write("PLAYING", fmt::format("[TTS] \"{}\"", host->text));
    queue.current->handed_over = true;
    voice.line_in_flight = true;
    voice.idle = false;
    const bool translated = !line.key.empty() || line.standalone;
    return SpokenLine{.line_id = line.id,
                      .text = (host ? *host : line).text,
                      .language = translated ? queue.texts->language() : std::string(Texts::english),
                      .voice = std::string(voice_id),
                      .sound = sound_of(host ? *host : line),
                      .said_first = host ? sound_of(line) : nullptr,
                      .pause_s = pause_before(line, voice_id),
                      .number = ++voice.generation,
                      .epoch = voice.delivery_epoch,
                      .in_car_rows = std::exchange(line.in_car_rows, {})};
}

void speak_line(const SpokenLine& line, Guarded<MessageQueue>& queue, const Speak& speak,
                const Clock& clock) {
    const Result<> spoken = speak(line);
    if (!spoken) log_info("[TTS] Synthesis failed for dynamic message: {}", spoken.error().text);
    queue.with([&](MessageQueue& locked) {
        QueueCore& q = core_of(locked);
        VoiceLink& voice = *q.voice;
        if (spoken) {
            voice.last_sound = clock.now();
        } else {
            q.log->error(fmt::format("TTS synthesis failed: {} | msg: {}", spoken.error().text,
                                     first_characters(line.text, 60)));
            q.unspoken_rows.insert(q.unspoken_rows.end(), line.in_car_rows.begin(), line.in_car_rows.end());
        }
        if (q.current && q.current->line.id == line.line_id && is_segment_line(q.current->line)) {
            if (spoken)
                confirm_segment_line(q);
            else
                q.refuse_loop_line(q.current->line.trigger, "loop_audio_unacknowledged");
        }
        if (voice.generation != line.number) return;  // a newer line is on its way
        if (!spoken) voice.idle = true;
        voice.line_in_flight = false;
    });
}

}
