#include "commands/all.h"

namespace commands {

Commands all_commands(const Modules& modules) {
    Commands commands;
    add_program(commands, modules.edition);
    add_settings(commands, modules.settings);
    add_sessions(commands, modules.database, modules.live_rows);
    add_tracks(commands, modules.tracks, modules.database, modules.texts);
    add_main_window(commands, modules.windows, modules.settings);
    add_game_connection(commands, modules.game, modules.settings, modules.database, modules.windows,
                        modules.clock);
    add_driver(commands, modules.driver);
    add_acc_hook(commands, modules.acc_hook);
    return commands;
}

}
