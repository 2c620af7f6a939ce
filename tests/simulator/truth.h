#pragma once
#include "drive.h"

#include <string>

namespace simulator {

// What a spoken line can be held against: "lap 3, 4500 m, P5 of 20, P4 +0.8, P6 -1.3, fuel for 4.2 laps, ..."
// The two gaps are to the next cars on the road, in seconds.
[[nodiscard]] std::string truth_of(const Moment& moment);

}
