#include "commands/all.h"

namespace commands {

Commands all_commands(const Modules& modules) {
    Commands commands;
    add_program(commands, modules.mode);
    add_settings(commands, modules.settings);
    add_tracks(commands, modules.tracks, modules.database, modules.texts);
    return commands;
}

}
