#include "database/driving/sample_writer.h"

#include "base/threads.h"

namespace database {
namespace {

using namespace std::chrono_literals;

constexpr LogTarget loop_log{"corvex_lumora_lib::coaching_loop"};
constexpr std::size_t most_batches = 64;  // about a minute of driving

// False: the file is busy. Any other failure has been told, and would come again.
bool try_write(Guarded<Database>& samples, std::span<const SampleBatchEntry> batch) {
    const auto written = insert_sample_batch(*samples.lock(), batch);
    if (written) return true;
    if (!is_held_elsewhere(written.error())) {
        loop_log.info("Failed to batch insert telemetry: {}", written.error().text);
        return true;
    }
    loop_log.info("[TELEMETRY] DB locked, will retry batch insert next cycle");
    return false;
}

}

SampleWriter::SampleWriter(Guarded<Database>& samples) {
    auto [sender, receiver] = make_channel<Batch>(most_batches);
    batches_ = std::move(sender);
    const auto batches = std::make_shared<Receiver<Batch>>(std::move(receiver));
    thread_ = start_thread("sample writer", [this, &samples, batches](const std::stop_token& stop) {
        while (const auto batch = batches->receive()) {
            contain("sample writer", [&] {
                while (!try_write(samples, *batch) && sleep_unless_stopped(stop, 1s)) {}
            });
            written_ += batch->size();
        }
    });
}

void SampleWriter::add(std::int64_t lap_id, std::shared_ptr<const telemetry::TelemetryData> frame) {
    gathered_.push_back({lap_id, std::move(frame)});
}

void SampleWriter::flush() {
    if (gathered_.empty() || !batches_.try_send(gathered_)) return;
    sent_ += gathered_.size();
    gathered_.clear();
}

bool SampleWriter::drain(std::chrono::milliseconds limit) const {
    const Mark flushed = sent_;
    const auto deadline = std::chrono::steady_clock::now() + limit;
    while (!has_written(flushed) && std::chrono::steady_clock::now() < deadline)
        std::this_thread::sleep_for(200us);
    return has_written(flushed);
}

}
