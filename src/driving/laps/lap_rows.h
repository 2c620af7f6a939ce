#pragma once
#include "database/driving/sample_writer.h"
#include "driving/laps/held_back.h"
#include "driving/laps/lap_result.h"
#include "driving/laps/sector_clock.h"
#include "driving/live_rows.h"
#include "driving/tick/pending_writes.h"

#include <string_view>

namespace driving {

// The lap that is being driven.
struct PerLap {
    std::optional<OpenLap> row;        // none while the store is busy or fails, or the game settles
    std::optional<float> start_speed;  // km/h, when the row was first due
    LapNotes notes;
    HeldBack held_back;
};

// The row that a lap has in the store from its first moment on, and what is written into it.
struct LapRows {
    Result<> open(std::int64_t session, float start_speed, const Tick& tick, database::Database& db) const;
    void record_frame(const Tick& tick) const;
    void record_sector(const SectorEnd& sector, const Tick& tick) const;
    // The lap is over, whenever its time may come. None: the game has not settled yet.
    [[nodiscard]] std::optional<LapResult> close(const Tick& tick) const;
    // It will never be completed, and its row counts for nothing. The next tick opens another.
    void abandon(std::string_view occasion) const;
    // The same for one that was closed and waits for its time
    void abandon(std::optional<LapResult>& closed, std::string_view occasion) const;

    PerLap& lap;
    const std::shared_ptr<SessionRow>& session_row;
    LiveId& live_id;
    PendingWrites& writes;
    database::SampleWriter& samples;
};

}
