#pragma once
#include "base/result.h"

#include <string>
#include <string_view>
#include <vector>

// The data that the program carries: every file below assets/, by its path there.
//
//     const std::string tracks = TRY(asset("tracks/corners.json"));
[[nodiscard]] Result<std::string> asset(std::string_view name);

// The names that begin so, sorted: asset_names("texts/")
[[nodiscard]] std::vector<std::string_view> asset_names(std::string_view beginning);
