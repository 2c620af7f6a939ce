#pragma once
#include "circuit.h"

namespace simulator {

inline double fuel_per_lap() { return 2.9 * circuit().length() / spa().length(); }  // l, of every car

}
