#pragma once

// What happens before the program starts in earnest.
namespace app {

// For the installer: the program's entry in the desktop's menu is told which windows are its own.
void mark_menu_entry();

void show_cpu_not_supported();

void join_menu_entry();

// Who asked for the web view that lies beside the program gets that, or is told that there is none. Before
// other threads start: it may change the environment.
void choose_web_view();

}
