/*
 * Defines one log target as an inline constant shared by its includers.
 */
#pragma once
#include "base/log.h"

namespace telemetry::f1 {

inline constexpr LogTarget target{"corvex_lumora_lib::telemetry::f1::reader"};

}
