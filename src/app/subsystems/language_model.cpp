#include "app/subsystems/language_model.h"

#include "performance/hardware.h"
#include "settings/settings_store.h"

namespace app {

LanguageModel::LanguageModel(AppState& state, const settings::SettingsStore& settings, const Texts& texts,
                             performance::HardwareCache& hardware)
    : model(state.folders.data, settings, texts, state.clock, state.emit,
            [&hardware] { return hardware.gpu_summary(); }),
      free_questions{model, texts, state.pool} {
    const settings::AICoachConfig config = settings.get()->ai_coach;
    log_info("AI Coach model path: {}", (state.folders.data / config.model_path).string());
    log_info("AI Coach force_cpu_mode: {}", config.force_cpu_mode);
    state.modules.offer(model);
    state.before_exit.emplace_back([this] { model.disarm_sentinel_on_exit(); });
    state.after_failed_restart.emplace_back([this] { model.rearm_sentinel(); });
}

}
