#pragma once
#include <string>
#include <string_view>

namespace voice {

// Ranges, lap times, units and numbers as words, for "de", "es", "fr", "hi", "it" and "pt":
// "1:23.4" becomes "eine Minute dreiundzwanzig Komma vier".
[[nodiscard]] std::string normalize_other_language(std::string_view text, std::string_view language);

}
