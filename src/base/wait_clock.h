#pragma once
#include <chrono>

// For waits with a limit. The wall clock can be put right by hours while somebody waits. The thread sanitizer
// does not see what waits by another one.
#ifdef __SANITIZE_THREAD__
using WaitClock = std::chrono::system_clock;
#else
using WaitClock = std::chrono::steady_clock;
#endif
