#pragma once
#include <filesystem>
#include <initializer_list>
#include <optional>
#include <string_view>

namespace platform {

// The file or folder at these names, one below the other. Games name their own files in any letter case; the
// exact name comes first. Names are looked up, never joined: "..", "a/b" and the like are found nowhere.
[[nodiscard]] std::optional<std::filesystem::path> find_path(const std::filesystem::path& folder,
                                                             std::initializer_list<std::string_view> names);

}
