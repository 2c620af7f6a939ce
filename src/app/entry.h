#pragma once

// What happens before the program starts in earnest.
namespace app {

// For the installer: the program's entry in the desktop's menu is told which windows are its own.
void mark_menu_entry();

void show_cpu_not_supported();

// Whoever wants it so gets the web view that lies beside the program, where there is one, and not that of the
// system.
void choose_web_view();

}
