#pragma once
#include "base/result.h"

#include <cstdint>
#include <functional>
#include <memory>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

// Wheels, pedals, button boxes and gamepads.
namespace platform {

// Which of a wheel's axes are its pedals.
struct WheelAxes {
    std::size_t throttle = 0, brake = 0;
    std::optional<std::size_t> clutch, handbrake;  // Linux has no names for them: its first unnamed axes

    bool operator==(const WheelAxes&) const = default;
};

struct Controller {
    std::uint32_t id = 0;  // the same after plugging it in again, and in the next run
    std::string name;
    std::optional<std::uint16_t> vendor, product;
    int buttons = 0;
    std::vector<float> axes;  // where they stand, 0 to 1
    std::optional<WheelAxes> wheel;
};

// A D-pad's directions are buttons too: this + 4 x its number + (0 up, 1 right, 2 down, 3 left).
inline constexpr std::uint32_t first_hat_button = 256;

struct ControllerWatcher {
    std::function<void(const Controller&)> connected, disconnected;
    // What is down when a controller appears is not pressed: wheels have switches that stay on. Unplugging
    // lets go of everything.
    std::function<void(const Controller&, std::uint32_t button, bool pressed)> button;
};

// All that are plugged in. One thread owns it.
class Controllers {
public:
    [[nodiscard]] static Result<std::unique_ptr<Controllers>> open(ControllerWatcher watcher);
    virtual ~Controllers() = default;

    // Tells the watcher what has happened since the last call, and answers how they stand now.
    virtual std::span<const Controller> poll() = 0;
};

}
