/*
 * Keeps the record of what was spoken, from which other code can tell a repetition from news.
 * record_played files a line under its category, corner and fingerprint and passes it on to the
 * known facts; record_started keeps the recent starts. begin_lap and forget_stop clear only what
 * belongs to one lap or to the time since a stop.
 */
#include "coaching/queue/spoken_memory.h"

#include "base/log.h"
#include "base/text.h"
#include "coaching/queue/triggers.h"

namespace coaching {

bool says_something_new(const CoachingMessage& line, const CategoryMemory& memory) {
    if (!memory.fingerprint) return true;
    // In these categories the first line is the only news: a later one with another fingerprint
    // still counts as unchanged.
    const bool only_the_first_counts = is_lap_gap_category(line.category)
                                       || category_row(line.category).is(Mark::technique | Mark::one_state);
    return !only_the_first_counts && *memory.fingerprint != line.fingerprint;
}

void SpokenMemory::forget_stop() {
    asked_to_save_fuel = false;
    facts.forget_stop();
}

void SpokenMemory::record_played(const CoachingMessage& line, double now, std::optional<int> lap_number) {
    constexpr std::size_t remembered_families = 5;
    constexpr double corner_run_s = 180;
    if (!line.category.empty()) {
        CategoryMemory& category = categories[line.category];
        // Must be settled before the assignment below overwrites the fingerprint it compares with.
        const bool news = line.cooldown_exempt || says_something_new(line, category);
        // The old values are read before they are replaced: 3 lines with 1 unchanged become 4 and
        // 2 after a repeat. refusal_told is not named and so falls back to false, which lets the
        // next refusal be told again.
        category = {.said_at = now,
                    .fingerprint = line.fingerprint,
                    .lap = lap_number ? lap_number : category.lap,
                    .lines = category.lines + 1,
                    .unchanged = news ? 0 : category.unchanged + 1};
        log_info("[COACHING] {} '{}': {}",
                 news ? "Played (state changed)"
                      : fmt::format("Played (unchanged state, repeat #{})", category.unchanged),
                 line.category, first_characters(line.text, 60));

        const Category& row = category_row(line.category);
        if (row.shared_cooldown != SharedCooldown::none) shared[row.shared_cooldown] = {.said_at = now};
        if (row.is(Mark::technique)) technique_line = true;
        families.push_back(row.family);
        if (families.size() > remembered_families) families.pop_front();
    }
    if (!line.corner_label.empty()) {
        // Changed field by field, so that admitted_at and admitted_priority survive.
        CornerMemory& corner = corner_labels[line.corner_label];
        corner.said_at = now;
        corner.refusal_told = false;
    }
    if (const std::string_view number = shared_corner_key(line.category); !number.empty()) {
        // With a run begun at 1000 s, lines at 1100 and 1170 s leave said_at alone, and one at
        // 1180 s begins a new run.
        SharedMemory& corner = corner_numbers[std::string(number)];
        // Counted from the first line of a run
        if (age(corner.said_at, now) >= corner_run_s) corner.said_at = now;
        corner.refusal_told = false;
    }
    fingerprints[line.fingerprint] = now;
    facts.tell(line, now);
    if (has(line, Trait::saves_energy)) asked_to_save_at = now;
    asked_to_save_fuel |= has(line, Trait::saves_fuel);
}

void SpokenMemory::record_started(const StartedLine& line) {
    while (!started.empty() && age(started.front().at, line.at) > 60) started.pop_front();
    // Added at the back, so the oldest start stays in front, where the loop above looks for it.
    started.push_back(line);
}

void SpokenMemory::begin_lap() {
    dynamic_lines = 0;
    technique_line = false;
    families.clear();
}

}
