#pragma once
#include "database/coaching/analyzer_resets.h"
#include "driving/step/analysis.h"

#include <span>
#include <vector>

namespace driving {

// Every analysis, in running order. It matters: of a family of lines that keeps quiet after one, the first
// wins.
extern const std::span<const Analysis> analyses;

[[nodiscard]] bool is_due(Cadence cadence, const Tick& tick);

// The places of the driving step at which analyses judge; each runs at one of them, by its cadence.
enum class Place : std::uint8_t { on_track, lap_end, after_laps };
void analyse(Place place, std::span<const Analysis> rows, CoachingState& records, const Tick& tick,
             Lines& lines);
// Behind all work on a completed lap.
void end_lap(std::span<const Analysis> rows, CoachingState& records, const Tick& tick, Lines& lines);

// Records that have to begin anew. One that is in use waits for the next tick.
class Resets {
public:
    void begin(std::span<const Analysis> rows, BelongsTo what);
    [[nodiscard]] bool are_done() const { return due_.empty(); }
    // Those that could begin anew, and those that were found in use for the first time.
    database::AnalyzerResets work_off(CoachingState& records);

private:
    struct Due {
        const Analysis* row;
        bool has_waited = false;
    };
    std::vector<Due> due_;
};

}
