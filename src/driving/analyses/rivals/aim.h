#pragma once
#include "driving/tick/tick.h"

#include <cstdint>

namespace driving {

struct Rivals;

// 1: all that the tyres can do, by their temperature; below `spent_tyres` they are for no fight.
[[nodiscard]] float tyre_fitness(const Tick& tick);
inline constexpr float spent_tyres = 0.6F;

// He drives to a fuel target, or is on the wrong tires for the road: a fight would cost him more than a
// place.
[[nodiscard]] bool has_to_hold_back(const Tick& tick);

// Whoever holds the place ahead drives away: he has been quicker for some laps, or is so by far, because he
// has just lapped the driver or comes out of the pits.
[[nodiscard]] bool is_out_of_reach(const Tick& tick, const Rivals& rivals);

// s that he has in hand over the car behind, less what the flag adds to his time and not to the other's.
// Below 0 his place is lost, unless he pulls away. Infinite when nobody is behind.
[[nodiscard]] float in_hand_at_flag(const Tick& tick);

// At their pace the car behind gets to him before the flag, or he to the one ahead: a gap alone is not safe.
[[nodiscard]] bool gets_caught(const Tick& tick, const Rivals& rivals);
[[nodiscard]] bool catches_next(const Tick& tick, const Rivals& rivals);

// Whether he can have the place ahead now, and has to fight for it.
[[nodiscard]] bool may_attack(const Tick& tick, const Rivals& rivals);

// A stop is before him: for fuel or for the rules. It will cost places, so there is none to hold.
[[nodiscard]] bool needs_service(const Tick& tick);

// Whether the place ahead is worth a risk, or the one held is to be kept: by what either counts, the laps
// that are left, and the tyres. Whoever advises him on his place asks here: one engineer has one opinion.
enum class Aim : std::uint8_t { attack, careful, protect };
[[nodiscard]] Aim aim_of(const Tick& tick, const Rivals& rivals);
inline constexpr std::int32_t last_place_with_points = 10;

// Somebody behind who could take his place in the last laps: without one, there is nothing to hold.
[[nodiscard]] bool has_chaser(const Tick& tick, const Rivals& rivals);

}
