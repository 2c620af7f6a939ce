#pragma once
#include "names/edition.h"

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

// Hears of a later start, of either edition, with the corvex: links that it was given, on a thread of its
// own. Once the window has come forward it calls `answer`; without that the user of the later start is told
// that this program hangs.
using SecondStart =
    std::function<void(names::Edition, std::vector<std::string> links, std::function<void()> answer)>;
void hear_second_starts(SecondStart called);

// Those arguments that are links to this program.
[[nodiscard]] std::vector<std::string> links_among(std::span<const std::string_view> arguments);

}
