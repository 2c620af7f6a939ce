#pragma once
#include "app/state.h"

namespace app {

// The queue of lines, and the list that the driver can read of them.
void start_coaching_queue(AppState& state);
// The heartbeat. Last of all: from here on everything gets frames.
void start_loop(AppState& state);

}
