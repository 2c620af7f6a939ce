#include "coaching/queue/segment_loop/presynthesis.h"

#include "base/contain.h"
#include "base/log.h"
#include "coaching/queue/core_access.h"
#include "coaching/queue/segment_loop/segment_lines.h"

namespace coaching {

namespace {

void keep_sound(QueueCore& queue, const PresynthesisLine& made, Sound sound) {
    constexpr std::size_t frame_bytes = 4, most_bytes = 64 << 20;
    std::size_t kept = 0;
    for (const CoachingMessage& line : queue.waiting)
        if (line.segment_loop && line.segment_loop->speech.sound)
            kept += line.segment_loop->speech.sound->size();
    const auto line = std::ranges::find(queue.waiting, made.line_id, &CoachingMessage::id);
    const bool wanted =
        line != queue.waiting.end() && line->text == made.text && queue.segment_loop.voice == made.voice;
    if (wanted && !sound->empty() && sound->size() % frame_bytes == 0 && kept + sound->size() <= most_bytes)
        line->segment_loop->speech.sound = std::move(sound);
}

void give_back(QueueCore& queue, const PresynthesisLine& request) {
    const auto line = std::ranges::find(queue.waiting, request.line_id, &CoachingMessage::id);
    if (line != queue.waiting.end()) line->segment_loop->speech.requested = false;
}

}

std::optional<PresynthesisLine> next_presynthesis_line(MessageQueue& message_queue,
                                                       std::string_view voice_id) {
    QueueCore& queue = core_of(message_queue);
    LoopChannel& segment_loop = queue.segment_loop;
    if (segment_loop.voice != voice_id) {
        segment_loop.voice = voice_id;
        for (CoachingMessage& line : queue.waiting)
            if (line.segment_loop) line.segment_loop->speech = {};
    }
    if (voice_id.empty() || segment_loop.presynthesis_busy || queue.voice->line_in_flight
        || !queue.loop_idle())
        return std::nullopt;
    const auto next = std::ranges::find_if(queue.waiting, [](const CoachingMessage& line) {
        return line.segment_loop && !line.segment_loop->speech.requested;
    });
    if (next == queue.waiting.end()) return std::nullopt;
    segment_loop.presynthesis_busy = next->segment_loop->speech.requested = true;
    return PresynthesisLine{next->id, next->text, queue.texts->language(), segment_loop.voice};
}

void presynthesize_line(const PresynthesisLine& line, Guarded<MessageQueue>& queue,
                        const Synthesize& synthesize) {
    Result<Sound> sound = fail_with(voice_busy, "something more important has come");
    if (queue.lock()->loop_idle())
        if (const auto thrown = contain("presynthesis", [&] { sound = synthesize(line); }))
            sound = fail("{}", *thrown);
    if (!sound && sound.error().code == 0)
        log_info("[LOOP] Pre-synthesis failed for line {}: {}", line.line_id, sound.error().text);
    queue.with([&](MessageQueue& q) {
        q.segment_loop.presynthesis_busy = false;
        if (sound)
            keep_sound(core_of(q), line, std::move(*sound));
        else if (sound.error().code == voice_busy)
            give_back(core_of(q), line);
    });
}

}
