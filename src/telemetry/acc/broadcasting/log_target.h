/*
 * Gives the broadcasting code a log target apart from acc's.
 */
#pragma once
#include "base/log.h"

namespace telemetry::acc::broadcasting {

inline constexpr LogTarget target{"corvex_lumora_lib::telemetry::acc::broadcasting"};

}
