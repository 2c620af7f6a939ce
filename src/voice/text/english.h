#pragma once
#include <string>
#include <string_view>

namespace voice {

// "T3: +0.35s" becomes "turn three, plus zero point three five seconds." Whole numbers below 100 that stand
// alone are left to the speech model.
[[nodiscard]] std::string normalize_english(std::string_view text);

}
