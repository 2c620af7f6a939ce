#include "app/subsystems/setups.h"

#include "platform/folders.h"
#include "setups/exporter/exporter.h"
#include "setups/step/setup_step.h"
#include "telemetry/lmu/rest/rest_side.h"

namespace app {

Setups::Setups(AppState& state, settings::SettingsStore& settings, Storage& storage, Coaching& coaching,
               Game& game)
    : exporter(
        state.start<setups::Exporter>(setups::ExporterParts{.store = *storage.store,
                                                            .baselines = baselines,
                                                            .lmu_garage = game.connection.lmu_rest->garage,
                                                            .texts = coaching.texts,
                                                            .home = platform::home_folder().value_or(""),
                                                            .data_folder = state.folders.data})),
      settings_(settings),
      connection_(game.connection) {
    const auto follow_selected_game = [this, &state, &settings] {
        const auto chosen = names::game_id_from_str(settings.get()->telemetry.selected_game);
        baselines.choose(chosen.value_or(names::GameKind::ACC), state.pool);
    };
    subscription = settings.subscribe([follow_selected_game](const settings::SettingsChange& change) {
        if (change.has("telemetry")) follow_selected_game();
    });
    follow_selected_game();
    game.connection.lmu_rest->export_race_setups_with([this](const telemetry::lmu::RaceGarage& garage) {
        return setups::export_for_race_garage(exporter, garage);
    });
    state.before_exit.emplace_back([this] { exporter.drain(std::chrono::seconds(2)); });
    state.modules.offer(baselines, in_garage, exporter);
}

std::function<void(const driving::LapResult&, database::Database&)> Setups::plug_in_steps(
    AppState& state, Storage& storage, Coaching& coaching, driving::CoachingState& coaching_state) {
    auto& step = state.start<setups::SetupStep>(
        setups::StepParts{.exporter = exporter,
                          .store = storage.store->write,
                          .queue = *coaching.queue,
                          .texts = coaching.texts,
                          .rows = storage.live_rows,
                          .coaching_state = coaching_state,
                          .findings = findings,
                          .in_garage = in_garage,
                          .emit = state.emit,
                          .settings = [&settings = settings_] { return settings.get(); },
                          .loop_seconds = connection_.session_seconds});
    state.steps.setup = step.step();
    state.steps.setup_evidence = step.evidence_step();
    return [&step](const driving::LapResult& lap, database::Database& db) { step.lap_written(lap, db); };
}

}
