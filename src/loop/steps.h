#pragma once
#include "telemetry/frame_tick.h"

#include <functional>
#include <vector>

namespace loop {

// What the loop calls on its way, in the order in which it does. Each is a function of the room that does the
// work; one that is missing is left out. None may wait.
struct Steps {
    using Step = std::function<void(const telemetry::FrameTick&)>;

    std::vector<Step> each_frame;  // as soon as it was read: haptics, stream
    Step focus;                    // five times a second
    Step setup;                    // the car's setup, in the garage and on track
    Step overlays;                 // the feeds of the overlay windows
    Step setup_evidence;           // what the driving says about the setup
    Step driving;                  // laps, corners, analyses and their lines
    Step frozen;                   // in place of the driving step while data stands still
    std::function<void(const telemetry::MenuContext&)>
        in_menus;  // the game names the car and track of the next session
};

enum class SessionBreak : std::uint8_t { new_session, disconnected };

// What must close or begin again with a session.
struct SessionHooks {
    // Stores what the session achieved. False: something was busy, try again on the next tick.
    std::function<bool()> finish_session;
    // Brings all that belongs to a session back to its start. False: as above.
    std::function<bool(SessionBreak)> reset;
    // Every tick: stops writing to sessions that were deleted, and shares ids that could not be shared
    // before.
    std::function<void()> keep_ids;
    // The game went back to its menus before it closed: what the next session needs is prepared anew.
    std::function<void()> left_through_menus;
};

// The overlay windows, as far as the loop speaks with them. Only queues; nothing here waits for a window.
struct OverlayWindows {
    std::function<void()> hide_all = [] {};
    std::function<void()> restore = [] {};
    std::function<void(bool ready)> layout_ready = [](bool) {};
    std::function<void(std::string key)> show_layout = [](const std::string&) {
    };  // and then says that it is ready
    std::function<void()> end_positioning = [] {};
};

}
