#pragma once
#include "base/result.h"

#include <filesystem>
#include <vector>

// Where Assetto Corsa Competizione keeps liveries: a folder for each in Customs/Liveries, and in Customs/Cars
// a file for each car that wears one.
namespace liveries {

using Path = std::filesystem::path;

// Neither need exist yet. Fails before the game's first start, when it has no Documents.
[[nodiscard]] Result<Path> acc_liveries_folder(const Path& home);
[[nodiscard]] Path cars_folder(const Path& liveries);

// Of a community's livery
[[nodiscard]] Path car_slot_file(const Path& liveries, std::string_view uuid);
[[nodiscard]] bool is_livery_installed(const Path& liveries, std::string_view uuid);

// One plain name, to us and to the game, which reads it as Windows does.
[[nodiscard]] bool is_safe_path_component(std::string_view text);

// What lies in a folder, by name. A link is neither file nor folder: it could lead to anything of the
// driver's.
[[nodiscard]] Result<std::vector<Path>> entries_in(const Path& folder, std::filesystem::file_type type);
[[nodiscard]] bool is_real_folder(const Path& path);

// The game finds a file in any letter case. Of two spellings, the one in lower case counts. Null: there is
// none.
[[nodiscard]] const Path* file_called(const std::vector<Path>& files, std::string_view lower_case_name);

}
