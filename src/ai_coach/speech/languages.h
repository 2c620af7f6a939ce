#pragma once
#include <optional>
#include <string>
#include <string_view>

// The languages that the driver may speak.
namespace ai_coach {

// "de": "German". None for any other, also for "de-at".
[[nodiscard]] std::optional<std::string_view> spoken_language_name(std::string_view code);

// "pt_BR": "pt". None for one that the speech model has to find by itself.
[[nodiscard]] std::optional<std::string> whisper_language_for(std::string_view setting);

}
