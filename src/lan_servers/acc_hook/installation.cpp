#include "lan_servers/acc_hook/installation.h"

#include "base/log.h"
#include "platform/steam_libraries.h"
#include "platform/vdf.h"

#include <vector>

namespace lan_servers {
namespace {

using Path = std::filesystem::path;

constexpr LogTarget log{"corvex_lumora_lib::acc_hook::detection"};

bool is_there(const Path& path) {
    std::error_code ignored;
    return std::filesystem::exists(path, ignored);
}

Result<std::vector<Path>> libraries_of(const Path& steam) {
    const Path list = platform::steam_library_list(steam);
    log.info("[ACC_HOOK] Reading Steam library config: {}", list.string());
    if (!is_there(list)) {
        log.info("[ACC_HOOK] libraryfolders.vdf not found, using Steam path only");
        return std::vector{steam};
    }
    const std::vector<Path> libraries = TRY(platform::listed_steam_libraries(steam));
    log.info("[ACC_HOOK] Found {} Steam library folder(s)", libraries.size());
    for (const Path& library : libraries) log.info("[ACC_HOOK]   - {}", library.string());
    return libraries;
}

}

Result<Path> find_acc(const Path& home) {
    log.info("[ACC_HOOK] Searching for ACC installation...");
    const auto steam = platform::steam_folder(home);
    if (!steam) return fail("Steam not found in registry");
    log.info("[ACC_HOOK] Steam installed at: {}", steam->string());

    const std::vector<Path> libraries = TRY(libraries_of(*steam));
    for (const Path& library : libraries) {
        const Path manifest = library / "steamapps/appmanifest_805550.acf";
        log.info("[ACC_HOOK] Checking for ACC manifest at: {}", manifest.string());
        if (!is_there(manifest)) continue;
        log.info("[ACC_HOOK] Found ACC manifest: {}", manifest.string());
        const auto state = TRY(platform::read_vdf_dictionary(manifest, {"AppState", "appstate"}));
        const std::string* name = state.find_text("installdir");
        if (!name) return fail("Invalid ACC manifest: missing installdir");
        if (const auto folder = platform::manifest_game_folder(library, *name)) {
            log.info("[ACC_HOOK] ACC installation found at: {}", folder->string());
            return *folder;
        }
        log.info("[ACC_HOOK] ACC manifest found but directory doesn't exist: {}/steamapps/common/{}",
                 library.string(), *name);
    }
    log.info("[ACC_HOOK] ACC not found in any Steam library");
    return fail("ACC not found in any Steam library");
}

const Result<Path>& AccInstallation::folder() const {
    std::call_once(searched_, [this] { folder_ = find_acc(home_); });
    return folder_;
}

}
