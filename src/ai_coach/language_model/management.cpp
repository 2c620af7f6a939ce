#include "ai_coach/language_model/management.h"

#include "base/log.h"
#include "base/texts.h"
#include "settings/settings_store.h"

namespace ai_coach {

AICoachStatus get_ai_coach_status(const CoachModel& model, const settings::SettingsStore& settings) {
    const EngineState state = model.manager.state();
    const bool loaded = state == EngineState::ready, busy = !loaded && state != EngineState::unloaded;
    if (busy)
        log_info("[AI-COACH] Status check: model manager busy (loading or generating)");
    else
        log_info("AI Coach status check - model_state: {}, model_loaded: {}", name_of(state), loaded);
    const settings::AICoachConfig config = settings.get()->ai_coach;
    log_info("   Model size from config: {}", config.model_size);
    return {.enabled = loaded || !config.model_path.empty(),
            .model_loaded = loaded,
            .model_path = config.model_path,
            .model_size = config.model_size,
            .auto_start = config.auto_start,
            .busy = busy};
}

void unload_ai_model(CoachModel& model) {
    log_info("Unloading AI model...");
    model.manager.unload();
    log_info("AI model unloaded (freed ~3GB RAM)");
}

Result<> disable_ai_coach(CoachModel& model, settings::SettingsStore& settings) {
    log_info("Disabling AI Coach...");
    if (model.manager.state() != EngineState::unloaded) {
        model.manager.unload();
        log_info("   Model unloaded");
    }
    TRY(settings.change([](settings::Config& config) { config.ai_coach.enabled = false; }));
    log_info("AI Coach disabled");
    return {};
}

Result<std::string> set_ai_coach_model_size(const std::string& size, const CoachModel& model,
                                            settings::SettingsStore& settings, const Texts& texts) {
    log_info("Setting AI Coach model size to: {}", size);
    if (size != "1B" && size != "3B") return fail("{}", texts.translate("cmd.invalid_model_size"));
    TRY(settings.change([&](settings::Config& config) {
        config.ai_coach.model_size = size;
        config.ai_coach.model_path = settings::llm_model_path(size);
    }));
    if (model.manager.state() != EngineState::unloaded) {
        log_info("   Model is currently loaded - returning reload instruction");
        return "reload_required";
    }
    log_info("Model size updated to {}", size);
    return "updated";
}

}
