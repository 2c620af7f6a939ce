#pragma once
#include "base/log.h"

namespace telemetry::ac {

inline constexpr LogTarget target{"corvex_lumora_lib::telemetry::ac::reader"};

}
