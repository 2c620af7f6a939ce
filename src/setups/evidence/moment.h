#pragma once
#include "names/games.h"
#include "setups/axles.h"
#include "setups/events.h"
#include "setups/log_target.h"
#include "telemetry/frame/telemetry_data.h"

#include <utility>

// Detectors that watch every frame for what the setup rules count.
namespace setups::evidence {

// In ticks of the loop
constexpr std::uint32_t ticks_in(float seconds) {
    return static_cast<std::uint32_t>((seconds * 1000 + 16.5F) / 33);
}
inline constexpr std::uint32_t half_a_second = ticks_in(0.5F);

struct Moment {
    const telemetry::TelemetryData& frame;
    names::GameKind game = names::GameKind::ACC;
    double now = 0;  // s
    bool new_lap = false;

    [[nodiscard]] bool in_pits() const { return frame.is_in_pit || frame.is_in_pit_lane; }
    [[nodiscard]] bool is_driving() const { return !in_pits() && frame.speed > 5; }
    [[nodiscard]] bool tc_at_work() const { return frame.tc_works().is(true); }
    [[nodiscard]] bool abs_at_work() const { return frame.abs_works().is(true); }
};

// A condition that lasts, or returns after a short pause, is one event.
class EventLatch {
public:
    // True on the tick that begins one. It ends after `pause` ticks without the condition.
    [[nodiscard]] bool begins(bool condition, std::uint32_t pause = 1) {
        quiet_ticks_ = condition ? 0 : quiet_ticks_ + 1;
        if (condition) return !std::exchange(is_active_, true);
        if (quiet_ticks_ >= pause) *this = {};
        return false;
    }

private:
    bool is_active_ = false;
    std::uint32_t quiet_ticks_ = 0;
};

// "[1.0 2.5 3.0 4.0]", for the log
[[nodiscard]] std::string wheels_text(const PerWheel<float>& wheels);
[[nodiscard]] std::string format_measured(std::optional<float> value);

}
