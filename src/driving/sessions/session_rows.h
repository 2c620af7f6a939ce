#pragma once
#include "driving/driving_state.h"

#include <string_view>

// The session that the laps belong to, and its row in the store.
namespace driving {

// Every tick: notices that the game has begun another session, and gives it a moment to settle. Then the open
// one is over.
void follow_game_session(DrivingState& state, const Tick& tick);
// When none is open and the game has settled.
void open_session(DrivingState& state, const Tick& tick, database::Database& db);
// The lap that is being driven will never be completed.
void end_session(DrivingState& state, std::string_view occasion);
// The user has deleted it.
void forget_session(DrivingState& state, std::int64_t id);

}
