/*
 * Wraps one language model manager in the functions the booth calls. They share the manager, which
 * lives until the last of them is gone.
 */
#include "broadcast/commentary/model.h"

#include "ai_coach/language_model/manager.h"
#include "settings/settings_store.h"

namespace commentary {

BoothModel make_booth_model(const settings::SettingsStore& store, std::filesystem::path data_folder) {
    const auto manager = std::make_shared<ai_coach::ModelManager>();
    // Holds the store by reference, so the store must outlive the result. Settings are read at
    // each load, so a changed model size counts from the next one.
    const auto load = [manager, &store, data_folder = std::move(data_folder)] {
        const auto settings = store.get();
        return manager->load({.file = data_folder / settings::llm_model_path(settings->commentary.model_size),
                              .models_folder = data_folder / "models",
                              .force_cpu = settings->ai_coach.force_cpu_mode});
    };
    return {.load = load,
            .unload =
                [manager] {
                    if (manager->has_model()) manager->unload();
                },
            .is_free = [manager] { return manager->state() == ai_coach::EngineState::ready; },
            .generate = [manager](const ai_coach::Generation& asked) { return manager->generate(asked); }};
}

}
