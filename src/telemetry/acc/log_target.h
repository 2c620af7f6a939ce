#pragma once
#include "base/log.h"

namespace telemetry::acc {

inline constexpr LogTarget target{"corvex_lumora_lib::telemetry::acc::reader"};

}
