/*
 * Names the log target for messages about the web interface.
 */
#pragma once
#include "base/log.h"

namespace telemetry::lmu {

inline constexpr LogTarget rest_target{"corvex_lumora_lib::telemetry::lmu::rest_api"};

}
