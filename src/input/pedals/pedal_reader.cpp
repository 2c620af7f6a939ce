#include "input/pedals/pedal_reader.h"

#include "base/log.h"
#include "base/texts.h"

#include <algorithm>
#include <cmath>

namespace input {
namespace {

using platform::Controller;

constexpr LogTarget pedal_log{"corvex_lumora_lib::brake_lumora::input_reader"};
constexpr std::array<std::string_view, 2> device_types{"racing_wheel", "raw_controller"};

bool is_travel(float min, float max) {
    return std::isfinite(min) && std::isfinite(max) && max - min >= 0.01F;
}

bool same_axis(const BrakeInputConfig& a, const BrakeInputConfig& b) {
    return a.device_id == b.device_id && a.device_type == b.device_type && a.axis_type == b.axis_type;
}

// take(controller, its type, its position), wheels first
template <class Places, class Take>
void each_with_axes(const Places& places, Take take) {
    for (std::size_t type = 0; type < places.size(); ++type)
        for (std::size_t position = 0; position < places[type].size(); ++position)
            if (const auto& place = places[type][position]; place.plugged_in && !place.device.axes.empty())
                take(place.device, std::string(device_types[type]), position);
}

BrakeDeviceInfo info_of(const Controller& device, std::string type, std::size_t position) {
    const auto nameless = fmt::format("{} {}", device.wheel ? "Racing Wheel" : "Controller", position);
    return {.device_id = position,
            .name = device.name.empty() ? nameless : device.name,
            .has_brake_axis = device.wheel || device.axes.size() >= 2,
            .has_clutch_axis = device.wheel || device.axes.size() >= 3,
            .available_axes = available_axes(device),
            .device_type = std::move(type),
            .vendor_id = device.vendor,
            .product_id = device.product};
}

void log_found(const BrakeDeviceInfo& info, const Controller& device) {
    log_info("Found {}: {} (ID: {}, VID: {:04X}, PID: {:04X}) - {} axes, {} buttons",
             device.wheel ? "racing wheel" : "raw controller", info.name, info.device_id,
             device.vendor.value_or(0), device.product.value_or(0), device.axes.size(), device.buttons);
}

}

std::optional<float> PedalReader::State::raw(const BrakeInputConfig& config) const {
    for (std::size_t type = 0; type < places.size(); ++type) {
        if (config.device_type != device_types[type] && config.device_type != "auto") continue;
        if (config.device_id >= places[type].size() || !places[type][config.device_id].plugged_in) continue;
        if (const auto value = raw_value(places[type][config.device_id].device, config.axis_type))
            return value;
    }
    return std::nullopt;
}

void PedalReader::see(std::span<const Controller> controllers) {
    const auto state = state_.lock();
    for (auto& places : state->places)
        for (Place& place : places) place.plugged_in = false;
    for (const Controller& controller : controllers) {
        auto& places = state->places[controller.wheel ? 0 : 1];
        const auto known =
            std::ranges::find(places, controller.id, [](const Place& place) { return place.device.id; });
        Place& place = known == places.end() ? places.emplace_back() : *known;
        place.device = controller;
        place.plugged_in = true;
    }
    for (auto& pedal : state->pedals) {
        const auto raw = pedal && pedal->calibrating ? state->raw(pedal->config) : std::nullopt;
        if (!raw) continue;
        const auto [min, max] = pedal->seen.value_or(Travel{*raw, *raw});
        pedal->seen = {std::min(min, *raw), std::max(max, *raw)};
    }
}

std::vector<BrakeDeviceInfo> PedalReader::devices() const {
    const auto places = state_.lock()->places;
    log_info("Found {} racing wheel(s)", std::ranges::count(places[0], true, &Place::plugged_in));
    log_info("Found {} raw game controller(s)", std::ranges::count(places[1], true, &Place::plugged_in));
    std::vector<BrakeDeviceInfo> found;
    each_with_axes(places, [&](const Controller& device, std::string type, std::size_t position) {
        log_found(found.emplace_back(info_of(device, std::move(type), position)), device);
    });
    log_info("Device detection complete: {} devices found", found.size());
    return found;
}

std::vector<AxisReading> PedalReader::all_axes() const {
    std::vector<AxisReading> readings;
    each_with_axes(state_.lock()->places,
                   [&](const Controller& device, const std::string& type, std::size_t position) {
                       for (const std::string& axis : available_axes(device))
                           if (const auto raw = raw_value(device, axis))
                               readings.push_back({position, type, axis, *raw});
                   });
    return readings;
}

std::vector<ControllerName> PedalReader::names() const {
    std::vector<ControllerName> names;
    const auto state = state_.lock();
    for (const auto& places : state->places)
        for (const Place& place : places) names.push_back({place.device.id, place.device.name});
    return names;
}

Result<> PedalReader::configure(PedalType type, BrakeInputConfig config) {
    if (!is_travel(config.calibrated_min, config.calibrated_max)) return fail("Invalid pedal calibration");
    log_info("[BRAKE LUMORA] Configuring device {} axis {} inverted={} type={}", config.device_id,
             config.axis_type, config.inverted, config.device_type);
    const auto state = state_.lock();
    auto& pedal = (*state)[type];
    if (!pedal) pedal = Pedal();
    if (!same_axis(pedal->config, config)) pedal->seen.reset();  // or the travel would be that of two pedals
    pedal->config = std::move(config);
    return {};
}

std::optional<float> PedalReader::position(PedalType type, std::optional<std::uint64_t> device_id,
                                           const std::optional<std::string>& axis_type) const {
    const auto state = state_.lock();
    const auto& pedal = (*state)[type];
    if (!pedal) return std::nullopt;
    const BrakeInputConfig& config = pedal->config;
    if ((device_id && device_id != config.device_id) || (axis_type && axis_type != config.axis_type))
        return std::nullopt;
    const auto raw = state->raw(config);
    return raw ? std::optional(pedal_position(*raw, config)) : std::nullopt;
}

Result<> PedalReader::start_calibration(PedalType type, const Texts& texts) {
    const auto state = state_.lock();
    auto& pedal = (*state)[type];
    if (!pedal) return fail("{}", texts.translate("brake.reader_not_init"));
    pedal_log.info("Starting brake pedal calibration...");
    pedal->calibrating = true;
    pedal->seen.reset();
    return {};
}

Result<PedalReader::Travel> PedalReader::end_calibration(PedalType type, const Texts& texts) {
    const auto state = state_.lock();
    auto& pedal = (*state)[type];
    if (!pedal) return fail("{}", texts.translate("brake.reader_not_init"));
    pedal->calibrating = false;
    const auto [min, max] = pedal->seen.value_or(Travel{});
    if (!is_travel(min, max))
        return fail("Move the pedal through its full range before finishing calibration");
    pedal->config.calibrated_min = min;
    pedal->config.calibrated_max = max;
    pedal_log.info("Calibration complete: min={:.3f}, max={:.3f}", min, max);
    return Travel{min, max};
}

}
