#pragma once
#include "base/result.h"

#include <cstdint>

// The one place where SDL's parts (SDL_INIT_AUDIO, SDL_INIT_JOYSTICK) start and stop.
namespace platform {

// Before the first thread starts. SDL looks for the session's bus once, and forks when there is none; a child
// that inherits another thread's lock hangs, and with it everybody who needs the bus, the windows included.
void prepare_sdl();

// Does nothing when the part runs already.
[[nodiscard]] Result<> start_sdl(std::uint32_t part);
void stop_sdl(std::uint32_t part);

}
