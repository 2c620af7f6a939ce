#pragma once
#include "telemetry/frame/telemetry_data.h"

#include <array>
#include <cstdint>
#include <optional>

namespace driving {

// How low the car ran on a lap, and how hard its tyres were leaned on: for the log, where the game tells
// both.
class ChassisFigures {
public:
    void add(const telemetry::TelemetryData& frame);
    void tell() const;

private:
    void add_height(const std::array<float, 2>* height);

    struct LateralUse {  // of a tyre: the side force for each unit of load
        double sum = 0;
        std::uint32_t samples = 0;
        float peak = 0;
    };
    std::array<std::optional<float>, 2> lowest_;  // mm: front, rear
    std::uint32_t ticks_ = 0, ticks_without_height_ = 0;
    std::array<LateralUse, 4> lateral_;
    bool tells_forces_ = false;
};

}
