#pragma once
#include "base/clock.h"
#include "base/log.h"

#include <string_view>

namespace app {

// How far the start has come, for those who wonder what it waits for.
class Progress {
public:
    [[nodiscard]] Instant start() const { return start_; }
    [[nodiscard]] WallTime wall_start() const { return wall_start_; }

    void reached(std::string_view what) const {
        const auto passed = std::chrono::steady_clock::now() - start_;
        log_info("[STARTUP] {} at {}ms", what,
                 std::chrono::duration_cast<std::chrono::milliseconds>(passed).count());
    }

private:
    Instant start_ = std::chrono::steady_clock::now();
    WallTime wall_start_ = std::chrono::system_clock::now();
};

}
