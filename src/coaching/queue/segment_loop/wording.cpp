/*
 * Chooses the words of segment lines and cuts them down while they wait. word_segment_line settles
 * the full or the short form, choose_words draws a variant for each sentence and composes the
 * text, and shorten_to_fit compares its length with the seconds left before the corner. The draw
 * avoids what remember_wordings has noted as heard. A change of language or of voice form sends
 * the waiting and prepared lines through the same path again.
 */
#include "base/log.h"
#include "base/sentences.h"
#include "coaching/queue/segment_loop/segment_lines.h"
#include "coaching/segments/action_table.h"

#include <span>

namespace coaching {

namespace {

// An instruction has a short form, and a full one that is followed by how it should feel.
constexpr std::string_view short_form = "action", full_form = "practice", feeling = "feel", why = "why";
constexpr std::string_view gear_call = "loop.call.apex_gear";

// Keeps what follows the last dot: "loop.practice.brake" in the form "action" gives
// "loop.action.brake". A key without a dot is taken whole, as npos + 1 is 0.
std::string key_in_form(std::string_view form, std::string_view key) {
    return fmt::format("loop.{}.{}", form, key.substr(key.rfind('.') + 1));
}

bool is_instruction(const CoachingMessage& line) {
    const std::string_view form = loop_form(line.key);
    return line.segment_loop->target && (form == short_form || form == full_form);
}

bool has_words(const QueueCore& queue, std::string_view key) {
    return queue.texts->variant_count(queue.texts->language(), key) > 0;
}

// Any of the wordings that the driver has not heard lately.
std::size_t pick_line_variant(QueueCore& queue, std::string_view key) {
    const auto heard = queue.segment_loop.memory.variant_history.find(key);
    std::vector<std::size_t> fresh;
    for (std::size_t i = 0; i < queue.texts->variant_count(queue.texts->language(), key); ++i)
        if (heard == queue.segment_loop.memory.variant_history.end() || !heard->second.contains(i))
            fresh.push_back(i);
    // Also reached by a key without variants; the distribution below needs at least one entry.
    if (fresh.empty()) return 0;
    return fresh[std::uniform_int_distribution<std::size_t>(0, fresh.size() - 1)(queue.segment_loop.chance)];
}

// Speech that was made for the old text goes with it.
void begin_text(CoachingMessage& line, std::string text = {}) {
    line.text = std::move(text);
    // Empty wordings mark a text that cannot be composed again: word_waiting_lines_anew passes
    // over such a waiting line, and shorten_to_fit leaves an instruction without them alone.
    line.segment_loop->wordings.clear();
    line.segment_loop->speech = {};
}

// The keys of its sentences, in their order
std::vector<std::string> sentences_of(const QueueCore& queue, const CoachingMessage& line) {
    const LoopLine& own = *line.segment_loop;
    // On a straight the corner is no longer at hand, so the cause is framed by an opening and by
    // the feeling. choose_words counts on this order when it cuts the line to its first two
    // sentences.
    if (is_why(line) && own.on_straight)
        return {"loop.straight.next_time", line.key, key_in_form(feeling, line.key)};
    std::vector<std::string> keys;
    // Must stay in front: compose takes the first sentence for the gear call whenever a gear is
    // set.
    if (own.gear_call) keys.emplace_back(gear_call);
    keys.push_back(line.key);
    if (is_instruction(line) && loop_form(line.key) == full_form
        && has_words(queue, key_in_form(feeling, line.key)))
        keys.push_back(key_in_form(feeling, line.key));
    if (!own.why_key.empty() && queue.segment_loop.explains_why) keys.push_back(own.why_key);
    return keys;
}

std::string compose(const QueueCore& queue, const CoachingMessage& line, std::span<const Wording> wordings) {
    const std::optional<int> gear = line.segment_loop->gear_call;
    std::string text;
    for (const auto& [key, number] : wordings) {
        const bool calls_gear = gear && text.empty();  // it comes first, and has named the corner then
        const NamedValues values =
            calls_gear ? NamedValues{{"corner", line.corner_label}, {"gear", std::to_string(*gear)}}
                       : line.values;
        const std::string sentence = queue.texts->pick_variant(queue.texts->language(), key, number, values);
        // The gear call has named the corner, so the sentences after it lose their corner prefix.
        append_sentence(text,
                        gear && !calls_gear ? strip_corner_prefix(sentence, line.corner_label) : sentence);
    }
    return capitalize_sentences(text);
}

// The same words before the same corner, lap after lap, are not listened to.
bool repeats_itself(const QueueCore& queue, const CoachingMessage& line) {
    // Without a target there is no segment to look up, and the line never counts as a repetition.
    if (!line.segment_loop->target) return false;
    const auto last = queue.segment_loop.memory.last_text.find(line.segment_loop->target->segment);
    return last != queue.segment_loop.memory.last_text.end() && last->second == line.text;
}

// A short form can be made no shorter: only other words may save it.
bool is_too_long(const QueueCore& queue, const CoachingMessage& line) {
    return is_instruction(line) && loop_form(line.key) == short_form
           && line_seconds(line) > line.segment_loop->target->seconds_left(car_place(queue));
}

// Sentences whose key is in keep start from their old variant, the others from a fresh draw. That
// lets a line lose one sentence without changing the rest.
void choose_words(QueueCore& queue, CoachingMessage& line, const std::vector<Wording>& keep = {}) {
    std::vector<Wording> wordings;
    for (std::string& key : sentences_of(queue, line)) {
        const auto kept = std::ranges::find(keep, key, &Wording::key);
        const std::size_t number = kept != keep.end() ? kept->number : pick_line_variant(queue, key);
        wordings.push_back({std::move(key), number});
    }
    begin_text(line, compose(queue, line, wordings));
    line.language = queue.texts->language();
    // One sentence after another moves on by one variant until the text is neither that of last
    // time nor too long. With three variants, number 2 goes on to 0; the max keeps a key without
    // variants from dividing by zero.
    for (auto& [key, number] : wordings) {
        const bool is_new = !repeats_itself(queue, line);
        if (is_new && !is_too_long(queue, line)) break;
        const std::size_t count = queue.texts->variant_count(queue.texts->language(), key);
        const std::size_t before = std::exchange(number, (number + 1) % std::max<std::size_t>(count, 1));
        line.text = compose(queue, line, wordings);
        // A text that was a repetition keeps the change and is judged again in the next round. One
        // that was only too long keeps it unless the change turns it into a repetition.
        if (!is_new || !repeats_itself(queue, line)) continue;
        number = before;  // only the words of last time are shorter
        line.text = compose(queue, line, wordings);
    }
    // Nothing new could be found, so the line is emptied; fault_of then drops it as "no_text" if
    // it waits.
    if (repeats_itself(queue, line)) return begin_text(line);
    // A why line needs two sentences to make sense on a straight, the opening and the cause;
    // feedback can stand on its first. Instructions get no short text here, as they are shortened
    // through their key.
    const std::size_t least = is_why(line) ? 2 : 1;
    if (wordings.size() > least && (is_why(line) || is_feedback(line)))
        line.segment_loop->short_text = compose(queue, line, std::span(wordings).first(least));
    line.segment_loop->wordings = std::move(wordings);
}

// How long an instruction takes in its short form, with each of the wordings that it may get
std::vector<double> short_form_seconds(const QueueCore& queue, const CoachingMessage& line,
                                       std::optional<int> gear) {
    // A stand-alone line with just the fields that compose, repeats_itself and line_seconds are
    // given to work on; the real line stays untouched.
    CoachingMessage in_short{
        .key = key_in_form(short_form, line.key),
        .values = line.values,
        .corner_label = line.corner_label,
        .segment_loop = LoopLine{.target = line.segment_loop->target, .gear_call = gear}};
    std::vector<double> seconds;
    for (std::size_t i = 0; i < queue.texts->variant_count(queue.texts->language(), in_short.key); ++i) {
        std::vector<Wording> wordings{{in_short.key, i}};
        if (gear) wordings.insert(wordings.begin(), {std::string(gear_call), i});
        in_short.text = compose(queue, in_short, wordings);
        // Wordings that would repeat last time's text are left out, so the result can be empty and
        // callers need a fallback.
        if (!repeats_itself(queue, in_short)) seconds.push_back(line_seconds(in_short));
    }
    return seconds;
}

// The note holds for one approach only: segment 4 shortened in epoch 7 is short for 4 in epoch 7,
// and may be full again in epoch 8.
bool is_to_be_short(const QueueCore& queue, const ApproachTarget& corner) {
    const auto& shortened = queue.segment_loop.memory.shortened;
    const auto lap = shortened.find(corner.segment);
    return lap != shortened.end() && lap->second == corner.lap_epoch;
}

// No variants are kept, so each line is drawn afresh. Prepared lines are worded whether or not
// they have wordings.
void word_waiting_lines_anew(QueueCore& queue) {
    for (CoachingMessage& line : queue.waiting)
        if (is_segment_line(line) && !line.segment_loop->wordings.empty()) word_segment_line(queue, line);
    for (PreparedLine& prepared : queue.prepared) word_segment_line(queue, prepared.line);
}

}

void word_segment_line(QueueCore& queue, CoachingMessage& line, const std::vector<Wording>& keep) {
    if (is_instruction(line)) {
        const std::string full = key_in_form(full_form, line.key);
        // The form is settled anew at each call, so a short instruction can grow back to the full
        // form once causes are wanted, unless it was shortened for this same approach.
        const bool in_full = queue.segment_loop.explains_why && has_words(queue, full)
                             && !is_to_be_short(queue, *line.segment_loop->target);
        line.key = in_full ? full : key_in_form(short_form, line.key);
    }
    choose_words(queue, line, keep);
    shorten_to_fit(queue, line);
}

// First the gear goes, then how it should feel.
void shorten_to_fit(QueueCore& queue, CoachingMessage& line) {
    LoopLine& own = *line.segment_loop;
    // The exchange empties short_text, so this cut can happen only once for a given wording.
    if (!own.short_text.empty() && action_line_overruns(queue, line, line_seconds(line)))
        begin_text(line, std::exchange(own.short_text, {}));
    if (!is_instruction(line) || own.wordings.empty()) return;
    const ApproachTarget& corner = *own.target;
    const double available_s = corner.seconds_left(car_place(queue));
    // The gear also gives way to what is still to be said of the last corner.
    if (own.gear_call && available_s < queue.estimated_line_seconds(line)) {
        log_info("[LOOP] CVX-6327 gear call skipped, cause kept segment={} epoch={}", corner.segment,
                 corner.lap_epoch);
        // Has to go before the words are chosen, because sentences_of and compose both read it.
        own.gear_call.reset();
        // A copy is passed, since choose_words clears own.wordings through begin_text while the
        // kept variants may still be wanted.
        choose_words(queue, line, std::vector(own.wordings));
    }
    // Measured only now, because dropping the gear may already have made the line fit.
    const double full_s = line_seconds(line);
    if (available_s >= full_s) return;
    // There is no shorter form to fall back on. A new draw is made only if some wording could fit;
    // otherwise the line stays as it is.
    if (loop_form(line.key) == short_form) {
        // Its place may have been found for other words.
        if (queue.shortest_line_seconds(line) <= available_s) choose_words(queue, line);
        return;
    }
    log_info("[LOOP] CVX-6263 short before-line segment={} epoch={} full_s={:.1f} available_s={:.1f}",
             corner.segment, corner.lap_epoch, full_s, available_s);
    // Without this note, the next word_segment_line for the same approach would bring the full
    // form back.
    queue.segment_loop.memory.shortened[corner.segment] = corner.lap_epoch;
    line.key = key_in_form(short_form, line.key);
    choose_words(queue, line);
}

// The time to set aside for a corner's instruction. It comes from the prepared line of the same
// segment and epoch; where there is none, or it is no instruction, the planned speech_s stands.
double least_speech_seconds(const QueueCore& queue, const PlannedCorner& corner) {
    const auto own = std::ranges::find_if(queue.prepared, [&](const PreparedLine& prepared) {
        const ApproachTarget& target = *prepared.line.segment_loop->target;
        return target.segment == corner.segment && target.lap_epoch == corner.lap_epoch;
    });
    if (own == queue.prepared.end() || !is_instruction(own->line)) return corner.speech_s;
    const CoachingMessage& line = own->line;
    // With its sound made, the short line is measured as it is, not by the variants it might have
    // had.
    if (loop_form(line.key) == short_form && line.segment_loop->speech.sound) return line_seconds(line);
    const std::vector<double> seconds = short_form_seconds(queue, line, line.segment_loop->gear_call);
    // The longest, because the draw may fall on any of them: with short forms of 1.2 and 1.6 s,
    // 1.6 s must be free.
    return seconds.empty() ? corner.speech_s : std::ranges::max(seconds);
}

// The shortest here, because shorten_to_fit asks whether any wording could fit at all. The gear is
// left out, and a line without usable short forms answers with its present length.
double QueueCore::shortest_line_seconds(const CoachingMessage& line) const {
    const std::vector<double> seconds =
        is_instruction(line) ? short_form_seconds(*this, line, std::nullopt) : std::vector<double>();
    return seconds.empty() ? line_seconds(line) : std::ranges::min(seconds);
}

void follow_language(QueueCore& queue) {
    std::string language = queue.texts->language();
    if (language == queue.segment_loop.language) return;
    queue.segment_loop.language = std::move(language);
    word_waiting_lines_anew(queue);
}

void set_voice_form(QueueCore& queue, bool explains_why) {
    constexpr std::string_view reason = "loop_voice_form_changed";
    // Stored before the rewording below, which reads it; a call that changes nothing ends here.
    if (std::exchange(queue.segment_loop.explains_why, explains_why) == explains_why) return;
    // Open requests go along with the waiting why lines, or why_line_due would still find them
    // due.
    if (!explains_why) {
        queue.segment_loop.memory.requested_whys.clear();
        for (const CoachingMessage& line : take_if(queue.waiting, is_why)) drop(queue, line, reason);
    }
    if (queue.current && category_proper(queue.current->line.category) == "loop_briefing")
        queue.refuse_loop_line(reason);
    word_waiting_lines_anew(queue);
}

// Each wording has its turn before one comes back.
void remember_wordings(QueueCore& queue, const CoachingMessage& line) {
    SegmentMemory& memory = queue.segment_loop.memory;
    const int lap = queue.lap.value_or(0);
    // The line's key and those of its sentences are both noted, so a cause spoken at the end of
    // another line also counts as heard in why_line_due.
    memory.heard_keys[line.key] = lap;
    if (line.segment_loop->target) memory.last_text[line.segment_loop->target->segment] = line.text;
    for (const auto& [key, number] : line.segment_loop->wordings) {
        memory.heard_keys[key] = lap;
        std::set<std::size_t>& heard = memory.variant_history[key];
        // Cleared just before the set would be complete: with three variants and 0 and 1 heard,
        // playing 2 leaves only 2. The next draw then has 0 and 1 to choose from and cannot repeat
        // 2 at once.
        if (heard.size() + 1 >= queue.texts->variant_count(queue.texts->language(), key)) heard.clear();
        heard.insert(number);
    }
}

void QueueCore::request_why_line(const std::string& key) {
    segment_loop.memory.requested_whys[key] = lap.value_or(0);
    log_info("[LOOP] CVX-6264 why requested key={} lap={}", key, lap.value_or(0));
}

bool QueueCore::why_line_due(std::string_view key, int lap_number) const {
    constexpr int laps_between = 3;
    const SegmentMemory& memory = segment_loop.memory;
    const auto heard = memory.heard_keys.find(key);
    const bool never = heard == memory.heard_keys.end();
    // Heard on lap 5, such a line is due again from lap 8.
    if (loop_form(key) != why) return never || lap_number >= heard->second + laps_between;
    const auto requested = memory.requested_whys.find(key);
    // A why line must have been asked for after it was last heard: heard on lap 5, a request on
    // lap 5 does not count but one on lap 6 does. No other cause may have been heard on this lap
    // either.
    return requested != memory.requested_whys.end() && (never || heard->second < requested->second)
           && std::ranges::none_of(memory.heard_keys, [&](const auto& other) {
                  return other.second == lap_number && loop_form(other.first) == why;
              });
}

}
