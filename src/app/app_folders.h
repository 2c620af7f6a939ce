#pragma once
#include "base/result.h"
#include "names/edition.h"

#include <filesystem>

namespace app {

// Each edition has its own, so that they share neither settings nor database.
struct AppFolders {
    std::filesystem::path data, logs;
};

// Fails with the text that the user is to read.
[[nodiscard]] Result<AppFolders> create_app_folders(names::Edition edition);

}
