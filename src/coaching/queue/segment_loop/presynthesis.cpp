#include "coaching/queue/segment_loop/presynthesis.h"

#include "base/log.h"
#include "coaching/queue/segment_loop/loop_lines.h"

namespace coaching {

namespace {

void keep_sound(MessageQueue& queue, const PresynthesisLine& made, std::string sound) {
    constexpr std::size_t frame_bytes = 4, most_bytes = 64 << 20;
    std::size_t kept = 0;
    for (const CoachingMessage& line : queue.waiting)
        if (line.loop && line.loop->speech.sound) kept += line.loop->speech.sound->size();
    const auto line = std::ranges::find(queue.waiting, made.line_id, &CoachingMessage::id);
    const bool wanted =
        line != queue.waiting.end() && line->text == made.text && queue.loop.voice == made.voice;
    if (wanted && !sound.empty() && sound.size() % frame_bytes == 0 && kept + sound.size() <= most_bytes)
        line->loop->speech.sound = std::make_shared<const std::string>(std::move(sound));
}

}

std::optional<PresynthesisLine> next_presynthesis_line(MessageQueue& queue, std::string_view voice_id) {
    LoopChannel& loop = queue.loop;
    if (loop.voice != voice_id) {
        loop.voice = voice_id;
        for (CoachingMessage& line : queue.waiting)
            if (line.loop) line.loop->speech = {};
    }
    if (voice_id.empty() || loop.presynthesis_busy || queue.voice->line_in_flight || !queue.loop_idle())
        return std::nullopt;
    const auto next = std::ranges::find_if(
        queue.waiting, [](const CoachingMessage& line) { return line.loop && !line.loop->speech.requested; });
    if (next == queue.waiting.end()) return std::nullopt;
    loop.presynthesis_busy = next->loop->speech.requested = true;
    return PresynthesisLine{next->id, next->text, queue.texts->language(), loop.voice};
}

void presynthesize_line(const PresynthesisLine& line, Guarded<MessageQueue>& queue,
                        const Synthesize& synthesize) {
    Result<std::string> sound = synthesize(line);
    if (!sound) log_info("[LOOP] Pre-synthesis failed for line {}: {}", line.line_id, sound.error().text);
    queue.with([&](MessageQueue& q) {
        q.loop.presynthesis_busy = false;
        if (sound) keep_sound(q, line, std::move(*sound));
    });
}

}
