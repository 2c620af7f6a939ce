#pragma once
#include "base/channel.h"
#include "database/driving/lap_samples.h"
#include "database/write_health.h"

#include <atomic>
#include <thread>

namespace database {

// Recorded frames on their way to the disk. The loop gathers them and sends them off about once a second; a
// thread of their own writes them. Nobody waits: what a busy file or a full disk does not take is tried
// again, and what a full channel does not take stays for the next flush, for up to ten minutes of driving.
class SampleWriter {
public:
    explicit SampleWriter(Guarded<Database>& samples, Notices* notices = nullptr);

    // For the loop's thread
    void add(std::int64_t lap_id, std::shared_ptr<const telemetry::TelemetryData> frame);
    void discard(std::int64_t lap_id);  // which was deleted while its frames were on their way
    [[nodiscard]] bool is_empty() const { return gathered_.size() == 0; }
    void flush();
    // Stands for all that has been added so far.
    using Mark = std::uint64_t;
    [[nodiscard]] Mark mark() const { return sent_ + gathered_.size(); }
    [[nodiscard]] bool has_written(Mark mark) const { return written_ >= mark; }

    // For any other: until all that has been flushed is written. False: the time was up first.
    bool drain(std::chrono::milliseconds limit) const;

private:
    struct Batch {
        std::vector<SampleBatchEntry> frames;
        std::vector<std::int64_t> discarded_laps;

        [[nodiscard]] std::size_t size() const { return frames.size() + discarded_laps.size(); }
    };
    bool try_write(Database& samples, const Batch& batch);

    Batch gathered_;
    std::int64_t lap_with_cars_ = 0;  // whose newest frame has them
    WriteHealth health_;              // the thread's
    std::atomic<Mark> sent_ = 0, written_ = 0;
    std::jthread thread_;
    Sender<Batch> batches_;  // behind the thread, which ends when this has gone
};

}
