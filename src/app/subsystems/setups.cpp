#include "app/subsystems/setups.h"

namespace app {

Setups::Setups(AppState& state, settings::SettingsStore& settings) {
    const auto follow_selected_game = [this, &state, &settings] {
        const auto game = names::game_id_from_str(settings.get()->telemetry.selected_game);
        baselines.choose(game.value_or(names::GameKind::ACC), state.pool);
    };
    subscription = settings.subscribe([follow_selected_game](const settings::SettingsChange& change) {
        if (change.has("telemetry")) follow_selected_game();
    });
    follow_selected_game();
    state.modules.offer(baselines);
}

}
