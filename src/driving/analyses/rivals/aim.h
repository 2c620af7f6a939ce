#pragma once
#include "driving/tick/tick.h"

namespace driving {

// 1: all that the tyres can do, by their temperature; below `spent_tyres` they are for no fight.
[[nodiscard]] float tyre_fitness(const Tick& tick);
inline constexpr float spent_tyres = 0.6F;

// Whether he can have the place ahead now. Whoever tells him to attack, or not to, asks here: one engineer
// has one opinion.
[[nodiscard]] bool may_attack(const Tick& tick);

// Somebody behind who could take his place in the last laps: without one, there is nothing to hold.
[[nodiscard]] bool has_chaser(const Tick& tick);

}
