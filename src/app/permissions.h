#pragma once
#include <string_view>

namespace app {

// Whether the page in this window may call this operation of the shell. The program's own commands are open
// to every window.
[[nodiscard]] bool may_call(std::string_view operation, std::string_view window);

}
