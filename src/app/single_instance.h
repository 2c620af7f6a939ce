#pragma once
#include <functional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

namespace app {

using Arguments = std::span<const char* const>;  // the program's own path first

// False: the program runs already, in whichever edition. It has been told to come forward, and this start
// ends.
[[nodiscard]] bool claim_single_instance(Arguments arguments);

// `called` hears of every later start, with the corvex: links that it was given. On a thread of its own.
void hear_second_starts(std::function<void(std::vector<std::string> links)> called);

// Those arguments that are links to this program.
[[nodiscard]] std::vector<std::string> links_among(std::span<const std::string_view> arguments);

}
