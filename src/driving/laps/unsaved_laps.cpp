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

bool UnsavedLaps::start_if_due(Instant now) {
    if (laps_.empty() || now - tried_at_ < std::chrono::seconds(1)) return false;
    tried_at_ = now;
    return true;
}

Result<> UnsavedLaps::save_one(database::Database& db, database::SampleWriter& samples) {
    const auto save = [&](std::size_t index) -> Result<> {
        TRY(write_lap(db, samples, laps_[index]));
        laps_.erase(laps_.begin() + static_cast<std::ptrdiff_t>(index));
        tried_at_ = {};  // the store takes them again
        return {};
    };
    Result<> oldest = save(0);
    return oldest || laps_.size() == 1 ? oldest : save(1 + turn_++ % (laps_.size() - 1));
}

void UnsavedLaps::forget_session(std::int64_t id, database::SampleWriter& samples) {
    const auto is_of_it = [&](const LapResult& lap) { return lap.session_row->id == id; };
    for (const LapResult& lap : laps_)
        if (is_of_it(lap) && lap.row.id != 0) samples.discard(lap.row.id);
    std::erase_if(laps_, is_of_it);
}

void UnsavedLaps::correct_best_before(LapResult& lap) const {
    const auto kind = [](const LapResult& of) {
        return std::tuple(of.game, of.track.text, of.frame->track_layout, of.frame->car, of.frame->is_wet());
    };
    for (const LapResult& other : laps_) {
        if (!other.may_be_best || kind(other) != kind(lap)) continue;
        if (lap.best_before && lap.best_before->best_lap_time <= other.driven.lap_time) continue;
        const auto [first, second, third] = *other.sectors;
        lap.best_before = database::PersonalBest{.best_lap_time = other.driven.lap_time,
                                                 .best_sector_1 = first,
                                                 .best_sector_2 = second,
                                                 .best_sector_3 = third};
    }
}

}
