#pragma once
#include "base/result.h"

#include <filesystem>
#include <string_view>

namespace platform {

// Whether the user may change the program's folder. As a rule he may not where an administrator has installed
// it.
[[nodiscard]] bool can_update(const std::filesystem::path& folder);

// Puts the files of an archive into the program's folder, each in place of the older one: all of them or,
// when one cannot be, none. What else lies there stays. The program that runs keeps its own file until it
// ends.
//
// Whoever calls this has checked who made the archive.
Result<> install_update(std::string_view archive, const std::filesystem::path& folder);

}
