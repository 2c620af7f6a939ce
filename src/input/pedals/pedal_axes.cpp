#include "input/pedals/pedal_axes.h"

#include "base/numbers.h"
#include "base/text.h"

#include <algorithm>
#include <cmath>

namespace input {
namespace {

constexpr float dead_zone = 0.02F;  // of the travel: a foot that rests on the pedal

std::optional<std::size_t> wheel_axis(const platform::WheelAxes& wheel, std::string_view axis_type) {
    const std::string name = lower_ascii(axis_type);
    if (name == "clutch") return wheel.clutch;
    if (name == "handbrake") return wheel.handbrake;
    return name == "throttle" ? wheel.throttle : wheel.brake;
}

// Names are a guess here: where most pedals have that axis.
std::size_t numbered_axis(std::size_t axes, std::string_view axis_type) {
    const std::string name = lower_ascii(axis_type);
    if (name == "brake") return axes >= 3 ? 2 : 0;
    if (name == "clutch" && axes > 3) return 3;
    if (name == "clutch" || name == "throttle") return axes >= 2 ? 1 : 0;
    if (!axis_type.starts_with("axis")) return 0;
    return number_from<std::size_t>(axis_type.substr(4)).value_or(0);
}

}

std::optional<float> raw_value(const platform::Controller& device, std::string_view axis_type) {
    const auto axis =
        device.wheel ? wheel_axis(*device.wheel, axis_type) : numbered_axis(device.axes.size(), axis_type);
    if (!axis || *axis >= device.axes.size()) return std::nullopt;
    return device.axes[*axis];
}

float pedal_position(float raw, const BrakeInputConfig& config) {
    const float travel = config.calibrated_max - config.calibrated_min;
    if (!std::isfinite(travel) || travel < 0.001F) return 0;
    const float along = (raw - config.calibrated_min) / travel;
    return std::clamp(((config.inverted ? 1 - along : along) - dead_zone) / (1 - dead_zone), 0.F, 1.F);
}

std::vector<std::string> available_axes(const platform::Controller& device) {
    if (device.wheel) return {"brake", "clutch", "throttle", "handbrake", "wheel"};
    std::vector<std::string> axes;
    while (axes.size() < device.axes.size()) axes.push_back(fmt::format("axis{}", axes.size()));
    return axes;
}

}
