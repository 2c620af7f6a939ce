#pragma once
#include "coaching/line.h"

#include <array>
#include <cstdint>
#include <optional>
#include <string_view>

// What the queue knows of a category: one table in categories.cpp, a row for each.
//
// A line's category may carry a tag: "gears:T5", "race_awareness:gap", "loop_feedback:L3:Eau Rouge". Its row
// is that of the whole text where there is one, else that of the part before the first colon.
namespace coaching {

// Whose line it is. The segment loop owns the voice, and the lines of the modules get a share of the time.
enum class LineClass : std::uint8_t {
    exempt,
    sector_feedback,
    lap_completion,
    apex_hits,
    grip,
    consistency,
    differential,
    improvement,
    optimal_lap,
    weakness,
    flow_state,
    mental,
    mistake_recovery
};
// The modules' places on the levels page, from LineClass::sector_feedback on.
struct ModulePage {
    int level;
    std::string_view category;
};
extern const std::array<ModulePage, 12> module_pages;
[[nodiscard]] constexpr bool is_module(LineClass line_class) { return line_class != LineClass::exempt; }
[[nodiscard]] constexpr unsigned module_bit(LineClass line_class) {
    return 1U << (static_cast<unsigned>(line_class) - static_cast<unsigned>(LineClass::sector_feedback));
}

// No family may have the word three times running.
enum class Family : std::uint8_t { other, corner, technique, dynamics, strategy };
// Categories that share one cooldown.
enum class SharedCooldown : std::uint8_t { none, setup_notification, setup, brake_health, race_engineer };
[[nodiscard]] std::string_view name_of(Family family);
[[nodiscard]] std::string_view name_of(SharedCooldown family);
// Lines on one topic that wait together are said as one.
enum class Topic : std::uint8_t { none, strategy, mental, laps };

enum class Mark : std::uint16_t {
    technique = 1,       // how the pedals, the wheel and the gears are used
    fine = 2,            // ... in the finer points
    tagged = 4,          // gets the corner's number as its tag
    dry_reference = 8,   // compares with a reference driven in the dry
    comparison = 16,     // compares with the driver's own laps
    session_best = 32,   // compares with the session's best laps
    race_lap_time = 64,  // of little use in a race
    crowding = 128,      // leaves no room for a second line
    in_corner = 256,     // helps in the corner itself, and does not wait for its end
    one_state = 512,     // whatever its words, it says what the last one said
    always_news = 1024,  // its tenth line has as much to say as its first
};
constexpr Mark operator|(Mark a, Mark b) {
    return static_cast<Mark>(static_cast<unsigned>(a) | static_cast<unsigned>(b));
}

struct CategoryCooldown {
    double seconds = 0;
};
struct Lifetime {
    double seconds = 0;
    double critical_seconds = seconds;
};

struct Category {
    std::string_view name;  // "level6_*" stands for all that begin so and have no row of their own
    int level = 1;          // coaching level, 1 to 6
    LineClass line_class = LineClass::exempt;
    Family family = Family::other;
    SharedCooldown shared_cooldown = SharedCooldown::none;
    CategoryCooldown cooldown;  // 0: that of the line's priority
    Lifetime lifetime;          // 0: that of the line's priority
    Topic topic = Topic::none;
    Mark marks{};

    [[nodiscard]] constexpr bool is(Mark any) const {
        return (static_cast<unsigned>(marks) & static_cast<unsigned>(any)) != 0;
    }
};

[[nodiscard]] const Category& category_row(std::string_view category);
// "gears:T5": "gears" and "T5"
[[nodiscard]] std::string_view category_proper(std::string_view category);
[[nodiscard]] std::string_view category_tag(std::string_view category);
// A category that belongs to one corner: "level4_grip:T5". It comes back after some laps, not after some
// seconds.
[[nodiscard]] bool is_lap_gap_category(std::string_view category);
// The corner's number in such a category: "5". Empty for all others.
[[nodiscard]] std::string_view shared_corner_key(std::string_view category);

// The level that the lists of tips go by, which know a line by its stored category alone.
[[nodiscard]] int message_key_level(std::string_view category);
// The level that counts against the limits of the queue: gap and position calls are of level 5, the final lap
// of level 6.
[[nodiscard]] int level_of(const CoachingMessage& line);

[[nodiscard]] LineClass line_class(const CoachingMessage& line);

// How long a line of this kind may wait. None: as long as its priority allows.
[[nodiscard]] std::optional<double> category_ttl_seconds(const CoachingMessage& line);

}
