#pragma once
#include <optional>
#include <span>
#include <string>
#include <string_view>

namespace shell {

// One file that the program carries, compressed with Brotli.
struct Asset {
    std::string_view path;  // "/fonts/fonts.css"
    std::string_view packed;
    std::string_view script_hashes;  // of a page's own inline scripts, as its policy names them
};

// The files of one folder, made by tools/pack_folder.mjs.
struct AssetSet {
    std::span<const Asset> files;    // by path
    std::string_view script_hashes;  // of all script files, for every page

    [[nodiscard]] const Asset* find(std::string_view path) const;
    // None: no such file, or a damaged one.
    [[nodiscard]] std::optional<std::string> get(std::string_view path) const;
    // The file that answers a page's request. A path that names none is one of the pages' own routes, and
    // gets the entry page.
    [[nodiscard]] const Asset* answer_to(std::string_view request_path) const;
};

[[nodiscard]] std::optional<std::string> unpack(const Asset& asset);
[[nodiscard]] std::string_view content_type(std::string_view path);
// `policy` with the script hashes of this page added to its script-src.
[[nodiscard]] std::string policy_for(std::string_view policy, const AssetSet& assets, const Asset& page);

}
