#pragma once
#include <algorithm>
#include <array>
#include <optional>
#include <string_view>

namespace names {

struct Language {
    std::string_view code;  // "de"
    std::string_view name;  // in English
    bool is_spoken = true;  // by the coach; the driver may ask in all of them
};
constexpr std::array languages{Language{"en", "English"},         Language{"es", "Spanish"},
                               Language{"it", "Italian"},         Language{"pt", "Portuguese"},
                               Language{"de", "German"},          Language{"fr", "French"},
                               Language{"hi", "Hindi"},           Language{"nl", "Dutch", false},
                               Language{"ja", "Japanese", false}, Language{"zh", "Chinese", false}};

// None for any other code, also for "de-at".
[[nodiscard]] constexpr std::optional<std::string_view> language_name(std::string_view code) {
    const auto* const found = std::ranges::find(languages, code, &Language::code);
    return found == languages.end() ? std::nullopt : std::optional(found->name);
}

}
