#pragma once
#include "driving/tick/tick.h"

// Where the race stands: what every analysis asks that speaks of places, gaps and fights. Whoever has
// something to say about another car begins with `may_fight`, and says beside it what he wants otherwise.
namespace driving {

// The driver can win or lose a place on the road from here: the field is strung out, he drives, no yellow
// flag is out, no penalty will take away what he wins, and neither the last lap nor the flag is in sight,
// where such a line would be in the way.
[[nodiscard]] bool may_fight(const Tick& tick);

// He hears of places that he wins and loses: behind the first corners, from the pit exit on, until the flag.
[[nodiscard]] bool is_place_worth_a_word(const Tick& tick);

// From the lights on, the first lap too
[[nodiscard]] bool is_race_under_way(const Tick& tick);
// In its first seconds and behind a safety car the field is close together. Its gaps say nothing then.
[[nodiscard]] bool is_field_strung_out(const Tick& tick);
// A real or a virtual one
[[nodiscard]] bool is_behind_safety_car(const Tick& tick);
// Neither that nor a yellow flag forbids it: his own, not one that is out elsewhere on the track. Who speaks
// of a fight at other times than `may_fight` asks this.
[[nodiscard]] bool may_overtake(const Tick& tick);

// The driver crosses the line only once more: not even an empty tank can be filled on the way.
[[nodiscard]] bool is_last_lap(const Tick& tick);
// He sees the flag: the result tells his place in a moment.
[[nodiscard]] bool is_as_good_as_home(const Tick& tick);
// ... or the line behind which he hears of the last lap
[[nodiscard]] bool nears_last_lap_or_flag(const Tick& tick);

}
