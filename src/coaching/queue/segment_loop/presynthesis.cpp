/*
 * Has the speech of loop lines made one at a time, without holding the queue's lock during
 * synthesis. next_presynthesis_line picks a line and sets both its requested mark and
 * presynthesis_busy. presynthesize_line makes the sound, then takes the lock to clear the busy
 * mark and hand over the result. It must run for each request given out, as no further line is
 * picked while the busy mark is set.
 */
#include "coaching/queue/segment_loop/presynthesis.h"

#include "base/contain.h"
#include "base/log.h"
#include "coaching/queue/core_access.h"
#include "coaching/queue/segment_loop/segment_lines.h"

namespace coaching {

namespace {

// Those that wait come first: their turn is nearer.
void for_each_loop_line(QueueCore& queue, auto&& visit) {
    for (CoachingMessage& line : queue.waiting)
        if (line.segment_loop) visit(line);
    for (PreparedLine& prepared : queue.prepared)
        if (!prepared.line.text.empty()) visit(prepared.line);
}

// A prepared line may have been offered meanwhile, so it is known by its words.
bool waits_for(const CoachingMessage& line, const PresynthesisLine& request) {
    const PreparedSpeech& speech = line.segment_loop->speech;
    // A change of voice resets the speech, so a request from before it matches nothing until the
    // line is requested again.
    return speech.requested && !speech.sound && line.text == request.text;
}

void keep_sound(QueueCore& queue, const PresynthesisLine& made, const Sound& sound) {
    constexpr std::size_t frame_bytes = 4, most_bytes = 64 << 20;
    std::size_t bytes = sound->size();
    for_each_loop_line(queue, [&](const CoachingMessage& line) {
        if (line.segment_loop->speech.sound) bytes += line.segment_loop->speech.sound->size();
    });
    // The limit covers the new sound and all those held, 67,108,864 bytes or about 380 seconds. A
    // refused sound leaves the line marked as requested, so the same words are not tried over and
    // over.
    if (queue.segment_loop.voice != made.voice || sound->empty() || sound->size() % frame_bytes != 0
        || bytes > most_bytes)
        return;
    for_each_loop_line(queue, [&](CoachingMessage& line) {
        if (!waits_for(line, made)) return;
        line.segment_loop->speech.sound = sound;
        shorten_to_fit(queue, line);  // now that its length is known
    });
}

void give_back(QueueCore& queue, const PresynthesisLine& request) {
    for_each_loop_line(queue, [&](CoachingMessage& line) {
        if (waits_for(line, request)) line.segment_loop->speech.requested = false;
    });
}

}

std::optional<PresynthesisLine> next_presynthesis_line(MessageQueue& message_queue,
                                                       std::string_view voice_id) {
    QueueCore& queue = core_of(message_queue);
    LoopChannel& segment_loop = queue.segment_loop;
    // Done before the checks below, so that sound in the old voice goes even when nothing new can
    // be made now.
    if (segment_loop.voice != voice_id) {
        segment_loop.voice = voice_id;
        for_each_loop_line(queue, [](CoachingMessage& line) { line.segment_loop->speech = {}; });
    }
    if (voice_id.empty() || segment_loop.presynthesis_busy || queue.voice->line_in_flight
        || !queue.loop_idle())
        return std::nullopt;
    CoachingMessage* next = nullptr;
    for_each_loop_line(queue, [&](CoachingMessage& line) {
        // The first line not yet requested wins, which puts waiting lines ahead of prepared ones.
        if (!next && !line.segment_loop->speech.requested) next = &line;
    });
    if (!next) return std::nullopt;
    segment_loop.presynthesis_busy = next->segment_loop->speech.requested = true;
    return PresynthesisLine{next->id, next->text, queue.texts->language(), segment_loop.voice};
}

void presynthesize_line(const PresynthesisLine& line, Guarded<MessageQueue>& queue,
                        const Synthesize& synthesize) {
    // Starts out as busy: if the loop is no longer idle, synthesis is skipped and the line is
    // given back instead of counting as failed.
    Result<Sound> sound = fail_with(voice_busy, "something more important has come");
    if (queue.lock()->loop_idle())
        if (const auto thrown = contain("presynthesis", [&] { sound = synthesize(line); }))
            sound = fail("{}", *thrown);
    // An error with the code voice_busy or no_voice is not logged. Of all failures, only a busy
    // voice makes the line eligible again.
    if (!sound && sound.error().code == 0)
        log_info("[LOOP] Pre-synthesis failed for line {}: {}", line.line_id, sound.error().text);
    queue.with([&](MessageQueue& q) {
        q.segment_loop.presynthesis_busy = false;
        if (sound)
            keep_sound(core_of(q), line, *sound);
        else if (sound.error().code == voice_busy)
            give_back(core_of(q), line);
    });
}

}
