#include "ai_coach/speech/languages.h"

#include "base/text.h"
#include "names/languages.h"

namespace ai_coach {

std::optional<std::string> whisper_language_for(std::string_view setting) {
    const std::string code = lower_ascii(setting.substr(0, setting.find_first_of("-_")));
    return names::language_name(code) ? std::optional(code) : std::nullopt;
}

}
