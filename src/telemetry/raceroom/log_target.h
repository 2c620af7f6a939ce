/*
 * Names the log target that names.cpp writes its messages to.
 */
#pragma once
#include "base/log.h"

namespace telemetry::raceroom {

inline constexpr LogTarget target{"corvex_lumora_lib::telemetry::raceroom::reader"};

}
