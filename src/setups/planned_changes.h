#pragma once
#include "database/setups/plans.h"

namespace setups {

// As the database has them, and with the values from which and to which each change goes.
[[nodiscard]] Result<std::vector<database::SetupPlan>> get_planned_changes(database::Database& db,
                                                                           const Texts& texts,
                                                                           std::size_t most_changes,
                                                                           bool writes_files);

}
