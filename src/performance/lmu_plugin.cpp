#include "performance/lmu_plugin.h"

#include "base/digest.h"
#include "base/log.h"
#include "base/record/json_tree.h"
#include "base/texts.h"
#include "performance/installs.h"
#include "performance/paths.h"
#include "platform/find_path.h"
#include "platform/path_within.h"
#include "platform/read_file.h"
#include "platform/read_text.h"
#include "platform/replace_file.h"

#include <fmt/format.h>
#include <fmt/ranges.h>
#include <openssl/crypto.h>

namespace performance {
namespace {

using Path = std::filesystem::path;

constexpr LogTarget log{"corvex_lumora_lib::plugin_installer"};
constexpr const char* lmu = "Le Mans Ultimate";
constexpr const char* library = "rFactor2SharedMemoryMapPlugin64.dll";
constexpr const char* enabled = " Enabled";  // the blank makes the game sort it first

Path library_in(const Path& game) { return platform::place_for(game, {"Plugins", library}); }
Path registry_of(const Path& game) {
    return platform::place_for(game, {"UserData", "player", "CustomPluginVariables.JSON"});
}

Result<Path> shipped_library(const LmuPlugin::Shipped& shipped) {
    if (shipped.sha256.empty()) return fail("this build ships none");
    return platform::resolve_path_within(shipped.resources, Path("plugins") / library);
}

bool is_enabled_in(const Path& registry) {
    const auto plugins = platform::read_utf8_text(registry).and_then(parse_json);
    if (!plugins || !plugins->contains(library) || !plugins->at(library).contains(enabled)) return false;
    const Json& value = plugins->at(library).at(enabled);
    return (value.is_number_integer() && value == 1) || value == "1";
}

Result<std::string> checked_bytes(const Path& file, std::string_view expected) {
    auto bytes = platform::read_file(file);
    if (!bytes) return fail("Failed to read bundled plugin DLL for checksum: {}", bytes.error().text);
    const std::string digest = sha256_hex(*bytes);
    if (digest.size() != expected.size()
        || CRYPTO_memcmp(digest.data(), expected.data(), digest.size()) != 0) {
        log.info("Bundled plugin DLL checksum mismatch: expected {}, got {}", expected, digest);
        return fail(
            "Bundled plugin DLL checksum mismatch. Refusing to install a potentially tampered plugin");
    }
    log.info("Bundled plugin DLL checksum verified");
    return bytes;
}

// The very bytes that were checked, as a new file: a game that runs keeps the library that it has loaded.
Result<> copy_library(const Path& from, std::string_view sha256, const Path& game) {
    const std::string bytes = TRY(checked_bytes(from, sha256));
    const Path to = library_in(game), folder = to.parent_path();
    std::error_code error;
    if (std::filesystem::create_directories(folder, error))
        log.info("Created Plugins folder: {}", in_quotes(folder));
    if (error) return fail("Failed to create Plugins folder: {}", error.message());
    if (is_there(to)) log.info("Plugin DLL already exists, overwriting...");
    if (const auto copied = platform::replace_file(to, bytes); !copied)
        return fail("Failed to copy DLL: {}", copied.error().text);
    log.info("Copied {} to {}", library, in_quotes(folder));
    log.info("Plugin DLL copied successfully");
    return {};
}

// Every other plug-in's settings stand there too, so one that cannot be understood is kept beside the new
// one.
Result<Json> read_registry(const Path& file, WallTime now) {
    if (!is_there(file)) return Json::object();
    const auto text = platform::read_utf8_text(file);
    if (!text) return fail("Failed to read config file: {}", text.error().text);
    auto plugins = parse_json(*text);
    if (plugins && plugins->is_object()) return plugins;
    const std::string why = plugins ? "it is no object" : plugins.error().text;
    if (!platform::set_aside(file, "Plugin registry will not parse: " + why, now))
        return fail(
            "{} contains invalid JSON ({}) and could not be backed up, so it was left untouched rather than "
            "overwritten. Every other plugin's settings live in that file. Fix or move it by hand, then "
            "install again.",
            file.string(), why);
    log.warning(
        "[PLUGIN] {} contained invalid JSON ({}). The original was preserved beside it and a fresh registry "
        "was "
        "written with our plugin only, so any other plugins registered in it need re-registering.",
        in_quotes(file), why);
    return Json::object();
}

Result<> register_library(const Path& game, WallTime now) {
    const Path file = registry_of(game);
    std::error_code error;
    std::filesystem::create_directories(file.parent_path(), error);
    if (error) return fail("Failed to create config directory: {}", error.message());
    Json plugins = TRY(read_registry(file, now));
    plugins[library] = {{enabled, 1},
                        {"DebugISIInternals", 0},
                        {"DebugOutputLevel", 0},
                        {"DebugOutputSource", 0},
                        {"DedicatedServerMapGlobally", 0},
                        {"EnableDirectMemoryAccess", 1},
                        {"UnsubscribedBuffersMask", 0}};
    const Result<> written =
        platform::may_replace(file) ? platform::replace_file(file, plugins.dump(2)) : fail("it is read-only");
    if (!written) return fail("Failed to atomically replace config file: {}", written.error().text);
    log.info("Updated config file: {}", in_quotes(file));
    log.info("Plugin config updated successfully");
    return {};
}

}

PluginStatus LmuPlugin::check_lmu_plugin_status() const {
    const bool is_shipped = shipped_library(shipped_).has_value();
    const auto game = find_lmu_game_folder(home_);
    if (!game)
        return {
            .game = lmu, .error = fmt::format("{} installation not found", lmu), .dll_shipped = is_shipped};
    return {.game = lmu,
            .game_path = game->string(),
            .dll_installed = is_there(library_in(*game)),
            .config_valid = is_enabled_in(registry_of(*game)),
            .dll_shipped = is_shipped};
}

InstallResult LmuPlugin::install_lmu_plugin() {
    const std::lock_guard turn(installing_);
    const auto shipped = shipped_library(shipped_);
    if (!shipped)
        log.info("[PLUGIN] Rejected bundled DLL path outside resources base: {}", shipped.error().text);
    log.info("Installing {} plugin...", lmu);
    const auto game = find_lmu_game_folder(home_);
    if (!shipped && !(game && is_there(library_in(*game))))
        return {.message = texts_.translate("plugin.dll_missing")};
    if (!game) return {.message = texts_.translate("plugin.game_not_found", {{"game", lmu}})};

    std::vector<std::string> errors;
    const auto succeeded = [&](const Result<>& step, std::string_view in_log, std::string_view in_answer) {
        if (step) return true;
        log.info("{}: {}", in_log, step.error().text);
        errors.push_back(fmt::format("{}: {}", in_answer, step.error().text));
        return false;
    };
    const bool copied = shipped
                        && succeeded(copy_library(*shipped, shipped_.sha256, *game),
                                     "Failed to copy plugin DLL", "DLL copy failed");
    const bool registered = succeeded(register_library(*game, clock_.wall_now()),
                                      "Failed to update plugin config", "Config update failed");
    return {.success = errors.empty(),
            .dll_copied = copied,
            .config_updated = registered,
            .message = errors.empty() ? texts_.translate("plugin.installed_ok", {{"game", lmu}})
                                      : fmt::to_string(fmt::join(errors, "; "))};
}

}
