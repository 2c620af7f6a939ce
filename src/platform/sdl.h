#pragma once
#include "base/result.h"

#include <cstdint>

// For this folder: the one place where SDL's parts (SDL_INIT_AUDIO, SDL_INIT_JOYSTICK) start and stop.
namespace platform {

// Does nothing when the part runs already.
[[nodiscard]] Result<> start_sdl(std::uint32_t part);
void stop_sdl(std::uint32_t part);

}
