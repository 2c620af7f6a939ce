#include "app/shutdown.h"

#include "base/log.h"
#include "platform/end_process.h"
#include "platform/restart.h"

#include <ranges>

namespace app {

// What was started last ends first, as the others still take what it has to store.
static void prepare_exit(AppState& state) {
    for (const auto& work : state.before_exit | std::views::reverse) contain("shutdown", work);
}

void leave(int exit_code) {
    flush_log();  // and no fflush: it would wait for a standard output that nobody reads
    platform::end_process(exit_code);
}

void close_program(AppState& state) {
    log_info("Main window closing - shutting down");
    prepare_exit(state);
    log_info("Application closing - forcing process exit");
    leave(0);
}

void exit_on_request(AppState& state) {
    log_info("[SHUTDOWN] ExitRequested received - forcing clean process exit");
    prepare_exit(state);
    leave(0);
}

void restart_on_request(AppState& state) {
    log_info("[SHUTDOWN] Restart requested");
    prepare_exit(state);
    flush_log();
    const Error failure = platform::restart_program();
    log_error("[SHUTDOWN] Failed to restart: {}", failure.text);
    for (const auto& work : state.after_failed_restart) contain("shutdown", work);
}

}
