#pragma once
#include "coaching/line.h"
#include "coaching/queue/categories.h"

#include <cstdint>
#include <optional>

// What sets a line apart from the others of its category: one table in triggers.cpp, a row for each trigger.
namespace coaching {

enum class Trait : std::uint32_t {
    must_speak = 1 << 0,  // whatever was said before it, and whatever else there is to say
    unlimited = 1 << 1,   // however many lines were said in the last minute
    uncounted = 1 << 2,   // and it takes nothing from the others of its level
    any_length = 1 << 3,  // however many words were said in the last minute
    stays_through_pause = 1 << 4,
    ends_session = 1 << 5,       // the result: it passes all gates, even those of a closed queue
    greeting = 1 << 6,           // comes before all that can wait
    before_setups = 1 << 7,      // comes before news of the setup
    introduction = 1 << 8,       // is heard in the pits, too, and takes no words from the coach
    patient = 1 << 9,            // critical, yet it silences nobody: the driver has seen it already
    lively = 1 << 10,            // spoken with joy
    until_start = 1 << 11,       // for the grid and the formation lap
    until_flying_lap = 1 << 12,  // for the out lap
    position = 1 << 13,          // a newer position makes it pointless
    personal_best = 1 << 14,     // of a lap; see personal_best_lines.cpp
    setup_update = 1 << 15,      // its changes count as told: it must not be lost
    on_push_lap = 1 << 16,       // not even a flying lap in qualifying is too dear for it
    saves_energy = 1 << 17,      // asks the driver to; for two minutes coasting is no fault
    saves_fuel = 1 << 18,        // ... and here it is none until he has stopped, or the fuel lasts
    before_leaving = 1 << 19,    // he can follow it until he drives off: only the greeting goes first
};
constexpr Trait operator|(Trait a, Trait b) {
    return static_cast<Trait>(static_cast<std::uint32_t>(a) | static_cast<std::uint32_t>(b));
}

struct TriggerRow {
    Trigger trigger{};
    Trait traits{};
    double lifetime_s = 0;                // how long it may wait; 0: as long as its category
    std::optional<LineClass> line_class;  // absent: that of its category
};
[[nodiscard]] const TriggerRow& trigger_row(Trigger trigger);

[[nodiscard]] inline bool has(const CoachingMessage& line, Trait trait) {
    return (static_cast<std::uint32_t>(trigger_row(line.trigger).traits) & static_cast<std::uint32_t>(trait))
           != 0;
}

}
