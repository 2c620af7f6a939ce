#include "app/shutdown.h"

#include "base/log.h"
#include "platform/restart.h"

#include <cstdio>
#include <cstdlib>

namespace app {

void leave(int exit_code) {
    flush_log();
    std::fflush(nullptr);
    std::_Exit(exit_code);
}

void close_program(AppState& state) {
    log_info("Main window closing - shutting down");
    state.shutdown_requested = true;
    log_info("Application closing - forcing process exit");
    leave(0);
}

void exit_on_request(AppState& state) {
    log_info("[SHUTDOWN] ExitRequested received - forcing clean process exit");
    state.shutdown_requested = true;
    leave(0);
}

void restart_on_request(AppState& state) {
    log_info("[SHUTDOWN] Restart requested");
    state.shutdown_requested = true;
    flush_log();
    const Error failure = platform::restart_program();
    state.shutdown_requested = false;
    log_error("[SHUTDOWN] Failed to restart: {}", failure.text);
}

}
