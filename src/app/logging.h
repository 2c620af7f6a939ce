#pragma once
#include "app/app_folders.h"
#include "base/clock.h"

#include <optional>

namespace app {

// The files of one run, named by the time of its start.
struct LogFiles {
    std::filesystem::path run;
    std::optional<std::filesystem::path> coaching;  // what is said to the driver, and what is not
};

void remove_old_logs(const std::filesystem::path& folder, std::filesystem::file_time_type now);
[[nodiscard]] LogFiles log_files(const AppFolders& folders, names::Edition edition, WallTime start);

Result<LogFiles> start_logging(const AppFolders& folders, names::Edition edition);

}
