#pragma once
#include "overlays/feeds/moment.h"

#include <deque>

// What needs the last seconds: pedals, balance, and the way that the car is going.
namespace overlays {

struct InputTraceData {
    std::uint32_t end = 0;                         // how many there have been, until the car stands
    std::vector<float> throttle, brake, steering;  // oldest first; steering in degrees
    std::vector<float> clutch;                     // empty in a window, see drawn.h
};
constexpr auto description(Of<InputTraceData>) {
    using R = InputTraceData;
    return record("InputTraceData", field<&R::end>(), field<&R::throttle>(), field<&R::brake>(),
                  field<&R::clutch>(), field<&R::steering>());
}

struct OversteerTraceData {
    std::uint32_t end = 0;  // as above
    std::vector<float> steering;
    std::vector<float> balance;  // -1 understeer to 1 oversteer
    // Empty in a window, see drawn.h
    std::vector<float> g_lat;
    std::vector<std::array<float, 2>> front_slip, rear_slip;  // left, right
};
constexpr auto description(Of<OversteerTraceData>) {
    using R = OversteerTraceData;
    return record("OversteerTraceData", field<&R::end>(), field<&R::steering>(), field<&R::g_lat>(),
                  field<&R::balance>(), field<&R::front_slip>(), field<&R::rear_slip>());
}

struct RadarCar {
    std::int32_t id = 0;
    float right_m = 0, ahead_m = 0;
};
constexpr auto description(Of<RadarCar>) {
    using R = RadarCar;
    return record("RadarCar", field<&R::id>(), field<&R::right_m>(), field<&R::ahead_m>());
}

struct ProximityRadarData {
    std::vector<RadarCar> cars;
};
constexpr auto description(Of<ProximityRadarData>) {
    using R = ProximityRadarData;
    return record("ProximityRadarData", field<&R::cars>());
}

// All its samples are the same: the next one changes nothing.
[[nodiscard]] bool is_flat(const std::vector<float>& series);

class Traces {
public:
    void step(const telemetry::TelemetryData& frame);

    InputTraceData input;
    OversteerTraceData oversteer;
    bool tells_balance = false;  // the game does

private:
    float balance(const telemetry::TelemetryData& frame, const telemetry::Wheels& slip);

    std::string track_;
    std::deque<float> imbalances_;  // their sizes: each game has its own scale of slip
};

// The games' headings follow no one rule, so the direction comes from where the car has just been.
class Radar {
public:
    void step(const telemetry::TelemetryData& frame);
    [[nodiscard]] std::optional<ProximityRadarData> proximity_radar(
        const Moment& now) const;  // none while alone

private:
    using Plane = std::array<float, 2>;  // x, z
    std::optional<Plane> from_, forward_;
};

}
