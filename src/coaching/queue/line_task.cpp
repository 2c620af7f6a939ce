/*
 * Takes the queue's current line to the audio output. hand_over() marks it as on its way and
 * copies out what the voice needs; speak_line() then has a LineTask synthesize, check and play it.
 * Synthesis and the wait for the output's answer run without the queue, while checks, sending and
 * bookkeeping run with it locked. The queue may move on in between, so the task compares the
 * line's epoch, number and id with the present ones before it acts on them. finish() closes the
 * task and frees the voice for the next line.
 */
#include "coaching/queue/line_task.h"

#include "base/contain.h"
#include "base/log.h"
#include "base/text.h"
#include "coaching/queue/core_access.h"
#include "coaching/queue/lines.h"
#include "coaching/queue/segment_loop/presynthesis.h"
#include "coaching/queue/segment_loop/segment_lines.h"

namespace coaching {

namespace {

float expression(const CoachingMessage& line, std::string_view voice_id) {
    constexpr std::string_view always_even = "M13";
    if (voice_id == always_even) return 0;
    // Tested before the priority, so a lively critical line gets 1.5 and not 1.
    if (has(line, Trait::lively)) return 1.5F;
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
    // Set before the checks below: a critical line asks for a stop even while the voice is still
    // busy. It isn't marked as handed over then, so a later call can still take it.
    if (line.priority == Priority::critical) queue.interrupt = true;
    if (voice.line_in_flight || !voice.idle || voice_id.empty()) return std::nullopt;

    queue.log->write("PLAYING", fmt::format("[TTS] \"{}\"", line.text));
    if (host) queue.log->write("PLAYING", fmt::format("[TTS] \"{}\"", host->text));
    queue.current->handed_over = true;
    voice.line_in_flight = true;
    voice.idle = false;
    // With a host, the host's text is spoken and the current line's ready sound goes in front of
    // it. The id, the expression and the rows still come from the current line.
    const CoachingMessage& spoken = host ? *host : line;
    // The rows move out of the queue's line, so they have one owner: if the line is skipped
    // meanwhile, return_rows() finds none in it, and the task gives them back instead.
    return SpokenLine{.line_id = line.id,
                      .text = spoken.text,
                      .language = spoken.language,
                      .voice = std::string(voice_id),
                      .sound = sound_of(spoken),
                      .said_first = host ? sound_of(line) : nullptr,
                      .expression = expression(line, voice_id),
                      .number = ++voice.generation,
                      .epoch = voice.delivery_epoch,
                      .in_car_rows = std::exchange(line.in_car_rows, {})};
}

namespace {

// The order has to match `reasons` in send_and_await(), which is indexed by it.
enum class Outcome : std::uint8_t { played, refused, closed, timeout };

// Each kind of line has its own way to the output. All of them test the epoch and send with the queue in
// hand: a line that is cut is either never sent, or sent before the stop that silences it.
class LineTask {
public:
    LineTask(const SpokenLine& line, Guarded<MessageQueue>& queue, const Speaker& speaker, const Clock& clock)
        : line_(line), shared_(queue), speaker_(speaker), clock_(clock), rows_(line.in_car_rows) {}

    void run() {
        const Instant began = clock_.now();
        // The queue isn't locked yet, so slow synthesis doesn't hold it up. A sound made before is
        // used as it is.
        const Result<Sound> own = line_.sound ? line_.sound : speaker_.synthesize(line_);
        if (!own) return fail_line(own.error());
        sound_ = line_.said_first ? std::make_shared<const std::string>(*line_.said_first + **own) : *own;
        const auto ms = (clock_.now() - began) / std::chrono::milliseconds(1);
        const std::string_view quoted = first_characters(line_.text, 50);

        // From here the queue stays locked until the task ends, except during the wait in
        // send_and_await(). No cut can come between the epoch test and the sending.
        lock().log->write("TTS_DONE", fmt::format("\"{}\" ({}ms)", quoted, ms));
        log_info("[TTS] Synthesis complete in {}ms, sending to audio: {}", ms, quoted);
        if (queue().voice->delivery_epoch != line_.epoch)
            return log_info("[TTS] Discarding preempted synthesis: {}", quoted);
        queue().log->write("AUDIO_SENT", fmt::format("\"{}\" ({} bytes)", quoted, sound_->size()));
        // Passes on the line's own sound without the feedback in front. speaking_seconds() adds up
        // both parts, so storing the joined sound would count the feedback twice.
        deliver(*own);
    }

    // Follows each way out of run(). Rows that weren't cleared go back to the queue, and a line
    // that wasn't sent gets its voice marked idle here, because no end of it will be reported.
    void finish() {
        std::ranges::move(rows_, std::back_inserter(lock().unspoken_rows));
        if (!sent_) mark_line_played();
        if (is_newest()) queue().voice->line_in_flight = false;
    }

private:
    void deliver(const Sound& own) {
        if (!rows_.empty()) return deliver_setup_line();
        // The line has left the queue without a new epoch: it is still played, but there is no
        // entry left to check it against.
        if (!is_current()) return deliver_plain_line();
        CoachingMessage& line = queue().current->host ? *queue().current->host : queue().current->line;
        if (is_pb_line(line)) return deliver_personal_best();
        if (!is_segment_line(line) || !line.segment_loop) return deliver_plain_line();
        line.segment_loop->speech.sound = own;  // from here on the queue knows how long it really is
        line.segment_loop->target ? deliver_approach_line() : deliver_optional_line();
    }

    // The rows are cleared only when the output has answered that the sound began. After any other
    // outcome, finish() returns them to the queue.
    void deliver_setup_line() {
        if (send_and_await("[TTS]") != Outcome::played) return;
        rows_.clear();
        if (is_current() && is_segment_line(queue().current->line)) confirm_segment_line(queue());
    }

    void deliver_approach_line() {
        // Measured with the whole sound, feedback included, since that is what has to fit in.
        if (!approach_still_timely(queue(), sound_seconds(*sound_))) {
            log_info("[LOOP] In-car line not acknowledged as played (refused: stale approach)");
            return refuse("loop_decode_approach_refused");
        }
        const auto outcome = send_and_await("[LOOP]");
        if (!outcome) log_info("[LOOP] In-car line not acknowledged as played (closed: audio channel)");
        book(outcome, "loop_audio_unacknowledged");
    }

    void deliver_optional_line() {
        const std::string_view obstacle = optional_line_obstacle(queue(), sound_seconds(*sound_));
        if (obstacle.empty()) return book(send_and_await("[LOOP]"), "loop_optional_audio_unacknowledged");
        log_info("[LOOP] Refused stale non-approach PCM id={}", queue().current->line.id);
        refuse(obstacle);
    }

    void deliver_personal_best() {
        if (!has_passed_braking_point(queue())) return deliver_plain_line();
        log_info("[LOOP] Routine PB decoded past its brake point, dropped remaining=0.000");
        withdraw([&] { cut_current(queue(), "routine_pb_window_missed"); });
    }

    // Asks for no answer, so a segment line is confirmed as soon as the output accepts the sound.
    void deliver_plain_line() {
        if (!send(std::nullopt)) return;
        queue().voice->last_sound = clock_.now();
        if (is_current() && is_segment_line(queue().current->line)) confirm_segment_line(queue());
    }

    bool send(std::optional<Sender<bool>> played) {
        if (is_newest()) queue().voice->idle = false;  // the end of the line before may have set it meanwhile
        return sent_ = speaker_.play(sound_, std::move(played));
    }

    // Lets go of the queue while it waits. None: there is no audio output.
    std::optional<Outcome> send_and_await(std::string_view tag) {
        auto [played, answers] = make_channel<bool>();
        if (!send(std::move(played))) return std::nullopt;
        // While the queue is unlocked, the line may be cut or replaced. So the callers ask
        // is_current() again before they confirm or refuse it.
        locked_.reset();
        const std::optional<bool> answer = answers.receive_for(speaker_.longest_wait_for_answer);
        lock();
        if (answer == true) {
            queue().voice->last_sound = clock_.now();
            return Outcome::played;
        }
        // Without an answer, an ended channel means that the other side is gone; otherwise the
        // time ran out, after 3 seconds by default.
        const Outcome outcome = answer            ? Outcome::refused
                                : answers.ended() ? Outcome::closed
                                                  : Outcome::timeout;
        constexpr std::string_view reasons[] = {"", "refused", "closed", "timeout"};
        log_info("{} In-car line not acknowledged as played ({})", tag, reasons[static_cast<int>(outcome)]);
        if (outcome != Outcome::timeout) mark_line_played();  // else it may be playing all the same
        return outcome;
    }

    void book(std::optional<Outcome> outcome, std::string_view unacknowledged) {
        if (!outcome) return refuse("loop_audio_channel_closed");
        if (outcome == Outcome::timeout) return refuse("loop_ack_timeout");
        if (outcome != Outcome::played) return refuse(unacknowledged);
        if (is_current()) confirm_segment_line(queue());
    }

    void refuse(std::string_view reason) {
        if (is_current()) withdraw([&] { queue().refuse_loop_line(reason); });
    }

    // A line that was never sent needs no stop: that would only silence another, such as an answer.
    template <class Cut>
    void withdraw(Cut cut) {
        // cut_current() asks for a stop whenever the line was handed over. Putting the old value
        // back, rather than clearing it, keeps a stop that was asked for before.
        const bool stop_asked = queue().interrupt;
        cut();
        if (!sent_) queue().interrupt = stop_asked;
    }

    void fail_line(const Error& error) {
        log_info("[TTS] Synthesis failed for dynamic message: {}", error.text);
        // run() gets here before it has taken the queue, so this lock() has to come before the
        // uses of queue() below.
        lock().log->error(
            fmt::format("TTS synthesis failed: {} | msg: {}", error.text, first_characters(line_.text, 60)));
        send_tip(queue(), TipSkipped{line_.line_id, "voice_failed"});  // he has heard nothing of it
        if (error.code != no_voice) return refuse("loop_audio_unacknowledged");
        if (is_current() && is_segment_line(queue().current->line))
            confirm_segment_line(queue());  // he reads it
    }

    // The audio output will not report the end of this line.
    void mark_line_played() {
        if (is_newest()) queue().voice->idle = true;
    }
    bool is_newest() { return queue().voice->generation == line_.number; }
    bool is_current() { return queue().current && queue().current->line.id == line_.line_id; }

    // Takes the queue only if the task doesn't hold it already, so it can be called at any point,
    // also from finish() after an early return.
    QueueCore& lock() {
        if (!locked_) locked_.emplace(shared_.lock());
        return queue();
    }
    // Needs a lock() before it: until then, and during the wait for an answer, locked_ is empty.
    QueueCore& queue() { return core_of(**locked_); }

    // References, so the line, queue, speaker and clock have to outlive the task.
    const SpokenLine& line_;
    Guarded<MessageQueue>& shared_;
    const Speaker& speaker_;
    const Clock& clock_;
    std::optional<Guarded<MessageQueue>::Locked> locked_;
    std::vector<InCarRow> rows_;  // until the driver has heard of them
    Sound sound_;
    bool sent_ = false;
};

}

void speak_line(const SpokenLine& line, Guarded<MessageQueue>& queue, const Speaker& speaker,
                const Clock& clock) {
    LineTask task(line, queue, speaker, clock);
    // finish() stands outside the contained call, since the voice must be freed even when run()
    // breaks off halfway.
    contain("in-car-line", [&] { task.run(); });
    task.finish();
}

}
