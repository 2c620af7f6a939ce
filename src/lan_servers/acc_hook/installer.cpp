#include "lan_servers/acc_hook/installer.h"

#include "base/digest.h"
#include "base/log.h"
#include "platform/move_file.h"
#include "platform/read_file.h"
#include "platform/replace_file.h"
#include "telemetry/shared/kunos_games.h"

#include <optional>

namespace lan_servers {
namespace {

namespace fs = std::filesystem;

constexpr LogTarget log{"corvex_lumora_lib::acc_hook::installer"};

fs::path hook_target_path(const fs::path& game) {
    return (game / "AC2/Binaries/Win64/hid.dll").make_preferred();
}
fs::path hook_backup_path(const fs::path& target) { return target.string() + ".corvex_backup"; }

bool is_there(const fs::path& path) {
    std::error_code ignored;
    return fs::exists(fs::symlink_status(path, ignored));
}

std::optional<std::string> digest_of(const fs::path& file) {
    const auto content = platform::read_file(file);
    return content ? std::optional(sha256_hex(*content)) : std::nullopt;
}

// None: there is no library. A link is refused: what it leads to is not the game's.
Result<std::optional<std::string>> read_library(const fs::path& file) {
    std::error_code ignored;
    const fs::file_type type = fs::symlink_status(file, ignored).type();
    if (type == fs::file_type::not_found) return std::nullopt;
    if (type != fs::file_type::regular) return fail("{} is not a plain file", file.string());
    return TRY(platform::read_file(file));
}

// Tells the log and the caller which step an error has ended.
auto failed_to(std::string_view step) {
    return [step](const Error& error) {
        Error named{fmt::format("Failed to {}: {}", step, error.text)};
        log.info("[ACC_HOOK] {}", named.text);
        return named;
    };
}

Result<> make_folder(const fs::path& folder) {
    if (is_there(folder)) return {};
    log.info("[ACC_HOOK] Creating directory: {}", folder.string());
    std::error_code error;
    fs::create_directories(folder, error);
    return error ? fail("{}", error.message()) : Result<>();
}

}

bool AccHook::is_acc_running() const {
    const auto program = telemetry::competizione_among(programs_());
    if (program) log.info("[ACC_HOOK] ACC process found: {}", *program);
    return program.has_value();
}

bool AccHook::find_shipped() const {
    const bool found = is_there(files_.shipped);
    if (found)
        log.info("[ACC_HOOK] Found bundled hook DLL at: {}", files_.shipped.string());
    else
        log.info("[ACC_HOOK] Bundled hook DLL not found");
    return found;
}

AccHookStatus AccHook::status() const {
    using enum AccHookStatus;
    const auto& game = game_.folder();
    if (!game) return AccNotFound;
    const fs::path target = hook_target_path(*game);
    const bool there = is_there(target);
    log.info("[ACC_HOOK] Hook DLL at {}: {}", target.string(), there ? "installed" : "not installed");
    if (!there) return NotInstalled;
    if (!find_shipped()) {
        log.info("[ACC_HOOK] Cannot verify hook version - bundled DLL not found");
        return Installed;
    }
    const auto installed = digest_of(target), shipped = digest_of(files_.shipped);
    if (!installed || !shipped) {
        log.info("[ACC_HOOK] Cannot read {} DLL hash", installed ? "bundled" : "installed");
        return Installed;
    }
    if (*installed != *shipped) {
        log.info("[ACC_HOOK] Hook is outdated - installed: {}, bundled: {}", *installed, *shipped);
        return Outdated;
    }
    log.info("[ACC_HOOK] Hook is up to date (hash: {})", *shipped);
    return Installed;
}

Result<fs::path> AccHook::changeable_target() const {
    const auto& game = game_.folder();
    if (!game) return fail("ACC detection failed: {}", game.error().text);
    log.info("[ACC_HOOK] ACC found at: {}", game->string());
    if (is_acc_running()) {
        log.info("[ACC_HOOK] ACC is currently running");
        return fail("ACC is currently running. Please close ACC before installing/uninstalling the hook.");
    }
    const fs::path target = hook_target_path(*game);
    log.info("[ACC_HOOK] Target path: {}", target.string());
    if (!platform::may_replace(target)) return fail("Permission denied. Try running as administrator.");
    return target;
}

Result<fs::path> AccHook::install() {
    const std::lock_guard guard(changing_);
    log.info("[ACC_HOOK] Starting hook installation...");
    const auto hook = platform::read_file(files_.shipped);
    if (!hook) {
        log.info("[ACC_HOOK] Hook DLL not found at: {}", files_.shipped.string());
        return fail("Hook DLL not found in app resources: {}", files_.shipped.string());
    }
    const fs::path target = TRY(changeable_target());
    const auto present = TRY(read_library(target).map_error(failed_to("create backup")));
    if (present) TRY(back_up(*present, target).map_error(failed_to("create backup")));

    log.info("[ACC_HOOK] Copying hook DLL from {} to {}", files_.shipped.string(), target.string());
    TRY(make_folder(target.parent_path())
            .and_then([&] { return remember(sha256_hex(*hook)); })
            .and_then([&] { return platform::replace_file(target, *hook); })
            .map_error(failed_to("copy hook DLL")));
    log.info("[ACC_HOOK] Hook installation complete!");
    return target;
}

bool AccHook::is_ours(const std::string& digest) const {
    const std::string known = platform::read_file(files_.installed).value_or("");
    return known.find(digest) != std::string::npos || digest == digest_of(files_.shipped);
}

Result<> AccHook::remember(const std::string& digest) const {
    const std::string known = platform::read_file(files_.installed).value_or("");
    if (known.find(digest) != std::string::npos) return {};
    return platform::replace_file(files_.installed, known + digest + "\n");
}

Result<> AccHook::back_up(const std::string& library, const fs::path& target) const {
    const std::string digest = sha256_hex(library);
    if (is_ours(digest)) {
        log.info("[ACC_HOOK] Existing hid.dll is already our hook, skipping backup");
        return {};
    }
    fs::path backup = hook_backup_path(target);
    // The first library is the one that comes back. One that was put over the hook later is kept beside it.
    if (is_there(backup) && digest_of(backup) != digest) backup += "." + digest.substr(0, 16);
    if (is_there(backup)) {
        log.info("[ACC_HOOK] Backup already exists at {}, not overwriting", backup.string());
        return {};
    }
    log.info("[ACC_HOOK] Backing up existing hid.dll to: {}", backup.string());
    return platform::replace_file(backup, library);
}

Result<> AccHook::uninstall() {
    const std::lock_guard guard(changing_);
    const fs::path target = TRY(changeable_target());
    const auto present = TRY(read_library(target).map_error(failed_to("delete hook DLL")));
    if (present && !is_ours(sha256_hex(*present)))
        return fail("Failed to delete hook DLL: {} is not the hook", target.string());

    std::error_code error;
    if (const fs::path backup = hook_backup_path(target); is_there(backup)) {
        platform::move_file(backup, target, error);
        if (error) return fail("Failed to restore backup: {}", error.message());
    } else if (!fs::remove(target, error) && error) {
        return fail("Failed to delete hook DLL: {}", error.message());
    }
    log.info("[ACC_HOOK] Hook uninstalled");
    return {};
}

void AccHook::keep_current(bool wanted) {
    using enum AccHookStatus;
    if (!find_shipped()) return log_info("[ACC_HOOK] Auto-install skipped: no bundled DLL resolvable");
    if (!wanted) return log.info("[ACC_HOOK] Auto-install skipped: lan_servers.enabled = false");
    const AccHookStatus found = status();
    if (found == Installed) return log.info("[ACC_HOOK] Auto-install skipped: hook already up to date");
    if (found == AccNotFound) return log.info("[ACC_HOOK] Auto-install skipped: ACC not installed");
    if (is_acc_running())
        return log.info("[ACC_HOOK] Auto-install skipped: ACC is running, will retry next startup");

    log.info("[ACC_HOOK] Auto-installing hook (was {})", found == Outdated ? "Outdated" : "NotInstalled");
    if (const auto installed = install(); !installed)
        return log_info("[ACC_HOOK] Auto-install failed: {}", installed.error().text);
    log.info("[ACC_HOOK] Auto-reinstall complete");
    log_info("[ACC_HOOK] Auto-reinstalled hook on startup");
}

}
