/*
 * Holds the queue's state together: takes in settings, the situation of each tick and the lap
 * number, and answers questions about what is waiting. Changes are found by comparing new values
 * with stored ones, so each comparison has to come before its assignment. The lists it looks
 * through are filled and emptied elsewhere.
 */
#include "base/log.h"
#include "coaching/queue/segment_loop/segment_lines.h"

namespace coaching {

// Texts, log and voice are kept as pointers and must outlive the queue.
QueueCore::QueueCore(const Texts& texts, CoachingLog& log, VoiceLink& voice, Sender<TipEvent> tips)
    : texts(&texts), log(&log), voice(&voice), tips(std::move(tips)) {
    segment_loop.language = texts.language();
}

void QueueCore::apply_settings(const settings::CoachingConfig& config) {
    pacing = pacing_for(intensity_of(config));
    tier = coaching_tier(config);
    unsigned mask = 0;
    // Bit i stands for module_pages[i], so the order of that table gives the mask its meaning.
    for (std::size_t i = 0; i < module_pages.size(); ++i)
        if (coaching_level_category_allowed(config, module_pages[i].level, module_pages[i].category))
            mask |= 1U << i;
    if (dynamic_coaching != config.dynamic_coaching || module_mask != mask)
        log_info("[LOOP] CVX-6299 dynamic coaching={} pages={:#014b}", config.dynamic_coaching, mask);
    dynamic_coaching = config.dynamic_coaching;
    module_mask = mask;
    set_voice_form(*this, config.explain_the_why);

    if (segment_loop.next_settings.coach_every_corner != config.coach_every_corner
        || segment_loop.next_settings.gear_call_every_corner != config.gear_call_every_corner)
        log_info("[LOOP] CVX-6326/6327 coach_every_corner={} gear_call_every_corner={}",
                 config.coach_every_corner, config.gear_call_every_corner);
    // Built anew, so the corner cap falls back to its default when the tier is no longer
    // conservative.
    segment_loop.next_settings = {.max_tries = static_cast<std::size_t>(tier) + 2,
                                  .coach_every_corner = config.coach_every_corner,
                                  .gear_call_every_corner = config.gear_call_every_corner};
    if (tier == Tier::conservative) segment_loop.next_settings.corner_cap = 4;
    // A plan under way keeps the settings it began with; the new ones wait in next_settings.
    if (segment_loop.plan.empty()) segment_loop.settings = segment_loop.next_settings;
}

void QueueCore::see(Situation now) {
    if (now.damaged != situation.damaged)
        log_info("[COACHING] CVX-5466: damage mute {}", now.damaged ? "on" : "off");
    if (now.in_pits != situation.in_pits && !now.race)
        log_info("[COACHING] CVX-4736: non-race pit gate {}", now.in_pits ? "closed" : "open");
    // Acts on the one tick in which the car leaves the pits, while `situation` still has the old
    // state.
    if (situation.in_pits && !now.in_pits) memory.forget_stop();
    // Facts about a neighbour last until another car takes its place. Car 7, then none, then 7
    // again keeps them; car 8 after the gap forgets them, because the gap carries 7 on.
    const auto follow = [&](Fact fact, std::optional<std::int32_t> before, std::optional<std::int32_t>& car) {
        if (!car)
            car = before;  // who comes next is another one all the same
        else if (before && *before != *car)
            memory.facts.forget(fact);
    };
    follow(Fact::car_ahead, situation.car_ahead, now.car_ahead);
    follow(Fact::car_behind, situation.car_behind, now.car_behind);
    modes.set_tire_wear(now.tyre_wear);
    situation = std::move(now);
}

bool QueueCore::loop_idle() const {
    const auto is_important = [](const CoachingMessage& line) {
        // A smaller priority value is more urgent. Race engineers' lines count whatever their
        // priority, routine personal bests do not.
        return (line.priority <= Priority::high && !is_pb_line(line)) || is_race_engineers(line);
    };
    return voice->idle && !(current && is_important(current->line))
           && std::ranges::none_of(waiting, is_important);
}

void QueueCore::set_lap(int number) {
    if (lap == number) return;
    // The count has begun again, say from 12 to 1: laps remembered under the old count can't be
    // compared with the new ones.
    if (lap && number < *lap)
        for (auto& [category, remembered] : memory.categories) remembered.lap.reset();
    lap = number;
    memory.begin_lap();
}

std::size_t QueueCore::lines_waiting() const {
    // Four waiting, three of them segment lines, and one being spoken: 4 - 3 + 1 = 2. The current
    // line counts even if it is a segment line.
    return waiting.size() - static_cast<std::size_t>(std::ranges::count_if(waiting, is_segment_line))
           + (current ? 1 : 0);
}

bool QueueCore::has_fingerprint(std::uint64_t wanted) const {
    const auto has = [&](const LineList& lines) {
        return std::ranges::find(lines, wanted, &CoachingMessage::fingerprint) != lines.end();
    };
    // Prepared lines are not searched: they have not been offered yet.
    return (current && current->line.fingerprint == wanted) || has(waiting) || has(dynamic)
           || has(corner_held) || has(budget_held)
           || (held_setup_notification && held_setup_notification->fingerprint == wanted);
}

// A held setup notification is not looked at here, unlike in has_fingerprint.
bool QueueCore::category_held(std::string_view category) const {
    const auto has = [&](const LineList& lines) {
        return std::ranges::find(lines, category, &CoachingMessage::category) != lines.end();
    };
    return has(corner_held) || has(budget_held);
}

}
