#include "base/log_writer.h"

#include "base/guarded.h"
#include "base/threads.h"
#include "base/wait_clock.h"

#include <cstdint>
#include <vector>

// Not spdlog's queue: that one cannot be drained within a time limit.
struct LogWriter::Queue {
    void write_until(const std::stop_token& stop) {
        std::unique_lock lock(mutex);
        while (filled.wait(lock, stop, [this] { return !lines.empty(); })) {
            const std::vector<std::string> batch = std::exchange(lines, {});
            const std::size_t gap = std::exchange(dropped, 0);  // they came when this batch was full
            lock.unlock();
            for (const std::string& line : batch) output.write(line);
            if (gap > 0) output.write(output.gap_line(gap));
            lock.lock();
            written += batch.size();
            drained.notify_all();
        }
    }

    void drain(WaitClock::time_point deadline) {
        std::unique_lock lock(mutex);
        drained.wait_until(lock, deadline, [this, wanted = added] { return written >= wanted; });
    }

    Output output;
    std::mutex mutex;
    std::condition_variable_any filled;
    std::condition_variable drained;
    std::vector<std::string> lines;
    std::size_t dropped = 0;
    std::uint64_t added = 0, written = 0;
};

namespace {

using Queues = std::vector<std::shared_ptr<LogWriter::Queue>>;

Guarded<Queues>& all_queues() {
    static auto& queues = *new Guarded<Queues>;  // never destroyed: threads may log until the very end
    return queues;
}

}

LogWriter::LogWriter(Output output) : queue_(std::make_shared<Queue>()) {
    queue_->output = std::move(output);
    all_queues().lock()->push_back(queue_);
    thread_ = start_thread(queue_->output.thread_name,
                           [queue = queue_](const std::stop_token& stop) { queue->write_until(stop); });
}

LogWriter::~LogWriter() { std::erase(*all_queues().lock(), queue_); }

void LogWriter::add(std::string line) {
    const std::lock_guard guard(queue_->mutex);
    if (queue_->lines.size() >= queue_->output.capacity) {
        ++queue_->dropped;
        return;
    }
    queue_->lines.push_back(std::move(line));
    ++queue_->added;
    queue_->filled.notify_one();
}

void LogWriter::drain_all(Which which, std::chrono::milliseconds limit) {
    const auto deadline = WaitClock::now() + limit;
    const Queues queues = *all_queues().lock();
    for (const auto& queue : queues)
        if (queue->output.is_file == (which == Which::files)) queue->drain(deadline);
}
