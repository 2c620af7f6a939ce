// Pedals for the real program, which gets this library through LD_PRELOAD: a kernel device would need rights
// that tests do not have. The file that STAND_IN_PEDALS names holds where the three axes stand, -32768 to
// 32767. While it is empty or missing, they are unplugged.
#include <SDL2/SDL.h>
#include <dlfcn.h>

#include <array>
#include <cstdlib>
#include <fstream>
#include <utility>

namespace {

SDL_Joystick* pedals = nullptr;
int position = 0;

[[gnu::constructor]] void spare_the_web_processes() { unsetenv("LD_PRELOAD"); }

void follow_file() {
    std::array<Sint16, 3> axes{};
    const bool plugged_in =
        !(std::ifstream(std::getenv("STAND_IN_PEDALS")) >> axes[0] >> axes[1] >> axes[2]).fail();
    if (plugged_in && !pedals) {
        const SDL_VirtualJoystickDesc description{
            .version = SDL_VIRTUAL_JOYSTICK_DESC_VERSION, .naxes = axes.size(), .name = "Pedals"};
        position = SDL_JoystickAttachVirtualEx(&description);
        pedals = SDL_JoystickOpen(position);
    } else if (!plugged_in && pedals) {
        SDL_JoystickDetachVirtual(position);
        SDL_JoystickClose(std::exchange(pedals, nullptr));
    }
    for (int axis = 0; const Sint16 value : axes)
        if (pedals) SDL_JoystickSetVirtualAxis(pedals, axis++, value);
}

}

extern "C" void SDL_JoystickUpdate() {
    follow_file();
    reinterpret_cast<void (*)()>(dlsym(RTLD_NEXT, "SDL_JoystickUpdate"))();
}
