#pragma once
#include "platform/sdl.h"

#include <SDL2/SDL.h>
#include <gtest/gtest.h>

// A controller that is plugged in for as long as it lives.
class VirtualController {
public:
    VirtualController(const char* name, Uint16 axes, Uint16 buttons = 0, Uint16 hats = 0) {
        EXPECT_TRUE(platform::start_sdl(SDL_INIT_JOYSTICK));
        const SDL_VirtualJoystickDesc description{.version = SDL_VIRTUAL_JOYSTICK_DESC_VERSION,
                                                  .naxes = axes,
                                                  .nbuttons = buttons,
                                                  .nhats = hats,
                                                  .name = name};
        SDL_LockJoysticks();
        joystick_ = SDL_JoystickOpen(SDL_JoystickAttachVirtualEx(&description));
        SDL_UnlockJoysticks();
    }
    ~VirtualController() {
        SDL_LockJoysticks();
        for (int index = 0; index < SDL_NumJoysticks(); ++index)
            if (SDL_JoystickGetDeviceInstanceID(index) == SDL_JoystickInstanceID(joystick_))
                SDL_JoystickDetachVirtual(index);
        SDL_JoystickClose(joystick_);
        SDL_UnlockJoysticks();
    }
    VirtualController(const VirtualController&) = delete;
    VirtualController& operator=(const VirtualController&) = delete;

    void set_button(int button, bool down) { SDL_JoystickSetVirtualButton(joystick_, button, down); }
    void set_hat(int hat, Uint8 position) { SDL_JoystickSetVirtualHat(joystick_, hat, position); }
    void set_axis(int axis, Sint16 value) { SDL_JoystickSetVirtualAxis(joystick_, axis, value); }

private:
    SDL_Joystick* joystick_;
};
