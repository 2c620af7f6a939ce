#include "shell/driven_page.h"

#include "shell/linux/window.h"

#include <webkit2/webkit2.h>

#include <memory>

namespace {

WebKitWebView* view(shell::Window& window) { return static_cast<shell::LinuxWindow&>(window).view(); }

using Answer = std::function<void(std::string)>;

void read_answer(GObject* view, GAsyncResult* result, gpointer to) {
    const std::unique_ptr<Answer> answer(static_cast<Answer*>(to));
    GError* error = nullptr;
    JSCValue* value =
        webkit_web_view_call_async_javascript_function_finish(WEBKIT_WEB_VIEW(view), result, &error);
    char* text = value ? jsc_value_to_json(value, 0) : nullptr;
    (*answer)(error ? std::string("thrown: ") + error->message : text ? text : "undefined");
    g_free(text);
    if (value) g_object_unref(value);
    if (error) g_error_free(error);
}

}

void turn_event_loop() { g_main_context_iteration(nullptr, FALSE) || (g_usleep(500), true); }

void run_in_page(shell::Window& window, const std::string& script, Answer answer) {
    webkit_web_view_call_async_javascript_function(view(window), script.c_str(), -1, nullptr, nullptr,
                                                   nullptr, nullptr, read_answer,
                                                   new Answer(std::move(answer)));
}

void reload_page(shell::Window& window) { webkit_web_view_reload(view(window)); }
void end_page_process(shell::Window& window) { webkit_web_view_terminate_web_process(view(window)); }
