/*
 * Registers the commands for the coach's language model: status, last crash, loading, unloading,
 * disabling and the choice of size. Handlers are either functions of ai_coach registered directly
 * or lambdas that adapt a call. Loading and unloading run In::pool, and the size, being a setting,
 * is changed In::settings.
 */
#include "ai_coach/language_model/management.h"
#include "commands/all.h"

namespace commands {
namespace {

using ai_coach::CoachModel;

struct OfModelSize {
    std::string model_size;
};
constexpr auto description(Of<OfModelSize>) {
    return record("OfModelSize", field<&OfModelSize::model_size>("modelSize"));
}

}

void add_language_model(Commands& commands) {
    commands.add(In::order, "get_ai_coach_status", ai_coach::get_ai_coach_status);
    commands.add(In::order, "get_last_load_crash", [](CoachModel& model) { return model.take_last_crash(); });
    commands.add(In::pool, "load_ai_model",
                 [](CoachModel& model) { return model.load(ai_coach::LoadFor::request); });
    commands.add(In::pool, "unload_ai_model", ai_coach::unload_ai_model);
    commands.add(In::pool, "disable_ai_coach", ai_coach::disable_ai_coach);
    // The model comes in as const: this handler can look at its state, but cannot load or unload
    // it through this reference.
    commands.add<OfModelSize>(In::settings, "set_ai_coach_model_size",
                              [](const OfModelSize& asked, const CoachModel& model,
                                 settings::SettingsStore& settings, const Texts& texts) {
                                  return ai_coach::set_ai_coach_model_size(asked.model_size, model, settings,
                                                                           texts);
                              });
}

}
