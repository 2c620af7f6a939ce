#pragma once
#include "base/texts.h"
#include "coaching/queue/segment_loop/line.h"

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

namespace coaching {

// The smaller, the more urgent.
enum class Priority : std::uint8_t { critical, high, medium, low };

enum class Trigger : std::uint8_t;  // coaching/trigger.h; most lines have none

// A setup change in the car that a line announces. When the line is never heard, the change is still to be
// made.
struct InCarRow {
    std::int64_t issue_id = 0;
    std::optional<std::int64_t> session_id;

    bool operator==(const InCarRow&) const = default;
};

// One thing that the coach could say. Whoever finds it writes down what is known and offers it to the queue:
//
//     queue.push({.key = "fuel.save", .values = {{"laps", "3"}}, .priority = Priority::high, .expiry_s = 8,
//                 .category = "fuel_management"}, now);
//
// An empty text means that there is none.
struct CoachingMessage {
    std::string key;     // of its text
    NamedValues values;  // that the text names
    Priority priority = Priority::medium;
    double expiry_s = 5;  // how long it may take to be said, once it is its turn; at least 5
    Trigger trigger{};
    std::string category;  // "race_awareness:gap", see queue/categories.h
    std::string corner_label;
    std::optional<std::uint8_t> corner_number;  // the corner that the car is in when absent
    std::string reason;                         // explains the line in the list of tips
    std::string text;                           // finished text, for a line without a key
    std::string suffix;                         // one more sentence
    std::optional<double> offer_distance_m;     // the place on the lap from which the line counts
    std::optional<double> due_distance_m;       // ... and up to which it is useful
    float confidence = 1;
    bool cooldown_exempt = false;
    bool standalone = false;  // a text without a key that is in the coaching language all the same
    std::vector<InCarRow> in_car_rows;
    std::optional<LoopLine> segment_loop;  // of the segment loop
    // Equal ones say the same. 0: that of the key, or of the text when there is no key.
    std::uint64_t fingerprint = 0;

    // Filled in by the queue
    std::uint64_t id = 0;
    std::string language;    // of the text: the driver may choose another one while the line waits
    double enqueued_at = 0;  // seconds of the loop's clock
    double wait_limit_s = 0;
    bool prepared = false;
};

// The same for texts that differ only in letter case or in the blanks around them, and in every run.
[[nodiscard]] std::uint64_t fingerprint(std::string_view text);

// The same line about another corner says something else.
[[nodiscard]] CoachingMessage about_corner(CoachingMessage line, const std::string& label);

// "Turn 3: take it flat" behind a sentence that has named the corner: "Take it flat"
[[nodiscard]] std::string strip_corner_prefix(std::string_view text, std::string_view corner);

// For logs: never empty
[[nodiscard]] std::string_view category_name(const CoachingMessage& line);

}
