#include "app/subsystems/language_model.h"

#include "performance/hardware.h"
#include "settings/settings_store.h"

namespace app {

LanguageModel::LanguageModel(AppState& state, const settings::SettingsStore& settings, const Texts& texts,
                             performance::HardwareCache& hardware)
    : model(state.folders.data, settings, texts, state.clock, state.emit,
            [&hardware] { return hardware.gpu_summary(); }),
      free_questions{model, texts, state.pool} {
    state.modules.offer(model, free_questions);
    state.before_exit.emplace_back([this] { model.disarm_sentinel_on_exit(); });

    const settings::AICoachConfig config = settings.get()->ai_coach;
    if (state.edition == names::Edition::coaching && config.enabled && config.auto_start)
        state.with_windows.emplace_back(
            [this, &state] { state.pool.run("llm-auto-start", [this] { model.preload(); }); });
}

}
