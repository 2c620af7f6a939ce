#pragma once
#include "setups/pipeline/decision.h"

#include <span>

// Before the vote: away with the rows that no longer describe the car that is exported.
namespace setups {

// Those that are left, in their order. The others are superseded or refused in `decision`.
[[nodiscard]] Rows filter_rows(std::span<const Row> rows, const PassContext& context, Decision& decision);

// Some cars are fastest when they lean: shifted by another lever they would only be slower once more.
[[nodiscard]] bool does_the_same(const SetupAction& one, const SetupAction& other);

[[nodiscard]] bool is_about(const Row& row, database::SetupIssueKindRow::About what);
// Whether a row needs its `support`: one slide in a messy stint says nothing about the setup.
[[nodiscard]] bool is_judged_on_clean_laps(const Row& row);
[[nodiscard]] SymptomSupport symptom_support(std::span<const std::int32_t> clean_lap_numbers,
                                             std::span<const std::int32_t> pass_indexes);

}
