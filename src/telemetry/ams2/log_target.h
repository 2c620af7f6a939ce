#pragma once
#include "base/log.h"

namespace telemetry::ams2 {

inline constexpr LogTarget target{"corvex_lumora_lib::telemetry::ams2::reader"};

}
