#pragma once
#include <filesystem>
#include <optional>
#include <string>
#include <string_view>

namespace platform::wine {

// Where Windows programs in this prefix are told that a known folder lies: "C:\users\steamuser\Documents"
// for "Personal". None when the prefix's registry does not say so, or cannot be made sense of.
[[nodiscard]] std::optional<std::string> shell_folder(const std::filesystem::path& prefix,
                                                      std::string_view name);

// The folder that a Windows path names in this prefix, if it is there.
[[nodiscard]] std::optional<std::filesystem::path> folder_behind(const std::filesystem::path& prefix,
                                                                 std::string_view windows_path);

}
