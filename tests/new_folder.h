#pragma once
#include "base/random.h"

#include <filesystem>
#include <string>

// An empty one below the temporary folder, which no other test has.
[[nodiscard]] inline std::filesystem::path new_folder(const std::string& name) {
    const auto folder = std::filesystem::temp_directory_path() / (name + "-" + random_hex(8));
    std::filesystem::create_directories(folder);
    return folder;
}
