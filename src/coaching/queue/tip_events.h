#pragma once
#include <cstdint>
#include <optional>
#include <string>
#include <variant>

// What became of a line, for the list of tips. The queue sends these, the tips writer keeps them.
namespace coaching {

// Empty texts: none. Times are those of the loop's clock, in seconds.
struct Tip {
    std::string key;  // of its text
    std::string text, category, reason, corner_label;
    std::string evidence;  // of the corner coach
    std::optional<std::uint32_t> lap_number;
    int priority = 0;
    std::uint64_t fingerprint = 0;
    double enqueue_time = 0;
};

struct TipQueued {
    std::uint64_t line_id = 0;
    Tip tip;
};
struct TipPlayed {
    std::uint64_t line_id = 0;
    std::string text;
    double played_time = 0;
};
struct TipSkipped {
    std::uint64_t line_id = 0;
    std::string reason;
};
struct TipRejected {
    Tip tip;
    std::string reason;
};
using TipEvent = std::variant<TipQueued, TipPlayed, TipSkipped, TipRejected>;

}
