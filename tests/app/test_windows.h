/*
 * Starts one real shell on first use, shares it across the process and turns its loop for a set
 * time.
 */
#pragma once
#include "shell/shell.h"

#include <stdexcept>

namespace app {

// Real windows without pages. A process has one shell.
inline shell::Shell& test_windows() {
    static const shell::AssetSet no_pages;
    static shell::Shell& windows = *[] {
        auto* started = new shell::Shell;
        if (!started->start({.name = "Test", .identifier = "test.app", .pages = &no_pages}))
            throw std::runtime_error("there is no screen");
        return started;
    }();
    return windows;
}

inline void turn_the_loop_for(shell::Shell& windows, std::chrono::milliseconds time) {
    // Posted first, because run keeps this thread until the stop arrives.
    windows.post_later(time, [&] { windows.stop(); });
    windows.run();
}

}
