#pragma once
#include "database/setups/plans.h"

namespace setups {

// A setup is driven with the levels, the brake bias and the pressures of the day, whichever it is.
[[nodiscard]] bool holds_for_any_setup(std::string_view parameter);

// As the database has them, and with the values from which and to which each change goes.
[[nodiscard]] Result<std::vector<database::SetupPlan>> get_planned_changes(database::Database& db,
                                                                           const Texts& texts,
                                                                           std::size_t most_changes,
                                                                           bool writes_files);

}
