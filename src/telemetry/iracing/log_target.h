/*
 * Names the target under which this reader's log lines are written.
 */
#pragma once
#include "base/log.h"

namespace telemetry::iracing {

inline constexpr LogTarget target{"corvex_lumora_lib::telemetry::iracing::reader"};

}
