#pragma once
#include <chrono>
#include <thread>

// For what another thread brings about. False when it has not come within a minute.
template <class Condition>
[[nodiscard]] bool eventually(Condition condition) {
    using namespace std::chrono;
    for (const auto end = steady_clock::now() + 60s; !condition(); std::this_thread::sleep_for(1ms))
        if (steady_clock::now() > end) return false;
    return true;
}
