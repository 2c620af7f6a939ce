#pragma once
#include "base/result.h"

#include <filesystem>
#include <string>

namespace platform {

// A text file of a Windows game as UTF-8, without a byte-order mark. It may lie there in UTF-16.
[[nodiscard]] Result<std::string> read_text(const std::filesystem::path& path);

}
