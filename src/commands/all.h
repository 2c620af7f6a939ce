#pragma once
#include "commands/registry.h"

class Texts;
namespace database {
struct Store;
}
namespace settings {
class SettingsStore;
}
namespace tracks {
struct TrackData;
}

namespace commands {

enum class AppMode : std::uint8_t { coaching, broadcast };
constexpr auto description(Of<AppMode>) { return enumeration("AppMode", "coaching", "broadcast"); }

// What the bodies work with, made by src/app: one line a module, as a reference, so that none can be
// forgotten. A module is named here by a forward declaration.
struct Modules {
    AppMode mode;
    settings::SettingsStore& settings;
    database::Store& database;
    const Texts& texts;
    const tracks::TrackData& tracks;
};

// The topics, one file each. They only register: the test that writes the pages' types has no modules to
// offer.
void add_program(Commands& commands, AppMode mode);
void add_settings(Commands& commands, settings::SettingsStore& store);
void add_tracks(Commands& commands, const tracks::TrackData& data, database::Store& store,
                const Texts& texts);

[[nodiscard]] Commands all_commands(const Modules& modules);

}
