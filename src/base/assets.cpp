/*
 * Finds data built into the program by its exact name and hands it on to be opened, as one text or
 * as a table for a folder. An unknown name ends in a failure before any opening is tried.
 */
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

static Result<std::string_view> find_packed(std::string_view name) {
    const std::span all(built_in_assets, built_in_asset_count);
    // Compares the characters, not the pointers, because `name` is a string_view.
    const auto found = std::ranges::find(all, name, &BuiltInAsset::name);
    if (found == all.end()) return fail("No asset named {}", name);
    return std::string_view(found->data, found->size);
}

Result<std::string> asset(std::string_view name) { return find_packed(name).and_then(open_embedded_asset); }

Result<StringTable> asset_table(std::string_view folder) {
    return find_packed(folder).and_then(decrypt_embedded_asset);
}

// Keeps the order of the array without sorting again; an empty beginning matches every asset.
std::vector<std::string_view> asset_names(std::string_view beginning) {
    std::vector<std::string_view> names;
    for (const BuiltInAsset& asset : std::span(built_in_assets, built_in_asset_count))
        if (std::string_view(asset.name).starts_with(beginning)) names.emplace_back(asset.name);
    return names;
}
