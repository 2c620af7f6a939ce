/*
 * Holds the gates that keep the coach from repeating himself: by fact, family, category, corner
 * and lap. Each gate takes an Offer and answers pass or refuse, and the one for families may also
 * park the line for later. A refusing gate can leave words for the log in the offer, and some
 * point offer.told at the flag in the memory that blocked the line. The rest times are worked out
 * in helpers of their own, so that topic_rest_s can tell whether a held line is worth offering
 * again.
 */
#include "base/log.h"
#include "coaching/queue/offer.h"
#include "coaching/trigger.h"

#include <algorithm>
#include <cmath>

namespace coaching {

namespace {

Answer refuse_with(Offer& offer, std::string words) {
    offer.words = std::move(words);
    return Answer::refuse;
}

// An exempt line counts as new even if it says the same as before.
bool is_new(const CoachingMessage& line, const CategoryMemory& memory) {
    return line.cooldown_exempt || says_something_new(line, memory);
}

// How long its category stays silent after a line, in seconds.
double category_cooldown(const Offer& offer, const CategoryMemory& memory) {
    constexpr double longest = 300, longest_for_repetitions = 120;
    const QueueCore& queue = offer.queue;
    const Category& category = offer.category();
    // Critical lines have no category cooldown, whatever the memory says.
    if (offer.critical()) return 0;

    // Zero means that the category sets no time of its own. Only then do the priority and the two
    // mode factors decide.
    double cooldown = category.cooldown.seconds;
    if (cooldown == 0)
        cooldown = queue.pacing.base_cooldown_s(offer.line.priority) * queue.modes.mind_factor
                   * queue.modes.tire_factor;
    // The factors multiply: a driving line with 40 s rests 70 s in a race, and 140 s if the track
    // is also not dry. An unknown surface counts as dry.
    const bool about_driving = category.is(Mark::technique);
    if (queue.situation.race && about_driving)
        cooldown *= 1.75;
    else if (queue.situation.race && category.is(Mark::race_lap_time))
        cooldown *= 4;
    if (about_driving && queue.modes.surface.value_or(TrackSurface::dry) > TrackSurface::dry) cooldown *= 2;

    // Once more than four lines are counted, the category rests for the longest time even if the
    // line is new, unless it is marked as always news.
    if (memory.lines > 4 && !category.is(Mark::always_news)) return longest;
    if (!is_new(offer.line, memory)) {
        if (memory.unchanged > 2 && is_lap_gap_category(offer.line.category)) return longest;
        // Doubles with each unchanged repetition, four times at most, up to 120 s: 20 s becomes 80
        // s after two repetitions, and after three the 160 s are cut to 120 s.
        cooldown = std::min(std::ldexp(cooldown, std::min(memory.unchanged, 4)), longest_for_repetitions);
    }
    // A cooldown that is still infinite or not a number here becomes 60 s, so that a category
    // cannot fall silent for ever.
    return std::isfinite(cooldown) ? std::min(cooldown, longest) : 60;
}

// Seconds of rest that are left; zero or less means rested. With a cooldown of 90 s, a family that
// spoke 70 s ago has 20 s left, and one that spoke 100 s ago has -10 s.
double family_rest_s(const Offer& offer) {
    const auto& families = offer.queue.memory.shared;
    const auto family = families.find(offer.category().shared_cooldown);
    if (offer.insists || family == families.end()) return 0;
    return shared_cooldown_s(offer.queue, family->first) - age(family->second.said_at, offer.now);
}

// Counts like family_rest_s. A category without a memory has nothing to rest from.
double category_rest_s(const Offer& offer) {
    const CategoryMemory* memory = find(offer.queue.memory.categories, offer.line.category);
    if (offer.insists || offer.is_qualifying_time() || is_pb_line(offer.line) || !memory) return 0;
    return category_cooldown(offer, *memory) - age(memory->said_at, offer.now);
}

}

// Asks only for what was told. Lines that wait or are being spoken do not count here, unlike in
// tells_something_new.
bool QueueCore::is_known(const CoachingMessage& line, double now) const {
    return memory.facts.has_been_told(line, now);
}

Answer tells_something_new(Offer& offer) {
    const QueueCore& queue = offer.queue;
    const auto tells_it = [&](const CoachingMessage& line) { return covers(line, offer.line, offer.now); };
    // What is less urgent may never be said.
    const auto will_tell_it = [&](const CoachingMessage& line) {
        return line.priority <= offer.line.priority && tells_it(line);
    };
    // The current line counts whatever its priority, since it already has its turn; a waiting one
    // counts only if it is at least as urgent as the offer.
    const bool is_about_to_be_told =
        std::ranges::any_of(queue.waiting, will_tell_it) || (queue.current && tells_it(queue.current->line));
    return is_about_to_be_told || queue.memory.facts.is_told_or_ruled_out(offer.line, offer.now)
               ? Answer::refuse
               : Answer::pass;
}

// Both must have rested, so the longer time decides. Setup notifications get zero because
// family_has_rested parks them in a place of their own.
double topic_rest_s(const Offer& offer) {
    return is_setup_notification(offer.line) ? 0 : std::max(family_rest_s(offer), category_rest_s(offer));
}

Answer family_has_rested(Offer& offer) {
    QueueCore& queue = offer.queue;
    const SharedCooldown family = offer.category().shared_cooldown;
    if (offer.insists || family == SharedCooldown::none) return Answer::pass;
    SharedMemory& memory = queue.memory.shared[family];
    const double left = family_rest_s(offer);
    // Only one setup notification is held. A newer one pushes out the older, which is refused as
    // superseded even when the newer one passes at once. On a push lap it is parked although the
    // family has rested.
    if (family == SharedCooldown::setup_notification) {
        if (queue.held_setup_notification)
            refuse(queue, *queue.held_setup_notification, "setup_notification_superseded", offer.now);
        queue.held_setup_notification.reset();
        if (left <= 0 && !queue.situation.push_lap) return Answer::pass;
        // The line is moved out of the offer: after "parked", the caller must not read it there.
        queue.held_setup_notification = std::move(offer.line);
        return Answer::parked;
    }
    if (left <= 0) return Answer::pass;
    // Only the first refusal carries words; while the flag stays set, later ones are refused
    // without any.
    offer.words = std::exchange(memory.refusal_told, true)
                      ? ""
                      : fmt::format("[COACHING] Skipped (super-category '{}' cooldown: {:.1f}s left): {}",
                                    name_of(family), left, quote(offer.line));
    return Answer::refuse;
}

// Refuses a line when the last three played were all of its family. Lines above medium priority
// pass, and so do those of no particular family.
Answer varies_the_family(Offer& offer) {
    constexpr std::size_t window = 3;
    const std::deque<Family>& played = offer.queue.memory.families;
    const Family family = offer.category().family;
    if (offer.line.priority < Priority::medium || !offer.queue.lap || family == Family::other
        || has(offer.line, Trait::position)         // the last one that was told is no longer so
        || offer.line.trigger == Trigger::lap_time  // belongs to the sectors that were told before it
        || played.size() < window
        || !std::all_of(played.end() - window, played.end(), [&](Family other) { return other == family; }))
        return Answer::pass;
    return refuse_with(offer, fmt::format("[COACHING] Skipped (family '{}' dominated last {} played): {}",
                                          name_of(family), window, quote(offer.line)));
}

Answer category_has_rested_for_laps(Offer& offer) {
    const QueueCore& queue = offer.queue;
    CategoryMemory* memory = find(offer.queue.memory.categories, offer.line.category);
    if (offer.critical() || offer.line.cooldown_exempt || !memory || !memory->lap || !queue.lap
        || *memory->lap >= *queue.lap || !is_lap_gap_category(offer.line.category))
        return Answer::pass;
    // The gap is 2, 4, 8 or 16 laps for 0, 1, 2 or at least 3 unchanged repetitions. Told on lap 5
    // with one repetition, the category is free on lap 9; on lap 7 two laps are left. The guard
    // above lets a line pass if the lap count has not gone beyond the remembered lap.
    const int left = *memory->lap + (2 << std::min(memory->unchanged, 3)) - *queue.lap;
    if (left <= 0) return Answer::pass;
    offer.told = &memory->refusal_told;
    return refuse_with(
        offer, fmt::format("[COACHING] Skipped (category '{}' needs {} more lap(s) before repeating): {}",
                           offer.line.category, left, quote(offer.line)));
}

// Another category has just spoken about the same corner.
Answer corner_number_has_rested(Offer& offer) {
    // Only the time between is barred: 20 s after the other line this one passes, after 50 s it is
    // refused with 130 s left, and from 180 s on it passes again.
    constexpr double from_s = 30, until_s = 180;
    SharedMemory* memory = find(offer.queue.memory.corner_numbers, shared_corner_key(offer.line.category));
    if (offer.critical() || offer.line.cooldown_exempt || !memory) return Answer::pass;
    const double passed = age(memory->said_at, offer.now);
    if (passed < from_s || passed >= until_s) return Answer::pass;
    offer.told = &memory->refusal_told;
    return refuse_with(
        offer,
        fmt::format("[COACHING] Skipped (corner '{}' already coached {:.0f}s ago, {:.0f}s left of the shared "
                    "corner cooldown): {}",
                    shared_corner_key(offer.line.category), passed, until_s - passed, quote(offer.line)));
}

Answer category_has_rested(Offer& offer) {
    const double left = category_rest_s(offer);
    if (left <= 0) return Answer::pass;
    // Cannot be null here: without a memory category_rest_s gives zero, and the line has passed
    // above.
    CategoryMemory* memory = find(offer.queue.memory.categories, offer.line.category);
    offer.told = &memory->refusal_told;
    return refuse_with(
        offer, fmt::format("[COACHING] Skipped (category '{}' {} cooldown: {:.1f}s left{}): {}",
                           offer.line.category, name_of(offer.line.priority), left,
                           is_new(offer.line, *memory) ? "" : " (unchanged state)", quote(offer.line)));
}

Answer corner_has_rested(Offer& offer) {
    const Pacing& pacing = offer.queue.pacing;
    CornerMemory* memory = find(offer.queue.memory.corner_labels, offer.line.corner_label);
    if (offer.critical() || !memory) return Answer::pass;
    // The longer cooldown wins. With 20 s for the priority and 45 s for corners, a corner that was
    // spoken of 30 s ago has 15 s left.
    const double cooldown = std::max(pacing.base_cooldown_s(offer.line.priority), pacing.corner_cooldown_s);
    const double left = cooldown - age(memory->said_at, offer.now);
    if (left <= 0) return Answer::pass;
    offer.told = &memory->refusal_told;
    return refuse_with(
        offer, fmt::format("[COACHING] Skipped (corner '{}' {} cooldown: {:.1f}s left): {}",
                           offer.line.corner_label, name_of(offer.line.priority), left, quote(offer.line)));
}

// Counts from when a line for the corner was admitted, not from when it was said, so it also works
// while that line still waits. Within 5 s only a more urgent line passes; a second critical one is
// refused.
Answer corner_was_not_just_taken(Offer& offer) {
    constexpr double same_corner_s = 5;
    const CornerMemory* memory = find(offer.queue.memory.corner_labels, offer.line.corner_label);
    if (!memory || age(memory->admitted_at, offer.now) >= same_corner_s
        || memory->admitted_priority > offer.line.priority)
        return Answer::pass;
    return refuse_with(offer, fmt::format("[COACHING] Skipped (corner dedup '{}', {} <= {}): {}",
                                          offer.line.corner_label, name_of(memory->admitted_priority),
                                          name_of(offer.line.priority), quote(offer.line)));
}

}
