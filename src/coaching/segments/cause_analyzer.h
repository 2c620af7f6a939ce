#pragma once
#include "coaching/segments/causes.h"
#include "coaching/segments/timer.h"

namespace coaching {

// Writes into the log why each segment of a timed lap lost time. Made anew with every layout and session.
class CauseAnalyzer {
public:
    // `faults`: the recent ones, of whatever lap
    void analyze_lap(const LapTiming& timing, std::span<const TechniqueFault> faults);

private:
    std::optional<std::int32_t> last_lap_;
    std::vector<FaultHistory> histories_;  // by segment
};

}
