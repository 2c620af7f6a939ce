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
};
// Writes the frames with the cars around, all or none, through the handle of the samples file. A frame
// without a time or a speed is left out; the number of the others.
Result<std::size_t> insert_sample_batch(Database& samples, std::span<const SampleBatchEntry> batch);

// Recorded frames on their way to the disk. The loop gathers them here and sends them off about once a
// second. It never waits for that: what a busy file does not take stays for the next times.
class SampleBuffer {
public:
    explicit SampleBuffer(TryOnly<Database> samples) : samples_(samples) {}

    void add(std::int64_t lap_id, std::shared_ptr<const telemetry::TelemetryData> frame) {
        waiting_.push_back({lap_id, std::move(frame)});
    }
    [[nodiscard]] bool is_empty() const { return waiting_.empty(); }
    void flush();

private:
    TryOnly<Database> samples_;
    std::vector<SampleBatchEntry> waiting_;
};

// ---- reading; on a handle with the samples attached -------------------------------------------------------

Result<std::int64_t> count_lap_samples(Database& db, std::int64_t lap_id);
// The frames of a lap in the order of their time, with all that is stored of them.
Result<std::vector<telemetry::TelemetryData>> get_lap_samples(Database& db, std::int64_t lap_id);

}
