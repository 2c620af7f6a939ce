#include "platform/open.h"

#include <gio/gio.h>

#include <memory>

namespace platform {
namespace {

Result<> outcome(bool done, GError* error) {
    if (done) return {};
    const std::unique_ptr<GError, decltype(&g_error_free)> owned(error, g_error_free);
    return fail("{}", error ? error->message : "unknown error");
}

}

Result<> open_url(const std::string& url) {
    GError* error = nullptr;
    return outcome(g_app_info_launch_default_for_uri(url.c_str(), nullptr, &error) != FALSE, error);
}

Result<> show_in_folder(const std::string& path) {
    GError* error = nullptr;
    const std::unique_ptr<char, decltype(&g_free)> url(g_filename_to_uri(path.c_str(), nullptr, &error),
                                                       g_free);
    if (!url) return outcome(false, error);
    GDBusConnection* desktop = g_bus_get_sync(G_BUS_TYPE_SESSION, nullptr, &error);
    if (!desktop) return outcome(false, error);
    const char* items[] = {url.get(), nullptr};
    GVariant* answer = g_dbus_connection_call_sync(
        desktop, "org.freedesktop.FileManager1", "/org/freedesktop/FileManager1",
        "org.freedesktop.FileManager1", "ShowItems", g_variant_new("(^ass)", items, ""), nullptr,
        G_DBUS_CALL_FLAGS_NONE, 2000, nullptr, &error);
    if (answer) g_variant_unref(answer);
    g_object_unref(desktop);
    return outcome(answer != nullptr, error);
}

}
