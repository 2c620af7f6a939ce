#pragma once
#include "base/result.h"

namespace platform {

// The calling thread, and those that it starts, get only what the game leaves. An ordinary user cannot undo
// this: it is for a thread that ends with its work.
[[nodiscard]] Result<> lower_this_thread_to_idle();

}
