#pragma once
#include "driving/driving_state.h"

namespace driving {

// What the session has brought, beside those before it. The coach says it once the driver has left the game,
// and nobody drives any more.
void review_session(DrivingState& state, database::Database& db);

}
