#pragma once
#include "driving/sessions/settle_window.h"
#include "driving/tick/tick.h"

namespace driving {

// Every tick: notices that the game has begun another session than the `known` one, and gives it a moment to
// settle, so that its laps get a session of their own in the store. True: the session that `is_recorded` is
// over.
[[nodiscard]] bool follow_game_session(std::uint32_t& known, SettleWindow& settle, bool is_recorded,
                                       const Tick& tick);

}
