#pragma once
#include "driving/sessions/session_fork.h"
#include "driving/sessions/settle_window.h"
#include "driving/tick/tick.h"

namespace driving {

// Every tick: notices that the game has begun another session, and gives it a moment to settle. True: the
// session that `is_recorded` is over.
[[nodiscard]] bool follow_game_session(SessionFork& fork, SettleWindow& settle, bool is_recorded,
                                       const Tick& tick);

}
