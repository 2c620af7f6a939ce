#pragma once
#include "base/result.h"

#include <filesystem>

namespace platform {

// For a path that a page or a game's file names: where it really leads, links followed, if that is inside
// `base`. A relative one counts from there. Both must exist.
[[nodiscard]] Result<std::filesystem::path> resolve_path_within(const std::filesystem::path& base,
                                                                const std::filesystem::path& input);

}
