/*
 * Passes an offered line through an ordered table of gates until one of them does not answer
 * `pass`. The Offer carries the line along, and gates may change it, so later ones see what
 * earlier ones have filled in. A refusal is logged under the gate's reason, `ignore` ends the way
 * without a word from push(), and `taken` means that the gate has stored the line. The last gate,
 * admit, puts the line among the waiting or the dynamic ones and starts the memory of its corner
 * and family.
 */
#include "coaching/queue/offer.h"

#include "base/log.h"
#include "base/sentences.h"
#include "coaching/queue/segment_loop/segment_lines.h"

#include <cctype>
#include <cmath>

namespace coaching {

namespace {

// The order matters. Text and fingerprint exist only from prepare on. queue_race_finish stands
// before the pit lane, the cooldowns and the limits, so they cannot stop the end of a session.
// replace_same_category comes before the cooldowns, so a replacement does not have to pass them.
constexpr struct {
    std::string_view reason;
    QueueGate gate;
} gates[] = {
    {"", keeps_to_its_class},
    {"no_text", prepare},
    {"known_already", tells_something_new},
    {"dynamic_not_driving", needs_driving},
    {"dynamic_push_lap", spares_push_lap},
    {"dynamic_lap_cap", within_dynamic_lines_per_lap},
    {"wet_dry_reference", no_dry_reference_in_the_wet},
    {"conditions_comparison", no_comparison_in_the_wet},
    {"conditions_wet_technique", no_pedal_technique_in_the_wet},
    {"conditions_fine_technique", no_fine_technique_in_the_wet},
    {"conditions_race_laptime", no_lap_times_in_a_wet_race},
    {"damage_comparison", no_comparison_when_damaged},
    {"session_best_lap_comparison", no_best_laps_when_it_counts},
    {"session_ended", session_is_open},
    {"", queue_race_finish},
    {"pit_lane_non_race", pit_lane_is_quiet},
    {"", take_segment_line},
    {"not_a_priority_corner", is_about_a_priority_corner},
    {"corner_hold_slot_occupied", wait_for_corner_exit},
    {"confidence", is_sure_enough},
    {"", check_clock},
    {"", supersede_personal_best},
    {"", stamp},
    {"", replace_same_category},
    {"super_category_cooldown", family_has_rested},
    {"family_rotation", varies_the_family},
    {"category_lap_gap", category_has_rested_for_laps},
    {"corner_shared_cooldown", corner_number_has_rested},
    {"category_cooldown", category_has_rested},
    {"corner_cooldown", corner_has_rested},
    {"", drop_stale_lines},
    {"corner_dedup", corner_was_not_just_taken},
    {"budget_hold_slot_occupied", wait_for_speaking_time},
    {"queue_depth", queue_is_short_enough},
    {"rate_limit", within_rate_limit},
    {"rate_limit_speech", within_speech_limit},
    {"level_rate_cap", within_level_cap},
    {"queue_full_rejected", make_room},
    {"", admit},
};

}

bool QueueCore::push(CoachingMessage line, double now) {
    Offer offer{*this, std::move(line), now};
    for (const auto& [reason, gate] : gates) {
        const Answer answer = gate(offer);
        if (answer == Answer::pass) continue;
        // A gate can supply a flag in `told`; then only the first refusal is logged and passed to
        // refuse(), and repeated ones end silently.
        if (answer == Answer::refuse && !(offer.told && std::exchange(*offer.told, true))) {
            // Without `words` the usual message is logged, and empty `words` suppress it; refuse()
            // is called either way.
            if (!offer.words)
                log_info("[COACHING] Dropped ({}) [{}] '{}': {}", reason, name_of(offer.line.priority),
                         category_name(offer.line), quote(offer.line));
            else if (!offer.words->empty())
                log_info("{}", *offer.words);
            refuse(*this, offer.line, reason, now);
        }
        return answer == Answer::taken;
    }
    return false;
}

bool would_refuse(QueueCore& queue, const CoachingMessage& line, double now, QueueGate gate) {
    // The gate works on a copy of the line but on the real queue, so it should be one that only
    // judges. `ignore` does not count as a refusal.
    Offer offer{queue, line, now};
    return gate(offer) == Answer::refuse;
}

// Beside the segment loop, the modules speak only as far as the user wants them to.
Answer keeps_to_its_class(Offer& offer) {
    const LineClass own = line_class(offer.line);
    if (offer.insists || !is_module(own)) return Answer::pass;
    const bool wanted = offer.queue.dynamic_coaching && offer.queue.module_mask & module_bit(own);
    return wanted ? Answer::pass : Answer::ignore;
}

// As "nan" and "inf" are printed, alone or with a unit behind them
static bool has_broken_figure(std::string_view text) {
    const auto is_letter = [](char c) {
        // Bytes above 127 count as letters, so that a word with accented characters in UTF-8 is
        // not split in the middle.
        return std::isalpha(static_cast<unsigned char>(c)) || (c & 0x80) != 0;
    };
    for (auto from = text.begin(); from != text.end();) {
        const auto to = std::find_if_not(from, text.end(), is_letter);
        const std::string_view word(from, to);
        // Only whole words in lower case match: "nans" is a broken figure in seconds, while
        // "finance" passes. prepare() therefore asks before it capitalizes the text.
        for (const std::string_view broken : {"nan", "nans", "nanm", "inf", "infs", "infm"})
            if (word == broken) return true;
        from = std::find_if(to, text.end(), is_letter);
    }
    return false;
}

// A value that nobody has given is left out, with its name.
static void remove_braces(CoachingMessage& line) {
    if (line.text.find_first_of("{}") == std::string::npos) return;
    log_info("[COACHING] Braces in the text of '{}': {}", line.key, line.text);
    // The search goes on at the same index, as the rest has moved up. "{gap_s}" vanishes whole; in
    // "{2}" the digit is no name, so only the two braces go, one after the other.
    for (std::size_t open = 0; (open = line.text.find_first_of("{}", open)) != std::string::npos;) {
        const std::size_t close = line.text.find_first_not_of("abcdefghijklmnopqrstuvwxyz_", open + 1);
        const bool is_name = line.text[open] == '{' && close != std::string::npos && line.text[close] == '}';
        line.text.erase(open, is_name ? close - open + 1 : 1);
    }
}

static void find_words(QueueCore& queue, CoachingMessage& line) {
    if (is_segment_line(line))
        word_segment_line(queue, line);
    else
        line.text = queue.texts->translate(line.key, line.values);
    // A text equal to its key is taken as missing. Clearing it makes prepare() refuse the line, so
    // that no key is read aloud.
    if (line.text != line.key) return;
    log_error("[COACHING] assets/texts/ has no text for '{}'", line.key);
    line.text.clear();
}

// Once in the life of a line: its words, its corner, its fingerprint.
Answer prepare(Offer& offer) {
    CoachingMessage& line = offer.line;
    if (!line.prepared) {
        const bool is_translated = !line.key.empty() || line.standalone;
        line.language = is_translated ? offer.queue.texts->language() : std::string(Texts::english);
        if (line.text.empty() && !line.key.empty()) find_words(offer.queue, line);
        // Appended before the checks below, so that braces and broken figures in the suffix are
        // found too.
        if (!line.suffix.empty()) append_sentence(line.text, std::exchange(line.suffix, {}));
        remove_braces(line);
        if (has_broken_figure(line.text)) {
            log_info("[COACHING] No figure in the text of '{}': {}", line.key, line.text);
            line.text.clear();
        }
        line.text = capitalize_sentences(line.text);
        // Taken from the key where there is one, so the same message with other values has the
        // same fingerprint.
        if (line.fingerprint == 0) line.fingerprint = fingerprint(line.key.empty() ? line.text : line.key);
        // At least 5 s, and exactly 5 s where the value is not finite.
        line.expiry_s = std::isfinite(line.expiry_s) ? std::max(line.expiry_s, 5.0) : 5;
        line.wait_limit_s = wait_limit(line);
        line.prepared = true;
        if (line.text.empty()) return Answer::refuse;
    }
    const std::optional<std::uint8_t> corner =
        line.corner_number ? line.corner_number : offer.queue.situation.corner;
    // Outside the block above, so it also runs for a line already prepared; the search for ':'
    // prevents a second tag. In corner 7 a tagged category "braking" becomes "braking:T7". The
    // line's own corner number goes before that of the situation.
    if (corner && offer.category().is(Mark::tagged) && line.category.find(':') == std::string::npos)
        line.category += fmt::format(":T{}", *corner);
    return Answer::pass;
}

Answer queue_race_finish(Offer& offer) {
    if (!has(offer.line, Trait::ends_session)) return Answer::pass;
    // Set here because this line never reaches stamp().
    offer.line.enqueued_at = offer.now;
    offer.queue.log->queued(offer.line);
    number_and_tell(offer.queue, offer.line);
    insert_by_priority(offer.queue.waiting, std::move(offer.line));
    return Answer::taken;
}

// The cooldowns take a clock that has jumped as over; the line goes on.
Answer check_clock(Offer& offer) {
    if (offer.now < offer.queue.clock || offer.now < 0 || offer.now > 100'000)
        log_info("Suspicious current_time passed to push(): {}", offer.now);
    return Answer::pass;
}

Answer stamp(Offer& offer) {
    CoachingMessage& line = offer.line;
    const Situation& situation = offer.queue.situation;
    line.enqueued_at = offer.now;
    // A distance that is not finite is removed first, so that the car's position can stand in for
    // the offer distance below.
    for (std::optional<double>* distance : {&line.offer_distance_m, &line.due_distance_m})
        if (*distance && !std::isfinite(**distance)) distance->reset();
    if (!line.offer_distance_m && !line.corner_label.empty() && situation.distance_m > 0)
        line.offer_distance_m = situation.distance_m;
    return Answer::pass;
}

// The newer line takes the place of the older one, even where that was more urgent.
Answer replace_same_category(Offer& offer) {
    QueueCore& queue = offer.queue;
    // Lines that must speak and setup updates are never replaced; the new line then goes on to the
    // next gates.
    const auto old = std::ranges::find_if(queue.waiting, [&](const CoachingMessage& line) {
        if (line.category != offer.line.category) return false;
        return !has(line, Trait::must_speak | Trait::setup_update);
    });
    if (old == queue.waiting.end()) return Answer::pass;
    log_info("[COACHING] Deduplicating category '{}': '{}' -> '{}'", offer.line.category, quote(*old, 40),
             quote(offer.line, 40));
    queue.log->replaced(*old, offer.line);
    skip(queue, *old, "category_dedup_replaced");
    // The place is remembered by number, since superseding older positions may take lines out of
    // the list and leave `old` invalid. Passing the number as the exception keeps the old line
    // there until it is overwritten.
    const std::uint64_t place = old->id;
    supersede_held_positions(queue, offer.line, offer.now);
    supersede_queued_positions(queue, offer.line, place);
    number_and_tell(queue, offer.line);
    *std::ranges::find(queue.waiting, place, &CoachingMessage::id) = std::move(offer.line);
    return Answer::taken;
}

// The list must not be empty. base() points one behind the element found, hence the step back.
LineList::iterator least_urgent(LineList& lines) {
    // Of equally urgent ones the last
    return std::prev(
        std::ranges::max_element(lines.rbegin(), lines.rend(), {}, &CoachingMessage::priority).base());
}

Answer hold(Offer& offer, LineList& list, std::string_view evicted) {
    constexpr std::size_t most = 3;
    QueueCore& queue = offer.queue;
    offer.line.enqueued_at = offer.now;
    // May free a place, so it comes before the count.
    supersede_held_positions(queue, offer.line, offer.now);
    if (list.size() >= most) {
        const auto least = least_urgent(list);
        // A smaller value is more urgent. With three lines held, the newcomer must be more urgent
        // than the least urgent of them; on a tie it is refused itself.
        if (least->priority <= offer.line.priority) return Answer::refuse;
        refuse(queue, *least, evicted, offer.now);
        list.erase(least);
    }
    list.push_back(std::move(offer.line));
    return Answer::taken;
}

Answer drop_stale_lines(Offer& offer) {
    // Runs before the gates for depth and a full queue, so that outdated lines do not cost a new
    // one its place.
    const LineList stale =
        take_if(offer.queue.waiting, [&](const CoachingMessage& line) { return is_stale(line, offer.now); });
    for (const CoachingMessage& line : stale) {
        log_info("[COACHING] Proactive prune ({:.1f}s/{:.1f}s max) [{}]: {}", offer.now - line.enqueued_at,
                 line.wait_limit_s, category_name(line), quote(line));
        drop(offer.queue, line, "proactive_stale_prune");
    }
    if (!stale.empty()) log_info("[COACHING] Pruned {} stale message(s) from queue on push", stale.size());
    return Answer::pass;
}

Answer admit(Offer& offer) {
    constexpr double same_corner_s = 5;
    QueueCore& queue = offer.queue;
    CoachingMessage& line = offer.line;
    if (!line.corner_label.empty()) {
        // Only lines queued less than 5 s ago for the same corner give way; older ones keep
        // waiting.
        for (const CoachingMessage& old : take_if(queue.waiting, [&](const CoachingMessage& other) {
                 return other.corner_label == line.corner_label
                        && age(other.enqueued_at, offer.now) < same_corner_s;
             }))
            drop(queue, old, "corner_dedup_superseded");
        CornerMemory& corner = queue.memory.corner_labels[line.corner_label];
        corner.admitted_at = offer.now;
        corner.admitted_priority = line.priority;
    }
    // The family's cooldown starts on admission, not when the line is heard.
    if (const SharedCooldown family = offer.category().shared_cooldown; family != SharedCooldown::none)
        queue.memory.shared[family] = {.said_at = offer.now};
    supersede_held_positions(queue, line, offer.now);
    supersede_queued_positions(queue, line, 0);
    queue.log->queued(line);
    // Log and number come before the move, after which `line` must not be read.
    number_and_tell(queue, line);
    if (is_dynamic_line(line))
        add_dynamic_line(queue, std::move(line));
    else
        insert_by_priority(queue.waiting, std::move(line));
    return Answer::taken;
}

}
