/*
 * Takes over the user's settings and the lap number for the queue, and answers whether a line or
 * category is already present. The lookups cover different lists: fingerprints are sought among
 * spoken, waiting and dynamic lines, categories among the held ones.
 */
#include "base/log.h"
#include "coaching/queue/lines.h"

namespace coaching {

MessageQueue::MessageQueue(const Texts& texts, CoachingLog& log, VoiceLink& voice, Sender<TipEvent> tips)
    : texts(&texts), log(&log), voice(&voice), tips(std::move(tips)) {}

void MessageQueue::apply_settings(const settings::CoachingConfig& config) {
    pacing = pacing_for(intensity_of(config));
    tier = coaching_tier(config);
    // Bit i stands for module_pages[i], so the order of that table fixes the meaning of the mask.
    unsigned mask = 0;
    for (std::size_t i = 0; i < module_pages.size(); ++i)
        if (coaching_level_category_allowed(config, module_pages[i].level, module_pages[i].category))
            mask |= 1U << i;
    if (std::exchange(dynamic_coaching, config.dynamic_coaching) != config.dynamic_coaching
        || std::exchange(module_mask, mask) != mask)
        log_info("[LOOP] CVX-6299 dynamic coaching={} pages={:#014b}", dynamic_coaching, mask);
    // Needed because `||` skips the second exchange when the first value has changed.
    module_mask = mask;
}

void MessageQueue::set_lap(int number) {
    if (lap == number) return;
    // The count went back, say from 12 to 1, so laps remembered for the categories would lie in
    // the future.
    if (lap && number < *lap)
        for (auto& [category, remembered] : memory.categories) remembered.lap.reset();
    lap = number;
    memory.begin_lap();
}

bool MessageQueue::has_fingerprint(std::uint64_t wanted) const {
    const auto has = [&](const Lines& lines) {
        return std::ranges::find(lines, wanted, &CoachingMessage::fingerprint) != lines.end();
    };
    return (current && current->line.fingerprint == wanted) || has(waiting) || has(dynamic);
}

bool MessageQueue::category_held(std::string_view category) const {
    const auto has = [&](const Lines& lines) {
        return std::ranges::find(lines, category, &CoachingMessage::category) != lines.end();
    };
    return has(corner_held) || has(budget_held);
}

}
