/*
 * Keeps the app's port and password for ACC broadcasting in step with the game's
 * broadcasting.json, and registers the commands that change these settings. Normally the file
 * wins: its port and password go into the settings when they differ. The other direction needs
 * `create` and happens in two cases, when the file is missing and when its port is 0. The answer
 * tells the page which port holds and where the file lies or belongs. The overload without a
 * folder finds the game's documents first and then calls the other.
 */
#include "commands/acc_broadcasting.h"

#include "base/log.h"
#include "commands/all.h"
#include "platform/find_path.h"
#include "platform/folders.h"
#include "platform/read_text.h"
#include "platform/replace_file.h"
#include "platform/simulator_folders.h"

namespace commands {
namespace {

constexpr std::string_view game_folder = "Assetto Corsa Competizione", file_name = "broadcasting.json";

struct BroadcastingPort {
    std::uint16_t port = 0;
};
constexpr auto description(Of<BroadcastingPort>) {
    return record("BroadcastingPort", field<&BroadcastingPort::port>());
}

struct BroadcastingPassword {
    std::string password;
};
constexpr auto description(Of<BroadcastingPassword>) {
    return record("BroadcastingPassword", field<&BroadcastingPassword::password>(secret));
}

struct SpectatorMode {
    bool enabled = false;
};
constexpr auto description(Of<SpectatorMode>) {
    return record("SpectatorMode", field<&SpectatorMode::enabled>());
}

struct SyncRequest {
    bool create = false;
};
constexpr auto description(Of<SyncRequest>) { return record("SyncRequest", field<&SyncRequest::create>()); }

// What is read from the game's file and written back to it. `command_password` has no counterpart
// in the settings; it is carried along so that it survives when the file is rewritten.
struct BroadcastingFile {
    std::uint16_t port = 0;
    std::string password, command_password;
};
constexpr auto description(Of<BroadcastingFile>) {
    using F = BroadcastingFile;
    return record("BroadcastingFile",
                  field<&F::port>("updListenerPort", also("udpListenerPort")),  // so the game spells it
                  field<&F::password>("connectionPassword"), field<&F::command_password>("commandPassword"));
}

Result<> create_file(const std::filesystem::path& path, const BroadcastingFile& content) {
    std::error_code error;
    std::filesystem::create_directories(path.parent_path(), error);
    // A folder that exists already is no error for create_directories, so this stops only when the
    // folder could not be made or looked up.
    if (error) return fail("{}", error.message());
    return platform::replace_file(path, to_json(content));
}

}

Result<BroadcastingSync> sync_acc_broadcasting(const std::filesystem::path& documents, bool create,
                                               settings::SettingsStore& store) {
    const auto path = platform::find_path(documents, {game_folder, "Config", file_name});
    // A copy from before any change: all that follows compares with the settings as they were on
    // entry.
    const auto ours = store.get()->telemetry;
    if (!path) {
        const auto place = platform::place_for(documents, {game_folder, "Config"}) / file_name;
        // The command password starts empty. If writing fails, TRY returns the error, so `found`
        // is true below only when the file has really been written. Without `create` the disk is
        // left alone, and the answer names the place where the file belongs.
        if (create) TRY(create_file(place, {ours.acc_broadcasting_port, ours.acc_broadcasting_password, ""}));
        return BroadcastingSync{.found = create, .port = ours.acc_broadcasting_port, .file = place.string()};
    }
    auto file = platform::read_acc_json_text(*path).and_then(from_json<BroadcastingFile>);
    // A file that cannot be read or parsed is an answer for the page and not an error. The port
    // stays 0, the settings stay as they are, and the file is not overwritten, even with `create`.
    if (!file) return BroadcastingSync{.found = true, .is_readable = false, .file = path->string()};
    // Only the port is filled in; the file keeps its own password. With 9000 in the settings and
    // port 0 and password "abc" in the file, the file gets 9000, and further down the settings
    // take over "abc".
    if (create && file->port == 0) {  // switched off, which is how the game may come
        file->port = ours.acc_broadcasting_port;
        // Windows may keep other programs out of his documents: then the page tells him what to change there.
        if (const auto written = platform::replace_acc_json_text(*path, to_json(*file)); !written) {
            log_warning("{} could not be changed: {}", path->string(), written.error().text);
            // Back to what is still on the disk: the answer then says that broadcasting is off,
            // and the settings are not touched below.
            file->port = 0;
        }
    }
    const bool is_news =
        file->port != ours.acc_broadcasting_port || file->password != ours.acc_broadcasting_password;
    // Port 0 never reaches the settings, so a file that is switched off cannot wipe out the port
    // and password chosen there. When both sides agree already, nothing is saved.
    if (file->port != 0 && is_news)
        TRY(store.change([&](settings::Config& config) {
            config.telemetry.acc_broadcasting_port = file->port;
            config.telemetry.acc_broadcasting_password = file->password;
        }));
    return BroadcastingSync{.found = true, .port = file->port, .file = path->string()};
}

Result<BroadcastingSync> sync_acc_broadcasting(bool create, settings::SettingsStore& store) {
    const auto home = platform::home_folder();
    const auto documents =
        home ? platform::simulator_folder(*home, names::GameKind::ACC, platform::KnownFolder::documents)
             : std::nullopt;
    // Either the home folder or the game's documents were not found. The error is a key and not a
    // sentence.
    if (!documents) return fail("broadcasting.no_game");
    return sync_acc_broadcasting(*documents, create, store);
}

void add_acc_broadcasting(Commands& commands) {
    // This command and the next one change the settings and not the game's file. A later sync with
    // a file whose port is not 0 replaces both values with those of the file.
    commands.add<BroadcastingPort>(In::settings, "set_acc_broadcasting_port",
                                   [](const BroadcastingPort& given, settings::SettingsStore& store) {
                                       return store.change([&](settings::Config& config) {
                                           config.telemetry.acc_broadcasting_port = given.port;
                                       });
                                   });
    commands.add<BroadcastingPassword>(In::settings, "set_acc_broadcasting_password",
                                       [](const BroadcastingPassword& given, settings::SettingsStore& store) {
                                           return store.change([&](settings::Config& config) {
                                               config.telemetry.acc_broadcasting_password = given.password;
                                           });
                                       });
    commands.add<SpectatorMode>(
        In::settings, "set_spectator_mode",
        [](const SpectatorMode& given, settings::SettingsStore& store, const Emit& emit) {
            // The result is held back so that the pages are told after the store has been called,
            // and the caller still gets the store's own answer.
            auto saved = store.change(
                [&](settings::Config& config) { config.telemetry.spectator_mode = given.enabled; });
            spectator_mode_changed.emit(emit, given.enabled);
            return saved;
        });
    commands.add<SyncRequest>(In::settings, "sync_acc_broadcasting",
                              [](const SyncRequest& asked, settings::SettingsStore& store) {
                                  return sync_acc_broadcasting(asked.create, store);
                              });
}

}
