#pragma once
#include "driving/step/driving_state.h"

#include <string_view>

// What happens when something that the step remembers begins or ends.
namespace driving {

void reset_track(DrivingState& state);
void reset_session(DrivingState& state);
void reset_connection(DrivingState& state);

// The session's row in the store: when none is open and the game has settled.
void open_session_row(DrivingState& state, const Tick& tick, database::Database& db);
// The store knows more of this car now.
void read_history_again(DrivingState& state);
// The lap that is being driven will never be completed.
void close_session_row(DrivingState& state, std::string_view occasion);
// The user has deleted it.
void forget_session_row(DrivingState& state, std::int64_t id);
// The driver went back behind the laps of this session from that number on.
void take_back_laps(DrivingState& state, std::int32_t from_number);

// From now on these are the corners. What was remembered of the old ones is of no use.
void install_corners(DrivingState& state, CornerList list);
// The same corners, better described.
void show_corners(DrivingState& state, CornerList list);

// The car is somewhere else all at once. What was measured on the way there leads nowhere.
void lose_place(PerTrack& track);

}
