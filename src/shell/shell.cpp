#include "shell/shell.h"

#include "base/log.h"
#include "base/record/json.h"
#include "base/text.h"
#include "base/threads.h"
#include "shell/gobject.h"
#include "shell/operations/operations.h"
#include "shell/ui_scheme.h"
#include "shell/window_thread.h"

#include <glib-unix.h>
#include <gtk/gtk.h>
#include <webkit2/webkit2.h>

#include <algorithm>
#include <csignal>
#include <cstdlib>
#include <filesystem>

namespace shell {
namespace {

Owned<WebKitSettings> page_settings(WebKitHardwareAccelerationPolicy acceleration) {
    return Owned<WebKitSettings>(webkit_settings_new_with_settings(
        "enable-developer-extras", FALSE, "hardware-acceleration-policy", acceleration, nullptr));
}

// One that can draw: a mere frame buffer has no render node.
bool has_graphics_card() {
    std::error_code none;
    for (const auto& device : std::filesystem::directory_iterator("/dev/dri", none))
        if (device.path().filename().string().starts_with("renderD")) return true;
    return std::filesystem::exists("/dev/nvidiactl", none);
}

// What GTK has to say about itself interests nobody until something breaks.
GLogWriterOutput log_only_errors(GLogLevelFlags level, const GLogField* fields, gsize count, gpointer) {
    if (level & (G_LOG_LEVEL_ERROR | G_LOG_LEVEL_CRITICAL)) {
        std::string_view target = "gtk", message;
        for (const GLogField& field : std::span(fields, count)) {
            const auto* text = static_cast<const char*>(field.value);
            if (std::string_view(field.key) == "MESSAGE") message = text;
            if (std::string_view(field.key) == "GLIB_DOMAIN") target = text;
        }
        write_log(LogLevel::error, target, message);
    }
    return G_LOG_WRITER_HANDLED;
}

Result<> start_gtk(const ShellSettings& settings) {
    gdk_set_allowed_backends("x11,*");  // only there can a program place its windows, overlays above all
    g_set_prgname(settings.identifier.c_str());
    g_set_application_name(settings.name.c_str());
    g_log_set_writer_func(log_only_errors, nullptr, nullptr);
    gdk_set_program_class(settings.identifier.c_str());
    if (!gtk_init_check(nullptr, nullptr)) return fail("There is no screen to show windows on");
    return {};
}

void use_icon(const std::string& png) {
    const Owned<GdkPixbufLoader> loader(gdk_pixbuf_loader_new());
    GError* error = nullptr;
    if (gdk_pixbuf_loader_write(loader.get(), reinterpret_cast<const guchar*>(png.data()), png.size(), &error)
        && gdk_pixbuf_loader_close(loader.get(), &error))
        return gtk_window_set_default_icon(gdk_pixbuf_loader_get_pixbuf(loader.get()));
    log_info("[STARTUP] Failed to load window icon: {}", error->message);
    g_error_free(error);
}

void answer(const PageReply& reply, const Result<std::string>& result) {
    result ? reply.succeed(*result) : reply.refuse(json_quoted(result.error().text));
}

// A log-out or an interrupt is a wish to end like any other.
void end_on_signals(ShellSettings& settings) {
    for (const int signal : {SIGTERM, SIGINT, SIGHUP})
        g_unix_signal_add(
            signal,
            [](gpointer told) -> gboolean {
                static_cast<ShellSettings*>(told)->exit();
                return G_SOURCE_CONTINUE;
            },
            &settings);
}

}

std::string web_view_version() {
    return fmt::format("{}.{}.{}", webkit_get_major_version(), webkit_get_minor_version(),
                       webkit_get_micro_version());
}

struct Shell::Engine {
    explicit Engine(const UpdateSource& updates) : updater(updates) {}

    Owned<WebKitWebContext> context{webkit_web_context_new()};
    // The main window draws with the graphics card. Without one, OpenGL in software would cost more than
    // twice as much as drawing plainly.
    Owned<WebKitSettings> framed =
        page_settings(has_graphics_card() ? WEBKIT_HARDWARE_ACCELERATION_POLICY_ALWAYS
                                          : WEBKIT_HARDWARE_ACCELERATION_POLICY_NEVER);
    // Overlays leave it to the game.
    Owned<WebKitSettings> overlay = page_settings(WEBKIT_HARDWARE_ACCELERATION_POLICY_NEVER);
    // Whoever starts the program with an inspector's address wants to drive its pages.
    bool driven_by_test = std::getenv("WEBKIT_INSPECTOR_SERVER") != nullptr;

    Updater updater;
    BlockingPool update_steps{1};
};

Shell::Shell() = default;
Shell::~Shell() = default;

Result<> Shell::start(ShellSettings settings) {
    settings_ = std::move(settings);
    TRY(start_gtk(settings_));
    use_icon(settings_.icon_png);
    engine_ = std::make_unique<Engine>(settings_.updates);
    serve_pages(engine_->context.get(), *settings_.pages, settings_.page_policy);
    if (engine_->driven_by_test) let_tests_drive();
    if (settings_.exit) end_on_signals(settings_);
    return {};
}

void Shell::let_tests_drive() {
    webkit_web_context_set_automation_allowed(engine_->context.get(), TRUE);
    on_signal(
        engine_->context.get(), "automation-started",
        +[](WebKitWebContext*, WebKitAutomationSession* session, gpointer self) {
            WebKitApplicationInfo* info = webkit_application_info_new();
            webkit_application_info_set_name(info, static_cast<Shell*>(self)->settings_.name.c_str());
            webkit_automation_session_set_application_info(session, info);
            webkit_application_info_unref(info);
            on_signal(
                session, "create-web-view",
                +[](WebKitAutomationSession*, gpointer shell) {
                    return static_cast<Shell*>(shell)->windows_.begin()->second->view();
                },
                self);
        },
        this);
}

void Shell::post(std::function<void()> work) { on_window_thread(std::move(work)); }
void Shell::post_later(std::chrono::milliseconds delay, std::function<void()> work) {
    on_window_thread(std::move(work), delay);
}

void Shell::emit(EventName event, std::string_view json, std::string_view only_to) {
    auto made = std::make_shared<const Event>(
        Event{.name = std::string(event.text),
              .json = fmt::format("[{},{}]", json_quoted(event.text), repair_utf8(json)),
              .newest_only = event.newest_only});
    if (!event.newest_only)
        return post([this, made, only_to = std::string(only_to)] { send(made, only_to); });
    // While the window thread is busy, pictures of now replace each other instead of piling up.
    const std::pair place(made->name, std::string(only_to));
    if (!newest_.lock()->insert_or_assign(place, std::move(made)).second) return;
    post([this, place] {
        const auto newest = newest_.lock()->extract(place);
        send(newest.mapped(), place.second);
    });
}

void Shell::send(const std::shared_ptr<const Event>& event, std::string_view only_to) {
    for (const auto& [label, window] : windows_)
        if (only_to.empty() || only_to == label) window->page().send(event);
}

Emit Shell::emitter() {
    return [this](EventName event, const std::string& json) { emit(event, json); };
}

void Shell::run() { gtk_main(); }
void Shell::stop() { gtk_main_quit(); }

Window& Shell::open(WindowSettings settings) {
    if (!settings.closing) settings.closing = [this, label = settings.label] { close(label); };
    const bool overlay = settings.kind == WindowSettings::Kind::overlay;
    PageHost host{.context = engine_->context.get(),
                  .settings = overlay ? engine_->overlay.get() : engine_->framed.get(),
                  .driven_by_test = engine_->driven_by_test};
    if (overlay)  // all overlays share one process: a third of the memory, and events arrive in time
        for (const auto& [label, window] : windows_)
            if (webkit_web_view_get_settings(window->view()) == host.settings)
                host.neighbour = window->view();
    auto window = std::make_unique<Window>(
        settings, host, [this](Window& from, PageMessage message) { hear(from, std::move(message)); });
    return *(windows_[settings.label] = std::move(window));
}

void Shell::close(std::string_view label) {
    post([this, label = std::string(label)] { windows_.erase(label); });
}

void Shell::close_now(std::string_view label) { windows_.erase(std::string(label)); }

Window* Shell::find(std::string_view label) {
    const auto found = windows_.find(label);
    return found == windows_.end() ? nullptr : found->second.get();
}

std::vector<Window*> Shell::windows() {
    std::vector<Window*> all;
    for (const auto& [label, window] : windows_) all.push_back(window.get());
    return all;
}

void Shell::hear(Window& window, PageMessage message) {
    const PageReply reply = std::move(message.reply);
    if (message.kind == PageMessage::Kind::command)
        return settings_.call(
            {.window = window.label(),
             .command = std::move(message.name),
             .arguments = std::move(message.arguments),
             .succeed = [reply](const std::string& json) { reply.succeed(repair_utf8(json)); },
             .refuse = [reply](const std::string& json) { reply.refuse(repair_utf8(json)); }});

    const bool waits_for_events = message.name == "events.next";
    const std::string_view granted = waits_for_events ? "events.listen" : std::string_view(message.name);
    if (!settings_.may_call(granted, window.label()))
        return reply.refuse(json_quoted(fmt::format("{} is not allowed in this window", message.name)));
    if (waits_for_events) return window.page().answer_with_events(reply);
    const auto update = std::ranges::find(update_operations(), message.name, &UpdateOperation::name);
    if (update != update_operations().end()) {
        engine_->update_steps.run(update->name, [reply, update, &updater = engine_->updater] {
            answer(reply, update->run(updater));
        });
        return;
    }
    const Operation* operation = find_operation(message.name);
    if (!operation) return reply.refuse(json_quoted(fmt::format("{} does not exist", message.name)));
    const auto thrown = contain(operation->name, [&] {
        answer(reply, operation->run({.shell = *this, .window = window, .arguments = message.arguments}));
    });
    if (thrown) reply.refuse(json_quoted(*thrown));
}

}
