#pragma once
#include "app/subsystems/coaching.h"
#include "app/subsystems/game.h"
#include "setups/baselines/baseline_store.h"
#include "setups/issues/findings.h"
#include "setups/step/garage_setup.h"

namespace driving {
struct CoachingState;
struct LapResult;
}
namespace setups {
class Exporter;
}

namespace app {

// The baseline setups of the game that is selected, the exporter, and the setup engineer's steps.
struct Setups {
    Setups(AppState& state, settings::SettingsStore& settings, Storage& storage, Coaching& coaching,
           Game& game);

    // They and the driving step read each other's figures. The answer is for its laps.
    [[nodiscard]] std::function<void(const driving::LapResult&, database::Database&)> plug_in_steps(
        AppState& state, Storage& storage, Coaching& coaching, driving::CoachingState& coaching_state);

    setups::BaselineStore baselines;
    Snapshot<std::optional<setups::Findings>> findings;
    setups::GarageSetup in_garage;
    setups::Exporter& exporter;
    std::shared_ptr<void> subscription;

private:
    const settings::SettingsStore& settings_;
    const telemetry::GameConnection& connection_;
};

}
