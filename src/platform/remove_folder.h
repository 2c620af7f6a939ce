#pragma once
#include <filesystem>
#include <system_error>

namespace platform {

// With all that is in it, or a single file. What a link or a junction inside leads to stays: players lay
// their large folders elsewhere in that way, and std::filesystem::remove_all would empty those on Windows.
void remove_folder(const std::filesystem::path& folder, std::error_code& error);

}
