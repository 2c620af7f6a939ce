#pragma once
#include "base/result.h"

#include <filesystem>
#include <functional>
#include <string>
#include <string_view>

namespace platform {

// Its whole content, or the system's words for why there is none.
[[nodiscard]] Result<std::string> read_file(const std::filesystem::path& path);

// How far the reading got, as the code of its error.
enum ReadStep : std::uint8_t { opening = 1, reading };

// For a file of any size: only one block is in memory. Never waits for a pipe.
[[nodiscard]] Result<> read_in_blocks(const std::filesystem::path& path,
                                      const std::function<void(std::string_view)>& take);

}
