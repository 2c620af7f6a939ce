#pragma once
#include "base/channel.h"
#include "database/driving/lap_samples.h"

#include <atomic>
#include <thread>

namespace database {

// Recorded frames on their way to the disk. The loop gathers them and sends them off about once a second; a
// thread of their own writes them. Nobody waits and nothing is lost: what a busy file does not take is tried
// again, and what a full channel does not take stays for the next flush.
class SampleWriter {
public:
    explicit SampleWriter(Guarded<Database>& samples);

    // For the loop's thread
    void add(std::int64_t lap_id, std::shared_ptr<const telemetry::TelemetryData> frame);
    [[nodiscard]] bool is_empty() const { return gathered_.empty(); }
    void flush();
    // Stands for all that has been added so far.
    using Mark = std::uint64_t;
    [[nodiscard]] Mark mark() const { return sent_ + gathered_.size(); }
    [[nodiscard]] bool has_written(Mark mark) const { return written_ >= mark; }

    // For any other: until all that has been flushed is written. False: the time was up first.
    bool drain(std::chrono::milliseconds limit) const;

private:
    using Batch = std::vector<SampleBatchEntry>;

    Batch gathered_;
    std::atomic<Mark> sent_ = 0, written_ = 0;
    std::jthread thread_;
    Sender<Batch> batches_;  // behind the thread, which ends when this has gone
};

}
