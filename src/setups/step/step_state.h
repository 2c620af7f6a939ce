#pragma once
#include "driving/driving_snapshot.h"
#include "driving/step/pending_writes.h"
#include "setups/evidence/collector.h"
#include "setups/evidence/electronics.h"
#include "setups/exporter/exporter.h"
#include "setups/history/fold.h"
#include "setups/issues/issue_aggregator.h"
#include "setups/step/setup_step.h"
#include "telemetry/frame_tick.h"

namespace setups {

// Ticks of the loop: two seconds, and ten
inline constexpr std::uint32_t sample_every = 61, analyse_every = 305;

// All that belongs to one car on one track.
struct Seated {
    Seated(Seat driven, const Texts& texts) : seat(std::move(driven)), aggregator(texts) {}

    Seat seat;
    std::shared_ptr<const PreparedCar> prepared;  // null until the exporter has answered
    evidence::Collector collector;
    evidence::ElectronicsCapture electronics;
    IssueAggregator aggregator;
    driving::KerbFigures kerbs_before_lap;
    bool told_of_early_analysis = false;
};

struct StepState {
    StepParts parts;
    std::optional<Seated> car = {};
    driving::PendingWrites writes = {};
    HistoryKeeper history = {};
    bool data_stands_still = false;
    evidence::BottomingLimits published_limits = {};

    // For the log
    rules::LogPace analysis_inputs = {};
    std::uint32_t told_steering_readings = 0;
    std::optional<Instant> told_steering_at = {};
};

// samples.cpp
void take_sample(StepState& state, const telemetry::FrameTick& tick);
// analysis.cpp. None: it was not time for a pass.
[[nodiscard]] std::optional<Findings> analyse(StepState& state, const telemetry::FrameTick& tick);

}
