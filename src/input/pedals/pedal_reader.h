#pragma once
#include "base/guarded.h"
#include "base/record/describe.h"
#include "input/pedals/pedal_axes.h"

class Texts;

namespace input {

enum class PedalType : std::uint8_t { brake, throttle };
constexpr auto description(Of<PedalType>) { return enumeration("PedalType", "brake", "throttle"); }

struct BrakeDeviceInfo {
    std::uint64_t device_id = 0;
    std::string name;
    bool has_brake_axis = false, has_clutch_axis = false;
    std::vector<std::string> available_axes;
    std::string device_type;
    std::optional<std::uint16_t> vendor_id, product_id;
};
constexpr auto description(Of<BrakeDeviceInfo>) {
    using I = BrakeDeviceInfo;
    return record("BrakeDeviceInfo", field<&I::device_id>(), field<&I::name>(), field<&I::has_brake_axis>(),
                  field<&I::has_clutch_axis>(), field<&I::available_axes>(), field<&I::device_type>(),
                  field<&I::vendor_id>(), field<&I::product_id>());
}

struct ControllerName {
    std::uint32_t device_id = 0;  // as a bound button has it
    std::string name;
};
constexpr auto description(Of<ControllerName>) {
    return record("ControllerName", field<&ControllerName::device_id>(), field<&ControllerName::name>());
}

struct AxisReading {
    std::uint64_t device_id = 0;
    std::string device_type, axis_type;
    float raw = 0;
};
constexpr auto description(Of<AxisReading>) {
    using R = AxisReading;
    return record("AxisReading", field<&R::device_id>(), field<&R::device_type>(), field<&R::axis_type>(),
                  field<&R::raw>());
}

// The brake and the throttle pedal, as the controllers' thread last saw them. For any thread; nothing here
// waits for a device.
class PedalReader {
public:
    using Travel = std::array<float, 2>;  // the least and the greatest raw value

    void see(std::span<const platform::Controller> controllers);

    [[nodiscard]] std::vector<BrakeDeviceInfo> devices() const;
    [[nodiscard]] std::vector<AxisReading> all_axes() const;  // to find a pedal by pressing it
    [[nodiscard]] std::vector<ControllerName> names() const;  // of all that have been there, without axes too

    Result<> configure(PedalType pedal, BrakeInputConfig config);
    // None while its device is away, or when it is set to another device or axis than the one that is meant.
    [[nodiscard]] std::optional<float> position(PedalType pedal, std::optional<std::uint64_t> device_id = {},
                                                const std::optional<std::string>& axis_type = {}) const;
    Result<> start_calibration(PedalType pedal, const Texts& texts);
    Result<Travel> end_calibration(PedalType pedal, const Texts& texts);

private:
    // A device keeps its position until the program ends. Otherwise unplugging the pedals would make the
    // next device, say the handbrake, the brake.
    struct Place {
        platform::Controller device;
        bool plugged_in = true;
    };
    struct Pedal {
        BrakeInputConfig config;
        bool calibrating = false;
        std::optional<Travel> seen;  // while calibrating
    };
    struct State {
        std::array<std::vector<Place>, 2> places;  // racing wheels, raw controllers
        std::array<std::optional<Pedal>, 2> pedals;

        std::optional<Pedal>& operator[](PedalType pedal) { return row_for(pedals, pedal); }
        [[nodiscard]] std::optional<float> raw(const BrakeInputConfig& config) const;
    };

    mutable Guarded<State> state_;
};

}
