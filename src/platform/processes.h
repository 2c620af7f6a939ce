#pragma once
#include <string>
#include <vector>

namespace platform {

// The file names of the programs that run now: "acs.exe", "firefox". A program for another system appears
// under its own name, not under that of the layer that runs it.
[[nodiscard]] std::vector<std::string> running_programs();

}
