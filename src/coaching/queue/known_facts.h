#pragma once
#include <string_view>

namespace coaching {

// Another line may tell all that it would.
[[nodiscard]] bool can_be_known(std::string_view line);
// Who has heard `told` knows so much for a while that `line` would tell him nothing new. Both are keys of
// texts. 0: it would.
[[nodiscard]] double known_for_s(std::string_view line, std::string_view told);

}
