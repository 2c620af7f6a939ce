#include "driving/coaching_state.h"

#include "driving/driving_snapshot.h"

namespace driving {

// Here, so that a new figure in the snapshot compiles only those who read or write it.
CoachingState::CoachingState() = default;

}
