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

// Where to make a file or folder of ours: as far as these names exist, they keep the spelling that they have.
// The rest is joined as it is, so it must be no outside input.
[[nodiscard]] std::filesystem::path place_for(const std::filesystem::path& folder,
                                              std::initializer_list<std::string_view> names);

}
