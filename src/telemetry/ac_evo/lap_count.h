#pragma once
#include "base/clock.h"
#include "telemetry/ac_evo/pages.h"

#include <cstdint>
#include <optional>

namespace telemetry::ac_evo {

// At the line the clock of the lap begins anew, and with it come the last lap's time and a fresh validity.
// The game's number of laps follows seconds later, does not move behind an out lap, and may come again after
// a visit to the garage. This one moves with the clock.
class LapCount {
public:
    void step(const Page& graphics, std::uint64_t session, Instant now);

    [[nodiscard]] std::int32_t number() const { return number_; }                   // from 1
    [[nodiscard]] std::uint32_t laps_from_line() const { return laps_from_line_; }  // behind out laps
    [[nodiscard]] std::int32_t published() const {  // the game's number, once it will have followed
        return counted_ + (is_awaited_ ? 1 : 0);
    }
    [[nodiscard]] bool has_finished() const { return has_finished_; }
    [[nodiscard]] bool has_started() const { return has_started_; }  // a race's clock stands on the grid
    // Until then the last lap's time is one of the session before.
    [[nodiscard]] bool has_timed_lap() const { return has_timed_lap_; }

private:
    void cross_line(const Page& graphics, Instant now);
    void follow_number(std::int32_t counted, Instant now);

    std::uint64_t session_ = 0;
    std::int32_t number_ = 1;
    std::uint32_t laps_from_line_ = 0;
    std::int32_t counted_ = 0, clock_ = 0, last_lap_ = 0;  // as published; ms
    std::optional<Instant> counted_at_;                    // by the game alone, before its clock
    bool began_at_line_ = false, is_awaited_ = false;
    bool was_last_lap_ = false, has_finished_ = false, has_started_ = false, has_timed_lap_ = false;
};

}
