#pragma once
#include "base/result.h"

#include <filesystem>

namespace platform {

// Makes the file this process's own until it ends, however it ends. False: another process has it.
[[nodiscard]] Result<bool> lock_for_this_process(const std::filesystem::path& file);

}
