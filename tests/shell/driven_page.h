#pragma once
#include "shell/window.h"

#include <functional>
#include <string>

// How a test drives the web view of the system that it runs on.

void turn_event_loop();  // one round; it may wait for half a millisecond
// Answers what the body of an async function returns in the window's page, as JSON; "thrown: ..." when it
// throws.
void run_in_page(shell::Window& window, const std::string& script, std::function<void(std::string)> answer);
void reload_page(shell::Window& window);
void end_page_process(shell::Window& window);
