#pragma once
#include "telemetry/frame/session.h"

namespace telemetry {

// The player's class, where cars of other classes are about: his place is that among his own. Otherwise
// empty.
[[nodiscard]] std::string class_that_counts(const SessionOpponents& standings);

// How many cars of that class there are, the player's included. One that has left the server has no place in
// it.
[[nodiscard]] std::int32_t cars_in_class(const SessionOpponents& standings, const std::string& car_class);

}
