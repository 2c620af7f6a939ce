#pragma once

// What happens before the program starts in earnest.
namespace app {

// For the installer: the program's entry in the desktop's menu is told which windows are its own.
void mark_menu_entry();

void show_cpu_not_supported();

}
