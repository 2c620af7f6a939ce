#include "ai_coach/speech/languages.h"

#include "base/text.h"

namespace ai_coach {

std::optional<std::string_view> spoken_language_name(std::string_view code) {
    constexpr std::pair<std::string_view, std::string_view> names[] = {
        {"en", "English"},    {"de", "German"}, {"fr", "French"}, {"it", "Italian"},  {"es", "Spanish"},
        {"pt", "Portuguese"}, {"nl", "Dutch"},  {"hi", "Hindi"},  {"ja", "Japanese"}, {"zh", "Chinese"}};
    for (const auto& [known, name] : names)
        if (known == code) return name;
    return std::nullopt;
}

std::optional<std::string> whisper_language_for(std::string_view setting) {
    const std::string code = lower_ascii(setting.substr(0, setting.find_first_of("-_")));
    return spoken_language_name(code) ? std::optional(code) : std::nullopt;
}

}
