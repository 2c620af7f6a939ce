/*
 * Builds the complete command table: one empty Commands goes by reference through each topic's add
 * function, which registers its own entries, and the filled table is returned. A topic that is
 * declared but not called here adds nothing to the table.
 */
#include "commands/all.h"

namespace commands {

Commands all_commands() {
    Commands commands;
    add_acc_broadcasting(commands);
    add_acc_hook(commands);
    add_account(commands);
    add_buttons(commands);
    add_broadcast(commands);
    add_ai_coach(commands);
    add_commentary(commands);
    add_driver(commands);
    add_game_connection(commands);
    add_language_model(commands);
    add_goals(commands);
    add_haptics(commands);
    add_lan_servers(commands);
    add_laps(commands);
    add_liveries(commands);
    add_main_window(commands);
    add_models(commands);
    add_overlays(commands);
    add_pedals(commands);
    add_performance(commands);
    add_program(commands);
    add_sessions(commands);
    add_settings(commands);
    add_setups(commands);
    add_tips(commands);
    add_tracks(commands);
    add_voice(commands);
    return commands;
}

}
