/*
 * Finds the folders of two games by going through the Steam libraries, with the manifest in each
 * library as evidence of an install. Le Mans Ultimate has two searches: find_lmu_install takes a
 * folder without itself checking for the program, while find_lmu_game_folder accepts only one that
 * holds the program file. Both turn to the usual game places when the libraries yield nothing.
 * Every search returns the first match, so the order of libraries and places decides between
 * several installs.
 */
#include "performance/installs.h"

#include "base/log.h"
#include "base/text.h"
#include "base/unicode.h"
#include "performance/paths.h"
#include "platform/find_path.h"
#include "platform/path_within.h"
#include "platform/steam_libraries.h"
#include "platform/steam_places.h"
#include "platform/vdf.h"

#include <algorithm>

namespace performance {
namespace {

using Path = std::filesystem::path;
using platform::find_path;

constexpr std::string_view lmu = "Le Mans Ultimate";
constexpr LogTarget plugin_log{"corvex_lumora_lib::plugin_installer"};

std::optional<Path> manifest_in(const Path& library, std::string_view steam_id) {
    return find_path(library, {"steamapps", fmt::format("appmanifest_{}.acf", steam_id)});
}

std::optional<Path> game_in(const Path& library, std::string_view folder) {
    return find_path(library, {"steamapps", "common", folder});
}

// A manifest that gives no dictionary and one without the entry both yield nothing; each caller
// picks its own substitute.
std::optional<std::string> installdir_of(const Path& manifest) {
    const auto state = platform::read_vdf_dictionary(manifest, {"AppState", "appstate"});
    const std::string* name = state ? state->find_text("installdir") : nullptr;
    return name ? std::optional(*name) : std::nullopt;
}

bool is_plain_folder_name(std::string_view name) {
    const auto is_control = [](char32_t c) { return c < 32 || (c >= 127 && c <= 159); };
    // The test for emptiness must come first, as substr(1) throws on an empty name. Two dots are
    // refused anywhere, so "a..b" fails as well, and a colon in second place rules out drive names
    // such as "C:".
    return !name.empty() && name.find("..") == std::string_view::npos
           && name.find_first_of("/\\") == std::string_view::npos && !name.substr(1).starts_with(':')
           && std::ranges::none_of(code_points(repair_utf8(name)), is_control);
}

bool is_lmu_game_folder(const Path& folder) {
    constexpr std::string_view program = "Le Mans Ultimate.exe";
    return find_path(folder, {program}) || find_path(folder, {"Bin64", program});
}

std::optional<Path> lmu_game_folder(const Path& library, std::string_view name) {
    auto folder = game_in(library, name);
    return folder && is_lmu_game_folder(*folder) ? folder : std::nullopt;
}

std::optional<Path> follow_lmu_manifest(const Path& library, const Path& manifest) {
    // A missing entry becomes an empty name, which the next check refuses.
    const std::string name(trim(installdir_of(manifest).value_or("")));
    if (!is_plain_folder_name(name)) return std::nullopt;
    const auto folder = lmu_game_folder(library, name);
    if (!folder) {
        plugin_log.info("[PLUGIN] Manifest found but directory doesn't exist or invalid: {}",
                        in_quotes(library / "steamapps/common" / name));
        return std::nullopt;
    }
    // The name check sees only text, so the folder is also resolved against its parent, and one
    // that lies outside is refused. The resolved path is what the caller gets.
    const auto real = platform::resolve_path_within(folder->parent_path(), folder->filename());
    if (!real) {
        plugin_log.info("[PLUGIN] Rejected manifest-derived path outside common dir: {}", real.error().text);
        return std::nullopt;
    }
    plugin_log.info("[PLUGIN] {} installation found at: {}", lmu, in_quotes(*real));
    return *real;
}

std::optional<Path> lmu_by_manifest(const Path& library) {
    const auto manifest = manifest_in(library, "1574250");
    // Without a manifest even a matching folder is passed over here; lmu_game_folder_of_steam
    // looks for such folders in a later pass.
    if (!manifest) return std::nullopt;
    plugin_log.info("[PLUGIN] Found {} manifest at: {}", lmu, in_quotes(*manifest));
    if (auto folder = follow_lmu_manifest(library, *manifest)) return folder;
    // When the manifest leads nowhere, the usual folder name is tried in the same library, again
    // only with the program inside.
    auto folder = lmu_game_folder(library, lmu);
    if (folder) plugin_log.info("[PLUGIN] {} found via fallback folder name: {}", lmu, in_quotes(*folder));
    return folder;
}

}

std::optional<Path> find_ac_install(const Path& home) {
    constexpr LogTarget log{"corvex_lumora_lib::performance::ac_graphics"};
    log.info("[PERFORMANCE] Searching for AC install via Steam registry...");
    const std::vector<Path> libraries = platform::steam_libraries(home);
    for (const Path& library : libraries)
        if (auto folder = game_in(library, "assettocorsa"); folder && manifest_in(library, "244210")) {
            log.info("[PERFORMANCE] Found AC install at: {}", in_quotes(*folder));
            return folder;
        }
    if (!libraries.empty()) log.info("[PERFORMANCE] AC not found in any Steam library");
    return std::nullopt;
}

std::optional<Path> find_lmu_install(const Path& home) {
    constexpr LogTarget log{"corvex_lumora_lib::performance::lmu_graphics"};
    log.info("[PERFORMANCE] Searching for LMU install via Steam registry...");
    const std::vector<Path> libraries = platform::steam_libraries(home);
    for (const Path& library : libraries) {
        const auto manifest = manifest_in(library, "2399420");
        if (!manifest) continue;
        // A manifest without a folder name is treated as if it gave the usual one.
        const std::string name = installdir_of(*manifest).value_or(std::string(lmu));
        if (auto folder = platform::manifest_game_folder(library, name)) {
            log.info("[PERFORMANCE] Found LMU install at: {}", in_quotes(*folder));
            return folder;
        }
        // Reached when the manifest's own name leads to no folder, for instance after the folder
        // was renamed back to the usual name.
        if (auto folder = game_in(library, lmu)) {
            log.info("[PERFORMANCE] Found LMU install via fallback name: {}", in_quotes(*folder));
            return folder;
        }
    }
    if (!libraries.empty()) log.info("[PERFORMANCE] LMU not found in any Steam library");
    // Searched even when there are no Steam libraries at all; here it is enough that the place
    // exists.
    for (const Path& place : platform::usual_game_places(home, lmu))
        if (is_there(place)) return place;
    return std::nullopt;
}

namespace {

std::optional<Path> lmu_game_folder_of_steam(const Path& home) {
    const std::vector<Path> libraries = platform::steam_libraries(home);
    // Must come before the first library is read below, as front() on an empty list is undefined.
    if (libraries.empty()) return std::nullopt;
    plugin_log.info("[PLUGIN] Steam installed at: {}", in_quotes(libraries.front()));
    if (is_there(platform::steam_library_list(libraries.front())))
        plugin_log.info("[PLUGIN] Parsing Steam library folders...");
    plugin_log.info("[PLUGIN] Found {} Steam library folder(s)", libraries.size());
    for (const Path& library : libraries)
        if (auto folder = lmu_by_manifest(library)) return folder;
    // A second pass, begun only after every library has been tried by manifest. A folder without a
    // manifest in the first library thus loses to an install with one in the second.
    for (const Path& library : libraries)
        if (auto folder = lmu_game_folder(library, lmu)) {
            plugin_log.info("[PLUGIN] {} found via folder scan (no manifest): {}", lmu, in_quotes(*folder));
            return folder;
        }
    plugin_log.info("[PLUGIN] {} not found in any Steam library", lmu);
    return std::nullopt;
}

}

std::optional<Path> find_lmu_game_folder(const Path& home) {
    plugin_log.info("[PLUGIN] Searching for {} installation via Steam manifest...", lmu);
    if (auto folder = lmu_game_folder_of_steam(home)) return folder;
    for (const Path& place : platform::usual_game_places(home, lmu))
        if (is_lmu_game_folder(place)) {
            plugin_log.info("Found {} at: {}", lmu, in_quotes(place));
            return place;
        }
    return std::nullopt;
}

}
