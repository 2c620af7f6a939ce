#include "shell/message_box.h"

#include <fmt/core.h>
#include <gtk/gtk.h>

namespace shell {

void show_error_box(const std::string& caption, const std::string& text) {
    if (!gtk_init_check(nullptr, nullptr)) return fmt::print(stderr, "{}\n\n{}\n", caption, text);
    GtkWidget* box = gtk_message_dialog_new(nullptr, GTK_DIALOG_MODAL, GTK_MESSAGE_ERROR, GTK_BUTTONS_OK,
                                            "%s", text.c_str());
    gtk_window_set_title(GTK_WINDOW(box), caption.c_str());
    gtk_dialog_run(GTK_DIALOG(box));
    gtk_widget_destroy(box);
}

}
