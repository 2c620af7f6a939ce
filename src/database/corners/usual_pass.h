#pragma once
#include "database/corners/corner_performance.h"

namespace database {

// How the driver takes a corner by now, on laps that count: a single pass may be far off to either side. With
// `wet` only of those in such weather. None: there is no pass.
Result<std::optional<CornerPass>> get_usual_pass(Database& db, const DrivenCorner& corner,
                                                 std::optional<bool> wet);

}
