#pragma once
#include <string_view>

namespace coaching {

// Who has heard `told` knows so much for a while that `line` would tell him nothing new. Both are keys of
// texts. 0: it would.
[[nodiscard]] double known_for_s(std::string_view line, std::string_view told);

}
