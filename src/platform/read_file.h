#pragma once
#include "base/result.h"

#include <filesystem>
#include <string>

namespace platform {

// Its whole content, or the system's words for why there is none.
[[nodiscard]] Result<std::string> read_file(const std::filesystem::path& path);

}
