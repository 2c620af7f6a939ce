#pragma once
#include "base/guarded.h"
#include "database/database.h"
#include "telemetry/frame/telemetry_data.h"

#include <memory>
#include <span>

namespace database {

extern const Sql lap_samples_tables;

struct SampleBatchEntry {
    std::int64_t lap_id = 0;
    std::shared_ptr<const telemetry::TelemetryData> frame;
    bool with_cars = true;  // the ones around
};
// Writes the frames, all or none, through the handle of the samples file. A frame
// without a time or a speed is left out; the number of the others.
Result<std::size_t> insert_sample_batch(Database& samples, std::span<const SampleBatchEntry> batch);

// ---- reading; on a handle with the samples attached -------------------------------------------------------

Result<std::int64_t> count_lap_samples(Database& db, std::int64_t lap_id);
// The frames of a lap in the order of their time, with all that is stored of them.
Result<std::vector<telemetry::TelemetryData>> get_lap_samples(Database& db, std::int64_t lap_id);

}
