#pragma once
#include "database/corners/corner_lists.h"

namespace database {

// Which number an old corner has in a new list: that of the new corner whose apex lies within 100 m, if no
// other one of either list is less than twice as far away.
struct CornerRenumbering {
    std::map<std::uint8_t, std::optional<std::uint8_t>> numbers;  // none: the corner is gone
    std::vector<names::CornerDefinition> old_corners, new_corners;
};
[[nodiscard]] CornerRenumbering build_corner_renumbering(
    std::span<const names::CornerDefinition> old_corners,
    std::span<const names::CornerDefinition> new_corners);
// For what was recorded at a corner. One that the old list does not know is found by its place on the lap, in
// metres.
[[nodiscard]] std::optional<std::uint8_t> match_corner_by_distance(const CornerRenumbering& renumbering,
                                                                   std::int64_t corner_number,
                                                                   std::optional<double> distance);

struct Relearned {
    std::span<const names::CornerDefinition> numbered_by;  // the list that the stored history goes by
    std::span<const names::CornerDefinition> own;  // the list that is replaced; empty for the first one
    std::span<const names::CornerDefinition> learned;
};
// Moves corner performance, mistakes, focus outcomes and what was said to the numbers of the new list. What
// belongs to a corner that is gone stays, and is marked so, until a list has it again. Part of
// save_learned_corners and its transaction.
Result<> carry_corner_history(Database& db, const LearnedList& list, const Relearned& corners);
// Passes and mistakes of corners that were gone, and are in the list that is stored now. The number of rows.
Result<std::int64_t> give_back_corner_history(Database& db, const LearnedList& list);

}
