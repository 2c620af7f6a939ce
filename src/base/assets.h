#pragma once
#include "base/packed_assets.h"

#include <string>
#include <string_view>
#include <vector>

// The data that the program carries: every text below assets/, by its path there. Opened anew at each call,
// so keep what you need again.
//
//     const std::string tracks = TRY(asset("tracks/corner_names.json"));
[[nodiscard]] Result<std::string> asset(std::string_view name);

// A folder that cmake/assets.cmake packs as one table: its texts by their names there, without the ending.
[[nodiscard]] Result<StringTable> asset_table(std::string_view folder);

// The names that begin so, sorted: asset_names("texts/")
[[nodiscard]] std::vector<std::string_view> asset_names(std::string_view beginning);
