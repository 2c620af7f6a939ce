#pragma once
#include "platform/controllers.h"

// Which axis of a controller is the pedal, and how far it is pressed.
namespace input {

struct BrakeInputConfig {
    std::uint64_t device_id = 0;       // its position among those of its type
    std::string device_type = "auto";  // "racing_wheel", "raw_controller", or the first of them that answers
    std::string axis_type;             // "brake", "throttle", "axis2"
    float calibrated_min = 0, calibrated_max = 1;
    bool inverted = false;  // it rests at the upper end
};

// 0 to 1, as the device has it. None when it has no such axis.
[[nodiscard]] std::optional<float> raw_value(const platform::Controller& device, std::string_view axis_type);
// 0 released, 1 fully pressed
[[nodiscard]] float pedal_position(float raw, const BrakeInputConfig& config);
[[nodiscard]] std::vector<std::string> available_axes(const platform::Controller& device);

}
