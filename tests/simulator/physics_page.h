#pragma once
#include "drive.h"
#include "published_block.h"
#include "telemetry/frame/session.h"

namespace simulator {

// Of every wheel: how much slower (negative) or faster it turns than the road passes under it, and at what
// angle it rolls, rad.
struct Slip {
    telemetry::Wheels ratio{}, angle{};
};
[[nodiscard]] Slip slip_of(const CarState& car);

// What the three Assetto Corsas fill alike on their pages of the car's physics.
struct Physics {
    std::int32_t packet = 0;
    float brake_bias = 0.57F, air_temp = 22;  // to the front; °C, 0: not known yet
    float lost_part = 100;                    // what it tells of a part of the body that is gone
};
void set_physics(PublishedBlock& page, const CarState& car, const Physics& physics);

}
