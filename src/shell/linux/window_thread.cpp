#include "shell/window_thread.h"

#include "base/threads.h"

#include <glib.h>

namespace shell {

void on_window_thread(std::function<void()> work, std::chrono::milliseconds delay) {
    GSource* source =
        delay.count() > 0 ? g_timeout_source_new(static_cast<guint>(delay.count())) : g_idle_source_new();
    g_source_set_priority(source, G_PRIORITY_DEFAULT);  // as idle work it would wait for every repaint
    g_source_set_callback(
        source,
        [](gpointer data) -> gboolean {
            contain("window thread", *static_cast<std::function<void()>*>(data));
            return G_SOURCE_REMOVE;
        },
        new std::function<void()>(std::move(work)),
        [](gpointer data) { delete static_cast<std::function<void()>*>(data); });
    g_source_attach(source, nullptr);
    g_source_unref(source);
}

}
