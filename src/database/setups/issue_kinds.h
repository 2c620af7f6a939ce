#pragma once
#include "base/record/describe.h"

#include <algorithm>
#include <array>
#include <cstdint>
#include <limits>
#include <string_view>

// What can be wrong with a setup. The rules file these, the store keeps them by name, and the way to a setup
// file weighs them: all that holds for a kind whatever the car stands in its row.
namespace database {

enum class SetupIssueKind : std::uint8_t {
    pressure_too_high,
    pressure_too_low,
    pressure_imbalance_front_rear,
    overheating_front,
    overheating_rear,
    overheating_left_right,
    front_locking,
    rear_locking,
    brake_bias_overheat_front,
    brake_bias_overheat_rear,
    brake_ducts_too_open,
    brake_ducts_too_restricted,
    tc_technique_opportunity,
    tc_technique_refinement,
    tc_can_lower,
    abs_technique_opportunity,
    abs_technique_refinement,
    abs_can_lower,
    bottoming_front,
    bottoming_rear,
    ride_height_too_low,
    ride_height_too_high,
    front_arb_too_stiff,
    rear_arb_too_stiff,
    front_arb_too_soft,
    rear_arb_too_soft,
    corner_balance_trait,
    wheel_rate_too_stiff,
    wheel_rate_too_soft,
    bump_stop_engaging_too_often,
    dampers_too_stiff,
    dampers_too_soft,
    understeer,
    oversteer,
    low_speed_understeer,
    high_speed_oversteer,
    high_speed_oversteer_springs,
    high_speed_oversteer_aero,
    low_speed_oversteer,
    high_speed_understeer,
    drag_limited,
    wing_trim,
    aero_imbalance_front,
    aero_imbalance_rear,
    splitter_too_aggressive,
    excessive_wheelspin,
    preload_too_low,
    engine_overheating,
    engine_running_hot,
    engine_cold,
    camber_too_negative,
    camber_not_negative_enough,
    toe_front_too_much_out,
    toe_front_too_much_in,
    toe_rear_too_much_out,
    toe_rear_too_much_in
};

// The generation of the rules that choose an issue's action. When one of them turns round, it grows by one,
// and the kinds that it files get the new number: what older rules chose may point the wrong way.
inline constexpr std::int64_t setup_rules_version = 4;
inline constexpr std::int64_t usual_rules_since = 2, never = std::numeric_limits<std::int64_t>::max();

struct SetupIssueKindRow {
    // What its figures are of: some are comparable only for a while, or only in the same kind of session.
    // Those of slides hold until something moves that shifts the balance.
    enum class About : std::uint8_t { car, ducts, pressure, slides };

    SetupIssueKind kind;
    std::string_view name;                         // in the store, and in the texts: setup.issue.understeer
    std::string_view family = {};                  // those that rest on the same measurement have one vote
    std::int64_t rules_since = usual_rules_since;  // the first generation whose issues still hold
    std::string_view band = {}, verdict = {};      // a car cannot do both in the same corners
    About about = About::car;
    bool only_in_the_dry = false;  // a verdict on speed or on the temperature of a tire
    // How often it may move its lever one way, over all evenings. What no driver feels may lie in how the car
    // is built, and then no setting ever cures it. 0: as long as it shows.
    std::uint8_t most_steps = 0;
};

namespace issue_kind_table {
using enum SetupIssueKind;
using Row = SetupIssueKindRow;
using About = Row::About;
// clang-format off
inline constexpr std::array rows{
    Row{.kind = pressure_too_high, .name = "pressure_too_high", .family = "pressure", .about = About::pressure},
    Row{.kind = pressure_too_low, .name = "pressure_too_low", .family = "pressure", .about = About::pressure},
    Row{.kind = pressure_imbalance_front_rear, .name = "pressure_imbalance_front_rear"},
    Row{.kind = overheating_front, .name = "overheating_front", .family = "tire heat"},
    Row{.kind = overheating_rear, .name = "overheating_rear", .family = "tire heat"},
    Row{.kind = overheating_left_right, .name = "overheating_left_right"},
    Row{.kind = front_locking, .name = "front_locking", .family = "lockups", .most_steps = 4},
    Row{.kind = rear_locking, .name = "rear_locking", .family = "lockups", .most_steps = 4},
    Row{.kind = brake_bias_overheat_front, .name = "brake_bias_overheat_front", .family = "brake heat"},
    Row{.kind = brake_bias_overheat_rear, .name = "brake_bias_overheat_rear", .family = "brake heat"},
    Row{.kind = brake_ducts_too_open, .name = "brake_ducts_too_open", .family = "brake ducts", .about = About::ducts},
    Row{.kind = brake_ducts_too_restricted, .name = "brake_ducts_too_restricted", .family = "brake ducts", .about = About::ducts},
    Row{.kind = tc_technique_opportunity, .name = "tc_technique_opportunity", .rules_since = 4},
    Row{.kind = tc_technique_refinement, .name = "tc_technique_refinement", .rules_since = 4},
    Row{.kind = tc_can_lower, .name = "tc_can_lower", .rules_since = 4},
    Row{.kind = abs_technique_opportunity, .name = "abs_technique_opportunity", .rules_since = 4},
    Row{.kind = abs_technique_refinement, .name = "abs_technique_refinement", .rules_since = 4},
    Row{.kind = abs_can_lower, .name = "abs_can_lower", .rules_since = 4},
    Row{.kind = bottoming_front, .name = "bottoming_front", .most_steps = 4},
    Row{.kind = bottoming_rear, .name = "bottoming_rear", .most_steps = 4},
    Row{.kind = ride_height_too_low, .name = "ride_height_too_low", .family = "ride height", .most_steps = 2},
    Row{.kind = ride_height_too_high, .name = "ride_height_too_high", .family = "ride height", .most_steps = 2},
    Row{.kind = front_arb_too_stiff, .name = "front_arb_too_stiff", .family = "front bar", .rules_since = 3, .about = About::slides},
    Row{.kind = rear_arb_too_stiff, .name = "rear_arb_too_stiff", .family = "rear bar", .rules_since = 3, .about = About::slides},
    Row{.kind = front_arb_too_soft, .name = "front_arb_too_soft", .family = "front bar", .rules_since = 3, .about = About::slides},
    Row{.kind = rear_arb_too_soft, .name = "rear_arb_too_soft", .family = "rear bar", .rules_since = 3, .about = About::slides},
    Row{.kind = corner_balance_trait, .name = "corner_balance_trait"},
    Row{.kind = wheel_rate_too_stiff, .name = "wheel_rate_too_stiff", .family = "springs", .rules_since = 3, .most_steps = 2},
    Row{.kind = wheel_rate_too_soft, .name = "wheel_rate_too_soft", .family = "springs", .rules_since = 3, .most_steps = 2},
    Row{.kind = bump_stop_engaging_too_often, .name = "bump_stop_engaging_too_often"},
    Row{.kind = dampers_too_stiff, .name = "dampers_too_stiff", .family = "dampers", .rules_since = 3, .most_steps = 2},
    Row{.kind = dampers_too_soft, .name = "dampers_too_soft", .family = "dampers", .rules_since = 3, .most_steps = 2},
    Row{.kind = understeer, .name = "understeer", .family = "balance", .rules_since = 3, .about = About::slides},
    Row{.kind = oversteer, .name = "oversteer", .family = "balance", .rules_since = 3, .about = About::slides},
    Row{.kind = low_speed_understeer, .name = "low_speed_understeer", .family = "slow balance", .rules_since = 3, .band = "low-speed", .verdict = "understeer", .about = About::slides},
    Row{.kind = high_speed_oversteer, .name = "high_speed_oversteer", .family = "fast balance", .rules_since = 3, .band = "high-speed", .verdict = "oversteer", .about = About::slides, .only_in_the_dry = true},
    Row{.kind = high_speed_oversteer_springs, .name = "high_speed_oversteer_springs", .rules_since = 3, .about = About::slides},
    Row{.kind = high_speed_oversteer_aero, .name = "high_speed_oversteer_aero", .family = "fast balance", .rules_since = 3, .about = About::slides, .only_in_the_dry = true},
    Row{.kind = low_speed_oversteer, .name = "low_speed_oversteer", .family = "slow balance", .rules_since = 3, .band = "low-speed", .verdict = "oversteer", .about = About::slides},
    Row{.kind = high_speed_understeer, .name = "high_speed_understeer", .family = "fast balance", .rules_since = 3, .band = "high-speed", .verdict = "understeer", .about = About::slides, .only_in_the_dry = true},
    Row{.kind = drag_limited, .name = "drag_limited", .only_in_the_dry = true, .most_steps = 2},
    Row{.kind = wing_trim, .name = "wing_trim", .family = "fast balance", .about = About::slides},
    Row{.kind = aero_imbalance_front, .name = "aero_imbalance_front", .family = "aero", .only_in_the_dry = true, .most_steps = 2},
    Row{.kind = aero_imbalance_rear, .name = "aero_imbalance_rear", .family = "aero", .only_in_the_dry = true, .most_steps = 2},
    Row{.kind = splitter_too_aggressive, .name = "splitter_too_aggressive", .rules_since = 3, .about = About::slides},
    Row{.kind = excessive_wheelspin, .name = "excessive_wheelspin"},
    Row{.kind = preload_too_low, .name = "preload_too_low", .rules_since = 3, .about = About::slides},
    Row{.kind = engine_overheating, .name = "engine_overheating"},
    Row{.kind = engine_running_hot, .name = "engine_running_hot"},
    Row{.kind = engine_cold, .name = "engine_cold"},
    Row{.kind = camber_too_negative, .name = "camber_too_negative", .family = "camber", .only_in_the_dry = true},
    Row{.kind = camber_not_negative_enough, .name = "camber_not_negative_enough", .family = "camber", .only_in_the_dry = true},
    Row{.kind = toe_front_too_much_out, .name = "toe_front_too_much_out", .family = "front toe", .only_in_the_dry = true, .most_steps = 2},
    Row{.kind = toe_front_too_much_in, .name = "toe_front_too_much_in", .family = "front toe", .only_in_the_dry = true, .most_steps = 2},
    Row{.kind = toe_rear_too_much_out, .name = "toe_rear_too_much_out", .family = "rear toe", .only_in_the_dry = true, .most_steps = 2},
    Row{.kind = toe_rear_too_much_in, .name = "toe_rear_too_much_in", .family = "rear toe", .only_in_the_dry = true, .most_steps = 2},
};
// clang-format on

// No rule files them any more, but stores hold them.
struct Retired {
    std::string_view name;
    std::int64_t rules_since;
};
inline constexpr std::array retired{Retired{"abs_bias_opportunity", 4},
                                    Retired{"splitter_too_conservative", never},
                                    Retired{"insufficient_downforce", never}};

// A condition of SQL, put together while compiling, as no other text becomes part of a statement.
struct Condition {
    std::array<char, 4096> letters{};
    std::size_t size = 0;

    constexpr void add(std::string_view text) {
        for (const char letter : text) letters[size++] = letter;
    }
    constexpr void add(std::int64_t number) {
        if (number >= 10) add(number / 10);
        letters[size++] = static_cast<char>('0' + number % 10);
    }
    constexpr void add_kind(std::string_view name, std::int64_t rules_since) {
        if (rules_since == usual_rules_since) return;
        add(" WHEN '");
        add(name);
        add("' THEN ");
        add(rules_since);
    }
};
consteval Condition rules_are_current() {
    Condition condition;
    condition.add("(i.rules_version >= CASE i.issue_type");
    for (const Row& row : rows) condition.add_kind(row.name, row.rules_since);
    for (const Retired& row : retired) condition.add_kind(row.name, row.rules_since);
    condition.add(" ELSE ");
    condition.add(usual_rules_since);
    condition.add(" END)");
    return condition;
}
inline constexpr Condition condition = rules_are_current();

static_assert(std::ranges::all_of(rows,
                                  [](const Row& row) {
                                      return &row - rows.data() == static_cast<int>(row.kind);
                                  }),
              "the rows stand in the order of the kinds");
}

inline constexpr auto& setup_issue_kinds = issue_kind_table::rows;
constexpr auto description(Of<SetupIssueKind>) {
    records::Names<setup_issue_kinds.size()> described{"SetupIssueKind", {}};
    std::ranges::transform(setup_issue_kinds, described.names.begin(), &SetupIssueKindRow::name);
    return described;
}

// By its name in the store. Null for what a driver has asked for.
[[nodiscard]] constexpr const SetupIssueKindRow* setup_issue_kind(std::string_view issue_type) {
    const auto* row = std::ranges::find(setup_issue_kinds, issue_type, &SetupIssueKindRow::name);
    return row == setup_issue_kinds.end() ? nullptr : row;
}

// It moves the bias only until the ducts are open: that is not how he wants to brake.
[[nodiscard]] constexpr bool relieves_hot_brakes(SetupIssueKind kind) {
    return kind == SetupIssueKind::brake_bias_overheat_front
           || kind == SetupIssueKind::brake_bias_overheat_rear;
}

// That an issue `i` was filed by rules that still hold.
inline constexpr std::string_view issue_rules_are_current{issue_kind_table::condition.letters.data(),
                                                          issue_kind_table::condition.size};

}
