#include "base/assets.h"

#include <algorithm>
#include <cstddef>
#include <span>

// Made by cmake/assets.cmake, sorted by name.
struct BuiltInAsset {
    const char* name;
    const char* data;
    std::size_t size;
};
extern "C" const BuiltInAsset built_in_assets[];
extern "C" const std::size_t built_in_asset_count;

Result<std::string> asset(std::string_view name) {
    const std::span all(built_in_assets, built_in_asset_count);
    const auto found = std::ranges::find(all, name, &BuiltInAsset::name);
    if (found == all.end()) return fail("No asset named {}", name);
    return std::string(found->data, found->size);
}

std::vector<std::string_view> asset_names(std::string_view beginning) {
    std::vector<std::string_view> names;
    for (const BuiltInAsset& asset : std::span(built_in_assets, built_in_asset_count))
        if (std::string_view(asset.name).starts_with(beginning)) names.emplace_back(asset.name);
    return names;
}
