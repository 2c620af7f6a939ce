#include "database/driving/sample_writer.h"

#include "base/threads.h"

namespace database {
namespace {

using namespace std::chrono_literals;

constexpr LogTarget loop_log{"corvex_lumora_lib::coaching_loop"};
constexpr std::size_t most_batches = 64;     // about a minute of driving
constexpr std::size_t most_gathered = 6000;  // ten minutes

Result<> delete_samples(Database& samples, std::span<const std::int64_t> laps) {
    for (const auto* table : {"telemetry_samples", "opponent_samples", "opponent_meta"})
        TRY(delete_by_lap_ids(samples, table, laps));
    return {};
}

}

// False: the file is busy, or the disk full. Any other failure has been told, and would come again.
bool SampleWriter::try_write(Database& samples, const Batch& batch) {
    const auto written = insert_sample_batch(samples, batch.frames);
    health_.note(samples.files().samples, written);
    if (written) {
        if (const auto gone = delete_samples(samples, batch.discarded_laps); !gone)
            loop_log.info("Failed to delete the samples of a deleted lap: {}", gone.error().text);
        return true;
    }
    if (written.error().code == code::full || written.error().code == code::input_output) return false;
    if (!is_held_elsewhere(written.error())) {
        loop_log.info("Failed to batch insert telemetry: {}", written.error().text);
        return true;
    }
    loop_log.info("[TELEMETRY] DB locked, will retry batch insert next cycle");
    return false;
}

SampleWriter::SampleWriter(Guarded<Database>& samples, Notices* notices) : health_(notices) {
    auto [sender, receiver] = make_channel<Batch>(most_batches);
    batches_ = std::move(sender);
    const auto batches = std::make_shared<Receiver<Batch>>(std::move(receiver));
    thread_ = start_thread("sample writer", [this, &samples, batches](const std::stop_token& stop) {
        while (const auto batch = batches->receive()) {
            contain("sample writer", [&] {
                while (!samples.with([&](Database& db) { return try_write(db, *batch); })
                       && sleep_unless_stopped(stop, 1s)) {}
            });
            written_ += batch->size();
        }
    });
}

// Sixty cars take most of the file. A replay draws them smoothly from every second frame, and has them from
// its first moment on.
void SampleWriter::add(std::int64_t lap_id, std::shared_ptr<const telemetry::TelemetryData> frame) {
    const bool with_cars = lap_with_cars_ != lap_id;
    lap_with_cars_ = with_cars ? lap_id : 0;
    if (gathered_.size() < most_gathered) gathered_.frames.push_back({lap_id, std::move(frame), with_cars});
}

void SampleWriter::discard(std::int64_t lap_id) { gathered_.discarded_laps.push_back(lap_id); }

void SampleWriter::flush() {
    if (is_empty() || !batches_.try_send(gathered_)) return;
    sent_ += gathered_.size();
    gathered_ = {};
}

bool SampleWriter::drain(std::chrono::milliseconds limit) const {
    const Mark flushed = sent_;
    const auto deadline = std::chrono::steady_clock::now() + limit;
    while (!has_written(flushed) && std::chrono::steady_clock::now() < deadline)
        std::this_thread::sleep_for(200us);
    return has_written(flushed);
}

}
