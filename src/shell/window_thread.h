#pragma once
#include <chrono>
#include <functional>

namespace shell {

// Windows belong to the thread that runs their event loop. Whoever else wants something of them queues it
// here and goes on at once. What is queued runs in order.
void on_window_thread(std::function<void()> work, std::chrono::milliseconds delay = {});

}
