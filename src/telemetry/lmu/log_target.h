#pragma once
#include "base/log.h"

namespace telemetry::lmu {

inline constexpr LogTarget target{"corvex_lumora_lib::telemetry::lmu::reader"};

}
