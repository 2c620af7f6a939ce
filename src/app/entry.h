#pragma once

// What happens before the program starts in earnest.
namespace app {

// For the installer: the program's entry in the desktop's menu is told which windows are its own.
void mark_menu_entry();

void show_cpu_not_supported();

// There is only the system's web view here: who asked for a bundled one is told.
void explain_web_view();

}
