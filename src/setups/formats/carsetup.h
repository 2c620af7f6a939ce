#pragma once
#include "setups/formats/ac_evo_setup.h"

namespace setups {

// The bytes of a .carsetup file of Assetto Corsa EVO: one message of Protocol Buffers.
[[nodiscard]] std::string encode_evo_carsetup(const AcEvoSetup& setup);

}
