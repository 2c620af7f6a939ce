#pragma once
#include "shell/linux/gobject.h"
#include "shell/menu.h"

#include <gtk/gtk.h>

namespace shell {

// The lines of the menu as the toolkit draws them. `keys` work while it stands somewhere; null: none do.
void draw_menu(const MenuEntry& menu, GtkMenuShell* lines, GtkAccelGroup* keys);
// A menu that opens by itself
[[nodiscard]] Owned<GtkWidget> popup_menu(const MenuEntry& menu);

}
