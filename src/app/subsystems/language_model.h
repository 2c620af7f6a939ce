#pragma once
#include "ai_coach/answers/free_question.h"
#include "ai_coach/language_model/load.h"
#include "app/state.h"

#include <mutex>

namespace performance {
class HardwareCache;
}

namespace app {

struct LanguageModel {
    LanguageModel(AppState& state, const settings::SettingsStore& settings, const Texts& texts,
                  performance::HardwareCache& hardware);

    std::once_flag gpu_chosen;
    ai_coach::CoachModel model;
    const ai_coach::FreeQuestions free_questions;
};

}
