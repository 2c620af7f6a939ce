/*
 * Holds the one log target that these sources write under.
 */
#pragma once
#include "base/log.h"

namespace telemetry::ac_evo {

inline constexpr LogTarget target{"corvex_lumora_lib::telemetry::ac_evo::reader"};

}
