#include "driving/laps/unsaved_laps.h"

#include "base/log.h"
#include "driving/laps/write_lap.h"

namespace driving {

void UnsavedLaps::keep(LapResult lap) {
    constexpr std::size_t most = 1000, most_with_frames = 20;  // a lap's frames take a few megabytes
    log_info("[LAP] Lap {} ({:.3f}s) could not be stored; it is kept until it can", lap.driven.lap_number,
             lap.driven.lap_time);
    // The other cars are nine tenths of a frame.
    const bool needs_frames =
        !std::exchange(lap.notes.early_frames, {}).empty() && laps_.size() < most_with_frames;
    for (telemetry::TelemetryData& frame : std::exchange(lap.notes.frames, {}))
        if (needs_frames)
            lap.notes.early_frames.push_back(
                std::make_shared<const telemetry::TelemetryData>(std::move(frame)));
    if (laps_.size() == most) laps_.pop_front();
    laps_.push_back(std::move(lap));
}

bool UnsavedLaps::is_due(Instant now) {
    if (laps_.empty() || now - tried_at_ < std::chrono::seconds(1)) return false;
    tried_at_ = now;
    return true;
}

Result<> UnsavedLaps::save_one(database::Database& db, database::SampleWriter& samples) {
    TRY(write_lap(db, samples, laps_.front()));
    laps_.pop_front();
    return {};
}

void UnsavedLaps::forget_session(std::int64_t id) {
    std::erase_if(laps_, [&](const LapResult& lap) { return lap.session_row->id == id; });
}

}
