#pragma once
#include "coaching/queue/age.h"
#include "coaching/queue/categories.h"
#include "coaching/queue/known_facts.h"

#include <cstddef>
#include <deque>
#include <functional>
#include <map>
#include <optional>
#include <string>
#include <string_view>

// What was said, and when: everything that keeps the coach from repeating itself.
namespace coaching {

struct CategoryMemory {
    double said_at = never;
    std::optional<std::uint64_t> fingerprint;  // of the last line
    std::optional<int> lap;
    int lines = 0;      // of this session
    int unchanged = 0;  // of these, how many running that said nothing new
    bool refusal_told = false;
};
struct CornerMemory {
    double said_at = never;
    bool refusal_told = false;
    double admitted_at = never;
    Priority admitted_priority = Priority::low;
};
struct SharedMemory {
    double said_at = never;
    bool refusal_told = false;
};
struct StartedLine {
    double at = 0;
    double speech_s = 0;
    int level = 0;  // 0: counts against no level
};

struct SpokenMemory {
    template <class Value>
    using ByText = std::map<std::string, Value, std::less<>>;

    ByText<CategoryMemory> categories;
    ByText<CornerMemory> corner_labels;
    ByText<SharedMemory> corner_numbers;
    std::map<SharedCooldown, SharedMemory> shared;
    std::map<std::uint64_t, double> fingerprints;  // played at
    KnownFacts facts;
    std::deque<Family> families;      // of the last five lines, newest last
    std::deque<StartedLine> started;  // within the last minute
    bool technique_line = false;      // of this lap
    int dynamic_lines = 0;            // of this lap
    std::optional<double> asked_to_save_at;
    bool asked_to_save_fuel = false;  // since the last stop

    // A line begins to be spoken.
    void record_played(const CoachingMessage& line, double now, std::optional<int> lap_number);
    // What he had to stop for is done, and what he hears of fuel and tires from now on is news.
    void forget_stop();
    void record_started(const StartedLine& line);
    void begin_lap();
};

template <class Value>
[[nodiscard]] Value* find(std::map<std::string, Value, std::less<>>& map, std::string_view key) {
    const auto found = map.find(key);
    return found == map.end() ? nullptr : &found->second;
}

// Whether the line says something else than the last one of its category.
[[nodiscard]] bool says_something_new(const CoachingMessage& line, const CategoryMemory& memory);

}
