#include "app/startup.h"

#include "app/app_context.h"
#include "app/build_settings.h"
#include "app/crash_reports.h"
#include "app/edition.h"
#include "app/logging.h"
#include "app/permissions.h"
#include "app/shutdown.h"
#include "app/start_subsystems.h"
#include "base/log.h"
#include "commands/all.h"
#include "commands/run.h"
#include "database/sqlite/error.h"
#include "platform/folders.h"
#include "platform/sdl.h"
#include "shell/message_box.h"

namespace packed {
extern const shell::AssetSet pages;
}

namespace app {
namespace {

using namespace std::chrono_literals;

constexpr int without_folders = 1, unexpected_end = 101;

void come_forward(AppState& state, const std::vector<std::string>& links) {
    if (!links.empty()) state.windows.emit({"links-opened"}, to_json(links));
    if (shell::Window* window = state.windows.find("main")) {
        window->bring_to_front();
        log_info("Second instance blocked - focusing existing window");
    }
}

// What needs the windows, once they can be made.
void set_up_windows(const AppContext& context, AppState& state) {
    shell::WindowSettings main_window = context.main_window;
    main_window.shown = [&state] { state.progress.reached("Main window shown"); };
    main_window.closing = [&state] { close_program(state); };
    state.windows.open(main_window);
    log_info("[STARTUP] The main window exists, starting what needs it");
    log_info("[STARTUP] App handle available for event emission");
    hear_second_starts([&state](std::vector<std::string> links) {
        state.windows.post([&state, links = std::move(links)] { come_forward(state, links); });
    });
    for (const auto& start : state.with_windows) start();
    log_info("[STARTUP] Setup complete");
}

shell::ShellSettings shell_settings(const AppContext& context, AppState& state, commands::Runner& commands,
                                    Arguments arguments) {
    const std::vector<std::string_view> words(arguments.begin() + 1, arguments.end());
    return {.name = std::string(product_name),
            .version = std::string(product_version),
            .identifier = std::string(identifier),
            .pages = context.pages,
            .page_policy = context.page_policy,
            .icon_png = context.icon_png,
            .opened_links = links_among(words),
            .updates = {.manifest = std::string(build_settings::update_manifest),
                        .public_key = std::string(build_settings::update_key),
                        .package = std::string(release_name.substr(0, release_name.find('@'))),
                        .version = std::string(product_version),
                        .folder = platform::program_file().parent_path()},
            .call = [&commands](shell::PageCall call) { commands.run(std::move(call)); },
            .may_call = may_call,
            .exit = [&state] { exit_on_request(state); },
            .restart = [&state] { restart_on_request(state); }};
}

Result<commands::Runner*> start_commands(AppState& state) {
    commands::Commands all = commands::all_commands();
    TRY(all.check_needs(state.modules));
    const auto post = [&state](std::function<void()> work) { state.windows.post(std::move(work)); };
    return &state.start<commands::Runner>(std::move(all), state.modules, post, state.clock);
}

void log_hand_over(const Progress& progress) {
    const std::string line(43, '=');
    log_info("[STARTUP] {}", line);
    progress.reached("Services started");
    log_info("[STARTUP] Creating the window");
    log_info("[STARTUP] {}", line);
}

// Answers only when something is missing without which the program cannot go on.
Result<> live(const AppContext& context, names::Edition edition, const AppFolders& folders,
              Arguments arguments, CrashReports& reports) {
    const Progress progress;
    platform::prepare_sdl();
    const LogFiles logs = TRY(start_logging(folders, edition));
    // Never taken apart: its threads run until the process ends.
    AppState& state =
        *new AppState{.edition = edition, .folders = folders, .logs = logs, .progress = progress};
    TRY(start_subsystems(state));
    commands::Runner* commands = TRY(start_commands(state));
    log_hand_over(progress);
    TRY(state.windows.start(shell_settings(context, state, *commands, arguments)));
    set_up_windows(context, state);
    reports.start_took(progress.wall_start(), state.clock.wall_now());
    progress.reached("Startup transaction finished, entering main event loop");
    state.windows.run();
    return fail("The event loop of the windows ended");
}

}

int run(Arguments arguments) {
    const auto context = build_app_context(packed::pages);
    if (!context) {
        fmt::print(stderr, "{} cannot start: {}\n", product_name, context.error().text);
        return unexpected_end;
    }
    if (!claim_single_instance(arguments)) return 0;
    CrashReports reports(chosen_report_service());
    const names::Edition edition = edition_from_environment();
    const auto folders = create_app_folders(edition);
    if (!folders) {
        fmt::print(stderr, "{}\n", folders.error().text);
        return without_folders;
    }

    std::string reason;
    const auto thrown = contain("main", [&] {
        const Error ended = live(*context, edition, *folders, arguments, reports).error();
        reason = ended.text;
        fmt::print(stderr, "{}\n", reason);
        log_error("{}", reason);
        if (ended.code != database::code::full) file_report({.message = reason});  // a full disk is no fault
    });
    shell::show_error_box(fmt::format("{} cannot start", product_name), thrown.value_or(reason));
    reports.finish(2s);
    leave(unexpected_end);
}

}
