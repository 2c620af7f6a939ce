#pragma once
#include "base/guarded.h"
#include "base/page_event.h"
#include "coaching/queue/message_queue.h"
#include "database/database.h"
#include "setups/issues/findings.h"
#include "setups/step/garage_setup.h"
#include "telemetry/step.h"

#include <atomic>

class Texts;
namespace driving {
struct CoachingState;
struct LapResult;
struct LiveRows;
}

namespace settings {
struct Config;
}
namespace telemetry::lmu {
struct RaceGarage;
}

namespace setups {

class Exporter;
struct StepState;

// The references live longer than the step.
struct StepParts {
    const Exporter& exporter;
    TryOnly<database::Database> store;  // the handle that writes
    TryOnly<coaching::MessageQueue> queue;
    const Texts& texts;
    const driving::LiveRows& rows;
    driving::CoachingState& coaching_state;
    Snapshot<std::optional<Findings>>& findings;  // of the last pass in this session
    GarageSetup& in_garage;
    Emit emit;
    // For the menus, which come without a frame
    std::function<std::shared_ptr<const settings::Config>()> settings;
    const std::atomic<double>& loop_seconds;
};

// The setup engineer's share of a tick. It decides when; files and long reads are the exporter's. The loop
// calls all of this from its one thread.
class SetupStep {
public:
    explicit SetupStep(const StepParts& parts);
    ~SetupStep();

    [[nodiscard]] telemetry::Step step();
    [[nodiscard]] telemetry::Step evidence_step();
    // From the driving step, with the store in hand.
    void lap_written(const driving::LapResult& lap, database::Database& db);

private:
    std::unique_ptr<StepState> state_;
};

// For a race that Le Mans Ultimate has loaded and nobody drives yet. Waits for the exporter. False: worth
// another try.
[[nodiscard]] bool export_for_race_garage(const Exporter& exporter, const telemetry::lmu::RaceGarage& garage);

}
