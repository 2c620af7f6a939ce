#pragma once
#include <glib-object.h>

#include <memory>

namespace shell {

struct Unref {
    void operator()(gpointer object) const { g_object_unref(object); }
};
template <class T>
using Owned = std::unique_ptr<T, Unref>;

struct Free {
    void operator()(gpointer memory) const { g_free(memory); }
};
using OwnedText = std::unique_ptr<char, Free>;

// on_signal(window, "delete-event", +[](GtkWidget*, GdkEvent*, gpointer self) -> gboolean { ... }, this);
template <class Handler>
void on_signal(gpointer object, const char* signal, Handler* handler, gpointer data) {
    g_signal_connect_data(object, signal, reinterpret_cast<GCallback>(handler), data, nullptr, {});
}

}
