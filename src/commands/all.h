#pragma once
#include "commands/registry.h"

namespace settings {
class SettingsStore;
}

namespace commands {

enum class AppMode : std::uint8_t { coaching, broadcast };
constexpr auto description(Of<AppMode>) { return enumeration("AppMode", "coaching", "broadcast"); }

// What the bodies work with, made by src/app: one line a module, as a reference, so that none can be
// forgotten. A module is named here by a forward declaration.
struct Modules {
    AppMode mode;
    settings::SettingsStore& settings;
};

// The topics, one file each. They only register: the test that writes the pages' types has no modules to
// offer.
void add_program(Commands& commands, AppMode mode);
void add_settings(Commands& commands, settings::SettingsStore& store);

[[nodiscard]] Commands all_commands(const Modules& modules);

}
