#pragma once
#include "database/driving/sample_writer.h"
#include "driving/laps/lap_result.h"

#include <functional>

namespace driving {

// Stores the end of a lap in one transaction, with the driver's new best if it is one, and makes the rows
// that the lap still lacks. Also when that fails, what is known from then on is filled in: the best lap so
// far, the sectors, and what the lap is good for. It may then be tried again. `along` writes what else
// belongs to that transaction, before the best changes.
Result<> write_lap(
    database::Database& db, database::SampleWriter& samples, LapResult& lap,
    const std::function<void()>& along = [] {});

}
