/*
 * Carries a start from the first check to the event loop, and a failed one to an error box. run
 * claims the single instance, makes the folders and calls live, which opens the log and the
 * windows. The main window's page loads while a second thread starts the subsystems; calls from
 * the page wait in PageCalls until that thread has finished and the commands exist. After that the
 * event loop runs again until leave ends the process, so a return from live means an error.
 */
#include "app/startup.h"

#include "app/app_context.h"
#include "app/crash_reports.h"
#include "app/edition.h"
#include "app/logging.h"
#include "app/permissions.h"
#include "app/shutdown.h"
#include "app/source_of_updates.h"
#include "app/start_subsystems.h"
#include "base/log.h"
#include "coaching/coaching_warning.h"
#include "commands/all.h"
#include "commands/run.h"
#include "database/sqlite/error.h"
#include "platform/punctual.h"
#include "platform/sdl.h"
#include "shell/message_box.h"

namespace packed {
extern const shell::AssetSet pages;
}

namespace app {
namespace {

using namespace std::chrono_literals;

// Exit codes of the process: 1 when its folders cannot be made, 101 for the other failures in run.
constexpr int without_folders = 1, unexpected_end = 101;
constexpr int already_reported = -1;  // the code of an error that was thrown

// What the page asks while the services still start waits for them. Belongs to the window thread.
class PageCalls {
public:
    void run(shell::PageCall call) {
        commands_ ? commands_->run(std::move(call)) : waiting_.push_back(std::move(call));
    }
    void answer_with(commands::Runner& commands) {
        // Set before the replay, and the queue is emptied first: a call that arrives during the
        // replay goes straight to the runner and cannot change the vector being walked.
        commands_ = &commands;
        for (shell::PageCall& call : std::exchange(waiting_, {})) commands.run(std::move(call));
    }
    [[nodiscard]] bool are_answered() const { return commands_ != nullptr; }

private:
    commands::Runner* commands_ = nullptr;
    std::vector<shell::PageCall> waiting_;
};

// Links come first: for a later start of the other edition that brings links, their event is sent
// and the toast about the edition is not.
void come_forward(AppState& state, names::Edition wanted, const std::vector<std::string>& links) {
    if (!links.empty())
        state.windows.emit({"links-opened"}, to_json(links));
    else if (wanted != state.edition)
        coaching::coaching_warning.emit(state.emit, {.message_key = "toast.one_edition"});
    if (shell::Window* window = state.windows.find("main")) {
        window->bring_to_front();
        log_info("Second instance blocked - focusing existing window");
    }
}

// It stays hidden until its page has the settings.
void open_main_window(const AppContext& context, AppState& state) {
    log_info("[STARTUP] Creating the window");
    shell::WindowSettings main_window = context.main_window;
    main_window.shown = [&state] { state.progress.reached("Main window shown"); };
    main_window.closing = [&state] { close_program(state); };
    state.windows.open(main_window);
}

void start_what_needs_windows(AppState& state) {
    log_info("[STARTUP] The main window exists, starting what needs it");
    log_info("[STARTUP] App handle available for event emission");
    hear_second_starts(
        [&state](names::Edition wanted, std::vector<std::string> links, std::function<void()> answer) {
            // The listener calls from its own thread, so the work is moved to the window thread.
            // The answer follows come_forward there, since it tells the later start that the
            // window has come forward.
            state.windows.post([&state, wanted, links = std::move(links), answer = std::move(answer)] {
                come_forward(state, wanted, links);
                answer();
            });
        });
    for (const auto& start : state.with_windows) start();
    log_info("[STARTUP] Setup complete");
}

shell::ShellSettings shell_settings(const AppContext& context, AppState& state, PageCalls& calls,
                                    Arguments arguments) {
    // Skips the program's own path, so `arguments` must hold at least that one entry.
    const std::vector<std::string_view> words(arguments.begin() + 1, arguments.end());
    return {.name = std::string(product_name),
            .version = std::string(product_version),
            .identifier = std::string(identifier),
            .pages = context.pages,
            .page_policy = context.page_policy,
            .icon_png = context.icon_png,
            .opened_links = links_among(words),
            .updates = source_of_updates(),
            .call = [&calls](shell::PageCall call) { calls.run(std::move(call)); },
            .may_call = may_call,
            .exit =
                [&state, &calls] {
                    // leave does not return, so an exit during the start never reaches
                    // exit_on_request and the work it does before the end.
                    if (!calls.are_answered()) leave(0);  // what an exit has to finish is not there yet
                    exit_on_request(state);
                },
            .restart = [&state] { restart_on_request(state); }};
}

Result<commands::Runner*> start_commands(AppState& state) {
    commands::Commands all = commands::all_commands();
    // Has to come after the subsystems, as the commands are checked against state.modules, and
    // before `all` is moved into the runner.
    TRY(all.check_needs(state.modules));
    const auto post = [&state](std::function<void()> work) { state.windows.post(std::move(work)); };
    return &state.start<commands::Runner>(std::move(all), state.modules, post, state.clock);
}

// The services start on a thread of their own: the web view's process and its page take longer.
Result<commands::Runner*> start_services_and_page(const AppContext& context, AppState& state) {
    Result<commands::Runner*> commands = nullptr;
    open_main_window(context, state);  // first: what the services do would slow down the start of its process
    const std::jthread services = start_thread("services", [&](const std::stop_token&) {
        // An exception that left the thread would end the process. contain turns it into a text,
        // and the special code below keeps run from filing a report of its own.
        const auto thrown = contain("main", [&] {
            commands = start_subsystems(state).and_then([&] { return start_commands(state); });
        });
        if (thrown) commands = fail_with(already_reported, *thrown);
        // Comes after `commands` is set, on success and on failure alike: stop ends the run below,
        // and the window thread then reads the result.
        state.windows.post([&state] { state.windows.stop(); });
    });
    state.windows.run();
    return commands;
}

void log_hand_over(const Progress& progress) {
    const std::string line(43, '=');
    log_info("[STARTUP] {}", line);
    progress.reached("Services started");
    log_info("[STARTUP] {}", line);
}

// Answers only when something is missing without which the program cannot go on.
Result<> live(const AppContext& context, names::Edition edition, const AppFolders& folders,
              Arguments arguments, CrashReports& reports) {
    // Milestones count from here, hence before SDL and the log.
    const Progress progress;
    platform::prepare_sdl();
    const LogFiles logs = TRY(start_logging(folders, edition));
    // Never taken apart: its threads run until the process ends.
    AppState& state =
        *new AppState{.edition = edition, .folders = folders, .logs = logs, .progress = progress};
    PageCalls& calls = state.start<PageCalls>();
    TRY(state.windows.start(shell_settings(context, state, calls, arguments)));
    commands::Runner* commands = TRY(start_services_and_page(context, state));
    log_hand_over(progress);
    start_what_needs_windows(state);
    // The waiting calls are answered on this thread, after the work in with_windows has been
    // started.
    calls.answer_with(*commands);
    reports.start_took(progress.wall_start(), state.clock.wall_now());
    progress.reached("Startup transaction finished, entering main event loop");
    // The second run of the loop; the first was stopped when the services were done. Closing and
    // exiting go through leave, so coming back here is a failure.
    state.windows.run();
    return fail("The event loop of the windows ended");
}

}

int run(Arguments arguments) {
    const names::Edition edition = edition_from_environment();
    // No log exists yet at this point, so the failure goes to standard error.
    const auto context = build_app_context(packed::pages, edition);
    if (!context) {
        fmt::print(stderr, "{} cannot start: {}\n", product_name, context.error().text);
        return unexpected_end;
    }
    // Comes before the folders, the reports and the log, so a second start that ends here has set
    // up none of them.
    if (!claim_single_instance(arguments)) return 0;
    platform::be_punctual();
    CrashReports reports(chosen_report_service());
    const auto folders = create_app_folders(edition);
    if (!folders) {
        fmt::print(stderr, "{}\n", folders.error().text);
        shell::show_error_box(fmt::format("{} cannot start", product_name), folders.error().text);
        return without_folders;
    }

    std::string reason;
    const auto thrown = contain("main", [&] {
        // live returns nothing but errors, so error() can be read unchecked. If it throws instead,
        // `reason` stays empty and the box below shows the text from contain.
        const Error ended = live(*context, edition, *folders, arguments, reports).error();
        reason = ended.text;
        fmt::print(stderr, "{}\n", reason);
        log_error("{}", reason);
        // A full disk is no fault
        if (ended.code != database::code::full && ended.code != already_reported)
            file_report({.message = reason});
    });
    shell::show_error_box(fmt::format("{} cannot start", product_name), thrown.value_or(reason));
    // The reports get their time here, because leave ends the process without waiting for any
    // thread.
    reports.finish(2s);
    leave(unexpected_end);
}

}
