#include "shell/linux/menu.h"

#include "shell/linux/image.h"

#include <glib/gi18n.h>

namespace shell {
namespace {

using Kind = MenuEntry::Kind;

void add_face(GtkWidget* item, const MenuEntry& entry, GtkAccelGroup* keys) {
    GtkWidget* face = gtk_box_new(GTK_ORIENTATION_HORIZONTAL, 6);
    GtkWidget* label = gtk_accel_label_new(entry.text.c_str());
    gtk_label_set_xalign(GTK_LABEL(label), 0);
    if (entry.icon) {
        constexpr int side = 16;
        const Owned<GdkPixbuf> small(
            gdk_pixbuf_scale_simple(pixbuf(*entry.icon).get(), side, side, GDK_INTERP_BILINEAR));
        gtk_box_pack_start(GTK_BOX(face), gtk_image_new_from_pixbuf(small.get()), FALSE, FALSE, 0);
    }
    gtk_box_pack_start(GTK_BOX(face), label, TRUE, TRUE, 0);
    gtk_container_add(GTK_CONTAINER(item), face);

    guint key = 0;
    GdkModifierType modifiers{};
    gtk_accelerator_parse(entry.accelerator.c_str(), &key, &modifiers);
    if (!key) return;
    gtk_accel_label_set_accel(GTK_ACCEL_LABEL(label), key, modifiers);
    if (keys) gtk_widget_add_accelerator(item, "activate", keys, key, modifiers, GTK_ACCEL_VISIBLE);
}

GtkWidget* draw_entry(const std::shared_ptr<MenuEntry>& entry, GtkAccelGroup* keys) {
    if (entry->kind == Kind::separator) return gtk_separator_menu_item_new();
    GtkWidget* item = entry->kind == Kind::check ? gtk_check_menu_item_new() : gtk_menu_item_new();
    add_face(item, *entry, keys);
    gtk_widget_set_sensitive(item, entry->enabled);
    if (entry->kind == Kind::menu) {
        GtkWidget* lines = gtk_menu_new();
        draw_menu(*entry, GTK_MENU_SHELL(lines), keys);
        gtk_menu_item_set_submenu(GTK_MENU_ITEM(item), lines);
        return item;
    }
    if (entry->kind == Kind::check) gtk_check_menu_item_set_active(GTK_CHECK_MENU_ITEM(item), entry->checked);
    using Drawn = std::weak_ptr<MenuEntry>;
    g_signal_connect_data(item, "activate", G_CALLBACK(+[](GtkMenuItem*, Drawn* drawn) {
                              if (const auto chosen = drawn->lock()) choose(*chosen);
                          }),
                          new Drawn(entry),
                          [](gpointer drawn, GClosure*) { delete static_cast<Drawn*>(drawn); }, {});
    return item;
}

}

bool is_accelerator(const std::string& keys) {
    guint key = 0;
    GdkModifierType modifiers{};
    gtk_accelerator_parse(keys.c_str(), &key, &modifiers);
    return key != 0;
}

std::string desktop_word(const char* english) { return g_dpgettext2("gtk30", "Stock label", english); }

void draw_menu(const MenuEntry& menu, GtkMenuShell* lines, GtkAccelGroup* keys) {
    for (const auto& entry : menu.entries) gtk_menu_shell_append(lines, draw_entry(entry, keys));
    gtk_widget_show_all(GTK_WIDGET(lines));
}

Owned<GtkWidget> popup_menu(const MenuEntry& menu) {
    Owned<GtkWidget> lines(GTK_WIDGET(g_object_ref_sink(gtk_menu_new())));
    draw_menu(menu, GTK_MENU_SHELL(lines.get()), nullptr);
    return lines;
}

}
