#pragma once
#include "drive.h"
#include "published_block.h"

namespace simulator {

// The page that the three Assetto Corsas publish alike.
void publish_physics(PublishedBlock& page, const CarState& car, std::int32_t packet, float brake_bias = 0.57F,
                     float air_temp = 22);

}
