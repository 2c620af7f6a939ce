#pragma once
#include "database/setups/issues.h"
#include "names/games.h"

class Texts;

namespace setups {

// The garage shows a stored number as number x scale + offset.
struct ValueDisplay {
    std::string_view unit = "clicks";  // or psi, pct, blanking, deg, mm, nm; empty when nobody knows
    float scale = 1, offset = 0;
    std::uint8_t decimals = 0;
    std::optional<std::string_view> part = {};  // where the garage has it under another name

    bool operator==(const ValueDisplay&) const = default;
};
inline constexpr ValueDisplay without_unit{.unit = ""},
    tenths_of_a_degree{.unit = "deg", .scale = 0.1F, .decimals = 1};

// `label` is that of a lever, `range` what was stored with the change.
[[nodiscard]] ValueDisplay setup_value_display(std::optional<names::GameKind> game, std::string_view car,
                                               std::string_view label,
                                               const std::optional<std::array<float, 2>>& range = {});

// The newest of all cars and tracks, each with its title and how its values are shown.
[[nodiscard]] Result<std::vector<database::AppliedSetupIssue>> get_applied_setup_changes(
    database::Database& db, const Texts& texts, std::int64_t limit);

}
