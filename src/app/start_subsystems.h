#pragma once
#include "app/state.h"

namespace app {

// Everything that runs behind the windows. An error means that the program cannot go on; its text is for the
// user.
[[nodiscard]] Result<> start_subsystems(AppState& state);

}
