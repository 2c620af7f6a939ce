#pragma once
#include "telemetry/lmu/scene.h"

#include <optional>
#include <string>

namespace telemetry::lmu {

// Which session runs, through its pauses.
class SessionFollower {
public:
    // True when another one has begun, or the same one anew. Puts right what the blocks say of it.
    bool step(Scene& scene);

    [[nodiscard]] std::uint64_t sign() const;  // see DriveSigns
    [[nodiscard]] bool is_paused() const { return is_paused_ && phase_ != session_over; }

private:
    struct Session {
        std::string track;
        std::int32_t number;
        std::uint32_t start;
        bool operator==(const Session&) const = default;
    };
    std::optional<Session> session_;
    std::uint32_t restarts_ = 0;
    double time_ = 0;  // s
    std::uint8_t phase_ = green_flag;
    bool is_paused_ = false, finishes_are_old_ = false;
};

}
