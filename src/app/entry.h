#pragma once
#include "names/edition.h"

// What happens before the program starts in earnest.
namespace app {

// For the installer: the editions' entries in the desktop's menu are told which windows are their own.
void mark_menu_entries();

void show_cpu_not_supported();

void join_menu_entry(names::Edition edition);

// Who asked for the web view that lies beside the program gets that, or is told that there is none. Before
// other threads start: it may change the environment.
void choose_web_view();

}
