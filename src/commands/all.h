/*
 * Declares one registering function per topic, and all_commands, which runs them over a single
 * table. A new topic needs a declaration here, a definition in its own file and a call in
 * all_commands; without the call it compiles and stays absent.
 */
#pragma once
#include "commands/registry.h"

namespace commands {

// The topics, one file each.
void add_acc_broadcasting(Commands& commands);
void add_acc_hook(Commands& commands);
void add_account(Commands& commands);
void add_buttons(Commands& commands);
void add_broadcast(Commands& commands);
void add_ai_coach(Commands& commands);
void add_commentary(Commands& commands);
void add_driver(Commands& commands);
void add_game_connection(Commands& commands);
void add_language_model(Commands& commands);
void add_goals(Commands& commands);
void add_haptics(Commands& commands);
void add_lan_servers(Commands& commands);
void add_laps(Commands& commands);
void add_liveries(Commands& commands);
void add_main_window(Commands& commands);
void add_models(Commands& commands);
void add_overlays(Commands& commands);
void add_pedals(Commands& commands);
void add_performance(Commands& commands);
void add_program(Commands& commands);
void add_sessions(Commands& commands);
void add_settings(Commands& commands);
void add_setups(Commands& commands);
void add_tips(Commands& commands);
void add_tracks(Commands& commands);
void add_voice(Commands& commands);

// Each call builds a new table and hands it over by value, so the caller owns it.
[[nodiscard]] Commands all_commands();

}
