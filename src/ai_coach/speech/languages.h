#pragma once
#include <optional>
#include <string>
#include <string_view>

namespace ai_coach {

// "pt_BR": "pt". None for one that the speech model has to find by itself.
[[nodiscard]] std::optional<std::string> whisper_language_for(std::string_view setting);

}
