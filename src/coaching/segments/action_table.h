#pragma once
#include "coaching/segments/fault_chains.h"
#include "coaching/segments/loop_action.h"

#include <compare>
#include <optional>
#include <span>
#include <string>
#include <string_view>

namespace settings {
struct CoachingConfig;
}

// What is known of each thing that a driver can practise.
namespace coaching {

enum class ActionPhase : std::uint8_t { braking, entry, apex, exit };

// On a wet track the finer points of the pedals go first, and catching a slide never.
enum class WetRule : std::uint8_t { fine, pedal, slide };

struct ActionRow {
    std::string_view name;  // the end of its texts' keys
    int level = 1;
    std::string_view module;  // its switch on that level
    ActionPhase phase = ActionPhase::braking;
    std::string_view worse;          // "loop.feedback." and this says that it went wrong again; may be empty
    std::optional<FaultKind> cures;  // as a link in a chain of faults
    WetRule wet = WetRule::fine;
    // Who makes no such mistake, or has less grip than on the lap that it is taken from, would leave the
    // road.
    bool is_bolder = false;
};
[[nodiscard]] std::span<const ActionRow> action_rows();  // by LoopAction
[[nodiscard]] inline const ActionRow& row_of(LoopAction action) {
    return action_rows()[static_cast<std::size_t>(action)];
}

enum class LineSide : std::uint8_t { left, right };
[[nodiscard]] constexpr std::string_view side_name(LineSide side) {
    return side == LineSide::left ? "left" : "right";
}

struct Advice {
    LoopAction action = LoopAction::carry_speed;
    std::optional<LineSide> side = {};  // of the actions that have one

    auto operator<=>(const Advice&) const = default;  // NOLINT(modernize-use-nullptr): there is none
};
[[nodiscard]] bool has_side(LoopAction action);
[[nodiscard]] bool is_apex_gear(LoopAction action);
// ... or the moment of an upshift: too small a matter to open a visit with
[[nodiscard]] bool is_gear_choice(LoopAction action);

// The key of a text: "loop.why.brake_later". The forms are action, practice, feel, why and why_good.
[[nodiscard]] std::string loop_key(std::string_view form, LoopAction action);
[[nodiscard]] std::string_view loop_form(std::string_view key);  // "why"; empty: it is no such key
// Whether the text is about something that this rule is for: before the corner, or by saying how it went.
[[nodiscard]] bool falls_under(WetRule rule, std::string_view key);
// As it is logged and stored: "loop.action.line_further_entry_left"
[[nodiscard]] std::string loop_action_key_sided(const Advice& advice);
[[nodiscard]] std::optional<Advice> parse_loop_action_key(std::string_view key);  // never a choice of gear

[[nodiscard]] bool wants_feedback_after_corner(const settings::CoachingConfig& config);
// Whether the user wants it practised.
[[nodiscard]] bool focus_kind_enabled(const settings::CoachingConfig& config, LoopAction action);

}
