#pragma once
#include "telemetry/frame/session.h"

namespace telemetry {

// The player's class, where cars of other classes are about: his place is that among his own. Otherwise
// empty.
[[nodiscard]] std::string class_that_counts(const SessionOpponents& standings);

}
