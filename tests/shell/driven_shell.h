#pragma once
#include "base/guarded.h"
#include "shell/shell.h"

#include <webkit2/webkit2.h>

#include <chrono>
#include <functional>
#include <string>

// Real windows with pages of a test's own, driven from the test. There is one shell in the whole process.
class DrivenShell {
public:
    static DrivenShell& the(const shell::AssetSet& pages) {
        static DrivenShell& only = *new DrivenShell(pages);
        return only;
    }

    std::function<void(shell::PageCall)> answer;  // to the pages' commands
    std::function<bool(std::string_view, std::string_view)> may_call;
    shell::Shell windows;

    // Runs the event loop until `done`. False: it never was.
    bool wait(const std::function<bool()>& done, std::chrono::seconds limit = std::chrono::seconds(20)) {
        const auto end = std::chrono::steady_clock::now() + limit;
        while (!done()) {
            if (std::chrono::steady_clock::now() > end) return false;
            g_main_context_iteration(nullptr, FALSE) || (g_usleep(500), true);
        }
        return true;
    }

    // What the body of an async function answers in this window's page, as JSON; "thrown: ..." when it
    // throws.
    std::string run(shell::Window& window, const std::string& script) {
        std::string answer;
        webkit_web_view_call_async_javascript_function(
            window.view(), script.c_str(), -1, nullptr, nullptr, nullptr, nullptr,
            [](GObject* view, GAsyncResult* result, gpointer to) {
                GError* error = nullptr;
                JSCValue* value = webkit_web_view_call_async_javascript_function_finish(WEBKIT_WEB_VIEW(view),
                                                                                        result, &error);
                char* text = value ? jsc_value_to_json(value, 0) : nullptr;
                *static_cast<std::string*>(to) = error  ? std::string("thrown: ") + error->message
                                                 : text ? text
                                                        : "undefined";
                g_free(text);
                if (value) g_object_unref(value);
                if (error) g_error_free(error);
            },
            &answer);
        wait([&] { return !answer.empty(); });
        return answer;
    }

    shell::Window& open(shell::WindowSettings settings) {
        if (settings.size == shell::Size{}) settings.size = {300, 200};
        shell::Window& window = windows.open(std::move(settings));
        wait([&] { return !webkit_web_view_is_loading(window.view()); });
        return window;
    }

    void close(std::string label) {  // by value: it may be the window's own
        windows.close(label);
        wait([&] { return !windows.find(label); });
    }

private:
    explicit DrivenShell(const shell::AssetSet& pages) {
        const auto started =
            windows.start({.name = "Test",
                           .version = "1.0",
                           .identifier = "test.shell",
                           .pages = &pages,
                           .page_policy = "default-src 'self'; script-src 'self' 'unsafe-inline'",
                           .icon_png = "",
                           .call = [this](shell::PageCall call) { answer(std::move(call)); },
                           .may_call =
                               [this](std::string_view operation, std::string_view window) {
                                   return !may_call || may_call(operation, window);
                               }});
        if (!started) throw std::runtime_error(started.error().text);
    }
};
