#pragma once
#include "database/driving/sample_writer.h"
#include "driving/laps/lap_result.h"

namespace driving {

// Stores the end of a lap in one transaction, with its count in the driver's history and the new best if it
// is one, and makes the rows that the lap still lacks. Also when that fails, what is known from then on is
// filled in: the best lap so far, the sectors, and what the lap is good for. It may then be tried again.
Result<> write_lap(database::Database& db, database::SampleWriter& samples, LapResult& lap);

}
