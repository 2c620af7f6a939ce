/*
 * Holds the rules that the queue's parts share about a line: what kind it is, how long it takes to
 * say, how long it may wait, and how it enters and leaves. number_and_tell() gives a line its id,
 * and later tip events refer to it by that id, while a refused line is reported with its whole
 * tip. Refused and skipped lines give their in-car rows back to the queue. cut_current() also
 * reaches the task that speaks the line, which discards an unsent sound once the delivery epoch
 * has changed.
 */
#include "coaching/queue/lines.h"

#include "base/log.h"
#include "base/row_for.h"
#include "base/text.h"
#include "coaching/queue/segment_loop/segment_lines.h"
#include "coaching/trigger.h"

#include <array>

namespace coaching {

namespace {

Tip tip_of(const QueueCore& queue, const CoachingMessage& line, double time) {
    Tip tip{.key = line.key,
            .text = line.text,
            .category = line.category,
            .reason = line.reason,
            .corner_label = line.corner_label,
            .evidence = line.segment_loop ? line.segment_loop->evidence : "",
            .priority = static_cast<int>(line.priority),
            .fingerprint = line.fingerprint,
            .enqueue_time = time};
    // A negative lap is left out, because the cast would turn -1 into 4294967295.
    if (queue.lap && *queue.lap >= 0) tip.lap_number = static_cast<std::uint32_t>(*queue.lap);
    return tip;
}

}

bool is_dynamic_line(const CoachingMessage& line) {
    return line.priority != Priority::critical && !has(line, Trait::must_speak)
           && is_module(line_class(line));
}

bool is_setup_notification(const CoachingMessage& line) {
    return category_row(line.category).shared_cooldown == SharedCooldown::setup_notification;
}

bool line_bypasses_feature_gate(const CoachingMessage& line) {
    return is_setup_notification(line) || has(line, Trait::introduction);
}

bool comes_after_start(const CoachingMessage& line, const Situation& situation) {
    return situation.start_is_over && has(line, Trait::until_start);
}

bool tells_place(const CoachingMessage& line) {
    return has(line, Trait::position) || line.trigger == Trigger::radio_finallap;
}

// Compares text, not numbers: with the driver in place 4, a line whose `pos` reads "5" is old. An
// unknown place (0) or a line without `pos` never makes it old.
bool tells_old_place(const CoachingMessage& line, const Situation& situation) {
    const auto place = std::ranges::find(line.values, "pos", &NamedValue::name);
    return situation.place > 0 && has(line, Trait::position) && place != line.values.end()
           && place->value != std::to_string(situation.place);
}

bool comes_after_out_lap(const CoachingMessage& line, const Situation& situation) {
    return situation.flying_lap && has(line, Trait::until_flying_lap);
}

bool is_segment_line(const CoachingMessage& line) { return line.segment_loop.has_value(); }

bool is_race_engineers(const CoachingMessage& line) { return level_of(line) == 6; }

std::string_view quote(const CoachingMessage& line, std::size_t characters) {
    return first_characters(line.text, characters);
}

std::string_view name_of(Priority priority) {
    constexpr std::array<std::string_view, 4> names{"Critical", "High", "Medium", "Low"};
    return row_for(names, priority);
}

// A text of 50 characters gives 1.2 + 3.0 = 4.2 seconds.
double speech_seconds(std::string_view text) {
    return 1.2 + 0.06 * static_cast<double>(character_count(text));
}

// A segment line uses the true length once its sound is there. Until then it has an estimate of
// its own: 65 characters give 1.1 + 5 = 6.1 seconds, where speech_seconds() would say 5.1.
double line_seconds(const CoachingMessage& line) {
    if (!is_segment_line(line)) return speech_seconds(line.text);
    if (line.segment_loop->speech.sound) return sound_seconds(*line.segment_loop->speech.sound);
    return 1.1 + static_cast<double>(character_count(line.text)) / 13;
}

double speaking_seconds(const CurrentLine& current) {
    return line_seconds(current.line) + (current.host ? line_seconds(*current.host) : 0);
}

// A limit set for the category comes first; the table by priority, from 20 seconds for critical
// down to 8 for low, only fills in.
double wait_limit(const CoachingMessage& line) {
    constexpr std::array<double, 4> by_priority{20, 15, 10, 8};
    return category_ttl_seconds(line).value_or(row_for(by_priority, line.priority));
}

bool is_stale(const CoachingMessage& line, double now) {
    return !has(line, Trait::setup_update) && !is_pb_line(line)
           && age(line.enqueued_at, now) > line.wait_limit_s;
}

// A failed send is logged and the event is lost; the callers aren't told.
static void send(const QueueCore& queue, TipEvent event) {
    if (!queue.tips.send(std::move(event)))
        log_info("[COACHING] Tip event send failed (writer disconnected?)");
}

void send_tip(QueueCore& queue, TipEvent event) {
    // What happens to a summary happens to the lines that it stands for.
    if (const auto* played = std::get_if<TipPlayed>(&event)) {
        // extract() takes the entry out of the map, so a second event for the same summary doesn't
        // report its lines again.
        if (const auto rows = queue.segment_loop.summary_rows.extract(played->line_id))
            for (const auto& [id, text] : rows.mapped())
                send(queue, TipPlayed{id, text, played->played_time});
    } else if (const auto* skipped = std::get_if<TipSkipped>(&event)) {
        if (const auto rows = queue.segment_loop.summary_rows.extract(skipped->line_id))
            for (const auto& [id, text] : rows.mapped()) send(queue, TipSkipped{id, skipped->reason});
    }
    send(queue, std::move(event));
}

// For a line that gets no id: the event carries the whole tip. drop() and skip() send only the id,
// so they need a line that number_and_tell() has seen.
void refuse(QueueCore& queue, const CoachingMessage& line, std::string_view reason, double time) {
    queue.log->dropped(line, reason);
    send_tip(queue, TipRejected{tip_of(queue, line, time), std::string(reason)});
    return_rows(queue, line);
}

void drop(QueueCore& queue, const CoachingMessage& line, std::string_view reason) {
    queue.log->dropped(line, reason);
    skip(queue, line, reason);
}

void skip(QueueCore& queue, const CoachingMessage& line, std::string_view reason) {
    send_tip(queue, TipSkipped{line.id, std::string(reason)});
    return_rows(queue, line);
}

void return_rows(QueueCore& queue, const CoachingMessage& line) {
    queue.unspoken_rows.insert(queue.unspoken_rows.end(), line.in_car_rows.begin(), line.in_car_rows.end());
}

void number_and_tell(QueueCore& queue, CoachingMessage& line) {
    line.id = ++queue.last_id;
    send_tip(queue, TipQueued{line.id, tip_of(queue, line, line.enqueued_at)});
}

// Expects a sorted list and keeps it so. upper_bound puts the line behind those of equal priority,
// so they stay in order of arrival: a high line added to high, high, low becomes the third.
void insert_by_priority(LineList& lines, CoachingMessage line) {
    const auto place = std::ranges::upper_bound(lines, line.priority, {}, &CoachingMessage::priority);
    lines.insert(place, std::move(line));
}

double shared_cooldown_s(const QueueCore& queue, SharedCooldown family) {
    // Race engineer lines wait a quarter of the usual time: 15 seconds where the others wait 60.
    return queue.pacing.super_cat_cooldown_s / (family == SharedCooldown::race_engineer ? 4 : 1);
}

// Call it after `removed` has left the waiting list, or the line finds itself there and the
// cooldown stays.
void forget_family_unless_waiting(QueueCore& queue, const CoachingMessage& removed) {
    const SharedCooldown family = category_row(removed.category).shared_cooldown;
    const bool waiting = std::ranges::any_of(queue.waiting, [&](const CoachingMessage& line) {
        return category_row(line.category).shared_cooldown == family;
    });
    if (!waiting) queue.memory.shared.erase(family);
}

// Needs a current line. An idle voice isn't enough: the time that the line and its host take to
// say must have passed as well.
bool was_heard(const QueueCore& queue, double now) {
    const CurrentLine& current = *queue.current;
    return current.handed_over && queue.voice->idle && !queue.voice->line_in_flight
           && age(current.started_at, now) >= speaking_seconds(current);
}

// Needs a current line, and empties that place before anything is reported. Only a line already
// handed over raises the epoch and asks for a stop; cutting one that still waits leaves the sound
// now playing alone.
void cut_current(QueueCore& queue, std::string_view reason) {
    CurrentLine current = *std::exchange(queue.current, std::nullopt);
    if (current.handed_over) {
        ++queue.voice->delivery_epoch;
        queue.voice->idle = true;
        queue.interrupt = true;
    }
    // Puts back the category and family memory as it was saved, so a line that was cut doesn't
    // count against later ones there.
    if (current.undo) {
        queue.memory.categories[current.line.category] = current.undo->category;
        queue.memory.families = std::move(current.undo->families);
    }
    if (is_segment_line(current.line))
        close_unheard(queue, current, reason);
    else
        skip(queue, current.line, reason);
}

}
