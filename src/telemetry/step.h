#pragma once
#include "base/clock.h"

#include <cstdint>
#include <functional>

namespace telemetry {

struct FrameTick;
struct MenuContext;

enum class SessionBreak : std::uint8_t { new_session, disconnected };

// The life cycle of everything that the loop drives. Each room makes its own, and fills in only what it
// needs. All of it is called on the loop's thread and may not wait. What a function throws ends that call
// alone.
struct Step {
    std::function<void(Instant)> tick;            // with or without a game
    std::function<void()> flush;                  // once a second: what has piled up goes to the disk
    std::function<void(Instant)> connected;       // the loop has a new reader
    std::function<void(const FrameTick&)> frame;  // at the step's place in the tick
    std::function<void(const FrameTick&)>
        frozen;  // for a step that gets no frame while the data stands still

    // The first frame that is neither driven nor paused.
    std::function<void(const FrameTick&)> left_session;
    // The game sends no frames, but names the car and track of the next session.
    std::function<void(const MenuContext&)> in_menus;
    // Stores what the session achieved. False: something was busy; this step alone is asked again next tick.
    std::function<bool()> finish_session;
    // After that, when the game went back to its menus: what the next session needs is prepared anew.
    std::function<void()> left_through_menus;
    // Brings all that belongs to a session back to its start. False: as for finish_session.
    std::function<bool(SessionBreak)> reset;
};

}
