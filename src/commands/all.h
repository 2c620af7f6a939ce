#pragma once
#include "base/clock.h"
#include "commands/registry.h"
#include "names/edition.h"

namespace shell {
class Shell;
}

class Texts;
namespace database {
struct Store;
}
namespace driving {
struct CoachingState;
struct LiveRows;
}
namespace lan_servers {
class AccHook;
}
namespace settings {
class SettingsStore;
}
namespace tracks {
struct TrackData;
}
namespace telemetry {
struct GameConnection;
}

namespace commands {

// What the bodies work with, made by src/app: one line a module, as a reference, so that none can be
// forgotten. A module is named here by a forward declaration.
struct Modules {
    names::Edition edition;
    settings::SettingsStore& settings;
    database::Store& database;
    driving::LiveRows& live_rows;
    const driving::CoachingState& driver;
    const Texts& texts;
    const tracks::TrackData& tracks;
    shell::Shell& windows;
    telemetry::GameConnection& game;
    lan_servers::AccHook& acc_hook;
    const Clock& clock;
};

// The topics, one file each. They only register: the test that writes the pages' types has no modules to
// offer.
void add_program(Commands& commands, names::Edition edition);
void add_settings(Commands& commands, settings::SettingsStore& store);
void add_sessions(Commands& commands, database::Store& store, driving::LiveRows& live);
void add_tracks(Commands& commands, const tracks::TrackData& data, database::Store& store,
                const Texts& texts);
void add_main_window(Commands& commands, shell::Shell& windows, const settings::SettingsStore& settings);
void add_game_connection(Commands& commands, telemetry::GameConnection& connection,
                         settings::SettingsStore& settings, database::Store& database, shell::Shell& windows,
                         const Clock& clock);
void add_driver(Commands& commands, const driving::CoachingState& driver);
void add_acc_hook(Commands& commands, lan_servers::AccHook& hook);

[[nodiscard]] Commands all_commands(const Modules& modules);

}
