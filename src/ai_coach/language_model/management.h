#pragma once
#include "ai_coach/language_model/load.h"

// What the settings page does with the AI coach's language model.
namespace ai_coach {

struct AICoachStatus {
    bool enabled = false, model_loaded = false;
    std::string model_path, model_size;
    bool auto_start = false;
    bool busy = false;  // loading or generating; it does not count as loaded then
};
constexpr auto description(Of<AICoachStatus>) {
    using S = AICoachStatus;
    return record("AICoachStatus", field<&S::enabled>(), field<&S::model_loaded>(), field<&S::model_path>(),
                  field<&S::model_size>(), field<&S::auto_start>(), field<&S::busy>());
}

[[nodiscard]] AICoachStatus get_ai_coach_status(const CoachModel& model,
                                                const settings::SettingsStore& settings);

// These two wait for a load or a generation.
void unload_ai_model(CoachModel& model);
Result<> disable_ai_coach(CoachModel& model, settings::SettingsStore& settings);

// "updated", or "reload_required" while the model of before is in memory.
Result<std::string> set_ai_coach_model_size(const std::string& size, const CoachModel& model,
                                            settings::SettingsStore& settings, const Texts& texts);

}
