#pragma once
#include <cstdint>

namespace setups {

// How far the learned cold pressures could be used: the driver is told when they could not.
enum class PressureOutcome : std::uint8_t { plain, capped, estimated };

}
