#pragma once
#include "ai_coach/language_model/engine.h"

#include <functional>

namespace settings {
class SettingsStore;
}

namespace commentary {

// The booth's own language model. Loading and generating take turns and may wait long.
struct BoothModel {
    std::function<Result<>()> load;  // as the settings say
    std::function<void()> unload;
    std::function<bool()> is_free;  // loaded, and not at work
    std::function<Result<std::string>(const ai_coach::Generation&)> generate;
};

[[nodiscard]] BoothModel make_booth_model(const settings::SettingsStore& settings,
                                          std::filesystem::path data_folder);

}
