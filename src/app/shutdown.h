#pragma once
#include "app/state.h"

namespace app {

// The program ends at once, whatever its threads are doing. Their files are safe at any moment, and objects
// that were taken apart under running threads would turn a clean end into a crash.
[[noreturn]] void leave(int exit_code);

// The user closed the main window.
[[noreturn]] void close_program(AppState& state);
// A page, or the system.
[[noreturn]] void exit_on_request(AppState& state);
void restart_on_request(AppState& state);

}
