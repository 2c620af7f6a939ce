#pragma once
#include "base/clock.h"
#include "base/result.h"

#include <filesystem>

namespace account {

struct SupportBundle {
    std::string zip;
    std::size_t log_files = 0;
};

// The logs of the last two days and the settings, whose file holds no secret. Only the archive is in memory.
[[nodiscard]] Result<SupportBundle> build_support_bundle(const std::filesystem::path& data_folder,
                                                         WallTime now);

}
